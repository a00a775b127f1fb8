#pragma once
// Puts stations, spawn points and markers where the town has room for them: for each place of a kind, the template that
// content names for it.
#include <map>

#include "engine/scene/address.h"

namespace Drav::Gameplay {

class LevelPlaces : public engine::Component {
  CLASS(LevelPlaces, engine::Component)
 public:
  // The first place of this kind, or none.
  static engine::SceneObject* Find(std::string_view kind);
  static engine::SceneObject* FindNearest(std::string_view kind, const engine::Vec3& from);

 protected:
  void OnCreate() override;

 private:
  std::map<std::string, engine::Address> m_Templates;  // by the kind of place
};

}  // namespace Drav::Gameplay
