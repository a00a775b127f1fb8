#include "vehicle/lettering.h"

#include "engine/text/unicode.h"
#include "engine/ui/fonts.h"
#include "engine/ui/theme.h"

namespace Drav::VehicleManagment {

using namespace engine;

static void StampGlyph(Image& image, const ui::Glyph& glyph, int left, int top, const Color& color) {
  const ui::Tile& tile = glyph.Tile;
  const auto& pages = ui::atlas.Pages();
  if (tile.Width == 0 || tile.Page >= pages.size()) return;
  const float ink[3] = {color.r * 255, color.g * 255, color.b * 255};
  for (int y = 0; y < tile.Height; ++y)
    for (int x = 0; x < tile.Width; ++x) {
      int px = left + x, py = top + y;
      if (px < 0 || py < 0 || px >= image.Width || py >= image.Height) continue;
      float share = float(pages[tile.Page]->Pixels[size_t(tile.Y + y) * ui::Atlas::Side + tile.X + size_t(x)] >> 24) /
                    255 * color.a;
      uint8_t* pixel = image.At(px, py);
      for (int c = 0; c < 3; ++c) pixel[c] = uint8_t(Lerp(float(pixel[c]), ink[c], share) + 0.5f);
      pixel[3] = uint8_t(std::max(float(pixel[3]), share * 255));
    }
}

void WriteWords(Image& image, std::string_view words, Vec2 middle, float height, float width, const Color& color) {
  constexpr int heaviest = 2;
  constexpr float capitals = 0.72f;  // of the font's size
  if (ui::FontCount() <= heaviest || words.empty()) return;
  std::u32string text = Characters(words);
  constexpr char32_t firstSign = 0xE000;
  if (text[0] >= firstSign) {
    const ui::Glyph& glyph = ui::GetGlyph(ui::theme.IconFont, text[0], height, 0, false);
    return StampGlyph(image, glyph, int(middle.x) - glyph.Tile.Width / 2, int(middle.y) - glyph.Tile.Height / 2, color);
  }
  float wide = 0;
  for (char32_t c : text) wide += ui::Advance(ui::FontWith(heaviest, c), c);
  float size = std::min(height / capitals, width / std::max(wide, 0.01f));
  float pen = middle.x - wide * size / 2, line = middle.y + size * capitals / 2;
  for (char32_t c : text) {
    int font = ui::FontWith(heaviest, c);
    const ui::Glyph& glyph = ui::GetGlyph(font, c, size, 0, false);
    StampGlyph(image, glyph, int(std::lround(pen + glyph.Left)), int(std::lround(line - glyph.Top)), color);
    pen += ui::Advance(font, c) * size;
  }
}

}  // namespace Drav::VehicleManagment
