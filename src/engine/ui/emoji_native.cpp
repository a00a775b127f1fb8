#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>

#include "engine/ui/emoji.h"

namespace engine::ui {

// Its pictures have one size only.
static FT_Face EmojiFont() {
  static const FT_Face font = []() -> FT_Face {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library) ||
        FT_New_Face(library, "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf", 0, &face) || FT_Select_Size(face, 0))
      return nullptr;
    return face;
  }();
  return font;
}

static bool Load(char32_t character, FT_Int32 how) {
  return EmojiFont() && !FT_Load_Char(EmojiFont(), character, FT_LOAD_COLOR | how);
}

bool HasEmoji(char32_t character) { return EmojiFont() && FT_Get_Char_Index(EmojiFont(), character); }

float EmojiAdvance(char32_t character) {
  if (!Load(character, FT_LOAD_BITMAP_METRICS_ONLY)) return 0;
  return float(EmojiFont()->glyph->advance.x) / 64 / float(EmojiFont()->size->metrics.x_ppem);
}

GlyphPixels DrawEmoji(char32_t character, float size, int) {
  if (!Load(character, 0)) return {};
  const FT_GlyphSlot slot = EmojiFont()->glyph;
  const FT_Bitmap& drawn = slot->bitmap;
  if (drawn.pixel_mode != FT_PIXEL_MODE_BGRA) return {};
  const float scale = size / float(EmojiFont()->size->metrics.x_ppem);
  GlyphPixels glyph{.Left = std::round(float(slot->bitmap_left) * scale),
                    .Top = std::round(float(slot->bitmap_top) * scale),
                    .Coloured = true};
  const int width = int(std::ceil(float(drawn.width) * scale)), height = int(std::ceil(float(drawn.rows) * scale));
  glyph.Bitmap = {width, height, {}};
  // Each pixel is the mean of those that it stands for.
  auto edge = [](int at, int count, unsigned all) { return at * int(all) / count; };
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const int top = edge(y, height, drawn.rows), bottom = std::max(top + 1, edge(y + 1, height, drawn.rows));
      const int left = edge(x, width, drawn.width), right = std::max(left + 1, edge(x + 1, width, drawn.width));
      uint32_t sum[4] = {};
      for (int row = top; row < bottom; ++row)
        for (int column = left; column < right; ++column)
          for (int c = 0; c < 4; ++c) sum[c] += drawn.buffer[row * drawn.pitch + column * 4 + c];
      const uint32_t count = uint32_t((bottom - top) * (right - left));
      const auto [blue, green, red, alpha] = sum;
      glyph.Bitmap.Pixels.push_back(alpha / count << 24 | blue / count << 16 | green / count << 8 | red / count);
    }
  return glyph;
}

}  // namespace engine::ui
