#pragma once
// The one table of values that all subsystems share: save keys, remote-configuration keys with their defaults, content
// addresses, rewards, limits, colours and layers. The first word of a name says what kind of value it is.
#include <span>
#include <string>
#include <vector>

#include "engine/math/vector.h"
#include "engine/text/culture.h"
#include "records/leaderboard_rules.h"

namespace Drav::Constants {

// A table of a room's best players.
struct RoomLeaderboard {
  const char* id;
  Multiplayer::Client::Rooms::Leaderboard::SortType sortType;
  int32_t maxEntries;
  Multiplayer::Client::Rooms::Leaderboard::EntryUpdateRule updateRule;
};

class GameConstants {
 public:
  // Saved values of each vehicle: the vehicle's id follows the name without a separator.
  static constexpr const char* SAVE_KEY_VEHICLE_PURSHASE = "purchased_vehicle";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_BODY_COLOR = "vehicle_body_color";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_LIVERY = "Livery";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WINDOW_COLOR = "WindowColor";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WINDOW_COLOR_SATURATION = "WindowColorSaturation";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_NEON_COLOR = "NeonColor";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_INDEX = "WheelIndex";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_PLATE_INDEX = "PlateIndex";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_PLATE_TYPE = "PlateType";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_PLATE_NUMBER = "PlateNumber";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_PLATE_AREA = "PlateArea";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_SPOILER_INDEX = "SpoilerIndex";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_OVERALL = "OverallWheelSize";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_FRONT = "FrontWheelSize";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_REAR = "RearWheelSize";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_OVERALL = "OverallWheelAngle";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_FRONT = "FrontWheelAngle";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_REAR = "RearWheelAngle";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_OVERALL = "OverallHeight";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_FRONT = "FrontHeight";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_REAR = "RearHeight";
  static constexpr const char* SAVE_KEY_VEHICLE_IS_MODIFIED_SUSPENSION = "is_modified_suspension";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_SMOKE_COLOR = "vehicle_smoke_color";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_BEEP_INDEX = "vehicle_beep_index";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_LIVERY_DECALS = "vehicle_livery_decals";
  static constexpr const char* SAVE_KEY_VEHICLE_DATA_ENGINE_FUEL = "engine_fuel";
  static constexpr const char* SAVE_KEY_VEHICLE_DATA_NITRO_FUEL = "nitro_fuel";
  static constexpr const char* SAVE_KEY_VEHICLE_UPGRADE_DATA = "vehicle_upgrade_data";
  static constexpr const char* SAVE_KEY_VEHICLE_TUNING_PURCHASED_ELEMENT = "vtp_element";
  static constexpr const char* SAVE_KEY_VEHICLE_INSTALLED_SUSPENSION_INDEX = "vi_sus";

