#pragma once
// The player as a user of the chat: his identity since the login, his place in the game, and his name.
#include "social/chat/chat.h"

namespace TesselChat {

// Keeps the player's identities between sessions. He has a separate one for each chat.
struct IUserDataProvider {
  virtual ~IUserDataProvider() = default;
  virtual std::string LoginToCheck() { return {}; }  // the game asks the chat whether it knows this login; "" for none
  // Tells which chat server the client has reached. `id` is the id that the server has proved, or "" for an earlier
  // version, which can't prove one. `isKnown`: the server knows the login from LoginToCheck. Returns whether the game
  // may log in there.
  virtual bool MeetChat(const std::string& id, bool isKnown) = 0;
  virtual std::string LoginInUrl() { return {}; }                      // for a chat of an earlier version; "" for none
  virtual void ClearUserData() {}                                      // the chat doesn't know the login in the URL
  virtual UserModel GetUserData() = 0;                                 // the player, as the present chat knows him
  virtual std::string Filed(const std::string& name) { return name; }  // the save key of `name` for this chat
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
  // Calls the handler now, and after each login and rename. Before the first login it gets the player as his save knows
  // him, or nullptr.
  template <class F> engine::Connection OnUpdate(const engine::Tracked* owner, F handler) {
    handler(UserData ? &*UserData : nullptr);
    return m_OnUpdate.Add(owner, std::move(handler));
  }

  engine::Task<void> ChangeUserLocation(TesselChat::UserLocation userLocation);
  engine::Task<void> CheckUserName(std::string userName);        // throws ChatException when it is refused
  engine::Task<UserModel> UpdateUserName(std::string userName);  // the same

  std::string Introduction();  // the part of a new connection's URL that introduces the player
  void ClearUser();            // forgets a login that the chat doesn't know
  void OnEvent(const Message& message) override;
  void AnnounceLocation();  // tells a new connection where the player is

 private:
  void SendLogin(const ChatIdentity& chat);
  bool AcceptLogin(const UserModel& user);

  std::shared_ptr<IUserDataProvider> UserDataProvider;
  EventManager& m_EventManager;
  std::optional<UserModel> UserData;
  std::string m_Question;  // the chat proves its id by answering this; "" once it has
  bool m_IsLoginSuccess = false;
  TesselChat::UserLocation m_UserLocation = TesselChat::UserLocation::Offline();
  engine::Event<const UserModel*> m_OnUpdate;
};

}  // namespace TesselChat
