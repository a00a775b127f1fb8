#pragma once
// Letters that no font of the theme has, such as the emoji in a chat. The page lets the browser draw them with the
// fonts of the device, and the desktop takes Debian's emoji font, if it is installed.
#include "engine/ui/fonts.h"

namespace engine::ui {

bool HasEmoji(char32_t character);
float EmojiAdvance(char32_t character);  // in parts of the font size
GlyphPixels DrawEmoji(char32_t character, float size, int shift);

}  // namespace engine::ui
