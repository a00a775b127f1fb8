#pragma once
// How gangs may be named, and how they grow.

namespace Drav::GameConstants {

inline constexpr int CLAN_MAX_LENGTH_TAG = 5;
inline constexpr int CLAN_MAX_LENGTH_NAME = 16;
inline constexpr int CLAN_MAX_LENGTH_DESCRIPTION = 300;
inline constexpr int CLAN_DEFAULT_COUNT_MEMBERS = 15;
inline constexpr int CLAN_MEMBERS_PER_LEVEL = 1;
inline constexpr int CLAN_BASE_EXP = 100000;
inline constexpr int CLAN_EXP_STEP = 25000;
inline constexpr int CLAN_EXP_RATIO_CRYSTAL = 100;
inline constexpr int CLAN_EXP_RATIO_MONEY = 1;

}  // namespace Drav::GameConstants
