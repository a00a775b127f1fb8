/*
 * Lets the host of a room throw a player out. The module checks that the local player is the host,
 * has a room object made for the first kick and keeps it for later ones. The kick itself is an RPC
 * from that object to the other clients, with the user's id.
 */
#include "level/room/room_kick.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

DESCRIBE(RoomPlayerKicker) { d.Needs<RoomObjectView>(); }
DESCRIBE(LocalRoomPlayerKickModule) {}

void RoomPlayerKicker::Kick(const std::string& userID) {
  Get<RoomObjectView>()->RPC(Keys::RPC_KICK, RPCTarget::Others, {userID});
}

engine::Task<void> LocalRoomPlayerKickModule::InitializeAsync(LevelRoomManager& manager) {
  levelRoomManager = manager;
  co_return;
}

bool LocalRoomPlayerKickModule::IsAdmin() const {  // never before the room is set up
  return levelRoomManager && levelRoomManager->CurrentRoom() && levelRoomManager->LocalPlayer() &&
         levelRoomManager->CurrentRoom()->HostUserId() == levelRoomManager->LocalPlayer()->UserId;
}

// The host may change, so the object is made only when it is needed.
engine::Task<void> LocalRoomPlayerKickModule::KickAsync(std::string userID) {
  // A call by anybody but the host does nothing.
  if (!IsAdmin()) co_return;
  if (!kicker) {
    std::string name(Keys::RESOURCES_NAME_ROOM_PLAYER_KICKER);
    auto made = co_await levelRoomManager->Net().InstantiateRoomObjectAsync(
        {name, name, Common::SourcePathType::Resources}, {}, {});
    // If the object couldn't be made, kicker stays empty and this kick is dropped; the next call
    // tries to make it again.
    if (made.RoomObjectView) kicker = made.RoomObjectView->Get<RoomPlayerKicker>();
  }
  if (kicker) kicker->Kick(userID);
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
