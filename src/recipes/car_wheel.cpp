// A car's wheel: tyre, rim and spokes.
#include "recipes/car.h"
#include "recipes/recipe.h"

namespace engine::recipes {

static uint32_t Grey(float value) { return PackColor({value, value, value, 1}); }

// Turns a profile [x, radius] around the axle. Corners of the profile that bend little are smooth.
static void TurnAround(MeshData& mesh, const std::vector<Vec2>& profile, int sides, float grey) {
  for (size_t j = 0; j + 1 < profile.size(); ++j) {
    Vec2 own = Normalized(profile[j + 1] - profile[j]);
    auto normal = [&](size_t corner) {
      Vec2 sum = own;
      for (size_t k : {corner - 1, corner}) {
        if (k == j || k >= profile.size() - 1) continue;  // the first corner has none before it
        Vec2 other = Normalized(profile[k + 1] - profile[k]);
        if (Dot(other, own) > 0.6f) sum += other;
      }
      return Normalized(Vec2{-sum.y, sum.x});
    };
    uint32_t first = uint32_t(mesh.Vertices.size());
    for (int k = 0; k <= sides; ++k) {
      float angle = Pi * 2 * float(k) / float(sides), c = std::cos(angle), s = std::sin(angle);
      for (size_t corner : {j, j + 1}) {
        Vec2 p = profile[corner], n = normal(corner);
        mesh.Vertices.push_back({{p.x, p.y * c, p.y * s}, {n.x, n.y * c, n.y * s}, {}, Grey(grey)});
      }
    }
    for (uint32_t k = 0; k < uint32_t(sides); ++k) {
      uint32_t a = first + k * 2, b = a + 2, c = a + 3, d = a + 1;
      mesh.Indices.insert(mesh.Indices.end(), {a, b, c, a, c, d});
    }
  }
}

static void Spoke(MeshData& mesh, const CarWheels& w, float angle, float innerWidth, float outerWidth, float skew) {
  float c = std::cos(angle), s = std::sin(angle), half = w.Width / 2, rim = w.Radius * w.Rim;
  auto at = [&](float x, float radius, float across) {
    return Vec3{x, radius * c - across * s, radius * s + across * c};
  };
  float x0 = half * 0.60f, x1 = half * 0.90f, r0 = rim * 0.12f, r1 = rim * 0.95f;
  Vec3 a = at(x0, r0, -innerWidth), b = at(x0, r0, innerWidth);
  Vec3 d = at(x1, r1, skew - outerWidth), e = at(x1, r1, skew + outerWidth);
  // A ridge along the middle and deep flanks make it catch the light from two sides.
  Vec3 ridge{0.009f, 0, 0}, depth{-0.034f, 0, 0};
  Vec3 inner = (a + b) * 0.5f + ridge, outer = (d + e) * 0.5f + ridge;
  shapes::Quad(mesh, d, outer, inner, a);
  shapes::Quad(mesh, outer, e, b, inner);
  shapes::Quad(mesh, d + depth, d, a, a + depth, Grey(0.45f));
  shapes::Quad(mesh, e, e + depth, b + depth, b, Grey(0.45f));
}

MeshData MakeWheel(const CarWheels& w, CarDetail detail) {
  MeshData mesh;
  bool low = detail != CarDetail::Full;
  if (detail == CarDetail::Hint) {
    float side = w.Width / 2, outer = w.Radius, inner = outer * w.Rim;
    TurnAround(mesh, {{-side, outer}, {side, outer}, {side, inner}}, 8, 1);
    shapes::EndSlot(mesh, "tyre");
    TurnAround(mesh, {{side, inner}, {side, 0}}, 6, 0.7f);
    shapes::EndSlot(mesh, w.Material);
    return mesh;
  }
  int sides = low ? 12 : 28;
  float radius = w.Radius, rim = radius * w.Rim, half = w.Width / 2;
  TurnAround(mesh,
             {{-half, rim},
              {-half, radius * 0.94f},
              {-half * 0.78f, radius},
              {half * 0.78f, radius},
              {half * 0.97f, radius * 0.955f},
              {half * 1.03f, (radius + rim) / 2},
              {half * 0.93f, rim}},
             sides, 1);
  if (!low) {  // grooves around the tread
    for (float x : {-0.42f, 0.f, 0.42f}) {
      float r = radius + 0.0008f;
      TurnAround(mesh, {{half * (x - 0.045f), r}, {half * (x + 0.045f), r}}, sides, 0.25f);
    }
  }
  shapes::EndSlot(mesh, "tyre");
  TurnAround(mesh, {{half * 0.1f, rim * 0.87f}, {0, 0}}, low ? 8 : 16, 1);
  TurnAround(mesh, {{-half * 0.5f, 0}, {-half * 0.5f, rim * 0.9f}, {-half, rim}}, low ? 8 : 16, 0.7f);  // from behind
  shapes::EndSlot(mesh, "inside");
  TurnAround(
      mesh,
      {{half * 0.93f, rim}, {half * 0.98f, rim * 0.985f}, {half * 0.90f, rim * 0.93f}, {half * 0.1f, rim * 0.87f}},
      sides, 1);
  if (w.Style == "steel") {
    TurnAround(mesh,
               {{half * 0.86f, rim * 0.9f},
                {half * 0.45f, rim * 0.74f},
                {half * 0.62f, rim * 0.5f},
                {half * 0.5f, rim * 0.3f},
                {half * 0.7f, rim * 0.24f},
                {half * 0.72f, 0}},
               sides, 0.92f);
  } else if (w.Style == "dished") {  // the outer one of twin wheels: a deep bowl with the hub standing in it
    TurnAround(mesh,
               {{half * 0.86f, rim * 0.9f},
                {half * 0.25f, rim * 0.78f},
                {half * 0.2f, rim * 0.36f},
                {half * 0.95f, rim * 0.3f},
                {half, 0}},
               sides, 0.8f);
  } else {
    float pitch = Pi * 2 / float(std::max(1, w.Spokes));
    for (int i = 0; i < w.Spokes; ++i) {
      float angle = float(i) * pitch + 0.3f;
      if (w.Style == "split") {
        float aside = rim * 0.95f * std::tan(pitch * 0.17f);
        Spoke(mesh, w, angle, rim * 0.10f, rim * 0.05f, aside);
        Spoke(mesh, w, angle, rim * 0.10f, rim * 0.05f, -aside);
      } else if (w.Style == "mesh") {
        float aside = rim * 0.95f * std::tan(pitch * 0.5f);
        Spoke(mesh, w, angle, rim * 0.035f, rim * 0.03f, aside);
        Spoke(mesh, w, angle, rim * 0.035f, rim * 0.03f, -aside);
      } else if (w.Style == "turbine") {
        Spoke(mesh, w, angle, rim * 0.07f, rim * 0.10f, rim * 0.4f);
      } else if (w.Style == "thin") {
        Spoke(mesh, w, angle, rim * 0.035f, rim * 0.045f, 0);
      } else {
        Spoke(mesh, w, angle, rim * 0.13f, rim * 0.16f, 0);
      }
    }
    TurnAround(mesh, {{half * 0.55f, rim * 0.24f}, {half * 0.72f, rim * 0.2f}, {half * 0.76f, 0}}, low ? 8 : 14, 0.9f);
  }
  shapes::EndSlot(mesh, w.Material);
  if (!low) {
    TurnAround(mesh, {{half * 0.12f, rim * 0.72f}, {half * 0.16f, rim * 0.70f}, {half * 0.16f, rim * 0.2f}}, 20, 0.8f);
    shapes::EndSlot(mesh, "disc");
  }
  return mesh;
}

}  // namespace engine::recipes
