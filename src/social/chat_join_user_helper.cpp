#include "social/chat_join_user_helper.h"

#include "engine/core/log.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "platform/statwell.h"

namespace Drav::Chat {

using Multiplayer::ResponseCode;
using Multiplayer::ServerResponse;

DESCRIBE(ChatJoinUserHelper) { METHOD(GiveUp); }

void ChatJoinUserHelper::OnStart() { m_Controller = engine::world.FindFirst<ILobbyGate>(); }

engine::Task<void> ChatJoinUserHelper::JoinToUser(TesselChat::User user) {
  // A join that is already running goes to the new friend, unless it has asked for a room.
  if (std::exchange(m_JoinToUser, std::move(user))) co_return;
  try {
    co_await Join(m_Joining.Restart());
  } catch (const std::exception& error) {
    engine::LogError("[ChatJoinUserHelper] The friend can't be joined: {}", error.what());
    Fail(FailedToJoin, "failed_to_join");
  }
}

engine::Task<void> ChatJoinUserHelper::GiveUp() {
  if (!m_JoinToUser || !m_Joining.Active()) co_return;
  m_Joining.Cancel();
  if (m_JoinUserCallback) m_JoinUserCallback->OnGiveUp();
  if (m_Controller) co_await m_Controller->GiveUpEntering();
  Fail(GivenUp, "given_up");
}

engine::Task<void> ChatJoinUserHelper::Join(engine::CancelToken token) {
  if (!m_Controller || !co_await m_Controller->ConnectAndJoinLobbyIfNeed().With(token))
    co_return Fail(FailedToJoin, "failed_to_join");
  StatwellSender::SendEvent("friend_connect");
  const TesselChat::UserLocation place = m_JoinToUser->UserLocation.value_or(TesselChat::UserLocation());
  ServerResponse answer = ResponseCode::RoomNotFound;
  if (!place.RoomId.value_or("").empty()) answer = co_await m_Controller->JoinRoomAsync({*place.RoomId}).With(token);
  switch (answer.Code) {
    case ResponseCode::Ok: break;
    case ResponseCode::RoomNotFound:
    case ResponseCode::RoomRemovedFromList: co_return Fail(RoomNotFound, "room_not_found");
    case ResponseCode::RoomIsFull:
    case ResponseCode::PlayerIsBarred: co_return Fail(Refused, TextOfRefusal(answer));
    default: co_return Fail(FailedToJoin, "failed_to_join");
  }
  m_JoinToUser.reset();
  if (m_JoinUserCallback) m_JoinUserCallback->OnJoinSuccess();
}

void ChatJoinUserHelper::Fail(int code, const std::string& message) {
  m_JoinToUser.reset();
  if (m_JoinUserCallback) m_JoinUserCallback->OnJoinError(code, message);
}

std::string TextOfRefusal(const ServerResponse& answer) {
  switch (answer.Code) {
    case ResponseCode::RoomIsFull: return engine::Translate("lobby_room_full");
    case ResponseCode::PlayerIsBarred:
      return engine::FormatText(engine::Translate("chat_user_kicked_placeholder"), (answer.SecondsBarred + 59) / 60);
    case ResponseCode::RoomNotFound:
    case ResponseCode::RoomRemovedFromList: return engine::Translate("lobby_room_closed");
    default: return engine::Translate("key_technical_issue");
  }
}

}  // namespace Drav::Chat
