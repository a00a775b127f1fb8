#include "engine/recipes/thing.h"

namespace engine::recipes {

static MeshData MakeThingPart(const Recipe& part) {
  MeshData mesh;
  if (part.Has("box")) {
    Vec3 middle = part["box"][size_t(0)].Triple(), half = part["box"][1].Triple() * 0.5f;
    shapes::Box(mesh, middle - half, middle + half);
    int ribs = part.Int("ribs", 0);  // corrugated long sides
    float step = half.z * 2 / float(std::max(1, ribs));
    for (int i = 0; i < ribs; ++i) {
      float z = middle.z - half.z + step * (float(i) + 0.5f);
      for (float side : {-1.f, 1.f}) {
        float x = middle.x + side * half.x, out = side * 0.05f;
        Vec3 low{std::min(x, x + out), middle.y - half.y * 0.92f, z - step * 0.26f};
        Vec3 high{std::max(x, x + out), middle.y + half.y * 0.92f, z + step * 0.26f};
        shapes::Box(mesh, low, high);
      }
    }
  } else if (part.Has("tube")) {
    Recipe tube = part["tube"];
    float radius = tube[2].Number();
    shapes::Tube(mesh, tube[size_t(0)].Triple(), tube[1].Triple(), radius, tube.Size() > 3 ? tube[3].Number() : radius,
                 tube.Size() > 4  ? int(tube[4].Number())
                 : radius > 0.09f ? 10
                                  : 6);
  } else if (part.Has("ball")) {
    shapes::Ball(mesh, part["ball"][size_t(0)].Triple(), part["ball"][1].Triple() * 0.5f, 6);
  } else if (part.Has("ring")) {  // blocks in a circle: [radius, width, height, number], each second one left out
    Recipe ring = part["ring"];
    float inner = ring[size_t(0)].Number(), outer = inner + ring[1].Number(), high = ring[2].Number();
    int blocks = std::max(3, int(ring[3].Number())), start = part.Int("odd", 0);
    constexpr int pieces = 3;
    for (int i = start; i < blocks * pieces; ++i) {
      if (i / pieces % 2 != start) continue;
      auto at = [&](int k, float radius, float y) {
        float angle = float(k) * 2 * Pi / float(blocks * pieces);
        return Vec3{std::cos(angle) * radius, y, std::sin(angle) * radius};
      };
      float slope = (outer - inner) * 0.25f;  // the outer edge leans
      shapes::Quad(mesh, at(i, inner, high), at(i + 1, inner, high), at(i + 1, outer - slope, high),
                   at(i, outer - slope, high));
      shapes::Quad(mesh, at(i, outer - slope, high), at(i + 1, outer - slope, high), at(i + 1, outer, 0),
                   at(i, outer, 0));
      shapes::Quad(mesh, at(i + 1, inner, 0), at(i + 1, inner, high), at(i, inner, high), at(i, inner, 0));
    }
    Vec3 middle = part.Has("at") ? part["at"].Triple() : Vec3{};
    for (Vertex& vertex : mesh.Vertices) vertex.Position += middle;
  } else {
    part.Refuse("a part is a box, tube, ball or ring");
  }
  // Low parts get less daylight, except indoors; a few metres of texture for those that have one.
  bool shaded = !part.Flag("even");
  for (Vertex& v : mesh.Vertices) {
    v.Color = PackColor({1, 1, 1, shaded ? 0.7f + 0.3f * SmoothStep(0, 1.2f, v.Position.y) : 1});
    v.Uv = std::abs(v.Normal.x) > 0.7f ? Vec2{v.Position.z, -v.Position.y}
                                       : Vec2{v.Position.x, std::abs(v.Normal.y) > 0.7f ? v.Position.z : -v.Position.y};
  }
  shapes::EndSlot(mesh, part.Text("mat", "trim"));
  return mesh;
}

Thing MakeThing(const Recipe& recipe) {
  Thing thing;
  thing.Near = recipe.Number("near", thing.Near);
  if (recipe.Has("solid")) thing.Solid = recipe["solid"].Triple();
  if (recipe.Has("lamps"))
    for (size_t i = 0; i < recipe["lamps"].Size(); ++i) thing.Lamps.push_back(recipe["lamps"][i].Triple());
  Recipe parts = recipe["parts"];
  for (size_t i = 0; i < parts.Size(); ++i) thing.Mesh.Append(MakeThingPart(parts[i]));
  return thing;
}

}  // namespace engine::recipes
