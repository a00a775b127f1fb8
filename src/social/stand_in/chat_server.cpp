/*
 * Plays the part of a chat server: it takes connections, keeps users and rooms, and answers
 * requests. Start must come first, as the other methods use the transport it creates. After that
 * the owner calls Step again and again, which hands each event to Login, Leave or Receive and
 * sends the replies at the end. Users are kept in a file, while rooms, kicks and connections live
 * in memory. Rooms and connections point at entries of m_Users.
 */
#include "social/stand_in/chat_server.h"

#include <algorithm>
#include <chrono>

#include "engine/core/log.h"
#include "engine/core/random.h"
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
static JsonValue Success() { return Content({{"status", "SUCCESS"}, {"desc", ""}}); }
static JsonValue Refusal(const char* word) { return Content({{"status", "ERROR"}, {"desc", word}}); }

// ---- Users ----

void ChatServer::LoadUsers() {
  std::string text;
  // A file that can't be read leaves the server without users, and Login makes new ones.
  if (engine::ReadFile(m_UsersFile, text) != engine::FileState::Read) return;
  auto users = engine::ParseJson(text);
  // A broken file is moved out of the way, since the next SaveUsers would otherwise write over it.
  if (!users) return void(engine::SetFileAside(m_UsersFile));
  for (const JsonValue& user : users->Items())
    m_Users[user["id"].AsString()] = {user["id"].AsString(), user["extId"].AsString(), user["name"].AsString()};
}
void ChatServer::SaveUsers() const {
  JsonValue users = JsonValue::List();
  for (auto& [id, user] : m_Users) users.Add(Content({{"id", id}, {"extId", user.ExtId}, {"name", user.Name}}));
  engine::WriteFile(m_UsersFile, engine::WriteJson(users, true));
}
ChatServer::User* ChatServer::FindByExtId(const std::string& extId) {
  for (auto& [id, user] : m_Users)
    if (user.ExtId == extId) return &user;
  return nullptr;
}

// Finds one parameter in the target of a request and decodes its %XX escapes. From
// "/chat?userId=a%20b&x=1" the name "userId" gives "a b". A missing parameter and an empty one
// both give an empty text.
static std::string QueryValue(const std::string& target, const std::string& name) {
  size_t at = target.find('?');
  while (at != target.npos) {
    // Without another '&', find returns npos, and the minimum turns that into the end of the text.
    size_t end = std::min(target.find('&', at + 1), target.size());
    std::string part = target.substr(at + 1, end - at - 1);
    if (part.starts_with(name + "=")) {
      std::string value;
      for (size_t i = name.size() + 1; i < part.size(); ++i) {
        // An escape cut short at the end, as in "a%2", is kept as it is written.
        bool escaped = part[i] == '%' && i + 2 < part.size();
        value += escaped ? char(std::strtol(part.substr(i + 1, 2).c_str(), nullptr, 16)) : part[i];
        if (escaped) i += 2;
      }
      return value;
    }
    at = end == target.size() ? target.npos : end;
  }
  return {};
}

// ---- Connections ----

std::string ChatServer::Start(const engine::ListenOptions& wanted) {
  engine::ListenOptions options = wanted;
  options.Texts = true;
  std::string fault;
  m_Transport = engine::Listen(options, fault, &m_Port);
  return fault;
}

void ChatServer::CloseAll(uint16_t code) {
  // m_Connected isn't changed here. Its entries go in Leave, when Step takes the event of the
  // closing.
  for (auto& [connection, user] : m_Connected) m_Transport->Close(connection, code);
  m_Transport->Flush();
}

