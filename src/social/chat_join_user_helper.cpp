#include "social/chat_join_user_helper.h"

#include "net/rooms/client/networker.h"
#include "platform/statwell.h"

namespace Drav::Chat {

using Multiplayer::Bootstrap::Networker;
using Multiplayer::Common::RoomInfo;

DESCRIBE(ChatJoinUserHelper) { METHOD(GiveUp); }

void ChatJoinUserHelper::OnStart() { m_Controller = engine::world.FindFirst<ILobbyGate>(); }

engine::Task<void> ChatJoinUserHelper::JoinToUser(TesselChat::User user) {
  if (std::exchange(m_JoinToUser, std::move(user))) co_return;  // the join that is under way leads to him instead
  try {
    co_await Join(m_Joining.Restart());
  } catch (const std::exception& error) {
    engine::LogError("[ChatJoinUserHelper] The friend can't be joined: {}", error.what());
    Fail(FailedToJoin, "failed_to_join");
  }
}

void ChatJoinUserHelper::GiveUp() {
  if (!m_JoinToUser) return;
  m_Joining.Cancel();
  if (m_Controller) m_Controller->GiveUpEntering();
  Fail(GivenUp, "given_up");
}

engine::Task<void> ChatJoinUserHelper::Join(engine::CancelToken token) {
  Networker& networker = Networker::Instance();
  if (networker.Client && networker.Client->InRoom()) co_await networker.LeaveRoomAsync().With(token);
  if (!m_Controller || !co_await m_Controller->ConnectAndJoinLobbyIfNeed().With(token))
    co_return Fail(FailedToJoin, "failed_to_join");
  StatwellSender::SendEvent("friend_connect");

  std::optional<std::vector<RoomInfo>> roomList;
  engine::Connections listening;
  listening +=
      networker.ClientEvents.OnLobbyUpdateRooms.Add([&](const std::vector<RoomInfo>& rooms) { roomList = rooms; });
  networker.RequestCurrentLobbyUpdateRoomsData();  // the lobby's first list may have come with its greeting
  double end = engine::loop.Time.Real + RoomListTimeout;
  co_await engine::Until([&] { return roomList || !networker.IsConnected() || engine::loop.Time.Real >= end; }, token);
  if (!roomList) co_return Fail(FailedToJoin, "failed_to_join");
  co_await OnRoomListUpdate(*roomList, token);
}

engine::Task<void> ChatJoinUserHelper::OnRoomListUpdate(std::vector<RoomInfo> roomList, engine::CancelToken token) {
  std::string wanted = m_JoinToUser->UserLocation ? m_JoinToUser->UserLocation->RoomId.value_or("") : "";
  auto room = std::ranges::find(roomList, wanted, &RoomInfo::Id);
  if (wanted.empty() || room == roomList.end()) {
    co_await m_Controller->LeaveLobbyAsync().With(token);
    co_return Fail(RoomNotFound, "room_not_found");
  }
  if (!co_await m_Controller->JoinRoomAsync(*room).With(token)) co_return Fail(FailedToJoin, "failed_to_join");
  m_JoinToUser.reset();
  if (m_JoinUserCallback) m_JoinUserCallback->OnJoinSuccess();
}

void ChatJoinUserHelper::Fail(int code, const char* message) {
  m_JoinToUser.reset();
  if (m_JoinUserCallback) m_JoinUserCallback->OnJoinError(code, message);
}

}  // namespace Drav::Chat
