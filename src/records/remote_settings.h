#pragma once
// Settings that the operator can change for all players: for browsers in the page's remote_config.json, for the desktop
// in "flags" of content/platform/services.json. Here are their keys, and the defaults that hold without them.

namespace Drav::GameConstants {

inline constexpr const char* RC_NAME_CHAT_ENABLE_JOIN_FRIEND = "chat_enable_join_friend";
inline constexpr const char* RC_NAME_CHAT_REGION_CODE = "multiplayer_lobby_region_code";
inline constexpr bool RC_DEFAULT_CHAT_ENABLE_JOIN_FRIEND = true;
inline constexpr const char* RC_NAME_GAMEPLAY_FULL_SCREEN_AD_INTERVAL = "gameplay_full_screen_ad_interval";
inline constexpr int RC_DEFAULT_GAMEPLAY_FULL_SCREEN_AD_INTERVAL = 60;
inline constexpr const char* RC_NAME_GAMEPLAY_FULL_SCREEN_AD_MODES = "gameplay_full_screen_ad_modes";
inline constexpr const char* RC_DEFAULT_GAMEPLAY_FULL_SCREEN_AD_MODES = "single";
inline constexpr const char* RC_NAME_DAILY_MISSION_MAX_REWARD_IN_DAY = "daily_missions_max_reward_in_day";
inline constexpr int RC_DEFAULT_DAILY_MISSION_MAX_REWARD_IN_DAY = 10000;
inline constexpr const char* RC_NAME_DAILY_MISSION_SHOW_BUTTON_CLAIM_REWARD = "daily_missions_show_button_claim_reward";
inline constexpr bool RC_DEFAULT_DAILY_MISSION_SHOW_BUTTON_CLAIM_REWARD = false;
inline constexpr const char* RC_NAME_DAILY_DISTANCE_MISSION_LEVEL_FORMAT = "distance_daily_mission_level_{0}";
inline constexpr const char* RC_NAME_DAILY_TIME_SPEED_MISSION_LEVEL_FORMAT = "time_speed_daily_mission_level_{0}";
inline constexpr const char* RC_NAME_DAILY_DAMAGE_MISSION_LEVEL_FORMAT = "damage_daily_mission_level_{0}";
inline constexpr const char* RC_NAME_DAILY_KNOCK_DOWN_PROPS_MISSION_LEVEL_FORMAT =
    "knock_down_props_daily_mission_level_{0}";
inline constexpr const char* RC_NAME_DAILY_SURVIVE_ON_DERBY_ARENA_MISSION_LEVEL_FORMAT =
    "survive_on_derby_arena_daily_mission_level_{0}";
inline constexpr const char* RC_NAME_COMMUNITY_CHANNELS_LINK = "community_channels";
inline constexpr const char* FLAG_TELEGRAM_URL = "telegram_url";
inline constexpr const char* FLAG_FIRST_INTER_AD_DELAY = "Inter_Delay";
inline constexpr const char* FLAG_INTER_AD_DELAY = "Inter_Timer";
inline constexpr const char* RC_NAME_PLAYER_STARTING_MONEY = "player_starting_money";
inline constexpr const char* RC_NAME_PLAYER_STARTING_CRYSTALS = "player_starting_crystals";
inline constexpr const char* RC_NAME_PLAYER_STARTING_CARDS = "player_starting_cards";
inline constexpr const char* RC_NAME_GARAGE_MONEY_AFTER_AD = "ads_button_reward";
inline constexpr const char* RC_NAME_GARAGE_MONEY_INTERVAL = "ads_button_interval";
inline constexpr const char* RC_NAME_GARAGE_MONEY_USE_TIMER = "ads_button_use_timer";
inline constexpr const char* RC_NAME_WEB_AUDIO_INDEX_REMOTE_PATH = "audio_variant";
inline constexpr int RC_DEFAULT_WEB_AUDIO_INDEX_REMOTE_PATH = 0;
inline constexpr const char* RC_NAME_ENABLE_NEW_AD_LOGIC_FOR_RUSSIA = "ads_new_logic_for_russia";
inline constexpr bool RC_DEFAULT_ENABLE_NEW_AD_LOGIC_FOR_RUSSIA = true;
inline constexpr const char* RC_DEFAULT_COMMUNITY_CHANNELS_LINK = "";  // set by the operator
inline constexpr char RC_SEPARATOR = '|';                              // between the values of a list

}  // namespace Drav::GameConstants
