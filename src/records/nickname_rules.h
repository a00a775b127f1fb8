#pragma once
// The rules for players' names.

namespace Drav::GameConstants {

inline constexpr const char* PLAYER_NICKNAME_DEFAULT = "";
inline constexpr const char* PLAYER_NICKNAME_PATTERN = R"(^[\w!@#$%&*()_\-+ ]*$)";
inline constexpr int PLAYER_NICKNAME_MAX_LENGTH = 10;
inline constexpr int PLAYER_NICKNAME_MIN_LENGTH = 3;

}  // namespace Drav::GameConstants
