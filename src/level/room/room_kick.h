#pragma once
// How the host of a room throws a player out.
#include "level/room/level_room_manager.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

// The room object through which the host asks the game server to throw a player out. The server obeys only the host.
class RoomPlayerKicker : public engine::Component {
  CLASS(RoomPlayerKicker, engine::Component)
 public:
  void Kick(const std::string& userID);
};

class LocalRoomPlayerKickModule : public engine::Component, public ILevelRoomModule {
  CLASS(LocalRoomPlayerKickModule, engine::Component)
 public:
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void Kick(const std::string& userID) { KickAsync(userID).Detach(); }
  bool IsAdmin() const;

 private:
  engine::Task<void> KickAsync(std::string userID);

  engine::Ref<LevelRoomManager> levelRoomManager;
  engine::Ref<RoomPlayerKicker> kicker;
};

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
