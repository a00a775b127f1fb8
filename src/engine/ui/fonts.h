#pragma once
// Glyphs of the theme's font files, drawn into the atlas at their final size.
#include <string>

#include "engine/ui/atlas.h"

namespace engine::ui {

struct Glyph {
  ui::Tile Tile;
  float Left = 0, Top = 0;  // pixels from the pen to the upper left corner, up
  bool Coloured = false;    // in its own colours, as emoji are
};

// Fonts have numbers in the order they were added; a file that was added before keeps its own. A glyph that a font
// lacks comes from the first fallback that has it.
int AddFont(const std::string& file, bool fallback = false);  // -1 and an error in the log when it can't be read
int FontCount();

constexpr int EmojiFontNumber = 127;  // has what the files lack

// A font that really has this character: `font` itself, a fallback, that of the emoji, or `font` again when none has
// it.
int FontWith(int font, char32_t character);
float Advance(int font, char32_t character);  // in parts of the font size

// `size` in pixels; `shift` in quarters of a pixel to the right, without which narrow spaces vanish in small text.
const Glyph& GetGlyph(int font, char32_t character, float size, int shift, bool slanted);

struct GlyphPixels {
  ui::Bitmap Bitmap;
  float Left = 0, Top = 0;
  bool Coloured = false;
};
GlyphPixels DrawGlyph(int font, char32_t character, float size, int shift = 0, bool slanted = false);  // not kept

}  // namespace engine::ui
