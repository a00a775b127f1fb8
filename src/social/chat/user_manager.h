#pragma once
// The player as a chat user: who he is since the login, where he is in the game, and his name.
#include "social/chat/chat.h"

namespace TesselChat {

// Where the identities are kept between sessions: each chat has one of its own for the player.
struct IUserDataProvider {
  virtual ~IUserDataProvider() = default;
  virtual std::string FormerLogin() { return {}; }  // from a time when this chat greeted plainly; "" for none
  // The chat has greeted. `id` is the one that it has proved, or "" after a plain greeting. `isKnown`: it knows the
  // player by his former login.
  virtual void MeetChat(const std::string& id, bool isKnown) = 0;
  virtual std::string LoginForPlainGreeting() { return {}; }           // the address names it; "" for none
  virtual void ClearUserData() {}                                      // the chat doesn't know the login in the address
  virtual UserModel GetUserData() = 0;                                 // the player, as the present chat knows him
  virtual std::string Filed(const std::string& name) { return name; }  // names what else is kept of that chat
  virtual engine::Task<void> UpdateUserData(UserModel userData) = 0;   // after each login
  virtual void TakeName(const std::string&) {}                         // the player has chosen it
};

class UserManager final : public engine::Living, public IEventListener {
 public:
  UserManager(std::shared_ptr<IUserDataProvider> userDataProvider, EventManager& eventManager);
  ~UserManager() override;

  const UserModel& GetUser();
  std::string Filed(const std::string& name) const { return UserDataProvider->Filed(name); }
  bool IsLoginSuccess() const { return m_IsLoginSuccess; }
  const TesselChat::UserLocation& UserLocation() const { return m_UserLocation; }
  // After the login and after a rename. A new handler is called at once, with none when nobody has read the user yet.
  template <class F> engine::Connection OnUpdate(const engine::Tracked* owner, F handler) {
    handler(UserData ? &*UserData : nullptr);
    return m_OnUpdate.Add(owner, std::move(handler));
  }

  engine::Task<void> ChangeUserLocation(TesselChat::UserLocation userLocation);
  engine::Task<void> CheckUserName(std::string userName);        // throws ChatException when it is refused
  engine::Task<UserModel> UpdateUserName(std::string userName);  // the same

  std::string Introduction();  // for the address of a new connection
  void ClearUser();            // the chat doesn't know the login that it was told
  void OnEvent(const Message& message) override;
  void AnnounceLocation();  // again, to a server that has just been connected

 private:
  void GreetWithProof(const ChatIdentity& chat);
  bool GreetPlainly(const UserModel& user);

  std::shared_ptr<IUserDataProvider> UserDataProvider;
  EventManager& m_EventManager;
  std::optional<UserModel> UserData;
  std::string m_Question;  // to the chat of the present connection; "" once it has answered
  bool m_IsLoginSuccess = false;
  TesselChat::UserLocation m_UserLocation = TesselChat::UserLocation::Offline();
  engine::Event<const UserModel*> m_OnUpdate;
};

}  // namespace TesselChat
