// The chat's rooms: everybody's, one for each gang, one for each room of the game; and what is written there.
#include <algorithm>
#include <charconv>

#include "engine/core/log.h"
#include "engine/text/unicode.h"
#include "server/chat/chat_server.h"

namespace ChatHost {

using engine::JsonValue;
using TesselChat::Content;

static JsonValue MemberRecord(const Room& room, const User& user) {
  return Content(
      {{"extId", user.Kept.ExtId}, {"name", user.Kept.Name}, {"online", true}, {"admin", room.IsAdmin(user)}});
}

static size_t AskedSize(const Message& request) {
  const std::string& text = request.Content["maxPlayers"].AsString();
  size_t size = 0;
  std::from_chars(text.data(), text.data() + text.size(), size);
  return std::min(size, Limits::MaxGameRoom);
}

Room* ChatServer::FindRoom(const std::string& id) {
  auto found = m_Rooms.find(id);
  return found == m_Rooms.end() ? nullptr : &found->second;
}

void ChatServer::SendToRoom(const Room& room, const Message& message, const User* except) {
  const engine::Packet frame = Frame(message);
  m_Work += frame.Encoded().size();
  for (const User* member : room.Members)
    if (member != except) Send(*member, frame);
}

void ChatServer::Announce(const Room& room, const User& user, TypeMessage what) {
  if (room.Members.size() <= Limits::MaxNamedMembers)
    SendToRoom(room, {.To = room.Id, .Content = MemberRecord(room, user), .Type = what}, &user);
  if (!room.IsOfGame) return;
  for (const User* member : room.Members) TellFriends(*member);  // they see how full it is
}

ChatServer::Reply ChatServer::EnterRoom(User& user, const Message& request) {
  const std::string& id = request.Content["roomId"].AsString();
  if (id.empty() || !Limits::IsPlain(id, Limits::LongestId)) return Refusal("OTHER");
  const Gang* gang = FindGang(id);
  if (gang && gang != user.InGang) return Refusal("CLAN_USER_NOT_MEMBER");
  Room* room = FindRoom(id);
  if (room && room->KickedUntil.contains(user.Kept.ExtId)) {
    JsonValue answer = Refusal("KICK");
    const int64_t left = room->KickedUntil[user.Kept.ExtId] - UnixMilliseconds();
    answer.Set("time", left);
    if (left > 0) return answer;
  }
  if (!room || !std::ranges::count(user.Rooms, room)) {
    const bool isOfGame = id != GlobalRoomId && !gang;
    const size_t members = room ? room->Members.size() : 0, size = members > 0 ? room->MaxPlayers : AskedSize(request);
    if (isOfGame && members >= size) return Refusal("ROOM_FULL");
    if (user.Rooms.size() >= Limits::MaxRoomsOfUser) {  // games that he left without a word
      auto oldest = std::ranges::find(user.Rooms, true, &Room::IsOfGame);
      LeaveRoom(user, (oldest == user.Rooms.end() ? user.Rooms.front() : *oldest)->Id);
    }
    room = &m_Rooms[id];
    room->Id = id;
    room->IsOfGame = isOfGame;
    room->MaxPlayers = size;
    room->Members.push_back(&user);
    user.Rooms.push_back(room);
    Announce(*room, user, TypeMessage::CONNECT_TO_ROOM);
  }
  JsonValue answer = Success();
  JsonValue& members = answer.Set("roomUserList", JsonValue::List());
  for (const User* member : std::span(room->Members).last(std::min(room->Members.size(), Limits::MaxNamedMembers)))
    members.Add(MemberRecord(*room, *member));
  return answer;
}

void ChatServer::LeaveRoom(User& user, const std::string& roomId) {
  Room* room = FindRoom(roomId);
  if (!room || std::erase(user.Rooms, room) == 0) return;
  Announce(*room, user, TypeMessage::DISCONNECT_FROM_ROOM);
  std::erase(room->Members, &user);
  if (room->Members.empty() && room->KickedUntil.empty()) m_Rooms.erase(m_Rooms.find(roomId));
}

ChatServer::Reply ChatServer::LeaveRoomRequest(User& user, const Message& request) {
  LeaveRoom(user, request.Content["roomId"].AsString());
  return {};
}

void ChatServer::Notice(const User& user, const std::string& to, const char* what, const std::string& about) {
  if (!Limits::IsPlain(to, Limits::LongestId)) return;
  Message notice{.From = "SYSTEM",
                 .To = to,
                 .Content = Content({{"status", "SUCCESS"}, {"desc", what}}),
                 .Type = TypeMessage::MSG};
  if (!about.empty()) notice.Content.Set("userName", about);
  m_Work += Limits::FrameCost;
  Send(user, Frame(std::move(notice)));
}

ChatServer::Reply ChatServer::Write(User& user, const Message& message) {
  std::string text = message.Content["text"].AsString();
  std::ranges::replace_if(text, [](char c) { return c >= 0 && c < ' '; }, ' ');
  if (engine::IsBlank(text) || engine::UnitCount(text) > Limits::LongestMessage) return {};
  const bool isPrivate = message.Type == TypeMessage::MSG_PRIVATE;
  User* receiver = isPrivate ? FindByExtId(message.To) : nullptr;
  Room* room = isPrivate ? nullptr : FindRoom(message.To);
  if (!receiver && !(room && std::ranges::count(user.Rooms, room))) return {};

  auto refuse = [&](const char* why) {
    Notice(user, message.To, why);
    return Reply();
  };
  if (!user.Writing.Take(1, m_Now)) return refuse("FLOOD");
  if (IsObscene(text)) return refuse("OBSCENT");
  if (receiver && std::ranges::count(receiver->Kept.Ignored, user.Kept.ExtId)) return {};
  if (!(receiver ? receiver->Hearing : room->Hearing).Take(1, m_Now)) return refuse("FLOOD");

  const Message sent{
      .ID = std::to_string(++m_LastMessage),
      .From = user.Kept.ExtId,
      .To = message.To,
      .Content = Content(
          {{"name", user.Kept.Name}, {"text", text}, {"reference", ""}, {"attributes", ToJson(user.Kept.Attributes)}}),
      .Type = message.Type};
  if (receiver)
    Send(*receiver, Frame(sent));
  else
    SendToRoom(*room, sent, &user);
  return {};
}

ChatServer::Reply ChatServer::Kick(User& user, const Message& request) {
  Room* room = FindRoom(request.Content["roomId"].AsString());
  User* kicked = FindByExtId(request.Content["kickUserExtId"].AsString());
  if (!room || !kicked || kicked == &user || !room->IsAdmin(user)) return {};
  m_Work += 16 * Limits::KB;  // the room is remembered for as long as the kick
  if (room->KickedUntil.size() >= Limits::MaxKicked)
    room->KickedUntil.erase(std::ranges::min_element(room->KickedUntil, {}, [](auto& kick) { return kick.second; }));
  room->KickedUntil[kicked->Kept.ExtId] = UnixMilliseconds() + int64_t(m_Options.KickSeconds) * 1000;
  SendToRoom(*room,
             {.To = room->Id,
              .Content = Content({{"result", true}, {"kickUserExtId", kicked->Kept.ExtId}, {"roomId", room->Id}}),
              .Type = TypeMessage::KICK_USER});
  LeaveRoom(*kicked, room->Id);
  return {};
}

void ChatServer::ForgetOldKicks() {
  m_NextCleaning = m_Now + 10;
  const int64_t now = UnixMilliseconds();
  for (auto& [id, room] : m_Rooms) std::erase_if(room.KickedUntil, [&](auto& kick) { return kick.second < now; });
  std::erase_if(m_Rooms, [](auto& room) { return room.second.Members.empty() && room.second.KickedUntil.empty(); });
}

// Whoever runs the server reads these in its log.
ChatServer::Reply ChatServer::Report(User& user, const Message& request) {
  const User* reported = FindByExtId(request.Content["userExtId"].AsString());
  const std::string& roomId = request.Content["roomId"].AsString();
  if (!reported) return {};
  if (!user.Reporting.Take(1, m_Now)) {
    Notice(user, roomId, "REPORT_LIMIT", reported->Kept.Name);
    return {};
  }
  auto quoted = [](std::string_view text, size_t most) { return engine::WriteJson(engine::FirstUnits(text, most)); };
  engine::LogInfo("chat: a report from a player about another: {} ({}) on {} ({}), room {}, message {}: {}",
                  user.Kept.ExtId, user.Kept.Name, reported->Kept.ExtId, reported->Kept.Name,
                  quoted(roomId, Limits::LongestId), quoted(request.Content["msgId"].AsString(), 20),
                  quoted(request.Content["desc"].AsString(), Limits::LongestDescription));
  Notice(user, roomId, "REPORT");
  return {};
}

}  // namespace ChatHost
