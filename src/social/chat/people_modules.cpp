#include "social/chat/people_modules.h"

#include <algorithm>

namespace TesselChat::Modules::Friends {

static const std::vector<TypeMessage> s_FriendEvents{TypeMessage::GET_SEND_FRIENDS_REQUEST,
                                                     TypeMessage::GET_FRIENDS_REQUEST, TypeMessage::GET_FRIENDS};

DESCRIBE(FriendRequest) {
  FIELD(ID).As("id");
  FIELD(FromName).As("fromName");
  FIELD(FromExtId).As("fromExtId");
  FIELD(ToExtId).As("toExtId");
  FIELD(ToName).As("toName");
  FIELD(FromAttributes).As("fromAttributes");
  FIELD(ToAttributes).As("toAttributes");
}

FriendsModule::FriendsModule(std::map<std::string, std::function<std::string()>> userLocationsMap,
                             bool enableJoinFriend)
    : EnableJoinFriend(enableJoinFriend), UserLocationsMap(std::move(userLocationsMap)) {
  OnFriendsUpdate(m_Friends);
  OnFriendRequestsUpdate(m_FriendRequests);
  OnMyFriendRequestsUpdate(m_MyFriendRequests);
}

void FriendsModule::OnAttached() { ChatClient::EventManager.Subscribe(s_FriendEvents, this); }
void FriendsModule::OnDetached() { ChatClient::EventManager.Unsubscribe(this); }

void FriendsModule::OnEvent(const Message& message) {
  if (message.Type == TypeMessage::GET_FRIENDS) {
    auto friends = ReadContent<UserList>(message.Content);
    std::ranges::stable_partition(friends, &User::Online);
    m_Friends = std::move(friends);
    OnFriendsUpdate(m_Friends);
  } else if (message.Type == TypeMessage::GET_FRIENDS_REQUEST) {
    m_FriendRequests = ReadContent<RequestList>(message.Content);
    OnFriendRequestsUpdate(m_FriendRequests);
  } else if (message.Type == TypeMessage::GET_SEND_FRIENDS_REQUEST) {
    m_MyFriendRequests = ReadContent<RequestList>(message.Content);
    OnMyFriendRequestsUpdate(m_MyFriendRequests);
  }
}

bool FriendsModule::IsFriend(const std::string& extId) const {
  return std::ranges::find(m_Friends, extId, &User::ExtID) != m_Friends.end();
}

std::string FriendsModule::GetLocationName(const std::string& locationId) const {
  auto found = UserLocationsMap.find(locationId);
  return found == UserLocationsMap.end() ? std::string() : found->second();
}

engine::Task<void> FriendsModule::SendFriendRequest(std::string userId) {
  if (userId == ChatClient::UserManager->GetUser().ExtId) throw ChatException(Reason::OTHER, "CANT_ADD_YOURSELF");
  auto reply = co_await ChatClient::SendRequest(TypeMessage::SEND_FRIENDS_REQUEST, {}, std::move(userId));
  if (!reply) throw ChatUnreachable();
  if (reply->Content.Status == Status::ERROR) throw ChatException(Reason::OTHER, reply->Content.Description);
  OnSendFriendRequest();
}

// Removes a request that the player has answered. If the server missed the answer, its next list has the request again.
void FriendsModule::EndRequest(const std::string& requestId) {
  std::erase_if(m_FriendRequests, [&](const FriendRequest& request) { return request.ID == requestId; });
  OnFriendRequestsUpdate(m_FriendRequests);
}

engine::Task<void> FriendsModule::AcceptFriendRequest(std::string requestId) {
  const RequestList before = m_FriendRequests;
  EndRequest(requestId);
  try {
    co_await ChatClient::Tell(TypeMessage::ACCEPT_FRIENDS_REQUEST, Content({{"requestId", requestId}}));
  } catch (const std::exception&) {  // the player may answer it again
    if (std::ranges::find(m_FriendRequests, requestId, &FriendRequest::ID) == m_FriendRequests.end())
      std::ranges::copy_if(before, std::back_inserter(m_FriendRequests),
                           [&](const FriendRequest& request) { return request.ID == requestId; });
    OnFriendRequestsUpdate(m_FriendRequests);
    throw;
  }
}
engine::Task<void> FriendsModule::DeclineFriendRequest(std::string requestId) {
  co_await ChatClient::SendRequest(TypeMessage::DECLINE_FRIENDS_REQUEST, Content({{"requestId", requestId}}), "",
                                   false);
  EndRequest(requestId);
}
engine::Task<void> FriendsModule::RemoveFriendRequest(std::string requestId) {
  co_await ChatClient::SendRequest(TypeMessage::REMOVE_SEND_FRIENDS_REQUEST, Content({{"requestId", requestId}}), "",
                                   false);
  std::erase_if(m_MyFriendRequests, [&](const FriendRequest& request) { return request.ID == requestId; });
  OnMyFriendRequestsUpdate(m_MyFriendRequests);
}
engine::Task<void> FriendsModule::RemoveFriend(std::string userExtId) {
  co_await ChatClient::SendRequest(TypeMessage::REMOVE_FRIEND, Content({{"userExtId", userExtId}}), "", false);
  std::erase_if(m_Friends, [&](const User& user) { return user.ExtID == userExtId; });
  OnFriendsUpdate(m_Friends);
}

}  // namespace TesselChat::Modules::Friends

namespace TesselChat::Modules::Blacklist {

void BlacklistModule::OnAttached() { ChatClient::EventManager.Subscribe({TypeMessage::GET_BLACK_LIST}, this); }
void BlacklistModule::OnDetached() { ChatClient::EventManager.Unsubscribe(this); }
void BlacklistModule::OnEvent(const Message& message) {
  m_Blacklist = ReadContent<std::vector<User>>(message.Content);
  OnBlacklistUpdate(m_Blacklist);
}
bool BlacklistModule::IsIgnored(const std::string& extId) const {
  return std::ranges::find(m_Blacklist, extId, &User::ExtID) != m_Blacklist.end();
}

engine::Task<void> BlacklistModule::AddBlacklist(std::string extId) {
  co_await ChatClient::Tell(TypeMessage::ADD_BLACK_LIST, Content({{"userExtId", extId}}));
  OnIgnoreAdd();
}
engine::Task<void> BlacklistModule::RemoveBlacklist(std::string extId) {
  co_await ChatClient::SendRequest(TypeMessage::REMOVE_BLACK_LIST, Content({{"userExtId", extId}}), "", false);
  std::erase_if(m_Blacklist, [&](const User& user) { return user.ExtID == extId; });
  OnBlacklistUpdate(m_Blacklist);
  // The server handles all requests in order. So its answer to this ping shows that it has the request above, too.
  if (!co_await ChatClient::SendRequest(TypeMessage::PING_PONG)) throw ChatUnreachable();
}

}  // namespace TesselChat::Modules::Blacklist
