#pragma once
// The layout of a town: every house, plant and thing with its place. The generator fills a plan; the result is content
// that a person edits, one line each.
#include "recipes/house.h"
#include "recipes/road.h"

namespace engine::recipes {

struct TownLayout {
  std::vector<House> Houses;
  std::vector<Standing> Plants, Things;

  static constexpr float CarEnters = 1.7f, CarTurns = 6.8f;  // metres between two walls
  bool WedgesCars(const House& house) const;                 // a car could drive in beside it, but not turn
  bool HidesLight(const Standing& plant) const;              // it stands between a traffic light and its drivers
  static TownLayout Generate(const TownPlan& plan, const Ground& ground, const Roads& roads);
  static TownLayout Read(const Recipe& recipe);  // throws Fault
  std::string Write() const;
};

}  // namespace engine::recipes
