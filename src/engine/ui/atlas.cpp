#include "engine/ui/atlas.h"

#include <algorithm>

#include "engine/core/log.h"

namespace engine::ui {

Atlas atlas;

Atlas::Atlas() { Clear(); }

void Atlas::Clear() {
  m_Pages.clear();
  m_Shelves.clear();
  m_Bottoms.clear();
  m_Full = false;
  ++m_Generation;
  m_Pages.push_back(std::make_unique<Page>());
  m_Bottoms.push_back(4);
  for (int y = 0; y < 4; ++y) std::fill_n(m_Pages[0]->Pixels.begin() + y * Side, 4, ~0u);  // plain areas draw from here
}

Tile Atlas::Add(const Bitmap& bitmap) { return Add(bitmap.Width, bitmap.Height, bitmap.Pixels.data()); }

Tile Atlas::Add(int width, int height, const uint32_t* pixels) {
  if (width <= 0 || height <= 0) return {};
  if (width > Side || height > Side) {
    LogError("a picture of {} x {} pixels is too large for the interface", width, height);
    return {};
  }
  // A gap of one pixel keeps neighbours apart when pictures are drawn smaller or turned.
  int room = height + 1;
  auto shelf = std::ranges::find_if(m_Shelves, [&](const Shelf& s) {
    return s.Used + width <= Side && room <= s.Height && s.Height <= room + room / 4 + 4;
  });
  if (shelf == m_Shelves.end()) {
    int shelfHeight = room <= 64 ? (room + 3) / 4 * 4 : room;
    size_t page = 0;
    while (page < m_Pages.size() && m_Bottoms[page] + height > Side) ++page;
    if (page == m_Pages.size()) {
      if (m_Pages.size() == PageLimit) {
        m_Full = true;  // the next frame starts with an empty atlas
        return {};
      }
      m_Pages.push_back(std::make_unique<Page>());
      m_Bottoms.push_back(0);
    }
    m_Shelves.push_back({int(page), m_Bottoms[page], shelfHeight, 0});
    m_Bottoms[page] += shelfHeight;
    shelf = m_Shelves.end() - 1;
  }

  Tile tile{uint16_t(shelf->Used), uint16_t(shelf->Y), uint16_t(width), uint16_t(height), uint16_t(shelf->Page)};
  shelf->Used += width + 1;
  Page& page = *m_Pages[tile.Page];
  for (int y = 0; y < height; ++y)
    std::copy_n(pixels + size_t(y) * width, width, page.Pixels.begin() + size_t(tile.Y + y) * Side + tile.X);
  page.ChangedFrom = std::min<int>(page.ChangedFrom, tile.Y);
  page.ChangedTo = std::max<int>(page.ChangedTo, tile.Y + height);
  return tile;
}

}  // namespace engine::ui
