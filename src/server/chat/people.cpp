// Friendships and ignored players of the stand-in.
#include <algorithm>

#include "server/chat/chat_server.h"

namespace ChatStandIn {

using engine::JsonValue;
using TesselChat::Content;

static bool Holds(const std::vector<std::string>& ids, const std::string& id) {
  return std::ranges::count(ids, id) > 0;
}

JsonValue ChatServer::PublicRecord(const User& user) const {
  TesselChat::User record;
  record.ExtID = user.Kept.ExtId;
  record.Name = user.Kept.Name;
  record.Online = !user.Connections.empty();
  record.UserLocation = user.Location;
  if (auto room = m_Rooms.find(user.Location.RoomId.value_or("")); room != m_Rooms.end()) {
    record.UserLocation->PlayersCount = int(room->second.Members.size());
    record.UserLocation->MaxPlayers = room->second.MaxPlayers;
  }
  record.Attributes = user.Kept.Attributes;
  return *engine::ParseJson(engine::Save(record, TesselChat::WireFormat));
}

// The sender's and the receiver's lists name one request alike.
static JsonValue FriendRequestRecord(const UserRecord& from, const UserRecord& to) {
  return Content({{"id", from.ExtId + ">" + to.ExtId},
                  {"fromName", from.Name},
                  {"fromExtId", from.ExtId},
                  {"toExtId", to.ExtId},
                  {"toName", to.Name},
                  {"fromAttributes", AttributesOf(from)},
                  {"toAttributes", AttributesOf(to)}});
}

void ChatServer::SendPeople(User& user) {
  JsonValue friends = JsonValue::List(), ignored = JsonValue::List(), asking = JsonValue::List(),
            asked = JsonValue::List();
  for (auto& [id, other] : m_Users) {
    const std::string& extId = other.Kept.ExtId;
    if (Holds(user.Kept.FriendIds, extId)) friends.Add(PublicRecord(other));
    if (Holds(user.Kept.Ignored, extId)) ignored.Add(PublicRecord(other));
    if (Holds(other.Kept.Asked, user.Kept.ExtId)) asking.Add(FriendRequestRecord(other.Kept, user.Kept));
    if (Holds(user.Kept.Asked, extId)) asked.Add(FriendRequestRecord(user.Kept, other.Kept));
  }
  Push(user, TypeMessage::GET_FRIENDS, friends);
  Push(user, TypeMessage::GET_BLACK_LIST, ignored);
  Push(user, TypeMessage::GET_FRIENDS_REQUEST, asking);
  Push(user, TypeMessage::GET_SEND_FRIENDS_REQUEST, asked);
}

void ChatServer::TellFriends(const User& user) {
  for (auto& [id, other] : m_Users)
    if (!other.Connections.empty() && Holds(other.Kept.FriendIds, user.Kept.ExtId)) SendPeople(other);
}

void ChatServer::TellFriendsOfMembers(const Room& room) {
  if (room.IsOfGame)
    for (const User* member : room.Members) TellFriends(*member);
}

ChatServer::Reply ChatServer::AskFriend(User& user, const Message& request) {
  User* other = FindByExtId(request.To);
  if (!other) return Refusal("USER_NOT_FOUND");
  if (other == &user) return Refusal("CANT_ADD_YOURSELF");
  if (!Holds(user.Kept.FriendIds, request.To) && !Holds(user.Kept.Asked, request.To)) {
    user.Kept.Asked.push_back(request.To);
    SaveKept();
    SendPeople(user);
    SendPeople(*other);
  }
  return Success();
}

// "who>whom"; the one who answers must be whom.
static std::string AskerOf(const std::string& requestId, const std::string& asked) {
  size_t mark = requestId.find('>');
  return mark != requestId.npos && requestId.substr(mark + 1) == asked ? requestId.substr(0, mark) : "";
}

ChatServer::Reply ChatServer::AcceptFriend(User& user, const Message& request) {
  User* asker = FindByExtId(AskerOf(request.Content["requestId"].AsString(), user.Kept.ExtId));
  if (!asker || std::erase(asker->Kept.Asked, user.Kept.ExtId) == 0) return {};
  std::erase(user.Kept.Asked, asker->Kept.ExtId);
  asker->Kept.FriendIds.push_back(user.Kept.ExtId);
  user.Kept.FriendIds.push_back(asker->Kept.ExtId);
  SaveKept();
  SendPeople(user);
  SendPeople(*asker);
  return {};
}
ChatServer::Reply ChatServer::DeclineFriend(User& user, const Message& request) {
  User* asker = FindByExtId(AskerOf(request.Content["requestId"].AsString(), user.Kept.ExtId));
  if (!asker || std::erase(asker->Kept.Asked, user.Kept.ExtId) == 0) return {};
  SaveKept();
  SendPeople(user);
  SendPeople(*asker);
  return {};
}
ChatServer::Reply ChatServer::WithdrawFriend(User& user, const Message& request) {
  const std::string& id = request.Content["requestId"].AsString();
  size_t mark = id.find('>');
  std::string asked = mark == id.npos ? "" : id.substr(mark + 1);
  if (std::erase(user.Kept.Asked, asked) == 0) return {};
  SaveKept();
  SendPeople(user);
  if (User* other = FindByExtId(asked)) SendPeople(*other);
  return {};
}
ChatServer::Reply ChatServer::RemoveFriend(User& user, const Message& request) {
  const std::string& extId = request.Content["userExtId"].AsString();
  if (std::erase(user.Kept.FriendIds, extId) == 0) return {};
  if (User* other = FindByExtId(extId)) {
    std::erase(other->Kept.FriendIds, user.Kept.ExtId);
    SendPeople(*other);
  }
  SaveKept();
  SendPeople(user);
  return {};
}

ChatServer::Reply ChatServer::Ignore(User& user, const Message& request) {
  const std::string& extId = request.Content["userExtId"].AsString();
  if (!FindByExtId(extId) || Holds(user.Kept.Ignored, extId)) return {};
  user.Kept.Ignored.push_back(extId);
  SaveKept();
  SendPeople(user);
  return {};
}
ChatServer::Reply ChatServer::StopIgnoring(User& user, const Message& request) {
  std::erase(user.Kept.Ignored, request.Content["userExtId"].AsString());
  SaveKept();
  SendPeople(user);
  return {};
}

}  // namespace ChatStandIn
