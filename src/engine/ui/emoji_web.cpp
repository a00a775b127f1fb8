// web/page/letters.js is the other half.
#include <emscripten.h>

#include <cstdlib>
#include <cstring>
#include <memory>

#include "engine/ui/emoji.h"

// clang-format off
EM_JS(double, PageLetterAdvance, (int character), { return Module.page.letters.advance(character); });
EM_JS(uint8_t*, PageDrawLetter, (int character, double size, double shift, int* box), {
  const { width, height, left, top, pixels } = Module.page.letters.draw(character, size, shift);
  const copy = _malloc(pixels.length + 1);
  HEAPU8.set(pixels, copy);
  HEAP32.set([width, height, left, top], box >> 2);
  return copy;
});
// clang-format on

namespace engine::ui {

bool HasEmoji(char32_t) { return true; }  // the browser draws something for each

float EmojiAdvance(char32_t character) { return float(PageLetterAdvance(int(character))); }

GlyphPixels DrawEmoji(char32_t character, float size, int shift) {
  int box[4] = {};
  const std::unique_ptr<uint8_t, decltype(&std::free)> drawn(
      PageDrawLetter(int(character), double(size), shift / 4., box), &std::free);
  const auto [width, height, left, top] = box;
  GlyphPixels glyph{{width, height, {}}, float(left), float(top)};
  glyph.Bitmap.Pixels.resize(size_t(width) * size_t(height));
  std::memcpy(glyph.Bitmap.Pixels.data(), drawn.get(), glyph.Bitmap.Pixels.size() * 4);
  for (uint32_t& pixel : glyph.Bitmap.Pixels) {
    const uint32_t red = pixel & 255, green = pixel >> 8 & 255, blue = pixel >> 16 & 255, alpha = pixel >> 24;
    glyph.Coloured |= alpha && (red != 255 || green != 255 || blue != 255);  // letters come in white
    pixel = alpha << 24 | blue * alpha / 255 << 16 | green * alpha / 255 << 8 | red * alpha / 255;
  }
  return glyph;
}

}  // namespace engine::ui
