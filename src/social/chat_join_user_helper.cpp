#include "social/chat_join_user_helper.h"

#include "net/rooms/client/networker.h"
#include "platform/statwell.h"

namespace Drav::Chat {

using Multiplayer::Bootstrap::Networker;
using Multiplayer::Common::RoomInfo;

DESCRIBE(ChatJoinUserHelper) {}

void ChatJoinUserHelper::OnStart() { m_Controller = engine::world.FindFirst<ILobbyGate>(); }

engine::Task<void> ChatJoinUserHelper::JoinToUser(TesselChat::User user) {
  if (!m_Controller) {  // rooms are entered from the garage
    if (m_JoinUserCallback) m_JoinUserCallback->OnJoinError(-2, "failed_to_join");
    co_return;
  }
  m_JoinToUser = std::move(user);
  Networker& networker = Networker::Instance();
  if (networker.Client && networker.Client->InRoom()) co_await networker.LeaveRoomAsync();
  co_await m_Controller->ConnectAndJoinLobbyIfNeed();
  StatwellSender::SendEvent("friend_connect");
  m_AwaitingRooms.Clear();
  m_AwaitingRooms += networker.ClientEvents.OnLobbyUpdateRooms.Add(this, &ChatJoinUserHelper::OnRoomListUpdate);
}

void ChatJoinUserHelper::OnRoomListUpdate(const std::vector<RoomInfo>& roomList) {
  m_AwaitingRooms.Clear();
  std::optional<RoomInfo> found;
  std::string wanted;
  if (m_JoinToUser && m_JoinToUser->UserLocation) wanted = m_JoinToUser->UserLocation->RoomId.value_or("");
  for (const RoomInfo& room : roomList)
    if (!found && !wanted.empty() && room.Id == wanted) found = room;
  EnterFriendsRoom(std::move(found)).Detach();
}

engine::Task<void> ChatJoinUserHelper::EnterFriendsRoom(std::optional<RoomInfo> room) {
  if (room) {
    bool joined = co_await m_Controller->JoinRoomAsync(*room);
    if (m_JoinUserCallback)
      joined ? m_JoinUserCallback->OnJoinSuccess() : m_JoinUserCallback->OnJoinError(-2, "failed_to_join");
  } else {
    co_await m_Controller->LeaveLobbyAsync();
    if (m_JoinUserCallback) m_JoinUserCallback->OnJoinError(-1, "room_not_found");
  }
  m_JoinToUser.reset();
}

}  // namespace Drav::Chat
