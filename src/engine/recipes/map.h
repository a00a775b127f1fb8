#pragma once
// The town seen from above, drawn flat and clear for maps and radars. North is up; the picture covers the plan's
// square.
#include "engine/recipes/layout.h"
#include "engine/render/image.h"

namespace engine::recipes {

Image DrawMap(const TownPlan& plan, const Ground& ground, const TownLayout& layout, int size);

}  // namespace engine::recipes
