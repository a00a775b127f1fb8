#pragma once
// A part of a level that only exists in rooms. The level's room manager sets its modules up one after another.
#include "engine/loop/task.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

class LevelRoomManager;

class ILevelRoomModule {
 public:
  virtual ~ILevelRoomModule() = default;
  virtual engine::Task<void> InitializeAsync(LevelRoomManager& manager) = 0;  // ends when the module is ready
};

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
