/*
 * Names pieces of content with compile-time strings, so that code can refer to a constant instead
 * of repeating the text. Each string passes through the _inContent literal suffix, which has to
 * work in constant expressions because the constants are constexpr. They are inline, so including
 * the header in several source files still gives the program a single definition of each. The
 * constants hold no state and need no order of calls.
 */
#pragma once
// Addresses of templates, pictures and assets in content, and labels of what is loaded together.

#include "engine/core/in_content.h"

namespace Drav::GameConstants {

// Content: addresses of templates, pictures and assets, and labels of what is loaded together.
inline constexpr const char* RESOURCES_NAME_MINIMAP_AGENT_GRAPHICS = "level/minimap_agent"_inContent;
inline constexpr const char* RESOURCES_NAME_MINIMAP_LIST_ITEM_AGENT = "level/minimap_list_item"_inContent;
inline constexpr const char* RESOURCES_NAME_FITTING_REPAIR = "level/Canvas_Fitting_Repair"_inContent;
inline constexpr const char* RESOURCES_NAME_FITTING_FUEL = "level/Canvas_Fitting_Fuel"_inContent;
inline constexpr const char* RESOURCES_NAME_SCENE_GARAGE = "scenes/garage"_inContent;
// The text carries the meaning, not the constant's name: these two have no folder prefix, while
// their neighbours start with "level/" or "scenes/", so a prefix can't be assumed when building or
// comparing addresses.
inline constexpr const char* RESOURCES_NAME_LEVEL_ROOM_MANAGER = "LevelRoomManager"_inContent;
inline constexpr const char* RESOURCES_NAME_LOADER_SETTINGS = "LoaderSettings"_inContent;
inline constexpr const char* RESOURCE_NAME_SINGLE_MODE_CONGIG = "ModeConfig - Singleplayer"_inContent;
inline constexpr const char* RESOURCE_NAME_MULTIPLAYER_MODE_CONGIG = "ModeConfig - Multiplayer"_inContent;
// A full asset path with its extension, unlike the short addresses around it. The space before the
// 0 is part of the text.
inline constexpr const char* RESOURCES_NAME_CONTAINER_VEHICLES =
    "Assets/_Project/Zid/_Bundles/Vehicles/_Shared/_VehiclesContainer 0.asset"_inContent;
inline constexpr const char* RESOURCES_NAME_VEHICLES_POLICE_FLASHING_LIGHTS =
    "vehicles/police_flashing_lights"_inContent;
inline constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_CANVAS = "level/lowrider_game"_inContent;
inline constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_CANVAS_MOBILE_INPUT = "level/lowrider_game_mobile"_inContent;
inline constexpr const char* RESOURCE_NAME_LOWRIDER_GAME_ITEM = "level/lowrider_game_item"_inContent;
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_NICA = "characters/nica"_inContent;
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_ANDY = "characters/andy"_inContent;
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_BEGIJONI = "characters/begijioni"_inContent;
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_BOATSWAIN = "characters/boatswain"_inContent;
inline constexpr const char* RESOURCES_NAME_SPRITE_CHARACTER_MARIA_Teresa = "characters/maria_teresa"_inContent;
inline constexpr const char* RESOURCES_NAME_Glyk_SETTINGS = "ui/text_settings"_inContent;
inline constexpr const char* RESOURCES_NAME_Glyk_DEFAULT_FONT = "ui/default_font"_inContent;
// Labels have the same type as addresses, const char*, so the compiler won't notice one passed in
// place of the other.
inline constexpr const char* RESOURCES_LABEL_PRELOAD = "Preload"_inContent;
inline constexpr const char* RESOURCES_LABEL_LOADER_PACK = "LoaderPack"_inContent;
inline constexpr const char* RESOURCES_LABEL_BACKGROUND_LOADING = "BackgroundLoading"_inContent;
inline constexpr const char* RESOURCES_LABEL_TUNING = "Tuning"_inContent;
// Position matters to code that picks by index: 0 is "Currency Hard", 1 "Currency Soft", 2
// "Currency Gray". The length comes from the initialisers, so append new entries to keep the
// existing indices.
inline constexpr const char* RESOURCES_NAME_Glyk_GRADIENTS[] = {"Currency Hard"_inContent, "Currency Soft"_inContent,
                                                                "Currency Gray"_inContent};

}  // namespace Drav::GameConstants