  // Saved values of the player and of single features.
  static constexpr const char* SAVE_KEY_MONEY = "player_money";
  static constexpr const char* SAVE_KEY_CRYSTALS = "player_crystals";
  static constexpr const char* SAVE_KEY_CARDS = "player_cards";
  static constexpr const char* SAVE_KEY_PLAYER_BEST_SCORE = "player_best_score";
  static constexpr const char* SAVE_KEY_PLAYER_BEST_TIME = "player_best_time";
  static constexpr const char* SAVE_KEY_PLAYER_TOTAL_SCORE = "player_total_score";
  static constexpr const char* SAVE_KEY_PLAYER_NICKNAME = "player_nickname";
  static constexpr const char* SAVE_KEY_PLAYER_EXT_ID = "player_ext_id";
  static constexpr const char* SAVE_KEY_PLAYER_IDENTIFIER = "player_identifier";
  static constexpr const char* SAVE_KEY_PLAYER_IDENTIFIER_OWNER = "player_identifier_owner";
  static constexpr const char* SAVE_KEY_PLAYER_LAUNCHES = "player_launches";
  static constexpr const char* SAVE_KEY_PLAYER_FIRST_LAUNCH = "player_first_launch";
  static constexpr const char* SAVE_KEY_LOWRIDER_BEST_SCORE = "lowrider_bs";
  static constexpr const char* SAVE_KEY_DRIFT_BEST_SCORE = "drift_bs";
  static constexpr const char* SAVE_KEY_POPUP_VIEWED = "popup_viewed";
  static constexpr const char* SAVE_KEY_IS_FIRST_LAUNCH_GAMEPLAY = "is_first_launch_gameplay";
  static constexpr const char* SAVE_KEY_IS_FIRST_COMPLETE_LEVEL_GAMEPLAY = "level_complete_first_time";
  static constexpr const char* SAVE_KEY_DAILY_IS_REWARD_PENDING = "dr_reward_pending";
  static constexpr const char* SAVE_KEY_DAILY_REWARD_TIMESTAMP = "dr_claimed_t";
  static constexpr const char* SAVE_KEY_DAILY_CURRENT_REWARD_INDEX = "dr_current_i";
  static constexpr const char* SAVE_KEY_DAILY_LAST_CLAIMED_INDEX = "dr_last_claimed_i";
  static constexpr const char* SAVE_KEY_DAILY_OPEN_AND_SKIP_PANEL = "dr_open_and_skip_panel";
  static constexpr const char* SAVE_KEY_DAILY_MISSION_IS_REACHED = "mission_daily_is_reached";
  static constexpr const char* SAVE_KEY_DAILY_MISSION_TIMESTAMP = "mission_daily_timestamp";
  static constexpr const char* SAVE_KEY_DAILY_MISSION_REWARD_RECEIVED = "mission_daily_reward_received";
  static constexpr const char* SAVE_KEY_DAILY_MISSION_LEVEL = "mission_daily_level";
  static constexpr const char* SAVE_KEY_DAILY_MISSION_TYPE = "mission_daily_type";
  static constexpr const char* SAVE_KEY_DAILY_MISSION_WAITS_FOR_CLAIM = "mission_daily_waits_for_claim";
  static constexpr const char* SAVE_KEY_FORMATTED_DAILY_MISSION_LEVELS_HASH = "mission_daily_{0}_levels_hash";
  static constexpr const char* SAVE_KEY_QUEST_ID = "quest_id_";
  static constexpr const char* QUEST_SAVE_KEY_COLLECTING_RUMP_BUGGY_TRIGGER = "collecting_rump_buggy_trigger";
  static constexpr const char* SAVE_KEY_TELEGRAM_SUBSCRIBED = "telegram_subscribed";
  static constexpr const char* SAVE_KEY_TELEGRAM_REWARD_CLAIMED = "telegram_reward_claimed";
  static constexpr const char* SAVE_KEY_SHORTCUT_SUBSCRIBED = "shortcut_subscribed";
  static constexpr const char* SAVE_KEY_SHORTCUT_REWARD_CLAIMED = "shortcut_reward_claimed";
  static constexpr const char* SAVE_KEY_DATA_IS_MOVED_NETWORK = "saves_data_to_network";
  static constexpr const char* SAVE_KEY_SETTINGS_AUDIO_VOLUME = "settings_audio_volume";
  static constexpr const char* SAVE_KEY_SETTINGS_DISPLAY_PLAYER_NAMES = "settings_display_player_names";
  static constexpr const char* SAVE_KEY_DAILY_REWARDS_CURRENT_DAY = "daily_rewards_current_day";
  static constexpr const char* SAVE_KEY_DAILY_REWARDS_LAST_REWARD_CLAIMED_DAY = "daily_rewards_last_reward_claimed_day";
  static constexpr const char* SAVE_KEY_DAILY_REWARDS_LAST_CLAIM_TIMESTAMP = "daily_rewards_last_claim_timestamp";
  // What the save facade copies from a store that can't list its own keys.
  static const std::vector<std::string>& SAVE_KEYS_IN_CLOUD_MOVABLE();

