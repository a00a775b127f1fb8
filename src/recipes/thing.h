#pragma once
// Small things from things.json: lamps, benches, containers.
#include "engine/render/mesh.h"
#include "recipes/recipe.h"

namespace engine::recipes {

struct Thing {
  MeshData Mesh;
  Vec3 Solid;               // zero: cars pass through
  bool Round = false;       // cars hit an octagon of that width, not a box
  float Near = 150;         // left out beyond this distance
  std::vector<Vec3> Lamps;  // that shine at night
};
Thing MakeThing(const Recipe& recipe);  // throws Fault

}  // namespace engine::recipes
