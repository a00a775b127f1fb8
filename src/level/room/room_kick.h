#pragma once
// How the administrator of a room throws a player out.
#include "level/room/level_room_manager.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

// The administrator's hand: an object that only his client makes, and that all others obey only if their own chat knows
// its owner as administrator.
class RoomPlayerKicker : public engine::Component {
  CLASS(RoomPlayerKicker, engine::Component)
 public:
  void Kick(const std::string& userID);
  void RpcKick(std::string userID);
};

class LocalRoomPlayerKickModule : public engine::Component, public ILevelRoomModule {
  CLASS(LocalRoomPlayerKickModule, engine::Component)
 public:
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void Kick(const std::string& userID) {
    if (m_Kicker) m_Kicker->Kick(userID);
  }
  bool IsAdmin() const;

 private:
  engine::Task<void> MakeKicker(LevelRoomManager& manager);

  engine::Ref<LevelRoomManager> m_LevelRoomManager;
  engine::Ref<RoomPlayerKicker> m_Kicker;
};

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
