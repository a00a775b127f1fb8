#pragma once
// Pictures in memory, and their way to and from PNG.
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/vector.h"

namespace engine {

struct Image {  // rows from the top, four bytes a pixel
  int Width = 0, Height = 0;
  std::vector<uint8_t> Pixels;

  Image() = default;
  Image(int width, int height) : Width(width), Height(height), Pixels(size_t(width) * size_t(height) * 4) {}
  bool Empty() const { return Pixels.empty(); }
  uint8_t* At(int x, int y) { return &Pixels[(size_t(y) * size_t(Width) + size_t(x)) * 4]; }
  const uint8_t* At(int x, int y) const { return const_cast<Image*>(this)->At(x, y); }
  Color Pixel(int x, int y) const;
  Color Average(int x, int y, int width, int height) const;  // for tests, which must allow for other rasterisers
};

// Paints a little with each call, and gives the picture when it is whole: a large one needn't hold a frame up.
using ImagePainter = std::function<std::optional<Image>()>;
Image Painted(const ImagePainter& paint);  // all at once

// PNG and JPEG. Empty, with a line in the log that names `what`, when the bytes hold no picture of a sound size.
Image DecodeImage(std::string_view bytes, std::string_view what);
Image LoadImage(const std::string& path);
std::string EncodePng(const Image& image);
bool SavePng(const std::string& path, const Image& image, bool opaque = true);  // makes the folder when it is missing

}  // namespace engine
