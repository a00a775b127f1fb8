#pragma once
// One store of small pictures for the whole interface: glyphs, rounded corners, shadows, icons, photographs. A vertex
// names the page it draws from, so a screen full of different things is one draw call.
#include <cstdint>
#include <memory>
#include <vector>

namespace engine::ui {

struct Bitmap {
  int Width = 0, Height = 0;
  std::vector<uint32_t> Pixels;  // 0xAABBGGRR, premultiplied, top row first
};

struct Tile {
  uint16_t X = 0, Y = 0, Width = 0, Height = 0, Page = 0;
};

class Atlas {
 public:
  static constexpr int Side = 2048;
  static constexpr int PageLimit = 12;
  struct Page {
    std::vector<uint32_t> Pixels = std::vector<uint32_t>(size_t(Side) * Side);
    int ChangedFrom = 0, ChangedTo = Side;  // rows that the graphics card hasn't got yet
  };

  Atlas();
  Tile Add(const Bitmap& bitmap);
  Tile Add(int width, int height, const uint32_t* pixels);
  template <class F> Tile Paint(int width, int height, F colorAt) {  // colorAt(x, y)
    Bitmap bitmap{width, height, std::vector<uint32_t>(size_t(width) * height)};
    for (int y = 0, i = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) bitmap.Pixels[size_t(i++)] = colorAt(x, y);
    return Add(bitmap);
  }

  std::vector<std::unique_ptr<Page>>& Pages() { return m_Pages; }
  // Forgets everything when the pages run out; whoever keeps tiles compares this number and makes them anew.
  uint32_t Generation() const { return m_Generation; }
  bool Full() const { return m_Full; }
  void Clear();

 private:
  struct Shelf {
    int Page, Y, Height, Used;
  };
  std::vector<std::unique_ptr<Page>> m_Pages;
  std::vector<Shelf> m_Shelves;
  std::vector<int> m_Bottoms;  // of each page: where the next shelf begins
  uint32_t m_Generation = 0;
  bool m_Full = false;
};
extern Atlas atlas;

}  // namespace engine::ui
