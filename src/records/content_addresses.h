#pragma once
// Addresses of templates, pictures and assets in content, and labels of what is loaded together.

namespace Drav::GameConstants {

// Content: addresses of templates, pictures and assets, and labels of what is loaded together.
inline constexpr const char* RESOURCES_NAME_MINIMAP_AGENT_GRAPHICS = "level/minimap_agent";
inline constexpr const char* RESOURCES_NAME_MINIMAP_LIST_ITEM_AGENT = "level/minimap_list_item";
inline constexpr const char* RESOURCES_NAME_SCENE_GARAGE = "scenes/garage";
inline constexpr const char* RESOURCES_NAME_LEVEL_ROOM_MANAGER = "LevelRoomManager";
inline constexpr const char* RESOURCES_NAME_LOADER_SETTINGS = "LoaderSettings";
inline constexpr const char* RESOURCE_NAME_SINGLE_MODE_CONGIG = "ModeConfig - Singleplayer";
inline constexpr const char* RESOURCE_NAME_MULTIPLAYER_MODE_CONGIG = "ModeConfig - Multiplayer";
inline constexpr const char* RESOURCES_NAME_CONTAINER_VEHICLES =
    "Assets/_Project/Zid/_Bundles/Vehicles/_Shared/_VehiclesContainer 0.asset";
inline constexpr const char* RESOURCES_NAME_VEHICLES_POLICE_FLASHING_LIGHTS = "vehicles/police_flashing_lights";
inline constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_CANVAS = "level/lowrider_game";
inline constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_CANVAS_MOBILE_INPUT = "level/lowrider_game_mobile";
inline constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_ITEM = "level/lowrider_game_item";
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_NICA = "characters/nica";
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_ANDY = "characters/andy";
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_BEGIJONI = "characters/begijioni";
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_BOATSWAIN = "characters/boatswain";
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_MARIA_Teresa = "characters/maria_teresa";
inline constexpr const char* RESOURCES_NAME_Glyk_SETTINGS = "ui/text_settings";
inline constexpr const char* RESOURCES_NAME_Glyk_DEFAULT_FONT = "ui/default_font";
inline constexpr const char* RESOURCES_LABEL_PRELOAD = "Preload";
inline constexpr const char* RESOURCES_LABEL_LOADER_PACK = "LoaderPack";
inline constexpr const char* RESOURCES_LABEL_BACKGROUND_LOADING = "BackgroundLoading";
inline constexpr const char* RESOURCES_LABEL_TUNING = "Tuning";
inline constexpr const char* RESOURCES_NAME_Glyk_GRADIENTS[] = {"Currency Hard", "Currency Soft", "Currency Gray"};

}  // namespace Drav::GameConstants
