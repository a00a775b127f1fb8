#pragma once
// Tells a player who drives in a room that the connection is gone, and leads back to the garage.
#include "level/room/level_room_manager.h"

namespace Drav::Gameplay::Multiplayer {

class DisconectHandlerModule : public engine::Component,
                               public Drav::Multiplayer::Client::Gameplay::Room::ILevelRoomModule {
  CLASS(DisconectHandlerModule, engine::Component)
 public:
  using LevelRoomManager = Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager;
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void Disconnected(Drav::Multiplayer::DisconnectCause cause);
  void ExitToGarage();

 private:
  engine::Task<void> Tell(Drav::Multiplayer::DisconnectCause cause);

  engine::Ref<LevelRoomManager> m_LevelRoomManager;
};

}  // namespace Drav::Gameplay::Multiplayer
