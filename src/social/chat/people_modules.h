#pragma once
// The player's friends, the players that he ignores, and his own name.
#include "social/chat/user_manager.h"

namespace TesselChat::Modules::Friends {

struct FriendRequest {
  CLASS(FriendRequest, void)
  std::string ID, FromName, FromExtId, ToExtId, ToName;
  std::map<std::string, std::string> FromAttributes, ToAttributes;
};
using RequestList = std::vector<FriendRequest>;
using UserList = std::vector<User>;

class FriendsModule final : public IChatModule, public IEventListener {
 public:
  // `userLocationsMap` has the names of places outside rooms by their ids. `enableJoinFriend`: the player may join
  // friends in their rooms.
  FriendsModule(std::map<std::string, std::function<std::string()>> userLocationsMap, bool enableJoinFriend);
  ~FriendsModule() override { OnDetached(); }
  const bool EnableJoinFriend;

  // A new handler gets the present list at once.
  engine::ReplayEvent<const UserList&> OnFriendsUpdate;                                      // those online first
  engine::ReplayEvent<const RequestList&> OnFriendRequestsUpdate, OnMyFriendRequestsUpdate;  // to the player; from him
  engine::Event<const User&> OnRequestJoinToUser;
  engine::Event<> OnSendFriendRequest;  // the server has taken the player's request

  const UserList& Friends() const { return m_Friends; }
  const RequestList& FriendRequests() const { return m_FriendRequests; }
  const RequestList& MyFriendRequests() const { return m_MyFriendRequests; }
  bool IsFriend(const std::string& extId) const;
  std::string GetLocationName(const std::string& locationId) const;  // "" for other places
  void RequestJoinToUser(const User& user) { OnRequestJoinToUser(user); }

  engine::Task<void> SendFriendRequest(std::string userId);       // throws the server's reason when it refuses
  engine::Task<void> AcceptFriendRequest(std::string requestId);  // the friend appears with the server's next list
  engine::Task<void> DeclineFriendRequest(std::string requestId);
  engine::Task<void> RemoveFriendRequest(std::string requestId);
  engine::Task<void> RemoveFriend(std::string userExtId);

  void OnAttached() override;
  void OnDetached() override;
  void OnEvent(const Message& message) override;

 private:
  std::map<std::string, std::function<std::string()>> UserLocationsMap;
  void EndRequest(const std::string& requestId);
  UserList m_Friends;
  RequestList m_FriendRequests, m_MyFriendRequests;
};

}  // namespace TesselChat::Modules::Friends

namespace TesselChat::Modules::Blacklist {

class BlacklistModule final : public IChatModule, public IEventListener {
 public:
  BlacklistModule() { OnBlacklistUpdate(m_Blacklist); }
  ~BlacklistModule() override { OnDetached(); }
  engine::ReplayEvent<const std::vector<User>&> OnBlacklistUpdate;
  const std::vector<User>& Blacklist() const { return m_Blacklist; }
  bool IsIgnored(const std::string& extId) const;

  engine::Task<void> AddBlacklist(std::string extId);  // the player appears with the server's next list
  engine::Task<void> RemoveBlacklist(std::string extId);
  static inline engine::Event<> OnIgnoreAdd;  // for the game's analytics

  void OnAttached() override;
  void OnDetached() override;
  void OnEvent(const Message& message) override;

 private:
  std::vector<User> m_Blacklist;
};

}  // namespace TesselChat::Modules::Blacklist

namespace TesselChat::Modules::UserEditor {

class UserEditorModule final : public IChatModule {
 public:
  void OnAttached() override {}
  void OnDetached() override {}
  static const UserModel& CurrentUser() { return ChatClient::UserManager->GetUser(); }
  template <class F> static engine::Connection OnUserUpdate(const engine::Tracked* owner, F handler) {
    return ChatClient::UserManager->OnUpdate(owner, std::move(handler));
  }
  static engine::Task<UserModel> UpdateUserName(std::string username) {
    return ChatClient::UserManager->UpdateUserName(std::move(username));
  }
};

}  // namespace TesselChat::Modules::UserEditor

namespace TesselChat {
using Modules::Blacklist::BlacklistModule;
using Modules::Friends::FriendRequest;
using Modules::Friends::FriendsModule;
using Modules::UserEditor::UserEditorModule;
}  // namespace TesselChat
