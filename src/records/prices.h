#pragma once
// Prices and payments, and the money that a player begins with.

namespace Drav::GameConstants {

inline constexpr int PLAYER_STARTING_MONEY = 500;
inline constexpr int PLAYER_STARTING_CRYSTALS = 100;
inline constexpr int PLAYER_STARTING_CARDS = 0;

// These are amounts, although some names begin with SAVE_KEY.
inline constexpr int SAVE_KEY_MONEY_AD = 10000;
inline constexpr int SAVE_KEY_CRYSTALS_AD = 100;
inline constexpr int SAVE_KEY_CRYSTALS_AD_FITTING = 15;
inline constexpr int SAVE_KEY_MONEY_AD_FITTING = 5000;
inline constexpr int SAVE_KEY_CRYSTALS_AD_FITTING_REPAIR = 10;
inline constexpr int GARAGE_MONEY_AFTER_AD = 3000;
inline constexpr int GARAGE_MONEY_AFTER_AD_INTERVAL = 30;
inline constexpr bool GARAGE_MONEY_USE_TIMER = true;
inline constexpr int ELECTRO_STATION_COST = 100;
inline constexpr int GASOLINE_STATION_COST = 100;
inline constexpr int NITRO_STATION_COST = 100;

// Money or seconds that one crystal replaces.
inline constexpr float EXCHANGE_RATE_SECONDS_TO_CRYSTALS = 20;
inline constexpr float EXCHANGE_RATE_MONEY_TO_CRYSTALS = 25;
inline constexpr int CLAN_PRICE_CREATE_IN_CRYSTALS = 1000;

}  // namespace Drav::GameConstants
