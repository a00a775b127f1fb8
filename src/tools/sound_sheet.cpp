/*
 * Turns sounds into pictures and WAV files. SaveSheet lays out a grid of cells, and for each pixel
 * column of a cell a slice of the samples goes through Spectrum; the strengths found are coloured
 * by Heat and set by Dot. Labels are drawn through Dot too, from the rectangles of stb_easy_font.
 * WriteWav stands apart and stores the samples as 16-bit PCM.
 */
#include "tools/sound_sheet.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <fstream>
#include <numbers>

#include "engine/render/image.h"

#define STB_EASY_FONT_IMPLEMENTATION
#include <stb/stb_easy_font.h>

using engine::Image;
using engine::Samples;
using engine::Sound;

// A Fourier transform in place; size must be a power of two. Samples beyond size are ignored, and
// missing ones count as zero.
std::vector<double> Spectrum(std::span<const float> samples, size_t size) {
  std::vector<std::complex<double>> a(size);
  size_t count = std::min(samples.size(), size);
  for (size_t i = 0; i < count; ++i) {
    double window = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * double(i) / double(count));
    // The window halves the mean, and a real tone splits between two mirrored halves, so a full
    // sine peaks at count / 4. The factor 4 / count brings that to about 1.
    a[i] = samples[i] * window * 4 / double(count);
  }
  // Puts the values in bit-reversed order, as the passes below expect: of 8 values, 1 changes with
  // 4 and 3 with 6. The test i < j keeps a pair from being swapped back.
  for (size_t i = 1, j = 0; i < size; ++i) {
    size_t bit = size >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) std::swap(a[i], a[j]);
  }
  for (size_t length = 2; length <= size; length <<= 1) {
    auto turn = std::polar(1.0, -2 * std::numbers::pi / double(length));
    for (size_t i = 0; i < size; i += length) {
      std::complex<double> factor = 1;
      for (size_t k = 0; k < length / 2; ++k, factor *= turn) {
        auto low = a[i + k], high = a[i + k + length / 2] * factor;
        a[i + k] = low + high;
        a[i + k + length / 2] = low - high;
      }
    }
  }
  std::vector<double> strength(size / 2);
  // For real samples the upper half mirrors the lower, so it is left out.
  for (size_t i = 0; i < strength.size(); ++i) strength[i] = std::abs(a[i]);
  return strength;
}

namespace {

void Dot(Image& image, int x, int y, uint32_t rgb) {
  if (x < 0 || y < 0 || x >= image.Width || y >= image.Height) return;
  uint8_t* pixel = image.At(x, y);
  pixel[0] = uint8_t(rgb >> 16), pixel[1] = uint8_t(rgb >> 8), pixel[2] = uint8_t(rgb), pixel[3] = 255;
}
void Write(Image& image, int x, int y, const std::string& text) {
  static char quads[64000];
  // Must match the 16 bytes that stb_easy_font writes for each corner, four corners to a quad.
  struct Corner {
    float X, Y, Z;
    uint8_t Color[4];
  };
  std::string copy = text;
  int count = stb_easy_font_print(0, 0, copy.data(), nullptr, quads, sizeof quads);
  auto* corner = reinterpret_cast<Corner*>(quads);
  for (int quad = 0; quad < count; ++quad, corner += 4)
    for (int j = int(corner[0].Y); j < int(corner[2].Y); ++j)
      for (int i = int(corner[0].X); i < int(corner[2].X); ++i) Dot(image, x + i, y + j, 0xffffff);
}

uint32_t Heat(double strength) {  // -80 to -8 dB
  constexpr double stops[6][3] = {{10, 12, 30},   {50, 25, 110},  {165, 45, 110},
                                  {240, 110, 50}, {255, 205, 80}, {255, 255, 235}};
  // Spreads 72 dB over five steps between colours: -44 dB gives 2.5, halfway from the third to the
  // fourth. The small addend avoids the logarithm of zero, and 0.9999 keeps stop + 1 inside the
  // table.
  double place = std::clamp((20 * std::log10(strength + 1e-9) + 80) / 72, 0.0, 0.9999) * 5;
  int stop = int(place);
  uint32_t rgb = 0;
  for (int c = 0; c < 3; ++c)
    rgb = rgb << 8 | uint32_t(stops[stop][c] + (stops[stop + 1][c] - stops[stop][c]) * (place - stop));
  return rgb;
}
void DrawSpectrogram(Image& image, int x, int y, int width, int height, const Samples& samples) {
  constexpr double lowest = 40, highest = 18000;
  size_t window = samples.size() < 24000 ? 1024 : 4096;
  for (int i = 0; i < width; ++i) {
    // Sounds shorter than the window start at 0 in every column, so their picture does not change
    // from left to right.
    size_t at = size_t(double(i) / width * double(samples.size() > window ? samples.size() - window : 1));
    auto strength = Spectrum(std::span(samples).subspan(at, std::min(window, samples.size() - at)), window);
    for (int j = 0; j < height; ++j) {
      // Rows are spaced by ratio, so the middle lies near 849 Hz. The last factors turn hertz into
      // an index of the spectrum.
      double from = lowest * std::pow(highest / lowest, double(j) / height) * double(window) / Sound::Rate;
      double to = lowest * std::pow(highest / lowest, double(j + 1) / height) * double(window) / Sound::Rate;
      double top = 0;
      for (size_t k = size_t(from); k <= size_t(to) && k < strength.size(); ++k) top = std::max(top, strength[k]);
      Dot(image, x + i, y + height - 1 - j, Heat(top));
    }
  }
}

}  // namespace

void WriteWav(const std::string& path, const Sound& sound) {
  uint32_t channels = uint32_t(sound.Channels.size()), bytes = uint32_t(sound.Channels[0].size()) * channels * 2;
  // Written as it lies in memory, so this needs a little-endian machine. Two words hold a pair of
  // 16-bit fields: stereo gives 1 | 2 << 16.
  uint32_t head[11] = {0x46464952,
                       36 + bytes,
                       0x45564157,
                       0x20746d66,
                       16,
                       1 | channels << 16,
                       uint32_t(Sound::Rate),
                       uint32_t(Sound::Rate) * channels * 2,
                       (channels * 2) | 16 << 16,
                       0x61746164,
                       bytes};
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<char*>(head), sizeof head);
  for (size_t i = 0; i < sound.Channels[0].size(); ++i)
    for (const Samples& samples : sound.Channels) {
      // Clamped first, since a louder sample would not fit into 16 bits.
      int16_t value = int16_t(std::clamp(samples[i], -1.f, 1.f) * 32767);
      file.write(reinterpret_cast<char*>(&value), 2);
    }
}

void SaveSheet(const std::string& path, const std::vector<std::pair<std::string, Samples>>& sounds, int across,
               int width) {
  constexpr int height = 150;
  if (sounds.empty()) return;
  Image sheet(across * width, (int(sounds.size()) + across - 1) / across * height);
  for (size_t i = 0; i < sounds.size(); ++i) {
    int x = int(i) % across * width, y = int(i) / across * height;
    DrawSpectrogram(sheet, x + 2, y + 14, width - 4, height - 16, sounds[i].second);
    // At 48 samples a millisecond, 24000 samples are 500 ms.
    Write(sheet, x + 3, y + 3, sounds[i].first + "  " + std::to_string(sounds[i].second.size() / 48) + " ms");
  }
  engine::SavePng(path, sheet);
}
