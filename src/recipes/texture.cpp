#include "recipes/texture.h"

#include <cstring>
#include <memory>

#include "engine/core/random.h"
#include "engine/render/mesh.h"
#include "engine/render/textures.h"

namespace engine::recipes {

namespace {

struct Canvas {
  int Size;
  std::vector<Color> Pixels;

  explicit Canvas(int size) : Size(size) { Pixels.reserve(size_t(size * size)); }
  // Adds a part of the pixels with each call, because fresh memory is slow. False when all are there.
  bool Grow() {
    const size_t all = size_t(Size * Size), before = Pixels.size();
    Pixels.resize(std::min(before + 0x20000, all), {0.5f, 0.5f, 0.5f, 1});
    return before < all;
  }
  Color& At(int x, int y) {
    auto wrap = [&](int i) { return i >= 0 && i < Size ? i : ((i % Size) + Size) % Size; };
    return Pixels[size_t(wrap(y) * Size + wrap(x))];
  }
  // `clear` replaces the alpha of the picture where the layer covers it.
  void Cover(int x, int y, const Color& color, float share, float clear) {
    Color& pixel = At(x, y);
    float alpha = clear < 0 ? pixel.a : pixel.a + (1 - clear - pixel.a) * share;
    pixel = Lerp(pixel, color, share);
    pixel.a = alpha;
  }
  void Brighten(int x, int y, float factor) {
    Color& pixel = At(x, y);
    pixel = {pixel.r * factor, pixel.g * factor, pixel.b * factor, pixel.a};
  }
};

// Adds SmoothNoise for every pixel. It is worked out only for each whole line of the noise, and blended in between,
// which is faster.
void AddNoise(std::vector<float>& sums, int size, int period, uint32_t seed, float share) {
  auto place = [&](int pixel) { return float(pixel) * float(period) / float(size); };
  std::vector<float> above(size_t(size), 0), below = above;
  int line = -1;
  for (int y = 0; y < size; ++y) {
    if (int(place(y)) != line) {
      line = int(place(y));
      for (int x = 0; x < size; ++x) {
        above[size_t(x)] = SmoothNoise(place(x), float(line), period, seed);
        below[size_t(x)] = SmoothNoise(place(x), float(line + 1), period, seed);
      }
    }
    const float v = SmoothStep(0, 1, place(y) - float(line));
    for (size_t x = 0; x < size_t(size); ++x)
      sums[size_t(y * size) + x] += LerpUnclamped(above[x], below[x], v) * share;
  }
}

void PaintNoise(Canvas& canvas, const Recipe& layer, uint32_t seed) {
  int across = std::max(1, int(layer["noise"].Number())), octaves = layer.Int("octaves", 3);
  float amount = layer.Number("amount", 0.15f), power = layer.Number("power", 1);
  bool tints = layer.Has("color");
  Color color = tints ? layer["color"].Color() : Color{};
  const float clear = layer.Number("clear", -1);
  std::vector<float> sums(canvas.Pixels.size());
  float share = 0.5f;
  for (int octave = 0; octave < octaves; ++octave, share /= 2)
    AddNoise(sums, canvas.Size, across << octave, seed + uint32_t(octave), share);
  for (int y = 0; y < canvas.Size; ++y)
    for (int x = 0; x < canvas.Size; ++x) {
      float value = sums[size_t(y * canvas.Size + x)] / (1 - share * 2 + 1e-6f);
      if (tints)
        canvas.Cover(x, y, color, Clamp01(std::pow(Clamp01(value * 1.6f - 0.3f), power) * amount), clear);
      else
        canvas.Brighten(x, y, 1 + (value - 0.5f) * 2 * amount);
    }
}

void PaintBricks(Canvas& canvas, const Recipe& layer, Random& random) {
  Vec2 count = layer["bricks"].Pair();
  int columns = std::max(1, int(count.x)), rows = std::max(1, int(count.y));
  float joint = layer.Number("joint", 0.06f), shift = layer.Number("shift", 0.5f), vary = layer.Number("vary", 0.1f);
  float bevel = layer.Number("bevel", 0.12f);
  Color color = layer["color"].Color();
  std::vector<float> shades;
  for (int i = 0; i < columns * rows; ++i) shades.push_back(1 + random.Range(-vary, vary));
  float width = 1 / float(columns), height = 1 / float(rows), pixel = 1 / float(canvas.Size);
  for (int y = 0; y < canvas.Size; ++y)
    for (int x = 0; x < canvas.Size; ++x) {
      float v = (float(y) + 0.5f) * pixel / height;
      int row = int(v) % rows;
      float u = (float(x) + 0.5f) * pixel / width + (row & 1 ? shift : 0);
      int column = int(u) % columns;
      // Joints are as thick along as across.
      float thick = joint * std::min(width, height), inX = u - std::floor(u), inY = v - std::floor(v);
      float edge = std::min(std::min(inX, 1 - inX) * width, std::min(inY, 1 - inY) * height);
      float shade = shades[size_t(row * columns + column)];
      if (edge < thick) {
        canvas.Cover(x, y, color, SmoothStep(thick, thick * 0.4f, edge), -1);
      } else {
        float rim = SmoothStep(thick * (1 + bevel * 20), thick, edge);
        bool lit = inY * height < inX * width ? inY < 0.5f : inX < 0.5f;
        canvas.Brighten(x, y, shade * (1 + rim * bevel * (lit ? 1.f : -1.f)));
      }
    }
}

void PaintRect(Canvas& canvas, const Recipe& layer) {
  Recipe at = layer["rect"];
  float left = at[size_t(0)].Number(), top = at[1].Number(), right = at[2].Number(), bottom = at[3].Number();
  float soft = std::max(layer.Number("soft", 0), 0.5f / float(canvas.Size)), alpha = layer.Number("alpha", 1);
  float clear = layer.Number("clear", -1), arch = layer.Number("arch", 0);
  Color color = layer["color"].Color(), to = layer.Has("to") ? layer["to"].Color() : color;
  bool sideways = layer.Flag("sideways");
  int step = std::max(1, layer.Int("repeat", 1));
  for (int copy = 0; copy < step; ++copy) {
    float shift = float(copy) / float(step);
    auto pixel = [&](float place) { return std::clamp(FloorToInt(place * float(canvas.Size)), 0, canvas.Size - 1); };
    const int lastX = pixel(right + shift + soft), lastY = pixel(bottom + soft);
    for (int y = pixel(top - soft); y <= lastY; ++y)
      for (int x = pixel(left + shift - soft); x <= lastX; ++x) {
        float u = (float(x) + 0.5f) / float(canvas.Size) - shift, v = (float(y) + 0.5f) / float(canvas.Size);
        float roof = top;
        if (arch > 0) {  // a round top
          float t = (u - left) / (right - left) * 2 - 1;
          if (std::abs(t) < 1) roof = top + arch * (1 - std::sqrt(1 - t * t));
        }
        float inside = std::min(std::min(u - left, right - u), std::min(v - roof, bottom - v));
        float share = Clamp01(inside / soft + 0.5f) * alpha;
        if (share <= 0) continue;
        float t = sideways ? InverseLerp(left, right, u) : InverseLerp(top, bottom, v);
        canvas.Cover(x, y, Lerp(color, to, t), share, clear);
      }
  }
}

void PaintDots(Canvas& canvas, const Recipe& layer, Random& random) {
  int count = layer["dots"].Number() > 0 ? int(layer["dots"].Number()) : 0;
  float radius = layer.Number("radius", 0.02f) * float(canvas.Size), vary = layer.Number("vary", 0.3f);
  float clear = layer.Number("clear", -1), alpha = layer.Number("alpha", 1), within = layer.Number("within", 0);
  float longer = 1 + layer.Number("leaf", 0) * 1.2f, shades = layer.Number("shades", 0.2f);
  Color color = layer["color"].Color();
  for (int i = 0; i < count; ++i) {
    Vec2 center{random.Value(), random.Value()};
    if (within > 0) {  // gathered in a round bunch, densest in the middle
      float angle = random.Value() * Pi * 2, out = std::pow(random.Value(), 0.6f) * within;
      center = Vec2{0.5f, 0.5f} + Vec2{std::cos(angle), std::sin(angle)} * out;
    }
    center *= float(canvas.Size);
    float r = radius * (1 + random.Range(-vary, vary)), angle = random.Value() * Pi;
    Vec2 along{std::cos(angle), std::sin(angle)}, across{-along.y, along.x};
    float shade = 1 + random.Range(-shades, shades);
    int reach = int(r * longer) + 1;
    for (int y = -reach; y <= reach; ++y)
      for (int x = -reach; x <= reach; ++x) {
        Vec2 d{float(x), float(y)};
        Vec2 place{Dot(d, along) / (r * longer), Dot(d, across) / r};
        float edge = 1 - Length(place);
        if (edge <= 0) continue;
        float light = shade * (1 + 0.25f * place.y);  // each leaf folds a little
        Color own{color.r * light, color.g * light, color.b * light, 1};
        canvas.Cover(int(center.x) + x, int(center.y) + y, own, Clamp01(edge * r) * alpha, clear);
      }
  }
}

// Capitals as strokes on a grid of five by seven points, each one a column and a row.
const char* StrokesOf(char letter) {
  static constexpr const char* letters[] = {"06 02 20 42 46|04 44",
                                            "06 00 30 41 42 33 03|33 44 45 36 06",
                                            "41 30 10 01 05 16 36 45",
                                            "00 06 26 44 42 20 00",
                                            "40 00 06 46|03 33",
                                            "40 00 06|03 33",
                                            "41 30 10 01 05 16 36 45 43 23",
                                            "00 06|40 46|03 43",
                                            "00 06",
                                            "30 35 26 16 05",
                                            "00 06|40 03 46",
                                            "00 06 36",
                                            "06 00 23 40 46",
                                            "06 00 46 40",
                                            "10 30 41 45 36 16 05 01 10",
                                            "06 00 30 41 42 33 03",
                                            "10 30 41 45 36 16 05 01 10|24 46",
                                            "06 00 30 41 42 33 03|23 46",
                                            "41 30 10 01 02 13 33 44 45 36 16 05",
                                            "00 40|20 26",
                                            "00 05 16 36 45 40",
                                            "00 26 40",
                                            "00 16 23 36 40",
                                            "00 46|40 06",
                                            "00 23 40|23 26",
                                            "00 40 06 46"};
  if (letter >= 'A' && letter <= 'Z') return letters[letter - 'A'];
  return letter == '&' ? "46 12 11 20 31 32 04 05 16 26 44" : letter == '+' ? "03 43|21 25" : "";
}

void PaintText(Canvas& canvas, const Recipe& layer) {
  struct Stroke {
    Vec2 From, To;
  };
  std::vector<Stroke> strokes;
  float end = 0;
  for (char letter : layer["text"].Text()) {
    float start = end, width = letter == ' ' ? 1.f : 0.f;
    bool down = false;
    Vec2 last;
    for (const char* p = StrokesOf(letter); *p; ++p) {
      if (*p < '0' || *p > '9') {
        down &= *p != '|';
        continue;
      }
      Vec2 point{start + float(p[0] - '0'), float(p[1] - '0')};
      if (down) strokes.push_back({last, point});
      last = point;
      down = true;
      width = std::max(width, point.x - start);
      ++p;
    }
    end += width + 1.7f;
  }
  end -= 1.7f;
  Recipe box = layer["in"];  // left, top, right, bottom
  float size = float(canvas.Size), left = box[size_t(0)].Number() * size, top = box[1].Number() * size,
        right = box[2].Number() * size, bottom = box[3].Number() * size, bold = layer.Number("bold", 0.55f);
  float scale = std::min((bottom - top) / (6 + bold * 2), (right - left) / (std::max(1.f, end) + bold * 2));
  Vec2 first = (Vec2{left + right, top + bottom} - Vec2{end, 6} * scale) * 0.5f;
  Color color = layer["color"].Color();
  for (int x = int(left); x < int(right); ++x) {
    const float along = (float(x) + 0.5f - first.x) / scale, reach = bold + 1 / scale;
    std::vector<Stroke> near = strokes;
    std::erase_if(near, [&](const Stroke& stroke) {
      return along < std::min(stroke.From.x, stroke.To.x) - reach ||
             along > std::max(stroke.From.x, stroke.To.x) + reach;
    });
    for (int y = int(top); y < int(bottom) && !near.empty(); ++y) {
      const Vec2 p{along, (float(y) + 0.5f - first.y) / scale};
      float nearest = 1e9f;  // squared
      for (const Stroke& stroke : near) {
        Vec2 way = stroke.To - stroke.From;
        float t = Clamp01(Dot(p - stroke.From, way) / std::max(1e-6f, Dot(way, way)));
        nearest = std::min(nearest, LengthSquared(p - stroke.From - way * t));
      }
      float share = Clamp01((bold - std::sqrt(nearest)) * scale + 0.5f);
      if (share > 0) canvas.Cover(x, y, color, share, -1);
    }
  }
}

}  // namespace

int TextureSize(const Recipe& recipe) {
  int size = recipe.Int("size", 256);
  if (size < 4 || size > 2048) recipe.Refuse("a picture has 4 to 2048 pixels on a side");
  return size;
}

static void PaintLayer(Canvas& canvas, const Recipe& layer, Random& random, uint32_t seed) {
  if (layer.Has("fill")) {
    Color color = layer["fill"].Color();
    color.a = 1 - layer.Number("clear", 0);
    for (Color& pixel : canvas.Pixels) pixel = color;
  } else if (layer.Has("noise")) {
    PaintNoise(canvas, layer, seed);
  } else if (layer.Has("grain")) {
    float amount = layer["grain"].Number();
    for (int y = 0; y < canvas.Size; ++y)
      for (int x = 0; x < canvas.Size; ++x) canvas.Brighten(x, y, 1 + random.Range(-amount, amount));
  } else if (layer.Has("bricks")) {
    PaintBricks(canvas, layer, random);
  } else if (layer.Has("rect")) {
    PaintRect(canvas, layer);
  } else if (layer.Has("dots")) {
    PaintDots(canvas, layer, random);
  } else if (layer.Has("text")) {
    PaintText(canvas, layer);
  } else {
    layer.Refuse("no such layer: fill, noise, grain, bricks, rect, dots or text");
  }
}

ImagePainter PaintTexture(const Recipe& recipe) {
  struct Painting {
    Recipe Layers;
    uint32_t Seed;
    Canvas Picture;
    Random Chance;
    size_t Painted = 0;
  };
  const int seed = recipe.Int("seed", 1);
  auto painting =
      std::make_shared<Painting>(recipe["layers"], uint32_t(seed), Canvas(TextureSize(recipe)), Random(uint64_t(seed)));
  return [painting]() -> std::optional<Image> {
    Canvas& canvas = painting->Picture;
    if (canvas.Grow()) return {};
    if (const size_t i = painting->Painted; i < painting->Layers.Size()) {
      PaintLayer(canvas, painting->Layers[i], painting->Chance, uint32_t(i) * 17 + painting->Seed);
      ++painting->Painted;
      return {};
    }
    Image image(canvas.Size, canvas.Size);
    for (int y = 0; y < canvas.Size; ++y)
      for (int x = 0; x < canvas.Size; ++x) {
        uint32_t packed = PackColor(canvas.At(x, y));
        std::memcpy(image.At(x, y), &packed, 4);
      }
    return image;
  };
}

}  // namespace engine::recipes
