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
  } else {
    part.Refuse("a part is a box, tube or ball");
  }
  // Low parts get less daylight; a few metres of texture for those that have one.
  for (Vertex& v : mesh.Vertices) {
    v.Color = PackColor({1, 1, 1, 0.7f + 0.3f * SmoothStep(0, 1.2f, v.Position.y)});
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
