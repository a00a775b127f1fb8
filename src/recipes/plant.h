#pragma once
// Trees and bushes: a trunk, and a crown of leafy pictures around a dark heart.
#include <string>

#include "engine/render/mesh.h"

namespace engine::recipes {

// `kind`: tree (round, along streets), tall (poplar), pine, bush. `level`: 0 near to 3 far.
MeshData MakePlant(const std::string& kind, int variant, int level);

}  // namespace engine::recipes