void ChatServer::Step() {
  std::vector<engine::TransportEvent> events;
  m_Transport->Take(events);
  for (engine::TransportEvent& event : events) {
    std::string text(event.Content.begin(), event.Content.end());
    // For an opened connection the event's content is the request's target, from which Login reads
    // the user's id.
    if (event.What == engine::TransportEvent::Kind::Opened) {
      Login(event.Connection, text);
    } else if (event.What == engine::TransportEvent::Kind::Closed) {
      // Closings are handled even while Answers is false, so users still leave their rooms. Just
      // the messages are dropped then, like those of connections that haven't logged in.
      Leave(event.Connection);
    } else if (auto user = m_Connected.find(event.Connection); user != m_Connected.end() && Answers) {
      Message request;
      if (engine::Load(request, text, TesselChat::WireFormat, "a client's message"))
        Receive(*user->second, event.Connection, request);
    }
  }
  m_Transport->Flush();
}

void ChatServer::Login(engine::ConnectionId connection, const std::string& target) {
  constexpr uint16_t policyViolation = 1008;
  std::string id = QueryValue(target, "userId");
  // An unknown id is refused, not registered. Code 1008 is WebSocket's own for a breach of policy.
  if (!id.empty() && !m_Users.contains(id)) return m_Transport->Close(connection, policyViolation);
  // A client without an id becomes a new user. If extId is "3f2a91bc", the name is "Player 3f2a".
  // Saving at once lets the client come back with the same id after a restart.
  if (id.empty()) {
    id = engine::random.Guid();
    std::string extId = engine::random.Guid().substr(0, 8);
    m_Users[id] = {id, extId, "Player " + extId.substr(0, 4)};
    SaveUsers();
  }
  User& user = m_Users[id];
  // This pointer, like those in the rooms, leads into m_Users, so a user's entry must stay where
  // it is while he is connected.
  m_Connected[connection] = &user;
  user.Connections.insert(connection);
  Message login;
  login.Type = TypeMessage::LOGIN_SUCCESS;
  login.Content = Content({{"id", user.Id},
                           {"name", user.Name},
                           {"extId", user.ExtId},
                           {"role", "PLAYER"},
                           {"ignoreList", JsonValue::List()},
                           {"friends", JsonValue::List()},
                           {"global_room_id", GlobalRoomId}});
  Send(user, login);
}

void ChatServer::Leave(engine::ConnectionId connection) {
  auto found = m_Connected.find(connection);
  // A connection that Login refused was not recorded, so there is nothing to undo.
  if (found == m_Connected.end()) return;
  User& user = *found->second;
  m_Connected.erase(found);
  user.Connections.erase(connection);
  // The same user may be connected more than once, and he stays in his rooms until the last
  // connection closes.
  if (!user.Connections.empty()) return;
  user.Location = TesselChat::UserLocation::Offline();
  // The ids are copied first because LeaveRoom may erase a room, which would break a loop over
  // m_Rooms itself.
  std::vector<std::string> rooms;
  for (auto& [id, room] : m_Rooms) rooms.push_back(id);
  for (const std::string& id : rooms) LeaveRoom(user, id);
}

