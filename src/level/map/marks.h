#pragma once
// The order and the colours of the marks on the map.
#include "engine/math/vector.h"

namespace Drav::GameConstants {

inline constexpr int MINIMAP_PRIORITY_PLAYER = 0;
inline constexpr int MINIMAP_PRIORITY_OTHER_PLAYER = 1;
inline constexpr int MINIMAP_PRIORITY_GAME_EVENTS = 2;
inline constexpr int MINIMAP_PRIORITY_QUESTS = 3;
inline constexpr int MINIMAP_PRIORITY_GAS_STATIONS = 4;
inline constexpr int MINIMAP_PRIORITY_GARAGE_MARKER = 5;
inline constexpr int MINIMAP_PRIORITY_STATIC_OBJECTS = 6;
inline constexpr engine::Color MINIMAP_PLAYER_ICON_COLOR{1, 0.64f, 0.3f, 1};
inline constexpr engine::Color MINIMAP_OTHER_PLAYER_ICON_COLOR{0.43f, 1, 0.42f, 1};

}  // namespace Drav::GameConstants
