#include "engine/ui/fonts.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "engine/core/log.h"
#include "engine/ui/emoji.h"

namespace engine::ui {

namespace {

struct FontFile {
  std::string Path;
  FT_Face Face = nullptr;
  float Size = 0;
  bool Fallback = false;
  std::unordered_map<char32_t, float> Advances;
};

struct FontStore {
  FT_Library Library = nullptr;
  std::vector<FontFile> Fonts;
  std::unordered_map<uint64_t, Glyph> Glyphs;
  uint32_t Generation = 0;
};
FontStore& Fonts() {
  static FontStore store;
  return store;
}

}  // namespace

int AddFont(const std::string& file, bool fallback) {
  FontStore& store = Fonts();
  if (!store.Library && FT_Init_FreeType(&store.Library)) {
    LogError("the font library doesn't start");
    return -1;
  }
  if (auto known = std::ranges::find(store.Fonts, file, &FontFile::Path); known != store.Fonts.end()) {
    known->Fallback |= fallback;
    return int(known - store.Fonts.begin());
  }
  FontFile font;
  font.Path = file;
  font.Fallback = fallback;
  if (FT_New_Face(store.Library, file.c_str(), 0, &font.Face)) {
    LogError("can't read the font {}", file);
    return -1;
  }
  store.Fonts.push_back(std::move(font));
  return int(store.Fonts.size()) - 1;
}

int FontCount() { return int(Fonts().Fonts.size()); }

int FontWith(int font, char32_t character) {
  constexpr char32_t firstEmoji = 0x1F000;  // some fonts have a few of them, in black
  if (character >= firstEmoji && HasEmoji(character)) return EmojiFontNumber;
  auto& fonts = Fonts().Fonts;
  if (font < 0 || font >= int(fonts.size()) || FT_Get_Char_Index(fonts[size_t(font)].Face, character)) return font;
  for (size_t i = 0; i < fonts.size(); ++i)
    if (fonts[i].Fallback && FT_Get_Char_Index(fonts[i].Face, character)) return int(i);
  return HasEmoji(character) ? EmojiFontNumber : font;
}

float Advance(int font, char32_t character) {
  if (font == EmojiFontNumber) return EmojiAdvance(character);
  auto& fonts = Fonts().Fonts;
  if (font < 0 || font >= int(fonts.size())) return 0.5f;
  FontFile& file = fonts[size_t(font)];
  auto [entry, isNew] = file.Advances.try_emplace(character, 0.f);
  if (isNew) {
    FT_Load_Char(file.Face, character, FT_LOAD_NO_SCALE);
    entry->second = float(file.Face->glyph->advance.x) / float(file.Face->units_per_EM);
  }
  return entry->second;
}

// Quarters of a pixel are as fine as the eye sees.
static uint64_t InQuarters(float size) { return uint64_t(std::lround(size * 4)); }

GlyphPixels DrawGlyph(int font, char32_t character, float size, int shift, bool slanted) {
  if (font == EmojiFontNumber) return DrawEmoji(character, size, shift);
  if (font < 0 || font >= FontCount()) return {};
  FontFile& file = Fonts().Fonts[size_t(font)];
  if (file.Size != float(InQuarters(size))) {
    FT_Set_Char_Size(file.Face, 0, FT_F26Dot6(InQuarters(size) * 16), 72, 72);
    file.Size = float(InQuarters(size));
  }
  if (FT_Load_Char(file.Face, character, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT)) return {};
  FT_GlyphSlot slot = file.Face->glyph;
  if (slanted) {
    FT_Matrix slant{0x10000, 0x3800, 0, 0x10000};
    FT_Outline_Transform(&slot->outline, &slant);
  }
  FT_Outline_Translate(&slot->outline, shift * 16, 0);
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return {};
  const FT_Bitmap& drawn = slot->bitmap;
  GlyphPixels glyph{{int(drawn.width), int(drawn.rows), {}}, float(slot->bitmap_left), float(slot->bitmap_top)};
  glyph.Bitmap.Pixels.reserve(size_t(drawn.width) * drawn.rows);
  for (int y = 0; y < glyph.Bitmap.Height; ++y)
    for (int x = 0; x < glyph.Bitmap.Width; ++x)
      glyph.Bitmap.Pixels.push_back(0x01010101u * drawn.buffer[y * drawn.pitch + x]);
  return glyph;
}

const Glyph& GetGlyph(int font, char32_t character, float size, int shift, bool slanted) {
  static const Glyph none;
  FontStore& store = Fonts();
  if (font != EmojiFontNumber && (font < 0 || font >= FontCount())) return none;
  if (std::exchange(store.Generation, atlas.Generation()) != atlas.Generation()) store.Glyphs.clear();
  uint64_t key =
      uint64_t(character) << 32 | InQuarters(size) << 12 | uint64_t(font) << 4 | uint64_t(shift) << 1 | slanted;
  auto [entry, isNew] = store.Glyphs.try_emplace(key);
  if (!isNew) return entry->second;
  const GlyphPixels drawn = DrawGlyph(font, character, size, shift, slanted);
  return entry->second = {atlas.Add(drawn.Bitmap), drawn.Left, drawn.Top, drawn.Coloured};
}

}  // namespace engine::ui