  // Remote configuration: keys, and the defaults that hold without it.
  static constexpr const char* RC_NAME_CHAT_ENABLE_JOIN_FRIEND = "chat_enable_join_friend";
  static constexpr const char* RC_NAME_CHAT_REGION_CODE = "multiplayer_lobby_region_code";
  static constexpr bool RC_DEFAULT_CHAT_ENABLE_JOIN_FRIEND = true;
  static constexpr const char* RC_NAME_GAMEPLAY_FULL_SCREEN_AD_INTERVAL = "gameplay_full_screen_ad_interval";
  static constexpr int RC_DEFAULT_GAMEPLAY_FULL_SCREEN_AD_INTERVAL = 60;
  static constexpr const char* RC_NAME_GAMEPLAY_FULL_SCREEN_AD_MODES = "gameplay_full_screen_ad_modes";
  static constexpr const char* RC_DEFAULT_GAMEPLAY_FULL_SCREEN_AD_MODES = "single";
  static constexpr const char* RC_NAME_DAILY_MISSION_MAX_REWARD_IN_DAY = "daily_missions_max_reward_in_day";
  static constexpr int RC_DEFAULT_DAILY_MISSION_MAX_REWARD_IN_DAY = 10000;
  static constexpr const char* RC_NAME_DAILY_MISSION_SHOW_BUTTON_CLAIM_REWARD =
      "daily_missions_show_button_claim_reward";
  static constexpr bool RC_DEFAULT_DAILY_MISSION_SHOW_BUTTON_CLAIM_REWARD = false;
  static constexpr const char* RC_NAME_DAILY_DISTANCE_MISSION_LEVEL_FORMAT = "distance_daily_mission_level_{0}";
  static constexpr const char* RC_NAME_DAILY_TIME_SPEED_MISSION_LEVEL_FORMAT = "time_speed_daily_mission_level_{0}";
  static constexpr const char* RC_NAME_DAILY_DAMAGE_MISSION_LEVEL_FORMAT = "damage_daily_mission_level_{0}";
  static constexpr const char* RC_NAME_DAILY_KNOCK_DOWN_PROPS_MISSION_LEVEL_FORMAT =
      "knock_down_props_daily_mission_level_{0}";
  static constexpr const char* RC_NAME_DAILY_SURVIVE_ON_DERBY_ARENA_MISSION_LEVEL_FORMAT =
      "survive_on_derby_arena_daily_mission_level_{0}";
  static constexpr const char* RC_NAME_COMMUNITY_CHANNELS_LINK = "community_channels";
  static constexpr const char* FLAG_TELEGRAM_URL = "telegram_url";
  static constexpr const char* FLAG_FIRST_INTER_AD_DELAY = "Inter_Delay";
  static constexpr const char* FLAG_INTER_AD_DELAY = "Inter_Timer";
  static constexpr const char* RC_NAME_PLAYER_STARTING_MONEY = "player_starting_money";
  static constexpr const char* RC_NAME_PLAYER_STARTING_CRYSTALS = "player_starting_crystals";
  static constexpr const char* RC_NAME_PLAYER_STARTING_CARDS = "player_starting_cards";
  static constexpr const char* RC_NAME_GARAGE_MONEY_AFTER_AD = "ads_button_reward";
  static constexpr const char* RC_NAME_GARAGE_MONEY_INTERVAL = "ads_button_interval";
  static constexpr const char* RC_NAME_GARAGE_MONEY_USE_TIMER = "ads_button_use_timer";
  static constexpr const char* RC_NAME_WEB_AUDIO_INDEX_REMOTE_PATH = "audio_variant";
  static constexpr int RC_DEFAULT_WEB_AUDIO_INDEX_REMOTE_PATH = 0;
  static constexpr const char* RC_NAME_ENABLE_NEW_AD_LOGIC_FOR_RUSSIA = "ads_new_logic_for_russia";
  static constexpr bool RC_DEFAULT_ENABLE_NEW_AD_LOGIC_FOR_RUSSIA = true;
  static constexpr const char* RC_DEFAULT_COMMUNITY_CHANNELS_LINK = "";  // set by whoever runs the game
  static constexpr char RC_SEPARATOR = '|';                              // between the values of a list

