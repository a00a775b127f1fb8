#pragma once
// One store of small pictures for the whole interface: glyphs, rounded corners, shadows, icons. A vertex names the page
// it draws from, so a screen full of different things is one draw call. The pages lie on the graphics card alone.
#include <cstdint>
#include <vector>

#include "engine/core/ref.h"

namespace engine {
class Texture;
}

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

  Atlas();
  ~Atlas();
  Tile Add(const Bitmap& bitmap);
  template <class F> Tile Paint(int width, int height, F colorAt) {  // colorAt(x, y)
    Bitmap bitmap{width, height, std::vector<uint32_t>(size_t(width) * height)};
    for (int y = 0, i = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) bitmap.Pixels[size_t(i++)] = colorAt(x, y);
    return Add(bitmap);
  }

  Texture* Page(size_t number) const;
  // ClearIfUnfit forgets all tiles when the pages have run out, or when graphics came only after they were filled.
  // Then this number grows, so that a class that keeps tiles knows that it must make them anew.
  uint32_t Generation() const { return m_Generation; }
  void ClearIfUnfit();

 private:
  struct Shelf {
    int Page, Y, Height, Used;
  };
  void AddPage();

  std::vector<Shared<Texture>> m_Pages;
  std::vector<Shelf> m_Shelves;
  std::vector<int> m_Bottoms;  // of each page: where the next shelf begins
  uint32_t m_Generation = 1;
  bool m_Full = false, m_HasGraphics = false;
};
extern Atlas atlas;

}  // namespace engine::ui
