#pragma once
// Spoilers from recipes. They stand on the edge of a boot or roof at [0, 0, 0]; metres.
//   span, chord, thick    of the wing          height, angle    above the edge, and how far it leans (degrees)
//   arch, sweep           how far its ends hang down and lie further back
//   posts                 where they stand, as shares of half the span; `post` is their width and length. The spoiler
//                         moves ahead until all of them stand on the lid
//   plates                height of the plates at its ends
//   second                a smaller wing above the first: [chord, height above it]
//   lamp                  width of a stop lamp in the middle
#include "engine/render/mesh.h"
#include "recipes/recipe.h"

namespace engine::recipes {

MeshData MakeSpoiler(const Recipe& recipe);  // throws Fault

}  // namespace engine::recipes
