#include "level/level_places.h"

#include "engine/scene/content.h"
#include "recipes/town.h"

namespace Drav::Gameplay {

DESCRIBE(LevelPlaces) {
  FIELD(m_Templates);
  d.Order(50);  // after the town
}

engine::SceneObject* LevelPlaces::Find(std::string_view kind) {
  for (engine::Town* town : engine::world.FindAll<engine::Town>())
    for (auto* place = town->Object().FirstChild(); place; place = place->NextSibling())
      if (place->Tag == kind) return place;
  return nullptr;
}

void LevelPlaces::OnCreate() {
  for (engine::Town* town : engine::world.FindAll<engine::Town>())
    for (engine::SceneObject* place : town->Object().Children()) {
      auto found = m_Templates.find(place->Tag);
      if (found != m_Templates.end()) engine::content.New(found->second, place);
    }
}

}  // namespace Drav::Gameplay
