#include "vehicle/livery_picture.h"

#include <functional>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/render/device.h"
#include "engine/render/mesh.h"
#include "vehicle/lettering.h"

namespace Drav::VehicleManagment {

using namespace engine;
using recipes::Recipe;

namespace {

constexpr int Side = 1024;
constexpr float CarLength = 4.4f, CarHeight = 1.5f, CarWidth = 1.8f;  // of a usual car: keeps discs round

// One surface of the car in the picture.
struct Field {
  float Left, Top, Width, Height;       // shares of the picture
  float Wide, High;                     // metres
  bool Mirrored;                        // its first coordinate runs to the left
  Vec2 Place(float u, float v) const {  // picture to surface, v up
    float x = (u - Left) / Width, y = 1 - (v - Top) / Height;
    return {Mirrored ? 1 - x : x, y};
  }
  Vec2 Pixel(Vec2 place) const {
    float x = Mirrored ? 1 - place.x : place.x;
    return {(Left + x * Width) * Side, (Top + (1 - place.y) * Height) * Side};
  }
};
// The right flank's nose lies to the right.
constexpr Field RightFlank{0, 0, 1, 0.25f, CarLength, CarHeight, true},
    LeftFlank{0, 0.25f, 1, 0.25f, CarLength, CarHeight, false};
constexpr Field TopSide{0, 0.5f, 1, 0.3f, CarLength, CarWidth, true};
constexpr Field NoseSide{0, 0.8f, 0.5f, 0.2f, CarWidth, CarHeight, false},
    TailSide{0.5f, 0.8f, 0.5f, 0.2f, CarWidth, CarHeight, false};

using Inside = std::function<bool(Vec2)>;

class LiveryPainter {
 public:
  explicit LiveryPainter(Image& image) : m_Image(image) {}

  void Paint(const Recipe& livery) {
    Color ground = livery["ground"].Color();
    const uint32_t pixel = PackColor(WithAlpha(ground, 1));
    for (size_t i = 0; i < m_Image.Pixels.size(); i += 4) std::memcpy(&m_Image.Pixels[i], &pixel, 4);
    Layers(livery);
  }

  void Layers(const Recipe& livery) {
    if (!livery.Has("layers")) return;
    for (size_t i = 0; i < livery["layers"].Size(); ++i) {
      Recipe layer = livery["layers"][i];
      std::string on = layer.Text("on", "sides");
      if (on == "sides")
        Layer(layer, RightFlank), Layer(layer, LeftFlank);
      else if (on == "top")
        Layer(layer, TopSide);
      else if (on == "nose")
        Layer(layer, NoseSide);
      else if (on == "tail")
        Layer(layer, TailSide);
      else
        layer.Refuse("a car has sides, top, nose and tail");
    }
  }

 private:
  void Cover(int x, int y, const Color& color, float share) {
    uint8_t* pixel = m_Image.At(x, y);
    const float ink[3] = {color.r, color.g, color.b};
    for (int c = 0; c < 3; ++c) pixel[c] = uint8_t(Lerp(float(pixel[c]), ink[c] * 255, share) + 0.5f);
    pixel[3] = 255;
  }

  // Asks at the corners of pixels, and inside those on an edge, so that it is smooth. `low` and `high` bound the shape.
  void Fill(const Field& field, const Inside& inside, const Color& color, const Color& to, Vec2 low = {0, 0},
            Vec2 high = {1, 1}) {
    auto [left, right] = std::minmax({field.Pixel(low).x, field.Pixel(high).x});
    auto [top, bottom] = std::minmax({field.Pixel(low).y, field.Pixel(high).y});
    const int x0 = int(std::max(left, field.Left * Side)), y0 = int(std::max(top, field.Top * Side));
    const int x1 = int(std::min(right + 1, (field.Left + field.Width) * Side));
    const int y1 = int(std::min(bottom + 1, (field.Top + field.Height) * Side));
    auto asked = [&](float x, float y) { return inside(field.Place(x / Side, y / Side)); };
    std::vector<uint8_t> above, below;
    auto ask = [&](int y) {
      std::vector<uint8_t> row;
      for (int x = x0; x <= x1; ++x) row.push_back(asked(float(x), float(y)));
      return row;
    };
    if (x1 > x0 && y1 > y0) above = ask(y0);
    for (int y = y0; y < y1 && x1 > x0; ++y, above.swap(below)) {
      below = ask(y + 1);
      for (int x = x0; x < x1; ++x) {
        size_t i = size_t(x - x0);
        int corners = above[i] + above[i + 1] + below[i] + below[i + 1];
        if (corners == 0) continue;
        float share = 1;
        if (corners < 4) {
          share = 0;
          for (float dy : {0.25f, 0.75f})
            for (float dx : {0.25f, 0.75f}) share += asked(float(x) + dx, float(y) + dy) ? 0.25f : 0;
        }
        Cover(x, y, Lerp(color, to, field.Place((float(x) + 0.5f) / Side, 0).x), share);
      }
    }
  }

