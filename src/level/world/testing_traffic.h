#pragma once
#include "level/world/traffic_manager.h"

namespace Drav {

// For a car that is put on a street, where another may just come along.
inline void StopTraffic() {
  auto& traffic = *engine::world.FindFirst<Gameplay::Environment::TrafficManager>();
  traffic.SetEnabled(false);
  for (engine::SceneObject* other : traffic.Object().Children())
    if (other->Name == "traffic car") other->SetActive(false);
}

}  // namespace Drav
