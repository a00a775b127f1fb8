/*
 * Turns PNG and JPEG bytes into four-byte pixels and writes such pixels out as PNG. LoadImage
 * reads a file whole and hands it to DecodeImage, and SavePng changes a copy and passes it through
 * EncodePng. Failures to read or decode are logged and give an empty image, so callers check Empty
 * rather than catch something.
 */
#include "engine/render/image.h"

#include <stb/stb_image.h>
#include <stb/stb_image_write.h>

#include <climits>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/core/log.h"

namespace engine {

static constexpr int LargestSide = 8192;

Color Image::Pixel(int x, int y) const {
  const uint8_t* p = At(x, y);
  return {float(p[0]) / 255, float(p[1]) / 255, float(p[2]) / 255, float(p[3]) / 255};
}

// The painter has to return a picture at some call, as nothing else ends the loop.
Image Painted(const ImagePainter& paint) {
  for (;;)
    if (std::optional<Image> whole = paint()) return std::move(*whole);
}

// The rectangle must lie inside the picture, since At checks no bounds. For 2 x 2 pixels each
// counts 0.25, and an empty rectangle gives all zeros instead of a division by zero.
Color Image::Average(int x, int y, int width, int height) const {
  Color sum{0, 0, 0, 0};
  for (int row = y; row < y + height; ++row)
    for (int column = x; column < x + width; ++column) {
      Color pixel = Pixel(column, row);
      sum = {sum.r + pixel.r, sum.g + pixel.g, sum.b + pixel.b, sum.a + pixel.a};
    }
  float share = 1 / float(std::max(1, width * height));
  return sum * Color{share, share, share, share};
}

Image DecodeImage(std::string_view bytes, std::string_view what) {
  auto data = reinterpret_cast<const stbi_uc*>(bytes.data());
  int width = 0, height = 0, channels = 0;
  // The decoder takes its length as an int. Only the header is read here, so a picture that is too
  // large is turned down before memory is spent on its pixels.
  if (bytes.size() > INT_MAX || !stbi_info_from_memory(data, int(bytes.size()), &width, &height, &channels)) {
    LogError("{}: not a picture", what);
    return {};
  }
  if (width > LargestSide || height > LargestSide) {
    LogError("{}: a picture of {} x {} is too large", what, width, height);
    return {};
  }
  // The 4 asks for four channels whatever the file has, which is what Image expects; channels
  // still tells the file's own number.
  stbi_uc* pixels = stbi_load_from_memory(data, int(bytes.size()), &width, &height, &channels, 4);
  if (!pixels) {
    LogError("{}: {}", what, stbi_failure_reason());
    return {};
  }
  Image image(width, height);
  std::copy(pixels, pixels + image.Pixels.size(), image.Pixels.begin());
  stbi_image_free(pixels);
  return image;
}

Image LoadImage(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) {
    LogError("{}: can't be read", path);
    return {};
  }
  std::stringstream bytes;
  // An empty file leaves the text empty, and DecodeImage then reports it.
  bytes << file.rdbuf();
  return DecodeImage(bytes.str(), path);
}

std::string EncodePng(const Image& image) {
  std::string png;
  auto append = [](void* to, void* data, int size) {
    static_cast<std::string*>(to)->append(static_cast<char*>(data), size_t(size));
  };
  stbi_write_png_to_func(append, &png, image.Width, image.Height, 4, image.Pixels.data(), image.Width * 4);
  return png;
}

bool SavePng(const std::string& path, const Image& image, bool opaque) {
  if (image.Empty()) return false;
  Image copy = image;
  // Alpha is every fourth byte, beginning at index 3.
  if (opaque)
    for (size_t i = 3; i < copy.Pixels.size(); i += 4) copy.Pixels[i] = 255;
  std::error_code error;
  // The error is not looked at here: if the folder is still missing, the file doesn't open and the
  // flush below reports it.
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
  std::ofstream file(path, std::ios::binary);
  file << EncodePng(copy);
  if (!file.flush()) LogError("{}: can't be written", path);
  return bool(file);
}

}  // namespace engine
