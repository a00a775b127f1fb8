#pragma once
#include "level/world/traffic_manager.h"

namespace Drav {

// For tests that put a car on a street, where the traffic might run into it.
inline void StopTraffic() {
  auto& traffic = *engine::world.FindFirst<Gameplay::Environment::TrafficManager>();
  traffic.SetEnabled(false);
  for (engine::SceneObject* other : traffic.Object().Children())
    if (other->Name == "traffic car") other->SetActive(false);
}

}  // namespace Drav