// The message is stamped and written out once, then sent to each of the user's connections. For a
// user without connections it is lost, as nothing is queued.
void ChatServer::Send(const User& user, const Message& message) {
  Message stamped = message;
  stamped.SendTime = Now();
  std::string text = engine::Save(stamped, TesselChat::WireFormat);
  engine::Packet packet(0, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
  for (engine::ConnectionId connection : user.Connections) m_Transport->Send(connection, packet);
}
void ChatServer::SendToRoom(const Room& room, const Message& message, const User* except) {
  for (const User* member : room.Members)
    if (member != except) Send(*member, message);
}

// ---- Requests ----

void ChatServer::Receive(User& user, engine::ConnectionId from, const Message& request) {
  // The requests that get a RESULT. Others, such as MSG or KICK_USER, are carried out without one.
  // Those listed here that Handle has no case for, such as CLAN_CREATE, are answered with the
  // refusal "OTHER".
  static const std::set<TypeMessage> answered{TypeMessage::PING_PONG,
                                              TypeMessage::DATE_TIME,
                                              TypeMessage::UPDATE_USER_INFO,
                                              TypeMessage::CONNECT_TO_ROOM,
                                              TypeMessage::CHECK_OBSCENT,
                                              TypeMessage::SEND_FRIENDS_REQUEST,
                                              TypeMessage::CHECK_NICKNAME,
                                              TypeMessage::EVENT,
                                              TypeMessage::USER_PROFILE,
                                              TypeMessage::CLAN_CREATE,
                                              TypeMessage::CLAN_JOIN_REQUEST,
                                              TypeMessage::CLAN_ADMIN_UPDATE_DESCRIPTION,
                                              TypeMessage::CLAN_ADMIN_TRANSFER_OWNERSHIP};
  Message reply;
  reply.Type = TypeMessage::RESULT;
  // The same id lets the client match the reply to its request.
  reply.RequestId = request.RequestId;
  // Handle may send messages of its own, and they go out before the reply.
  reply.Content = Handle(user, request);
  if (answered.contains(request.Type)) Send(user, reply);
}

JsonValue ChatServer::Handle(User& user, const Message& request) {
  const JsonValue& content = request.Content;
  auto text = [&](const char* name) { return content[name].AsString(); };
  switch (request.Type) {
    case TypeMessage::PING_PONG:
    case TypeMessage::DATE_TIME: {
      JsonValue answer = Success();
      answer.Set("date", Now());
      return answer;
    }
    case TypeMessage::CHECK_NICKNAME: return CheckName(user, text("userName"), false);
    case TypeMessage::UPDATE_USER_INFO: return CheckName(user, text("userName"), true);
    // The limit arrives as text. If it isn't a number it becomes 0, and a room other than the
    // global one is then full from the start.
    case TypeMessage::CONNECT_TO_ROOM: return EnterRoom(user, text("roomId"), std::atoi(text("maxPlayers").c_str()));
    case TypeMessage::DISCONNECT_FROM_ROOM: return LeaveRoom(user, text("roomId")), Success();
    case TypeMessage::MSG:
    case TypeMessage::MSG_PRIVATE: return Write(user, request), Success();
    case TypeMessage::KICK_USER: return Kick(user, text("kickUserExtId"), text("roomId")), Success();
    case TypeMessage::REPORT_USER: return Notice(user, text("roomId"), "REPORT"), Success();
    case TypeMessage::CHANGE_LOCATION:
      user.Location = {text("locationId"), text("roomId"), text("name")};
      return Success();
    case TypeMessage::EVENT:
    case TypeMessage::USER_PROFILE: return Success();
    default: return Refusal("OTHER");
  }
}

// Checks a name and, if asked, takes it over when there is no fault. The first fault wins: "Al!"
// is reported for its character, "Al" for its length. From 3 to 16 units are allowed. The answer
// carries the name and the list of wrong characters even on success, when that list is empty.
JsonValue ChatServer::CheckName(User& user, const std::string& name, bool rename) {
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
    user.Name = name;
    SaveUsers();
  }
  return answer;
}

// ---- Rooms ----

JsonValue ChatServer::MemberRecord(const Room& room, const User& user) {
  // The front member is the admin. Newcomers are added at the back, so when he leaves, the one who
  // has been there longest after him takes over.
  bool isAdmin = !room.Members.empty() && room.Members.front() == &user;
  return Content({{"extId", user.ExtId}, {"name", user.Name}, {"online", true}, {"admin", isAdmin}});
}