  // The catalogue's name of each vehicle, and the remote configuration's name of its price.
  static constexpr const char* VEHICLE_KEY_ZAZ = "vehicle_zaz";
  static constexpr const char* VEHICLE_KEY_MOSCVICH = "vehicle_moscvich";
  static constexpr const char* VEHICLE_KEY_BUGGY = "vehicle_buggy";
  static constexpr const char* VEHICLE_KEY_VAZ_2107 = "vehicle_lada_2107";
  static constexpr const char* VEHICLE_KEY_VAZ_2114 = "vehicle_lada_2114";
  static constexpr const char* VEHICLE_KEY_LADA_NIVA = "vehicle_lada_niva";
  static constexpr const char* VEHICLE_KEY_VAZ_2112 = "vehicle_lada_2112";
  static constexpr const char* VEHICLE_KEY_VAZ_PRIORA = "vehicle_lada_priora";
  static constexpr const char* VEHICLE_KEY_YAZ_BUHANKA = "vehicle_yaz_buhanka";
  static constexpr const char* VEHICLE_KEY_GAZ_VOLGA = "vehicle_gaz_volga";
  static constexpr const char* VEHICLE_KEY_LADA_VESTA = "vehicle_lada_vesta";
  static constexpr const char* VEHICLE_KEY_TESLA_CYBERTRACK = "vehicle_tesla_cybertrack";
  static constexpr const char* VEHICLE_KEY_MOSTER_TRACK = "vehicle_moster_track";
  static constexpr const char* VEHICLE_KEY_KAMAZ_MASTER = "vehicle_kamaz_master";
  static constexpr const char* VEHICLE_KEY_LAND_CRUISER = "vehicle_land_cruiser";
  static constexpr const char* VEHICLE_KEY_GELENDWAGEN = "vehicle_gelendwagen";
  static constexpr const char* VEHICLE_KEY_RUMP_BUGGY = "vehicle_rump_buggy";
  static constexpr const char* VEHICLE_KEY_BMW_M3 = "vehicle_bmw_m3";
  static constexpr const char* VEHICLE_KEY_GAZELLE = "vehicle_gazelle";
  static constexpr const char* VEHICLE_KEY_CHERNOBOG = "vehicle_chernobog";
  static constexpr const char* VEHICLE_KEY_BUS = "vehicle_bus";
  static constexpr const char* VEHICLE_KEY_BMW_E34 = "vehicle_bmw_e34";
  static constexpr const char* VEHICLE_KEY_NISSAN_SKYLINE_R34 = "vehicle_nissan_skyline_r34";
  static constexpr const char* VEHICLE_KEY_LIXIANG_L9 = "vehicle_lixiang_l9";
  static constexpr const char* VEHICLE_KEY_TOYOTA_CAMRY = "vehicle_toyota_camry";
  static constexpr const char* VEHICLE_KEY_TOYOTA_SUPRA = "vehicle_toyota_supra";
  static constexpr const char* VEHICLE_KEY_MERC_E63 = "vehicle_merc_e63";
  static constexpr const char* VEHICLE_KEY_FORMULA1 = "vehicle_formula1";
  static constexpr const char* VEHICLE_KEY_DODGE_CHALLENGER = "vehicle_dodge_challenger";
  static constexpr const char* RC_NAME_PRICE_ZAZ = "vehicle_zaz_price";
  static constexpr const char* RC_NAME_PRICE_MOSCVICH = "vehicle_moscvich_price";
  static constexpr const char* RC_NAME_PRICE_BUGGY = "vehicle_buggy_price";
  static constexpr const char* RC_NAME_PRICE_VAZ_2107 = "vehicle_lada_2107_price";
  static constexpr const char* RC_NAME_PRICE_VAZ_2114 = "vehicle_lada_2114_price";
  static constexpr const char* RC_NAME_PRICE_LADA_NIVA = "vehicle_lada_niva_price";
  static constexpr const char* RC_NAME_PRICE_VAZ_2112 = "vehicle_lada_2112_price";
  static constexpr const char* RC_NAME_PRICE_VAZ_PRIORA = "vehicle_lada_priora_price";
  static constexpr const char* RC_NAME_PRICE_YAZ_BUHANKA = "vehicle_yaz_buhanka_price";
  static constexpr const char* RC_NAME_PRICE_GAZ_VOLGA = "vehicle_gaz_volga_price";
  static constexpr const char* RC_NAME_PRICE_LADA_VESTA = "vehicle_lada_vesta_price";
  static constexpr const char* RC_NAME_PRICE_TESLA_CYBERTRACK = "vehicle_tesla_cybertrack_price";
  static constexpr const char* RC_NAME_PRICE_MOSTER_TRACK = "vehicle_moster_track_price";
  static constexpr const char* RC_NAME_PRICE_KAMAZ_MASTER = "vehicle_kamaz_master_price";
  static constexpr const char* RC_NAME_PRICE_LAND_CRUISER = "vehicle_land_cruiser_price";
  static constexpr const char* RC_NAME_PRICE_GELENDWAGEN = "vehicle_gelendwagen_price";
  static constexpr const char* RC_NAME_PRICE_RUMP_BUGGY = "vehicle_rump_buggy_price";
  static constexpr const char* RC_NAME_PRICE_BMW_M3 = "vehicle_bmw_m3_price";
  static constexpr const char* RC_NAME_PRICE_GAZELLE = "vehicle_gazelle_price";
  static constexpr const char* RC_NAME_PRICE_CHERNOBOG = "vehicle_chernobog_price";
  static constexpr const char* RC_NAME_PRICE_BUS = "vehicle_bus_price";
  static constexpr const char* RC_NAME_PRICE_BMW_E34 = "vehicle_bmw_e34_price";
  static constexpr const char* RC_NAME_PRICE_NISSAN_SKYLINE_R34 = "vehicle_nissan_skyline_r34_price";
  static constexpr const char* RC_NAME_PRICE_LIXIANG_L9 = "vehicle_lixiang_l9_price";
  static constexpr const char* RC_NAME_PRICE_TOYOTA_CAMRY = "vehicle_toyota_camry_price";
  static constexpr const char* RC_NAME_PRICE_TOYOTA_SUPRA = "vehicle_toyota_supra_price";
  static constexpr const char* RC_NAME_PRICE_MERC_E63 = "vehicle_merc_e63_price";
  static constexpr const char* RC_NAME_PRICE_FORMULA1 = "vehicle_formula1_price";
  static constexpr const char* RC_NAME_PRICE_DODGE_CHALLENGER = "vehicle_dodge_challenger_price";

