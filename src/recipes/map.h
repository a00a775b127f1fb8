#pragma once
// The town seen from above, drawn flat and clear for maps and radars. North is up; the picture covers the plan's
// square.
#include "engine/render/image.h"
#include "recipes/layout.h"

namespace engine::recipes {

// The painter reads the plan, ground and layout until the picture is done.
ImagePainter DrawMap(const TownPlan& plan, const Ground& ground, const TownLayout& layout, int size);

}  // namespace engine::recipes
