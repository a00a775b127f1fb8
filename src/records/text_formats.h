#pragma once
// How dates, numbers and signs are written.
#include "engine/text/culture.h"

namespace Drav::GameConstants {

inline constexpr const char* GAME_DATE_FORMAT = "yyyy-MM-dd HH:mm:ss";
inline constexpr const char* BOOL_TRUE = "1";
inline constexpr const char* BOOL_FALSE = "0";
inline constexpr const char* STRING_FORMAT_NUMBER = "#,##0";
inline constexpr const char* STRING_FORMAT_SEPARATOR = " ";
inline constexpr const char* Glyk_SYMBOL_DASH = "—";
inline constexpr const char* Glyk_TAG_EMOJI_MONEY = "<sprite name=Soft>";
inline const engine::NumberStyle STRING_NUMBER_FORMAT_INFO{".", STRING_FORMAT_SEPARATOR};

}  // namespace Drav::GameConstants
