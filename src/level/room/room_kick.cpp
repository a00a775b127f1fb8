#include "level/room/room_kick.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

DESCRIBE(RoomPlayerKicker) { d.Needs<RoomObjectView>(); }
DESCRIBE(LocalRoomPlayerKickModule) {}

static const NetworkRPC s_Kick("RpcKick", &RoomPlayerKicker::RpcKick);

void RoomPlayerKicker::Kick(const std::string& userID) {
  auto* view = Get<RoomObjectView>();
  if (!view->IsMine()) return NetworkLogger::LogError("RoomPlayerKicker: Admin cant be Kicked!");
  view->RPC("RpcKick", RPCTarget::Others, {userID});
}

void RoomPlayerKicker::RpcKick(std::string userID) {
  auto* view = Get<RoomObjectView>();
  Bootstrap::Networker& net = view->RoomController()->GetNetworker();
  if (!net.Client || !net.Client->InRoom() || net.Client->LocalPlayer->UserId != userID) return;
  if (!RoomServices::IsAdministrator(net.Client->CurrentRoom->Id, view->Owner()->ExtId))
    return NetworkLogger::LogWarning("[RpcKick] {} is no administrator of this room", view->Owner()->UserId);
  for (auto* manager : engine::world.FindAll<LevelRoomManager>(true))
    if (&manager->Net() == &net) manager->KickUser();
}

engine::Task<void> LocalRoomPlayerKickModule::InitializeAsync(LevelRoomManager& manager) {
  m_LevelRoomManager = manager;
  MakeKicker(manager).Detach();  // the room is whole without the chat
  co_return;
}

engine::Task<void> LocalRoomPlayerKickModule::MakeKicker(LevelRoomManager& manager) {
  co_await engine::Until([] { return RoomServices::IsChatReady(); });
  if (!IsAdmin()) co_return;
  std::string name(Keys::RESOURCES_NAME_ROOM_PLAYER_KICKER);
  auto made =
      co_await manager.Net().InstantiateRoomObjectAsync({name, name, Common::SourcePathType::Resources}, {}, {});
  if (made.RoomObjectView) m_Kicker = made.RoomObjectView->Get<RoomPlayerKicker>();
}

bool LocalRoomPlayerKickModule::IsAdmin() const {
  return m_LevelRoomManager && m_LevelRoomManager->CurrentRoom() && m_LevelRoomManager->LocalPlayer() &&
         RoomServices::IsAdministrator(m_LevelRoomManager->CurrentRoom()->Id, m_LevelRoomManager->LocalPlayer()->ExtId);
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
