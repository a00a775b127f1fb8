#include "level/world/town_props.h"

#include "engine/scene/content.h"
#include "level/navigation/town_streets.h"
#include "level/world/environment.h"

namespace Drav::Gameplay::Environment {

DESCRIBE(TownProps) {
  FIELDS(m_Templates);
  d.Order(60);  // after the town
}

void TownProps::OnCreate() {
  auto* streets = Navigation::TownStreets::Find();
  auto* environment = engine::world.FindFirst<Environment>();
  if (!streets) return;
  for (const engine::recipes::Standing& thing : streets->Town().Layout().Things) {
    auto found = m_Templates.find(thing.Kind);
    if (found == m_Templates.end()) continue;
    engine::SceneObject& place = engine::world.Create(thing.Kind, &Object());
    engine::Vec3 at{thing.At.x, 0, thing.At.y};
    at.y = streets->Town().Height(at);
    place.SetPose(at, engine::Quat::Euler(0, thing.Yaw, 0));
    engine::SceneObject* object = engine::content.New(found->second, &place);
    if (!object) continue;
    if (auto* box = object->Get<engine::BoxCollider>(); box && thing.Level > 0)
      place.SetPosition(at + engine::Vec3{0, float(thing.Level) * (box->Size.y + 0.005f), 0});
    auto* light = object->Get<Props::TrafficLight>();
    if (!light) continue;
    int group = streets->Roads().AddSignal(thing.At, thing.Yaw);
    if (group >= 0) light->TrafficDirection = Props::TrafficDirection(group);
    if (environment) environment->TrafficLights.push_back(light);
  }
}

}  // namespace Drav::Gameplay::Environment
