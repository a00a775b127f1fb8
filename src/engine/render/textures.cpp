#include "engine/render/textures.h"

#include <map>

#include "engine/core/log.h"

namespace engine {

static uint32_t Scramble(uint32_t x, uint32_t y, uint32_t seed) {
  uint32_t h = x * 0x8da6b343u ^ y * 0xd8163841u ^ seed * 0xcb1ab31fu;
  h = (h ^ h >> 15) * 0x2c1b3c6du;
  h = (h ^ h >> 12) * 0x297a2d39u;
  return h ^ h >> 15;
}

float SmoothNoise(float x, float y, int period, uint32_t seed) {
  int column = FloorToInt(x), row = FloorToInt(y);
  float u = x - float(column), v = y - float(row);
  u = u * u * (3 - 2 * u);
  v = v * v * (3 - 2 * v);
  auto wrap = [&](int i) { return uint32_t(((i % period) + period) % period); };
  auto at = [&](int i, int j) { return float(Scramble(wrap(i), wrap(j), seed) & 0xffff) / 65535; };
  float top = LerpUnclamped(at(column, row), at(column + 1, row), u);
  return LerpUnclamped(top, LerpUnclamped(at(column, row + 1), at(column + 1, row + 1), u), v);
}

// An ordered pattern of eight by eight thresholds.
static Image PaintDither() {
  Image pattern(8, 8);
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) {
      int value = 0;
      for (int bit = 0; bit < 3; ++bit) {
        int a = x >> bit & 1, b = y >> bit & 1;
        value |= ((a ^ b) << 1 | b) << ((2 - bit) * 2);
      }
      std::fill_n(pattern.At(x, y), 4, uint8_t(value * 4 + 2));
    }
  return pattern;
}

static Shared<Texture> MakeBasic(const std::string& name) {
  if (name == "dither") return Texture::CreateLater(8, {.Repeat = true, .Smooth = false}, PaintDither);
  constexpr int size = 64;
  Image image(size, size);
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      Vec2 place{(float(x) + 0.5f) / size * 2 - 1, (float(y) + 0.5f) / size * 2 - 1};
      float out = Length(place), alpha = 0;
      if (name == "smoke") {
        float puffs = SmoothNoise(place.x * 3 + 9, place.y * 3 + 9, 64) * 0.65f +
                      SmoothNoise(place.x * 7 + 9, place.y * 7 + 9, 64, 5) * 0.35f;
        alpha = Clamp01((1 - out) * 1.6f) * Clamp01(puffs * 1.9f - 0.35f + (1 - out) * 0.3f) * Clamp01((1 - out) * 4);
      } else if (name == "glow") {
        alpha = std::pow(Clamp01(1 - out), 2.4f);
      } else if (name == "spark") {
        alpha = std::pow(Clamp01(1 - std::abs(place.x)), 3.f) * Clamp01((1 - std::abs(place.y)) * 2);
      } else if (name == "ring") {
        alpha = Clamp01(1 - std::abs(out - 0.8f) * 8);
      } else if (name == "shade") {  // the dark spot under a car
        float square = std::pow(std::pow(std::abs(place.x), 4.f) + std::pow(std::abs(place.y), 4.f), 0.25f);
        alpha = std::pow(Clamp01((1 - square) * 2.4f), 1.3f);
      } else if (name == "pool") {  // light below something long
        float square = std::pow(std::pow(std::abs(place.x), 3.f) + std::pow(std::abs(place.y), 3.f), 1 / 3.f);
        alpha = std::pow(Clamp01((1 - square) * 2.1f), 1.7f);
      } else {
        return {};
      }
      uint8_t* pixel = image.At(x, y);
      pixel[0] = pixel[1] = pixel[2] = 255;
      pixel[3] = uint8_t(Clamp01(alpha) * 255);
    }
  return Texture::CreateLater(size, {.Mipmaps = true}, [image] { return image; });
}

struct TextureLibrary {
  std::map<std::string, Shared<Texture>> Textures;
  std::vector<std::function<Shared<Texture>(const std::string&)>> Makers;
};
static TextureLibrary& Library() {
  static auto* library = new TextureLibrary{{}, {MakeBasic}};
  return *library;
}

void AddTextureMaker(std::function<Shared<Texture>(const std::string&)> maker) {
  Library().Makers.push_back(std::move(maker));
}

Shared<Texture> FindTexture(const std::string& name) {
  if (name.empty() || name == "white") return Texture::White();
  auto [found, missing] = Library().Textures.try_emplace(name);
  if (!missing) return found->second;
  for (auto& maker : Library().Makers)
    if (Shared<Texture> made = maker(name)) return Library().Textures[name] = made;
  LogWarning("there is no texture \"{}\"", name);
  return Library().Textures[name] = Texture::White();
}

}  // namespace engine
