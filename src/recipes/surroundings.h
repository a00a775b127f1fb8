#pragma once
// Where a town ends: the hedge along its limit, the woods and hills behind it, and the water out to the horizon.
#include "recipes/ground.h"

namespace engine::recipes {

constexpr float HedgeInset = 3;  // metres from the rim of the plan

MeshData MakeWater(const TownPlan& plan, const Ground& ground);  // sea, canal and ponds
MeshData MakeSurroundings(const TownPlan& plan, const Ground& ground);
MeshData MakeHedge(const TownPlan& plan, const Ground& ground, int side);  // 0 to 3; also to collide with
std::vector<Standing> PlantWoods(const TownPlan& plan, const Ground& ground);

}  // namespace engine::recipes
