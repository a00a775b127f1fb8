#pragma once
// The kinds of daily missions, as saves and remote settings call them.

namespace Drav::GameConstants {

inline constexpr const char* MISSION_KEY_KNOCK_DOWN_PROPS = "knock_down_props";
inline constexpr const char* MISSION_KEY_TIME_SPEED = "time_speed";
inline constexpr const char* MISSION_KEY_DAMAGE = "damage";
inline constexpr const char* MISSION_KEY_DISTANCE = "distance";
inline constexpr const char* MISSION_KEY_SURVIVE_ON_DERBY_ARENA = "survive_on_derby_arena";

}  // namespace Drav::GameConstants