  // Players.
  static constexpr int PLAYER_STARTING_MONEY = 500;
  static constexpr int PLAYER_STARTING_CRYSTALS = 100;
  static constexpr int PLAYER_STARTING_CARDS = 0;
  static constexpr const char* PLAYER_NICKNAME_DEFAULT = "";
  static constexpr const char* PLAYER_NICKNAME_PATTERN = R"(^[\w!@#$%&*()_\-+ ]*$)";
  static constexpr int PLAYER_NICKNAME_MAX_LENGTH = 10;
  static constexpr int PLAYER_NICKNAME_MIN_LENGTH = 3;

  // Rewards and prices. These SAVE_KEY names are amounts.
  static constexpr int SAVE_KEY_MONEY_AD = 10000;
  static constexpr int SAVE_KEY_CRYSTALS_AD = 100;
  static constexpr int SAVE_KEY_CRYSTALS_AD_FITTING = 15;
  static constexpr int SAVE_KEY_MONEY_AD_FITTING = 5000;
  static constexpr int SAVE_KEY_CRYSTALS_AD_FITTING_REPAIR = 10;
  static constexpr int GARAGE_MONEY_AFTER_AD = 3000;
  static constexpr int GARAGE_MONEY_AFTER_AD_INTERVAL = 30;
  static constexpr bool GARAGE_MONEY_USE_TIMER = true;
  static constexpr int ELECTRO_STATION_COST = 100;
  static constexpr int GASOLINE_STATION_COST = 100;
  static constexpr int NITRO_STATION_COST = 100;
  // Money or seconds that one crystal replaces.
  static constexpr float EXCHANGE_RATE_SECONDS_TO_CRYSTALS = 20;
  static constexpr float EXCHANGE_RATE_MONEY_TO_CRYSTALS = 25;

  // Times, targets and first settings.
  static constexpr int MISSION_COOLDOWN_IN_SECONDS = 86400;
  static constexpr int QUEST_TARGET_RUMP_BUGGY = 10;
  static constexpr int QUEST_TARGET_GAZELLE = 250;
  static constexpr int QUEST_TARGET_FORMULA1 = 10;
  static constexpr int QUEST_TARGET_CHERNOBOG = 100;
  static constexpr int QUEST_TARGET_BUS = 10;
  static constexpr int DAILY_TIME_ZONE_OFFSET = 3;
  static constexpr int PASSIVE_MODE_SECONDS_OFF_AFTER_LAUNCH = 5;
  static constexpr int PASSIVE_MODE_SECONDS_OFF_AFTER_EXIT_LOWRIDER = 3;
  static constexpr int PASSIVE_MODE_SECONDS_OFF_AFTER_CLOSE_AD = 3;
  static constexpr float DEFAULT_VALUE_VOLUME_MASTER = 0.5f;
  static constexpr float DEFAULT_VALUE_VOLUME_SOUND = 0.5f;
  static constexpr float DEFAULT_VALUE_VOLUME_MUSIC = 0.5f;
  static constexpr bool DEFAULT_DISPLAY_PLAYER_NAMES = true;
  static constexpr float DAMAGE_TRACKER_MULTIPLIER = 1;
  static constexpr float LOWRIDER_GAME_WHEEL_SUSPENSION_RANGE = 0.3f;  // metres that a jump moves a wheel
  static constexpr const char* MISSION_KEY_KNOCK_DOWN_PROPS = "knock_down_props";
  static constexpr const char* MISSION_KEY_TIME_SPEED = "time_speed";
  static constexpr const char* MISSION_KEY_DAMAGE = "damage";
  static constexpr const char* MISSION_KEY_DISTANCE = "distance";
  static constexpr const char* MISSION_KEY_SURVIVE_ON_DERBY_ARENA = "survive_on_derby_arena";

