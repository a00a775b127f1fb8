#pragma once
// The net of streets of the level's town, for everybody who needs it.
#include "level/navigation/road_network.h"
#include "recipes/town.h"

namespace Drav::Gameplay::Navigation {

class TownStreets : public engine::Component {
  CLASS(TownStreets, engine::Component)
 public:
  static TownStreets& Find();  // made from the town's plan on the first call
  RoadNetwork& Roads() { return *m_Roads; }
  engine::Town& Town() { return *m_Town; }

 private:
  std::unique_ptr<RoadNetwork> m_Roads;
  engine::Ref<engine::Town> m_Town;
};

}  // namespace Drav::Gameplay::Navigation
