/*
 * Walks the direct children of each town and matches their tags against a kind, both to look
 * places up and, on creation, to fill them from templates.
 */
#include "level/level_places.h"

#include "engine/scene/content.h"
#include "recipes/town.h"

namespace Drav::Gameplay {

DESCRIBE(LevelPlaces) {
  FIELD(m_Templates);
  d.Order(50);  // after the town
}

template <class Visit> static void ForEach(std::string_view kind, const Visit& visit) {
  for (engine::Town* town : engine::world.FindAll<engine::Town>())
    for (auto* place = town->Object().FirstChild(); place; place = place->NextSibling())
      if (place->Tag == kind) visit(*place);
}
engine::SceneObject* LevelPlaces::Find(std::string_view kind) {
  engine::SceneObject* first = nullptr;
  // ForEach can't stop early, so the first match is kept while later ones pass by.
  ForEach(kind, [&](engine::SceneObject& place) { first = first ? first : &place; });
  return first;
}
engine::SceneObject* LevelPlaces::FindNearest(std::string_view kind, const engine::Vec3& from) {
  engine::SceneObject* nearest = nullptr;
  ForEach(kind, [&](engine::SceneObject& place) {
    // The strict comparison keeps the earlier place when two are equally far.
    if (!nearest || Distance(place.Position(), from) < Distance(nearest->Position(), from)) nearest = &place;
  });
  return nearest;
}

void LevelPlaces::OnCreate() {
  for (engine::Town* town : engine::world.FindAll<engine::Town>())
    for (engine::SceneObject* place : town->Object().Children()) {
      auto found = m_Templates.find(place->Tag);
      // A place whose tag has no template stays as it is, and Find can still return it.
      if (found != m_Templates.end()) engine::content.New(found->second, place);
    }
}

}  // namespace Drav::Gameplay
