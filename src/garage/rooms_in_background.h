#pragma once
// Whether the player has left a room only for a visit to the garage. The room client implements the interface.
#include "engine/scene/scene.h"

namespace Drav::Garage {

class IBackgroundRoom {
 public:
  virtual ~IBackgroundRoom() = default;
  virtual void ReturnAndLoadCurrentRoom() = 0;
};
inline bool IsRoomInBackground() { return engine::world.FindFirst<IBackgroundRoom>() != nullptr; }

}  // namespace Drav::Garage