JsonValue ChatServer::EnterRoom(User& user, const std::string& roomId, int maxPlayers) {
  if (roomId.empty()) return Refusal("OTHER");
  Room& room = m_Rooms[roomId];
  // Whoever enters an empty room sets its limit.
  if (room.Members.empty()) room.MaxPlayers = maxPlayers;
  // For a user who wasn't kicked the lookup adds a 0, which lies far in the past and lets him in.
  // Otherwise the answer tells how many milliseconds are left.
  if (int64_t left = room.KickedUntil[user.ExtId] - Now(); left > 0) {
    JsonValue answer = Refusal("KICK");
    answer.Set("time", left);
    return answer;
  }
  // Entering twice neither adds nor announces the user again, but he still gets the list of
  // members.
  if (!std::ranges::count(room.Members, &user)) {
    if (roomId != GlobalRoomId && int(room.Members.size()) >= room.MaxPlayers) return Refusal("ROOM_FULL");
    room.Members.push_back(&user);
    Message entered;
    entered.Type = TypeMessage::CONNECT_TO_ROOM;
    entered.To = roomId;
    entered.Content = MemberRecord(room, user);
    SendToRoom(room, entered, &user);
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
  // Made before the user is removed, or the record couldn't tell that he was the admin.
  left.Content = MemberRecord(room, user);
  // For somebody who wasn't in the room, nothing is sent.
  if (std::erase(room.Members, &user) == 0) return;
  SendToRoom(room, left);
  // Clears kicks that have run out and the zeros left by EnterRoom. An empty room is kept while a
  // kick still runs, or its erasure would let the kicked user back in early.
  std::erase_if(room.KickedUntil, [](auto& kicked) { return kicked.second < Now(); });
  if (room.Members.empty() && room.KickedUntil.empty()) m_Rooms.erase(found);
}

void ChatServer::Notice(User& user, const std::string& roomId, const char* what, JsonValue details) {
  Message notice;
  notice.From = "SYSTEM";
  notice.To = roomId;
  notice.Type = TypeMessage::MSG;
  // Details that aren't a record, such as the value of a missing argument, are replaced by an
  // empty one so that the fields can be set.
  notice.Content = details.IsRecord() ? details : JsonValue::Record();
  notice.Content.Set("status", "SUCCESS");
  notice.Content.Set("desc", what);
  Send(user, notice);
}

void ChatServer::Write(User& user, const Message& message) {
  const std::string& text = message.Content["text"].AsString();
  if (engine::IsBlank(text) || engine::UnitCount(text) > 500) return;
  // Keeps the times of the last ten seconds. The time just added is recent, so the loop below
  // stops before the queue is empty. Blank or overlong texts don't get this far and don't count.
  user.Written.push_back(Now());
  while (user.Written.front() < Now() - 10000) user.Written.pop_front();
  // If FloodMessages is 5, the sixth message within ten seconds brings the notice. Refused
  // messages are already counted, so writing on prolongs the block.
  if (int(user.Written.size()) > FloodMessages) return Notice(user, message.To, "FLOOD");

  Message sent;
  sent.ID = std::to_string(++m_LastMessage);
  sent.From = user.ExtId;
  sent.To = message.To;
  sent.Type = message.Type;
  sent.Content = Content({{"name", user.Name}, {"text", text}, {"reference", ""}, {"attributes", JsonValue::Record()}});
  // A private message goes to the receiver alone, and to nobody if his id is unknown. Any other
  // needs a room that the writer is in, and he doesn't get his own message back.
  if (message.Type == TypeMessage::MSG_PRIVATE) {
    if (User* receiver = FindByExtId(message.To)) Send(*receiver, sent);
  } else if (auto room = m_Rooms.find(message.To);
             room != m_Rooms.end() && std::ranges::count(room->second.Members, &user)) {
    SendToRoom(room->second, sent, &user);
  }
}

void ChatServer::Kick(User& user, const std::string& extId, const std::string& roomId) {
  auto found = m_Rooms.find(roomId);
  User* kicked = FindByExtId(extId);
  if (found == m_Rooms.end() || !kicked) return;
  Room& room = found->second;
  // Just the admin, the front member, can kick. Requests from others are ignored without a word.
  if (room.Members.empty() || room.Members.front() != &user) return;
  // Stored before LeaveRoom runs, so a room that this kick empties is kept until the time is over.
  room.KickedUntil[extId] = Now() + int64_t(KickSeconds) * 1000;
  Message notice;
  notice.Type = TypeMessage::KICK_USER;
  notice.To = roomId;
  notice.Content = Content({{"result", true}, {"kickUserExtId", extId}, {"roomId", roomId}});
  // Sent while the kicked user is still a member, so that he gets the notice too.
  SendToRoom(room, notice);
  LeaveRoom(*kicked, roomId);
}

}  // namespace ChatStandIn
