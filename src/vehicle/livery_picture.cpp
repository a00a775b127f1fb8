#include "vehicle/livery_picture.h"

#include <cstring>

#include "engine/core/in_content.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/loop/time_slice.h"
#include "engine/render/mesh.h"
#include "engine/scene/content.h"
#include "vehicle/lettering.h"

namespace Drav::VehicleManagment {

using namespace engine;
using recipes::Recipe;

namespace {

constexpr float CarLength = 4.4f, CarHeight = 1.5f, CarWidth = 1.8f;  // of a usual car: keeps discs round

// One surface of the car in the picture.
struct Field {
  engine::Rect Area;
  float Wide, High;                     // metres
  bool Mirrored;                        // its first coordinate runs to the left
  Vec2 Place(float u, float v) const {  // picture to surface, v up
    float x = (u - Area.x) / Area.width, y = 1 - (v - Area.y) / Area.height;
    return {Mirrored ? 1 - x : x, y};
  }
  Vec2 Pixel(Vec2 place, float side) const {
    float x = Mirrored ? 1 - place.x : place.x;
    return {(Area.x + x * Area.width) * side, (Area.y + (1 - place.y) * Area.height) * side};
  }
};
// The right flank's nose lies to the right.
constexpr Field RightFlank{LiveryLayout::RightFlank, CarLength, CarHeight, true},
    LeftFlank{LiveryLayout::LeftFlank, CarLength, CarHeight, false};
constexpr Field TopSide{LiveryLayout::Top, CarLength, CarWidth, true};
constexpr Field NoseSide{LiveryLayout::Nose, CarWidth, CarHeight, false},
    TailSide{LiveryLayout::Tail, CarWidth, CarHeight, false};

class RecipePainter {
 public:
  // A picture that is less high than wide gets the fields at its top.
  RecipePainter(const std::string& name, int width, int height) : m_Image(width, height), m_Side(float(width)) {
    const Recipe all = Recipe::Load("liveries"_inContent), livery = all[name];
    const Recipe base = livery.Has("use") ? all[livery["use"].Text()] : livery;
    const uint32_t pixel = PackColor(WithAlpha(base["ground"].Color(), 1));
    for (size_t i = 0; i < m_Image.Pixels.size(); i += 4) std::memcpy(&m_Image.Pixels[i], &pixel, 4);
    AddLayers(base);
    if (livery.Has("use")) AddLayers(livery);
  }

  bool PaintSome() {  // one layer on one field; false: all are painted
    if (m_Painted == m_Coats.size()) return false;
    const auto& [layer, field] = m_Coats[m_Painted++];
    if (field->Area.y * m_Side < float(m_Image.Height)) Layer(layer, *field);
    return true;
  }
  Image& Picture() { return m_Image; }

 private:
  void AddLayers(const Recipe& livery) {
    static constexpr std::pair<std::string_view, const Field*> fields[] = {
        {"sides", &RightFlank}, {"sides", &LeftFlank}, {"top", &TopSide}, {"nose", &NoseSide}, {"tail", &TailSide}};
    for (size_t i = 0; livery.Has("layers") && i < livery["layers"].Size(); ++i) {
      const Recipe layer = livery["layers"][i];
      const size_t before = m_Coats.size();
      for (auto [name, field] : fields)
        if (name == layer.Text("on", "sides")) m_Coats.emplace_back(layer, field);
      if (m_Coats.size() == before) layer.Refuse("a car has sides, top, nose and tail");
    }
  }

  void Cover(int x, int y, const Color& color, float share) {
    uint8_t* pixel = m_Image.At(x, y);
    const float ink[3] = {color.r, color.g, color.b};
    for (int c = 0; c < 3; ++c) pixel[c] = uint8_t(Lerp(float(pixel[c]), ink[c] * 255, share) + 0.5f);
    pixel[3] = 255;
  }

