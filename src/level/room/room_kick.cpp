#include "level/room/room_kick.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

DESCRIBE(RoomPlayerKicker) { d.Needs<RoomObjectView>(); }
DESCRIBE(LocalRoomPlayerKickModule) {}

void RoomPlayerKicker::Kick(const std::string& userID) {
  Get<RoomObjectView>()->RPC(Keys::RPC_KICK, RPCTarget::Others, {userID});
}

engine::Task<void> LocalRoomPlayerKickModule::InitializeAsync(LevelRoomManager& manager) {
  m_LevelRoomManager = manager;
  co_return;
}

bool LocalRoomPlayerKickModule::IsAdmin() const {  // never before the room is set up
  return m_LevelRoomManager && m_LevelRoomManager->CurrentRoom() && m_LevelRoomManager->LocalPlayer() &&
         m_LevelRoomManager->CurrentRoom()->HostUserId() == m_LevelRoomManager->LocalPlayer()->UserId;
}

// Whoever is host may change, so the hand is made when it is needed.
engine::Task<void> LocalRoomPlayerKickModule::KickAsync(std::string userID) {
  if (!IsAdmin()) co_return;
  if (!m_Kicker) {
    std::string name(Keys::RESOURCES_NAME_ROOM_PLAYER_KICKER);
    auto made = co_await m_LevelRoomManager->Net().InstantiateRoomObjectAsync(
        {name, name, Common::SourcePathType::Resources}, {}, {});
    if (made.RoomObjectView) m_Kicker = made.RoomObjectView->Get<RoomPlayerKicker>();
  }
  if (m_Kicker) m_Kicker->Kick(userID);
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