  // Clans.
  static constexpr int CLAN_PRICE_CREATE_IN_CRYSTALS = 1000;
  static constexpr int CLAN_MAX_LENGTH_TAG = 5;
  static constexpr int CLAN_MAX_LENGTH_NAME = 16;
  static constexpr int CLAN_MAX_LENGTH_DESCRIPTION = 300;
  static constexpr int CLAN_DEFAULT_COUNT_MEMBERS = 15;
  static constexpr int CLAN_MEMBERS_PER_LEVEL = 1;
  static constexpr int CLAN_BASE_EXP = 100000;
  static constexpr int CLAN_EXP_STEP = 25000;
  static constexpr int CLAN_EXP_RATIO_CRYSTAL = 100;
  static constexpr int CLAN_EXP_RATIO_MONEY = 1;

  // Layers, and the order of the map's marks.
  static constexpr int LAYER_WORLD = 6;
  static constexpr int LAYER_ONLY_WORLD_COLLISION = 7;
  static constexpr int LAYER_CAR_DETECTION_TRIGGER = 8;
  static constexpr int MINIMAP_PRIORITY_PLAYER = 0;
  static constexpr int MINIMAP_PRIORITY_OTHER_PLAYER = 1;
  static constexpr int MINIMAP_PRIORITY_GAME_EVENTS = 2;
  static constexpr int MINIMAP_PRIORITY_QUESTS = 3;
  static constexpr int MINIMAP_PRIORITY_GAS_STATIONS = 4;
  static constexpr int MINIMAP_PRIORITY_GARAGE_MARKER = 5;
  static constexpr int MINIMAP_PRIORITY_STATIC_OBJECTS = 6;
  static constexpr int PASSIVE_MODE_IGNORE_LAYERS[] = {
      LAYER_CAR_DETECTION_TRIGGER};  // keep their layer in passive mode

  // Leaderboards.
  static constexpr float LEADERBOARD_WRITE_DELAY = 1.1f;
  static constexpr const char* MP_LEADERBOARD_ID_LOWRIDER_GAME = "lowrider";
  static constexpr const char* MP_LEADERBOARD_ID_DRIFT = "drift";
  static std::span<const RoomLeaderboard> MP_LEADERBOARDS();

  // Texts and their formats.
  static constexpr const char* GAME_DATE_FORMAT = "yyyy-MM-dd HH:mm:ss";
  static constexpr const char* BOOL_TRUE = "1";
  static constexpr const char* BOOL_FALSE = "0";
  static constexpr const char* STRING_FORMAT_NUMBER = "#,##0";
  static constexpr const char* STRING_FORMAT_SEPARATOR = " ";
  static constexpr const char* Glyk_SYMBOL_DASH = "—";
  static constexpr const char* Glyk_TAG_EMOJI_MONEY = "<sprite name=Soft>";
  static constexpr const char* DITHER_SHADER_NAME = "Mobile/Dither";
  static inline const engine::NumberStyle STRING_NUMBER_FORMAT_INFO{".", STRING_FORMAT_SEPARATOR};
  static constexpr const char* PLATFORM_NAME_DISCORD = "Discord";
  static constexpr const char* PLATFORM_NAME_TELEGRAM = "Telegram";

  // What materials and their overrides are called in shaders.
  static constexpr const char* SHADER_PROPERTIES_MAINTEX_TILING_OFFSET = "_MainTex_ST";
  static constexpr const char* SHADER_PROPERTIES_LIGHT_EMMISION = "_EmissionForce";
  static constexpr const char* SHADER_PROPERTIES_COLOR_EMMISION = "_EmissionColor";
  static constexpr const char* SHADER_PROPERTIES_COLOR = "_Color";
  // Materials that stay as they are on a car that turns see-through: those whose name contains one of these.
  static constexpr const char* DITHER_IGNORE_MATERIALS_LIST[] = {"Glass", "Window", "Roboto", "Glyk"};

