#include "level/navigation/town_streets.h"

namespace Drav::Gameplay::Navigation {

DESCRIBE(TownStreets) {}

TownStreets& TownStreets::Find() {
  const engine::Ref town = engine::world.FindFirst<engine::Town>();
  if (auto* known = town->Get<TownStreets>()) return *known;
  TownStreets& streets = town->Object().Add<TownStreets>();
  streets.m_Town = town;
  streets.m_Roads = std::make_unique<RoadNetwork>(
      town->Plan(), [town](const engine::Vec2& p) { return town->Height({p.x, 0, p.y}); });
  return streets;
}

}  // namespace Drav::Gameplay::Navigation