  // Tests the corners of each pixel, and four points inside if it is on an edge. `low` and `high` bound the shape.
  template <class Inside>
  void Fill(const Field& field, Inside inside, const Color& color, const Color& to, Vec2 low = {0, 0},
            Vec2 high = {1, 1}) {
    const Vec2 a = field.Pixel(low, m_Side), b = field.Pixel(high, m_Side);
    const int x0 = int(std::max(std::min(a.x, b.x), field.Area.x * m_Side));
    const int y0 = int(std::max(std::min(a.y, b.y), field.Area.y * m_Side));
    const int x1 = int(std::min(std::max(a.x, b.x) + 1, (field.Area.x + field.Area.width) * m_Side));
    const int y1 = int(std::min(std::max(a.y, b.y) + 1, (field.Area.y + field.Area.height) * m_Side));
    if (x1 <= x0 || y1 <= y0) return;
    auto asked = [&](float x, float y) { return inside(field.Place(x / m_Side, y / m_Side)); };
    std::vector<uint8_t> above(size_t(x1 - x0 + 1)), below = above;
    auto ask = [&](std::vector<uint8_t>& row, int y) {
      for (int x = x0; x <= x1; ++x) row[size_t(x - x0)] = asked(float(x), float(y));
    };
    ask(above, y0);
    for (int y = y0; y < y1; ++y, above.swap(below)) {
      ask(below, y + 1);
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
        Cover(x, y, Lerp(color, to, field.Place((float(x) + 0.5f) / m_Side, 0).x), share);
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
      low = height(band.x);
      high = height(band.y);
    }
    auto within = [low, high](Vec2 p) { return p.y >= low && p.y <= high; };

    if (layer.Has("shape")) {
      std::vector<Vec2> points = layer["shape"].Points();
      Vec2 least{1, 1}, most;
      for (Vec2& p : points) {
        p.y = height(p.y);
        least = {std::min(least.x, p.x), std::min(least.y, p.y)};
        most = {std::max(most.x, p.x), std::max(most.y, p.y)};
      }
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
          color, to, least, most);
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
      float tall = layer.Number("height", 0.2f) * field.Area.height * m_Side;
      WriteWords(m_Image, layer["words"].Text(), field.Pixel(at, m_Side), tall,
                 layer.Number("width", 0.8f) * field.Area.width * m_Side, color);
    } else {
      Fill(field, within, color, to, {0, low}, {1, high});
    }
  }

  Image m_Image;
  float m_Side;
  std::vector<std::pair<Recipe, const Field*>> m_Coats;
  size_t m_Painted = 0;
};

using LiveryTextures = std::map<std::pair<std::string, int>, Shared<Texture>>;

LiveryTextures& WornLiveries() {
  static LiveryTextures* worn = [] {  // never destroyed: the graphics card is gone by then
    content.OnSceneLoaded.Add([](const std::string&) { WornLiveries().clear(); });
    return new LiveryTextures;
  }();
  return *worn;
}

}  // namespace

Image PaintLiveryFlank(const std::string& name, int width) {
  RecipePainter painter(name, width, int(float(width) * RightFlank.Area.height));
  while (painter.PaintSome()) continue;
  return std::move(painter.Picture());
}

Task<Shared<Texture>> LoadLivery(std::string name, int size) {
  if (auto worn = WornLiveries().find({name, size}); worn != WornLiveries().end()) co_return worn->second;
  std::erase_if(WornLiveries(), [](const auto& entry) { return entry.second->References == 1; });
  try {
    if (!Recipe::Load("liveries"_inContent).Has(name)) co_return {};
    TimeSlice slice(TimeSlice::InPlay);
    RecipePainter painter(name, size, size);
    while (device.Ready() && painter.PaintSome())
      if (slice.Over()) co_await slice.Next();
    Shared<Texture>& texture = WornLiveries()[{name, size}];  // another car may have been quicker
    if (!texture) texture = Texture::Create(painter.Picture(), {.Srgb = true, .Mipmaps = true});
    co_return texture;
  } catch (const recipes::Fault& fault) {
    LogError("{}", fault.what());
  }
  co_return {};
}

}  // namespace Drav::VehicleManagment