  // Colours that mark states in the interface.
  static constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_INSTALLED{1, 1, 1, 1};
  static constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_CHANGE{0.36f, 0.81f, 1, 1};
  static constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_MONEY{0.28f, 0.84f, 0.28f, 1};
  static constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_CRYSTALS{1, 0.72f, 0.24f, 1};
  static constexpr engine::Color VEHICLE_SELECTION_BUTTON_FRAME_COLOR_SELECTED_PURCHASED{1, 1, 1, 1};
  static constexpr engine::Color VEHICLE_SELECTION_BUTTON_FRAME_COLOR_SELECTED_PREVIEW{0.28f, 0.84f, 0.28f, 1};
  static constexpr engine::Color DAILY_COLOR_LOCK{1, 1, 1, 1};
  static constexpr engine::Color DAILY_COLOR_COLLECTED{0.4f, 0.71f, 1, 1};
  static constexpr engine::Color DAILY_COLOR_AVAILABLE{1, 0.73f, 0.1f, 1};
  static constexpr engine::Color MINIMAP_PLAYER_ICON_COLOR{1, 0.64f, 0.3f, 1};
  static constexpr engine::Color MINIMAP_OTHER_PLAYER_ICON_COLOR{0.43f, 1, 0.42f, 1};

  // Content: addresses of templates, pictures and assets, and labels of what is loaded together.
  static constexpr const char* RESOURCES_NAME_MINIMAP_AGENT_GRAPHICS = "level/minimap_agent";
  static constexpr const char* RESOURCES_NAME_MINIMAP_LIST_ITEM_AGENT = "level/minimap_list_item";
  static constexpr const char* RESOURCES_NAME_FITTING_REPAIR = "level/Canvas_Fitting_Repair";
  static constexpr const char* RESOURCES_NAME_FITTING_FUEL = "level/Canvas_Fitting_Fuel";
  static constexpr const char* RESOURCES_NAME_SCENE_GARAGE = "scenes/garage";
  static constexpr const char* RESOURCES_NAME_LEVEL_ROOM_MANAGER = "LevelRoomManager";
  static constexpr const char* RESOURCES_NAME_LOADER_SETTINGS = "LoaderSettings";
  static constexpr const char* RESOURCE_NAME_SINGLE_MODE_CONGIG = "ModeConfig - Singleplayer";
  static constexpr const char* RESOURCE_NAME_MULTIPLAYER_MODE_CONGIG = "ModeConfig - Multiplayer";
  static constexpr const char* RESOURCES_NAME_CONTAINER_VEHICLES =
      "Assets/_Project/Zid/_Bundles/Vehicles/_Shared/_VehiclesContainer 0.asset";
  static constexpr const char* RESOURCES_NAME_VEHICLES_POLICE_FLASHING_LIGHTS = "vehicles/police_flashing_lights";
  static constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_CANVAS = "level/lowrider_game";
  static constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_CANVAS_MOBILE_INPUT = "level/lowrider_game_mobile";
  static constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_ITEM = "level/lowrider_game_item";
  static constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_NICA = "characters/nica";
  static constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_ANDY = "characters/andy";
  static constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_BEGIJONI = "characters/begijioni";
  static constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_BOATSWAIN = "characters/boatswain";
  static constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_MARIA_Teresa = "characters/maria_teresa";
  static constexpr const char* RESOURCES_NAME_Glyk_SETTINGS = "ui/text_settings";
  static constexpr const char* RESOURCES_NAME_Glyk_DEFAULT_FONT = "ui/default_font";
  static constexpr const char* RESOURCES_LABEL_PRELOAD = "Preload";
  static constexpr const char* RESOURCES_LABEL_LOADER_PACK = "LoaderPack";
  static constexpr const char* RESOURCES_LABEL_BACKGROUND_LOADING = "BackgroundLoading";
  static constexpr const char* RESOURCES_LABEL_TUNING = "Tuning";
  static constexpr const char* RESOURCES_NAME_Glyk_GRADIENTS[] = {"Currency Hard", "Currency Soft", "Currency Gray"};
};

}  // namespace Drav::Constants

namespace Drav {
using Constants::GameConstants;
}
