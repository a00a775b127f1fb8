/*
 * Draws a line of text, or a single icon, into an image around a given middle. WriteWords measures
 * the text, picks the largest size that fits both height and width, and stamps one glyph after
 * another, blending each into the pixels that are there.
 */
#include "vehicle/lettering.h"

#include "engine/text/unicode.h"
#include "engine/ui/fonts.h"
#include "engine/ui/theme.h"

namespace Drav::VehicleManagment {

using namespace engine;

static void StampGlyph(Image& image, const ui::Bitmap& glyph, int left, int top, const Color& color) {
  const float ink[3] = {color.r * 255, color.g * 255, color.b * 255};
  for (int y = 0; y < glyph.Height; ++y)
    for (int x = 0; x < glyph.Width; ++x) {
      int px = left + x, py = top + y;
      if (px < 0 || py < 0 || px >= image.Width || py >= image.Height) continue;
      // The glyph's coverage is in the top byte of each pixel; the colour's own alpha weakens it.
      float share = float(glyph.Pixels[size_t(y * glyph.Width + x)] >> 24) / 255 * color.a;
      uint8_t* pixel = image.At(px, py);
      for (int c = 0; c < 3; ++c) pixel[c] = uint8_t(Lerp(float(pixel[c]), ink[c], share) + 0.5f);
      // Takes the larger alpha, so soft edges never make a covered pixel more transparent.
      pixel[3] = uint8_t(std::max(float(pixel[3]), share * 255));
    }
}

void WriteWords(Image& image, std::string_view words, Vec2 middle, float height, float width, const Color& color) {
  constexpr int heaviest = 2;
  constexpr float capitals = 0.72f;  // of the font's size
  if (ui::FontCount() <= heaviest || words.empty()) return;
  std::u32string text = Characters(words);
  // Unicode's private use area begins here, where icon fonts keep their signs. Only the first
  // character is drawn then, and the width is ignored.
  constexpr char32_t firstSign = 0xE000;
  if (text[0] >= firstSign) {
    const ui::Bitmap sign = ui::DrawGlyph(ui::theme.IconFont, text[0], height).Bitmap;
    return StampGlyph(image, sign, int(middle.x) - sign.Width / 2, int(middle.y) - sign.Height / 2, color);
  }
  float wide = 0;
  for (char32_t c : text) wide += ui::Advance(ui::FontWith(heaviest, c), c);
  // For a height of 72 the size would be 100, but a text 4 units wide in a width of 200 allows
  // only 50, so 50 is used.
  float size = std::min(height / capitals, width / std::max(wide, 0.01f));
  // The baseline lies half a capital's height below the middle, as y grows downwards.
  float pen = middle.x - wide * size / 2, line = middle.y + size * capitals / 2;
  for (char32_t c : text) {
    int font = ui::FontWith(heaviest, c);
    const ui::GlyphPixels glyph = ui::DrawGlyph(font, c, size);
    // Only the place of the stamp is rounded; the pen keeps its fraction, so errors don't add up
    // along the line.
    StampGlyph(image, glyph.Bitmap, int(std::lround(pen + glyph.Left)), int(std::lround(line - glyph.Top)), color);
    pen += ui::Advance(font, c) * size;
  }
}

}  // namespace Drav::VehicleManagment
