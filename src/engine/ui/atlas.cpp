#include "engine/ui/atlas.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/render/device.h"

namespace engine::ui {

Atlas atlas;

Atlas::Atlas() = default;
Atlas::~Atlas() = default;

Texture* Atlas::Page(size_t number) const { return number < m_Pages.size() ? m_Pages[number].get() : nullptr; }

void Atlas::ClearIfUnfit() {
  if (!m_Pages.empty() && !m_Full && m_HasGraphics == device.Ready()) return;
  m_Pages.clear();
  m_Shelves.clear();
  m_Bottoms.clear();
  m_Full = false;
  ++m_Generation;
  AddPage();
}

void Atlas::AddPage() {
  m_Pages.push_back(Texture::Create(Side, Side));
  m_Bottoms.push_back(0);
  if (m_Pages.size() > 1) return;
  m_HasGraphics = device.Ready();
  constexpr int plain = 4;  // plain areas draw from this corner
  m_Pages[0]->Update(0, 0, plain, plain, std::vector<uint32_t>(plain * plain, ~0u).data());
  m_Bottoms[0] = plain;
}

// With a clear rim: a new page holds whatever was in the card's memory.
static void CopyToPage(Texture& page, const Bitmap& bitmap, const Tile& tile) {
  const int left = std::max(0, tile.X - 1), right = std::min(Atlas::Side, tile.X + tile.Width + 1);
  const int top = std::max(0, tile.Y - 1), bottom = std::min(Atlas::Side, tile.Y + tile.Height + 1);
  const int width = right - left;
  std::vector<uint32_t> pixels(size_t(width * (bottom - top)));
  for (int y = 0; y < bitmap.Height; ++y)
    std::copy_n(bitmap.Pixels.begin() + y * bitmap.Width, bitmap.Width,
                pixels.begin() + (tile.Y - top + y) * width + tile.X - left);
  page.Update(left, top, width, bottom - top, pixels.data());
}

Tile Atlas::Add(const Bitmap& bitmap) {
  const int width = bitmap.Width, height = bitmap.Height;
  if (width <= 0 || height <= 0) return {};
  if (width > Side || height > Side) {
    LogError("a picture of {} x {} pixels is too large for the interface", width, height);
    return {};
  }
  if (m_Pages.empty()) AddPage();
  // A gap of one pixel keeps neighbours apart when pictures are drawn smaller or turned.
  int room = height + 1;
  auto shelf = std::ranges::find_if(m_Shelves, [&](const Shelf& s) {
    return s.Used + width <= Side && room <= s.Height && s.Height <= room + room / 4 + 4;
  });
  if (shelf == m_Shelves.end()) {
    int shelfHeight = room <= 64 ? (room + 3) / 4 * 4 : room;
    size_t page = 0;
    while (page < m_Pages.size() && m_Bottoms[page] + shelfHeight > Side) ++page;
    if (page == PageLimit) {
      m_Full = true;  // the next frame starts with an empty atlas
      return {};
    }
    if (page == m_Pages.size()) AddPage();
    m_Shelves.push_back({int(page), m_Bottoms[page], shelfHeight, 0});
    m_Bottoms[page] += shelfHeight;
    shelf = m_Shelves.end() - 1;
  }

  Tile tile{uint16_t(shelf->Used), uint16_t(shelf->Y), uint16_t(width), uint16_t(height), uint16_t(shelf->Page)};
  shelf->Used += width + 1;
  if (m_HasGraphics) CopyToPage(*m_Pages[tile.Page], bitmap, tile);
  return tile;
}

}  // namespace engine::ui
