#include "recipes/map.h"

#include <cstring>
#include <memory>
#include <utility>

namespace engine::recipes {

static Color SurfaceColor(Surface surface) {
  static constexpr Color colors[] = {{0.36f, 0.39f, 0.47f, 1}, {0.62f, 0.61f, 0.60f, 1}, {0.62f, 0.56f, 0.50f, 1},
                                     {0.87f, 0.84f, 0.77f, 1}, {0.79f, 0.68f, 0.49f, 1}, {0.45f, 0.72f, 0.85f, 1},
                                     {0.60f, 0.74f, 0.47f, 1}};
  return colors[size_t(surface)];
}

static void DrawGround(Image& map, const TownPlan& plan, const Ground& ground, int fromRow, int toRow) {
  const int size = map.Width;
  const float metres = plan.Size / float(size);
  for (int y = fromRow; y < toRow; ++y)
    for (int x = 0; x < size; ++x) {
      Vec2 p{(float(x) + 0.5f) * metres, (float(size - y) - 0.5f) * metres};
      Color color = SurfaceColor(Surface::Grass);
      float height = ground.LineHeight(p), slope = height - ground.LineHeight(p + Vec2{-4, 4});
      color = Lerp(color, {0.48f, 0.63f, 0.40f, 1}, height / 50);
      for (int i = int(Surface::Water); i >= 0; --i)  // the first ones lie on top
        color = Lerp(color, SurfaceColor(Surface(i)), Clamp01(ground.Field(Surface(i), p) / metres + 0.5f));
      float light = 1 - std::clamp(slope * 0.06f, -0.12f, 0.12f);
      uint32_t packed = PackColor({color.r * light, color.g * light, color.b * light, 1});
      std::memcpy(map.At(x, y), &packed, 4);
    }
}

static void DrawWhatStands(Image& map, const TownPlan& plan, const TownLayout& layout) {
  const int size = map.Width;
  const float metres = plan.Size / float(size);
  auto paint = [&](int x, int y, const Color& color, float share) {
    if (x < 0 || y < 0 || x >= size || y >= size || share <= 0) return;
    uint32_t packed = PackColor(Lerp(WithAlpha(map.Pixel(x, y), 1), WithAlpha(color, 1), share));
    std::memcpy(map.At(x, y), &packed, 4);
  };
  // Shapes are softened over a pixel, so lines stay smooth when the map turns.
  auto shape = [&](const Vec2& center, float reach, const Color& color, auto inside) {
    Vec2 middle{center.x / metres, float(size) - center.y / metres};
    int r = int(reach / metres) + 2;
    for (int y = int(middle.y) - r; y <= int(middle.y) + r; ++y)
      for (int x = int(middle.x) - r; x <= int(middle.x) + r; ++x) {
        Vec2 p{(float(x) + 0.5f) * metres, (float(size - y) - 0.5f) * metres};
        paint(x, y, color, Clamp01(inside(p) / metres + 0.5f) * color.a);
      }
  };
  for (const Street& street : plan.Streets)  // tunnels show through the hill
    for (size_t i = 0; i + 1 < street.Line.size(); ++i) {
      if (!street.Covered[i] && !street.Covered[i + 1]) continue;
      Vec2 middle = (street.Line[i] + street.Line[i + 1]) / 2, along = street.Along(i);
      float half = street.Halves[i], length = Distance(street.Line[i], street.Line[i + 1]);
      shape(middle, half + length, WithAlpha(SurfaceColor(Surface::Asphalt), i / 2 % 2 ? 0.8f : 0.5f),
            [&](const Vec2& p) {
              Vec2 way = p - middle;
              return std::min(length / 2 + 0.2f - std::abs(Dot(way, along)),
                              half - std::abs(way.x * along.y - way.y * along.x));
            });
    }
  for (const Vec2& rail : plan.Railway)
    shape(rail, 1.4f, {0.36f, 0.32f, 0.32f, 0.8f}, [&](const Vec2& p) { return 1.1f - Distance(p, rail); });
  for (const Standing& plant : layout.Plants) {
    float radius = plant.Size * (plant.Kind == "bush" ? 0.8f : 2.1f);
    shape(plant.At, radius, {0.38f, 0.56f, 0.30f, 0.75f},
          [&](const Vec2& p) { return radius - Distance(p, plant.At); });
  }
  for (const House& house : layout.Houses) {
    Vec2 out{std::sin(house.Yaw * DegToRad), std::cos(house.Yaw * DegToRad)};
    float across = house.Width / 2, deep = house.Depth / 2;
    bool flat = house.Style == "tower" || house.Style == "works";
    Color roof = flat ? Color{0.75f, 0.76f, 0.79f, 1} : Color{0.83f, 0.44f, 0.32f, 1};
    auto within = [&](const Vec2& p, float margin) {
      Vec2 way = p - house.At;
      return std::min(across + margin - std::abs(way.x * out.y - way.y * out.x),
                      deep + margin - std::abs(Dot(way, out)));
    };
    float reach = Length(Vec2{across, deep}) + 2;
    shape(house.At, reach, {0.30f, 0.30f, 0.36f, 0.6f}, [&](const Vec2& p) { return within(p, 0.9f); });
    shape(house.At, reach, roof, [&](const Vec2& p) { return within(p, 0); });
    if (!flat)  // the side of the roof away from the sun
      shape(house.At, reach, {0.70f, 0.34f, 0.26f, 1},
            [&](const Vec2& p) { return std::min(within(p, 0), Dot(p - house.At, out)); });
  }
}

ImagePainter DrawMap(const TownPlan& plan, const Ground& ground, const TownLayout& layout, int size) {
  auto map = std::make_shared<Image>(size, size);
  return [&plan, &ground, &layout, map, rows = 0]() mutable -> std::optional<Image> {
    if (rows < map->Height) {
      const int from = std::exchange(rows, std::min(rows + 128, map->Height));
      DrawGround(*map, plan, ground, from, rows);
      return {};
    }
    DrawWhatStands(*map, plan, layout);
    return std::move(*map);
  };
}

}  // namespace engine::recipes
