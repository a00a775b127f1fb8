#include "server/chat/chat_server.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/net/http_client.h"
#include "engine/net/main_calls.h"
#include "engine/platform/files.h"
#include "engine/text/unicode.h"

namespace ChatStandIn {

using engine::JsonValue;
using TesselChat::Content;

static constexpr const char* GlobalRoomId = "global";

static int64_t Now() {  // Unix milliseconds
  auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}
JsonValue Success() { return Content({{"status", "SUCCESS"}, {"desc", ""}}); }
JsonValue Refusal(const char* word) { return Content({{"status", "ERROR"}, {"desc", word}}); }

JsonValue AttributesOf(const UserRecord& user) {
  JsonValue attributes = JsonValue::Record();
  for (auto& [name, value] : user.Attributes) attributes.Set(name, value);
  return attributes;
}

DESCRIBE(UserRecord) { FIELDS(Id, ExtId, Name, FriendIds, Ignored, Asked, Attributes); }

struct KeptRecords {
  CLASS(KeptRecords, void)
  std::vector<UserRecord> Users;
  std::vector<Clan> Clans;
  std::vector<JoinRequest> JoinRequests;
  std::vector<LeaderboardEntry> Scores;
};
DESCRIBE(KeptRecords) { FIELDS(Users, Clans, JoinRequests, Scores); }

const std::map<TypeMessage, ChatServer::Handler>& ChatServer::Handlers() {
  static const std::map<TypeMessage, Handler> handlers{
      {TypeMessage::PING_PONG, &ChatServer::TellDate},
      {TypeMessage::DATE_TIME, &ChatServer::TellDate},
      {TypeMessage::CHECK_NICKNAME, &ChatServer::CheckNickname},
      {TypeMessage::UPDATE_USER_INFO, &ChatServer::Rename},
      {TypeMessage::MSG, &ChatServer::Write},
      {TypeMessage::MSG_PRIVATE, &ChatServer::Write},
      {TypeMessage::CONNECT_TO_ROOM, &ChatServer::EnterRoom},
      {TypeMessage::DISCONNECT_FROM_ROOM, &ChatServer::LeaveRoomRequest},
      {TypeMessage::KICK_USER, &ChatServer::Kick},
      {TypeMessage::REPORT_USER, &ChatServer::Report},
      {TypeMessage::CHANGE_LOCATION, &ChatServer::ChangeLocation},
      {TypeMessage::CHECK_OBSCENT, &ChatServer::CheckText},
      {TypeMessage::EVENT, &ChatServer::TakeAnalytics},
      {TypeMessage::USER_PROFILE, &ChatServer::TakeAnalytics},
      {TypeMessage::SEND_FRIENDS_REQUEST, &ChatServer::AskFriend},
      {TypeMessage::ACCEPT_FRIENDS_REQUEST, &ChatServer::AcceptFriend},
      {TypeMessage::DECLINE_FRIENDS_REQUEST, &ChatServer::DeclineFriend},
      {TypeMessage::REMOVE_SEND_FRIENDS_REQUEST, &ChatServer::WithdrawFriend},
      {TypeMessage::REMOVE_FRIEND, &ChatServer::RemoveFriend},
      {TypeMessage::ADD_BLACK_LIST, &ChatServer::Ignore},
      {TypeMessage::REMOVE_BLACK_LIST, &ChatServer::StopIgnoring},
      {TypeMessage::CLAN_CREATE, &ChatServer::CreateClan},
      {TypeMessage::CLAN_JOIN_REQUEST, &ChatServer::AskClan},
      {TypeMessage::CLAN_REMOVE_JOIN_REQUEST, &ChatServer::WithdrawFromClan},
      {TypeMessage::CLAN_LEAVE, &ChatServer::LeaveClan},
      {TypeMessage::CLAN_ADD_XP, &ChatServer::AddClanXp},
      {TypeMessage::CLAN_ADMIN_REQUEST_ACCEPT, &ChatServer::AcceptMember},
      {TypeMessage::CLAN_ADMIN_REQUEST_DECLINE, &ChatServer::DeclineMember},
      {TypeMessage::CLAN_ADMIN_KICK, &ChatServer::KickMember},
      {TypeMessage::CLAN_ADMIN_UPDATE_DESCRIPTION, &ChatServer::DescribeClan},
      {TypeMessage::CLAN_ADMIN_TRANSFER_OWNERSHIP, &ChatServer::TransferClan},
  };
  return handlers;
}

// ---- What is kept ----

ChatServer::ChatServer(Options options) : m_Options(std::move(options)) { LoadKept(); }

void ChatServer::LoadKept() {
  std::string text;
  KeptRecords kept;
  if (engine::ReadFile(m_Options.File, text) != engine::FileState::Read) return;
  if (!engine::Load(kept, text, engine::PlainFormat, m_Options.File)) return void(engine::SetFileAside(m_Options.File));
  for (UserRecord& user : kept.Users) m_Users[user.Id].Kept = user;
  m_Clans = std::move(kept.Clans);
  m_JoinRequests = std::move(kept.JoinRequests);
  m_Scores = std::move(kept.Scores);
}
void ChatServer::SaveKept() const {
  KeptRecords kept{{}, m_Clans, m_JoinRequests, m_Scores};
  for (auto& [id, user] : m_Users)
    if (!user.IsVisitor) kept.Users.push_back(user.Kept);
  engine::WriteFile(m_Options.File, engine::Save(kept, {.Omit = engine::Omit::Nothing, .Indented = true}));
}
ChatServer::User* ChatServer::FindByExtId(const std::string& extId) {
  for (auto& [id, user] : m_Users)
    if (user.Kept.ExtId == extId) return &user;
  return nullptr;
}

// ---- Connections ----

std::string ChatServer::Start() {
  engine::ListenOptions listen;
  listen.Port = m_Options.Port;
  listen.LoopbackOnly = m_Options.LoopbackOnly;
  listen.Texts = true;
  std::string fault;
  m_Transport = engine::Listen(listen, fault, &m_Port);
  if (!m_Transport) return fault;
  engine::HttpServerOptions service;
  service.Port = m_Options.ServicePort;
  service.LoopbackOnly = m_Options.LoopbackOnly;
  service.AnyOrigin = true;
  m_Service = engine::HttpServer::Start(
      service, [](const engine::HttpHead&) { return std::nullopt; },
      [this](const engine::HttpHead& head, const std::string& body) {
        auto serve = [&] { return Serve(head, body); };
        return engine::CallMain(serve).value_or(engine::HttpReply{503, ""});
      },
      fault);
  if (m_Service) TellGameServer();
  return fault;
}

void ChatServer::CloseAll(uint16_t code) {
  for (auto& [connection, user] : m_Connected) m_Transport->Close(connection, code);
  m_Transport->Flush();
}

void ChatServer::Step() {
  std::vector<engine::TransportEvent> events;
  m_Transport->Take(events);
  for (engine::TransportEvent& event : events) {
    std::string text(event.Content.begin(), event.Content.end());
    if (event.What == engine::TransportEvent::Kind::Opened) {
      Login(event.Connection, text);
    } else if (event.What == engine::TransportEvent::Kind::Closed) {
      Leave(event.Connection);
    } else if (auto user = m_Connected.find(event.Connection); user != m_Connected.end() && Answers) {
      Message request;
      if (!engine::Load(request, text, TesselChat::WireFormat, "a client's message")) continue;
      auto handler = Handlers().find(request.Type);
      if (handler == Handlers().end()) continue;
      if (std::exchange(user->second->IsVisitor, false)) SaveKept();
      Reply content = (this->*handler->second)(*user->second, request);
      if (!content) continue;
      Message reply;
      reply.Type = TypeMessage::RESULT;
      reply.RequestId = request.RequestId;
      reply.Content = *content;
      Send(*user->second, reply);
    }
  }
  m_Transport->Flush();
}

void ChatServer::Login(engine::ConnectionId connection, const std::string& target) {
  constexpr uint16_t policyViolation = 1008;
  std::string id = engine::QueryValue(target, "userId");
  if (!id.empty() && !m_Users.contains(id)) return m_Transport->Close(connection, policyViolation);
  if (id.empty()) {
    id = engine::random.Guid();
    std::string extId = engine::random.Guid().substr(0, 8);
    m_Users[id].Kept = {id, extId, "Player " + extId.substr(0, 4)};
    m_Users[id].IsVisitor = true;
  }
  User& user = m_Users[id];
  m_Connected[connection] = &user;
  if (user.Connections.empty()) user.Location = {"$GARAGE$", ""};  // a game that has just started doesn't say so
  user.Connections.insert(connection);
  TesselChat::UserModel login;
  login.UserId = id;
  login.UserName = user.Kept.Name;
  login.ExtId = user.Kept.ExtId;
  login.IgnoreList = user.Kept.Ignored;
  login.Friends = user.Kept.FriendIds;
  login.GlobalRoomId = GlobalRoomId;
  Push(user, TypeMessage::LOGIN_SUCCESS, *engine::ParseJson(engine::Save(login, TesselChat::WireFormat)));
  SendPeople(user);
  SendClans(user);
  TellFriends(user);
}

void ChatServer::Leave(engine::ConnectionId connection) {
  auto found = m_Connected.find(connection);
  if (found == m_Connected.end()) return;
  User& user = *found->second;
  m_Connected.erase(found);
  user.Connections.erase(connection);
  if (!user.Connections.empty()) return;
  user.Location = TesselChat::UserLocation::Offline();
  std::vector<std::string> rooms;
  for (auto& [id, room] : m_Rooms) rooms.push_back(id);
  for (const std::string& id : rooms) LeaveRoom(user, id);
  TellFriends(user);
  if (user.IsVisitor) m_Users.erase(std::string(user.Kept.Id));
}

void ChatServer::Send(const User& user, Message message) {
  message.SendTime = Now();
  std::string text = engine::Save(message, TesselChat::WireFormat);
  engine::Packet packet(0, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
  for (engine::ConnectionId connection : user.Connections) m_Transport->Send(connection, packet);
}
void ChatServer::Push(const User& user, TypeMessage type, JsonValue content) {
  Message message;
  message.Type = type;
  message.Content = std::move(content);
  Send(user, message);
}
void ChatServer::SendToRoom(const Room& room, const Message& message, const User* except) {
  for (const User* member : room.Members)
    if (member != except) Send(*member, message);
}

// ---- Names and places ----

ChatServer::Reply ChatServer::TellDate(User&, const Message&) {
  JsonValue answer = Success();
  answer.Set("date", Now());
  return answer;
}
ChatServer::Reply ChatServer::TakeAnalytics(User&, const Message& report) {
  OnAnalytics(report);
  return Success();
}
ChatServer::Reply ChatServer::CheckText(User&, const Message& request) {
  return Content({{"result", engine::ContainsIgnoringCase(request.Content.AsString(), "darn")}});
}
ChatServer::Reply ChatServer::ChangeLocation(User& user, const Message& request) {
  const JsonValue& place = request.Content;
  user.Location = {place["locationId"].AsString(), place["roomId"].AsString(), place["name"].AsString()};
  TellFriends(user);
  return {};
}
ChatServer::Reply ChatServer::CheckNickname(User& user, const Message& request) {
  return CheckName(user, request.Content["userName"].AsString(), false);
}
ChatServer::Reply ChatServer::Rename(User& user, const Message& request) {
  return CheckName(user, request.Content["userName"].AsString(), true);
}

ChatServer::Reply ChatServer::CheckName(User& user, const std::string& name, bool rename) {
  JsonValue invalid = JsonValue::List();
  for (char32_t c : engine::Characters(name))
    if (!engine::IsLetter(c) && !engine::IsDigit(c) &&
        !(std::u32string_view(U" _-.").find(c) != std::u32string_view::npos))
      invalid.Add(engine::FromCharacters({&c, 1}));
  size_t length = engine::UnitCount(name);
  const char* fault = invalid.Size() > 0                            ? "INVALID_CHARACTERS"
                      : length < 3                                  ? "TOO_SHORT"
                      : length > 16                                 ? "TOO_LONG"
                      : engine::ContainsIgnoringCase(name, "admin") ? "FORBIDDEN_WORD"
                                                                    : nullptr;
  JsonValue answer = fault ? Refusal(fault) : Success();
  answer.Set("userName", name);
  answer.Set("invalid", invalid);
  if (!fault && rename) {
    user.Kept.Name = name;
    UserChanged(user);
  }
  return answer;
}

// ---- Rooms ----

JsonValue ChatServer::MemberRecord(const Room& room, const User& user) {
  return Content(
      {{"extId", user.Kept.ExtId}, {"name", user.Kept.Name}, {"online", true}, {"admin", room.IsAdmin(user)}});
}

ChatServer::Reply ChatServer::EnterRoom(User& user, const Message& request) {
  const std::string& roomId = request.Content["roomId"].AsString();
  if (roomId.empty()) return Refusal("OTHER");
  auto clan = std::ranges::find(m_Clans, roomId, &Clan::ID);
  if (clan != m_Clans.end() && ClanOf(user.Kept.ExtId) != &*clan) return Refusal("CLAN_USER_NOT_MEMBER");
  Room& room = m_Rooms[roomId];
  room.IsOfGame = roomId != GlobalRoomId && clan == m_Clans.end();
  if (room.Members.empty()) room.MaxPlayers = std::atoi(request.Content["maxPlayers"].AsString().c_str());
  if (int64_t left = room.KickedUntil[user.Kept.ExtId] - Now(); left > 0) {
    JsonValue answer = Refusal("KICK");
    answer.Set("time", left);
    return answer;
  }
  if (!std::ranges::count(room.Members, &user)) {
    if (room.IsOfGame && int(room.Members.size()) >= room.MaxPlayers) return Refusal("ROOM_FULL");
    room.Members.push_back(&user);
    Message entered;
    entered.Type = TypeMessage::CONNECT_TO_ROOM;
    entered.To = roomId;
    entered.Content = MemberRecord(room, user);
    SendToRoom(room, entered, &user);
    TellFriendsOfMembers(room);
  }
  JsonValue answer = Success(), members = JsonValue::List();
  for (const User* member : room.Members) members.Add(MemberRecord(room, *member));
  answer.Set("roomUserList", members);
  return answer;
}

void ChatServer::LeaveRoom(User& user, const std::string& roomId) {
  auto found = m_Rooms.find(roomId);
  if (found == m_Rooms.end()) return;
  Room& room = found->second;
  Message left;
  left.Type = TypeMessage::DISCONNECT_FROM_ROOM;
  left.To = roomId;
  left.Content = MemberRecord(room, user);
  if (std::erase(room.Members, &user) == 0) return;
  SendToRoom(room, left);
  TellFriendsOfMembers(room);
  std::erase_if(room.KickedUntil, [](auto& kicked) { return kicked.second < Now(); });
  if (room.Members.empty() && room.KickedUntil.empty()) m_Rooms.erase(found);
}

ChatServer::Reply ChatServer::LeaveRoomRequest(User& user, const Message& request) {
  LeaveRoom(user, request.Content["roomId"].AsString());
  return {};
}

void ChatServer::Notice(User& user, const std::string& roomId, const char* what) {
  Message notice;
  notice.From = "SYSTEM";
  notice.To = roomId;
  notice.Type = TypeMessage::MSG;
  notice.Content = Content({{"status", "SUCCESS"}, {"desc", what}});
  Send(user, notice);
}

ChatServer::Reply ChatServer::Report(User& user, const Message& request) {
  Notice(user, request.Content["roomId"].AsString(), "REPORT");
  return {};
}

ChatServer::Reply ChatServer::Write(User& user, const Message& message) {
  const std::string& text = message.Content["text"].AsString();
  if (engine::IsBlank(text) || engine::UnitCount(text) > 500) return {};
  user.Written.push_back(Now());
  while (user.Written.front() < Now() - 10000) user.Written.pop_front();
  if (int(user.Written.size()) > m_Options.FloodMessages) return Notice(user, message.To, "FLOOD"), Reply();

  Message sent;
  sent.ID = std::to_string(++m_LastMessage);
  sent.From = user.Kept.ExtId;
  sent.To = message.To;
  sent.Type = message.Type;
  sent.Content =
      Content({{"name", user.Kept.Name}, {"text", text}, {"reference", ""}, {"attributes", AttributesOf(user.Kept)}});
  if (message.Type == TypeMessage::MSG_PRIVATE) {
    User* receiver = FindByExtId(message.To);
    if (receiver && !std::ranges::count(receiver->Kept.Ignored, user.Kept.ExtId)) Send(*receiver, sent);
  } else if (auto room = m_Rooms.find(message.To);
             room != m_Rooms.end() && std::ranges::count(room->second.Members, &user)) {
    SendToRoom(room->second, sent, &user);
  }
  return {};
}

ChatServer::Reply ChatServer::Kick(User& user, const Message& request) {
  const std::string &extId = request.Content["kickUserExtId"].AsString(),
                    &roomId = request.Content["roomId"].AsString();
  auto found = m_Rooms.find(roomId);
  User* kicked = FindByExtId(extId);
  if (found == m_Rooms.end() || !kicked) return {};
  Room& room = found->second;
  if (!room.IsAdmin(user)) return {};
  room.KickedUntil[extId] = Now() + int64_t(m_Options.KickSeconds) * 1000;
  Message notice;
  notice.Type = TypeMessage::KICK_USER;
  notice.To = roomId;
  notice.Content = Content({{"result", true}, {"kickUserExtId", extId}, {"roomId", roomId}});
  SendToRoom(room, notice);
  LeaveRoom(*kicked, roomId);
  return {};
}

}  // namespace ChatStandIn