  void Layer(const Recipe& layer, const Field& field) {
    Color color = layer["color"].Color(), to = layer.Has("to") ? layer["to"].Color() : color;
    bool across = &field == &TopSide;  // there the second number runs from -1 to 1
    auto height = [across](float y) { return across ? y * 0.5f + 0.5f : y; };
    float low = 0, high = 1;
    if (layer.Has("band")) {
      Vec2 band = layer["band"].Pair();
      low = height(band.x), high = height(band.y);
    }
    auto within = [low, high](Vec2 p) { return p.y >= low && p.y <= high; };

    if (layer.Has("shape")) {
      std::vector<Vec2> points = layer["shape"].Points();
      for (Vec2& p : points) p.y = height(p.y);
      Fill(
          field,
          [&](Vec2 p) {
            bool in = false;
            for (size_t i = 0, j = points.size() - 1; i < points.size(); j = i++) {
              Vec2 a = points[i], b = points[j];
              if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) in = !in;
            }
            return in;
          },
          color, to);
    } else if (layer.Has("checks")) {
      Vec3 checks = layer["checks"].Triple();
      float foot = height(checks.x), row = (height(checks.y) - foot) / 2;
      Fill(
          field,
          [&](Vec2 p) {
            float up = (p.y - foot) / row;
            return up >= 0 && up < 2 && (int(up) + int(p.x * checks.z)) % 2 == 0;
          },
          color, to);
    } else if (layer.Has("slashes")) {
      Recipe slashes = layer["slashes"];
      float from = slashes[size_t(0)].Number(), until = slashes[1].Number(), count = slashes[2].Number();
      float lean = slashes[3].Number();
      Fill(
          field,
          [&](Vec2 p) {
            float at = (p.x - lean * p.y - from) / (until - from) * count;
            return within(p) && at >= 0 && at < count && at - std::floor(at) < 0.5f;
          },
          color, to);
    } else if (layer.Has("wave")) {
      Vec3 wave = layer["wave"].Triple();
      Fill(
          field, [&](Vec2 p) { return within(p) && p.y < height(wave.x) + wave.y * std::sin(p.x * wave.z * 2 * Pi); },
          color, to);
    } else if (layer.Has("flames")) {
      Vec3 flames = layer["flames"].Triple();
      float foot = height(flames.x), tall = height(flames.y) - foot;
      Fill(
          field,
          [&](Vec2 p) {
            float up = (p.y - foot) / tall;
            if (up < 0 || up > 1) return false;
            // Tongues of different lengths, thick at the nose and bent upward.
            float at = up * flames.z - p.x * 1.2f + 4, tongue = std::floor(at), in = std::abs(at - tongue - 0.5f) * 2;
            float reach = 0.35f + 0.35f * std::abs(std::sin(tongue * 2.4f + 1));
            return p.x < reach * (1 - in * in) + 0.06f;
          },
          color, to);
    } else if (layer.Has("spots")) {
      Vec2 spots = layer["spots"].Pair();
      Random random{uint32_t(layer.Int("seed", 1))};
      for (int i = 0; i < int(spots.x); ++i) {
        Vec2 middle{random.Value(), random.Value()};
        float radius = spots.y * random.Range(0.5f, 1.5f);
        Vec2 reach{radius / field.Wide, radius / field.High};
        Fill(
            field,
            [&](Vec2 p) {
              return within(p) && Length(Vec2{(p.x - middle.x) * field.Wide, (p.y - middle.y) * field.High}) < radius;
            },
            color, to, middle - reach, middle + reach);
      }
    } else if (layer.Has("disc")) {
      Vec3 disc = layer["disc"].Triple();
      Fill(
          field,
          [&](Vec2 p) {
            return Length(Vec2{(p.x - disc.x) * field.Wide, (p.y - height(disc.y)) * field.High}) < disc.z;
          },
          color, to);
    } else if (layer.Has("words")) {
      Vec2 at = layer["at"].Pair();
      at.y = height(at.y);
      float tall = layer.Number("height", 0.2f) * field.Height * Side;
      WriteWords(m_Image, layer["words"].Text(), field.Pixel(at), tall,
                 layer.Number("width", 0.8f) * field.Width * Side, color);
    } else {
      Fill(field, within, color, to);
    }
  }

  Image& m_Image;
};

}  // namespace

static const Recipe& AllLiveries() {
  static const Recipe all = Recipe::Load("liveries");
  return all;
}

Image PaintLivery(const std::string& name) {
  const Recipe& all = AllLiveries();
  Image image(Side, Side);
  LiveryPainter painter(image);
  Recipe livery = all[name];
  if (livery.Has("use")) {
    painter.Paint(all[livery["use"].Text()]);
    painter.Layers(livery);
  } else {
    painter.Paint(livery);
  }
  return image;
}

Shared<Texture> FindLivery(const std::string& name) {
  static auto* painted = new std::map<std::string, Shared<Texture>>;
  auto [found, missing] = painted->try_emplace(name);
  if (missing) try {
      if (AllLiveries().Has(name)) found->second = Texture::Create(PaintLivery(name), {.Srgb = true, .Mipmaps = true});
    } catch (const recipes::Fault& fault) {
      LogError("{}", fault.what());
    }
  return found->second;
}

}  // namespace Drav::VehicleManagment
