#include "recipes/surroundings.h"

#include "engine/core/random.h"
#include "engine/render/textures.h"

namespace engine::recipes {

namespace {

constexpr float WoodsDepth = 45;  // so far out, the land keeps the height of the town's rim

// The lines of a grid over the town and its surroundings. Haze is worked out at the corners of a face, so faces are
// small wherever a camera can come close.
std::vector<float> GridLines(float size, float step) {
  static constexpr float outside[] = {20, WoodsDepth, 80, 130, 200, 300, 450, 650, 900, 1300, 1800, 2400};
  std::vector<float> lines;
  int steps = int(std::ceil(size / step));
  for (int i = 0; i <= steps; ++i) lines.push_back(size * float(i) / float(steps));
  for (float out : outside) lines.insert(lines.end(), {-out, size + out});
  std::ranges::sort(lines);
  return lines;
}

// A place on a side of the town, `inset` metres from its rim. The sides follow each other clockwise.
Vec2 OnSide(float size, int side, float along, float inset) {
  const Vec2 places[] = {{inset, along}, {along, size - inset}, {size - inset, size - along}, {size - along, inset}};
  return places[side];
}

bool HasWater(const Ground& ground, const Vec2& low, const Vec2& high) {
  constexpr int samples = 8;
  for (int k = 0; k <= samples; ++k)
    for (int i = 0; i <= samples; ++i)
      if (ground.Field(Surface::Water, low + (high - low) * Vec2{float(i), float(k)} / samples) > -5) return true;
  return false;
}

float LandHeight(const TownPlan& plan, const Ground& ground, const Vec2& p) {
  float water = ground.Field(Surface::Water, p);
  if (water > 0) return -4;
  float out = std::max({-p.x, p.x - plan.Size, -p.y, p.y - plan.Size, 0.f});
  float inland = plan.Sea.empty() ? 1 : SmoothStep(0, -400, EdgeDistance(plan.Sea, {plan.Size / 2, p.y}));
  float hills = 60 + 150 * SmoothNoise(p.x / 420 + 50, p.y / 420 + 50, 1000) +
                40 * SmoothNoise(p.x / 130 + 50, p.y / 130 + 50, 1000);
  return ground.LineHeight(p) * SmoothStep(200, WoodsDepth, out) + SmoothStep(80, 1400, out) * hills * inland - 0.05f;
}

}  // namespace

MeshData MakeWater(const TownPlan& plan, const Ground& ground) {
  MeshData water;
  std::vector<float> lines = GridLines(plan.Size, 40);
  constexpr float level = Ground::WaterLevel;
  for (size_t k = 0; k + 1 < lines.size(); ++k)
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
      Vec2 low{lines[i], lines[k]}, high{lines[i + 1], lines[k + 1]};
      if (!HasWater(ground, low, high)) continue;
      shapes::Quad(water, {low.x, level, low.y}, {low.x, level, high.y}, {high.x, level, high.y},
                   {high.x, level, low.y});
    }
  shapes::EndSlot(water, "water");
  return water;
}

MeshData MakeSurroundings(const TownPlan& plan, const Ground& ground) {
  MeshData land;
  std::vector<float> lines = GridLines(plan.Size, 25);
  auto isInTown = [&](size_t i) { return lines[i] >= 0 && lines[i + 1] <= plan.Size; };
  auto at = [&](size_t i, size_t k) {
    auto tucked = [&](float line) {  // under the town's lawn, so that no sky shows between them
      return line >= 0 && line <= plan.Size ? std::clamp(line, HedgeInset, plan.Size - HedgeInset) : line;
    };
    Vec2 p{tucked(lines[i]), tucked(lines[k])};
    return Vec3{p.x, LandHeight(plan, ground, p), p.y};
  };
  for (size_t k = 0; k + 1 < lines.size(); ++k)
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
      if (isInTown(i) && isInTown(k)) continue;
      Vec3 a = at(i, k), b = at(i, k + 1), c = at(i + 1, k + 1), d = at(i + 1, k);
      if (std::max({a.y, b.y, c.y, d.y}) > Ground::WaterLevel) shapes::Quad(land, a, b, c, d);
    }
  for (Vertex& vertex : land.Vertices) {
    vertex.Uv = {vertex.Position.x, vertex.Position.z};
    float fields = SmoothNoise(vertex.Uv.x / 170 + 50, vertex.Uv.y / 170 + 50, 1000);
    vertex.Color = PackColor(Lerp(Color{0.68f, 0.78f, 0.68f, 1}, Color{1, 0.98f, 0.9f, 1}, fields));
  }
  shapes::Smooth(land, 70);
  shapes::EndSlot(land, "grass");
  return land;
}

MeshData MakeHedge(const TownPlan& plan, const Ground& ground, int side) {
  static constexpr Vec2 outline[] = {{0.9f, -0.4f}, {0.85f, 1.9f}, {0, 2.4f}, {-0.85f, 1.9f}, {-0.9f, -0.4f}};
  constexpr size_t corners = std::size(outline);
  constexpr float step = 4;
  auto isOnLand = [&](float along) { return ground.At(OnSide(plan.Size, side, along, HedgeInset)) != Surface::Water; };
  auto at = [&](float along, size_t corner) {
    Vec2 p = OnSide(plan.Size, side, along, HedgeInset + outline[corner].x);
    float growth = 0.85f + 0.3f * SmoothNoise(along / 5, float(corner) * 0.6f, 1000);
    return Vec3{p.x, ground.LineHeight(p) + outline[corner].y * growth, p.y};
  };
  MeshData hedge;
  auto close = [&](float along, bool start) {
    for (size_t i = 1; i + 1 < corners; ++i)
      shapes::Triangle(hedge, at(along, 0), at(along, start ? i + 1 : i), at(along, start ? i : i + 1));
  };
  for (float from = HedgeInset - 1; from + step <= plan.Size; from += step) {
    float to = from + step;
    if (!isOnLand(from) || !isOnLand(to)) continue;
    for (size_t i = 0; i + 1 < corners; ++i)
      shapes::Quad(hedge, at(from, i), at(from, i + 1), at(to, i + 1), at(to, i), ~0u, {from, float(i) * 2},
                   {to, float(i + 1) * 2});
    if (!isOnLand(from - step)) close(from, true);
    if (!isOnLand(to + step)) close(to, false);
  }
  for (Vertex& vertex : hedge.Vertices) {
    float above = vertex.Position.y - ground.LineHeight({vertex.Position.x, vertex.Position.z});
    vertex.Color = PackColor({1, 1, 1, 0.45f + 0.55f * SmoothStep(0, 1.8f, above)});
  }
  shapes::Smooth(hedge, 80);
  shapes::EndSlot(hedge, "hedge");
  return hedge;
}

std::vector<Standing> PlantWoods(const TownPlan& plan, const Ground& ground) {
  std::vector<Standing> trees;
  Random random(23);
  for (int side = 0; side < 4; ++side)
    for (float along = 0; along < plan.Size; along += random.Range(5.f, 11.f)) {
      float depth = random.Value();
      Vec2 p = OnSide(plan.Size, side, along, -2 - depth * depth * (WoodsDepth - 2));
      float yaw = random.Value() * 360, size = random.Range(1.4f, 2.1f);
      if (ground.Field(Surface::Water, p) < -30) trees.push_back({"tree", p, yaw, size});
    }
  return trees;
}

}  // namespace engine::recipes
