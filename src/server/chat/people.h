#pragma once
// The players: how they are called, who are friends, who is ignored by whom, and who is banned. Each player has a
// document in the database, which follows his changes.
#include "engine/net/token.h"
#include "net/service/ban_list.h"
#include "server/chat/leaderboards.h"
#include "server/chat/names.h"
#include "server/chat/outbox.h"

namespace ChatHost {

class People {
 public:
  static constexpr const char* Collection = "ChatUsers";

  People(Outbox& outbox, Archive& archive, const Leaderboards& leaderboards, const StepTime& time,
         const std::string& dataFolder);
  bool Load();                     // false: not all could be read
  User* Adopt(UserRecord record);  // from the database or a file; none when somebody has his ids
  void Connect();                  // after all are loaded: drops friends and requests whose other side is gone
  int64_t LastVisit = 0;           // the last day on which anybody came before the chat started

  std::function<void(User&)> OnChanged;  // a player's name or attributes

  // Each gives nothing if there is no such player. His login is his secret. Everybody may know his id, which is the
  // fingerprint of the login, and his external id, by which games name him.
  User* Find(const std::string& id);
  User* FindByLogin(std::string_view login) { return Find(engine::Fingerprint(login)); }
  User* FindByExtId(const std::string& extId) const;

  // A player is a visitor after his first login. He is stored only when he asks for something, as many games only look
  // whether the chat answers.
  User& AddVisitor(const std::string& login);
  void Forget(User& user);  // in memory only
  bool Keep(User& user);    // false: there is no room for him, and he stays a visitor
  void Store(const User& user);
  void NoteVisit(User& user, const std::string& address);
  void ForgetPassersBy();  // in each step; deletes players who left nothing, a month after their last visit

  // The players of one address have a budget together for what the server stores. False: they have used it up.
  bool TakeDisk(const User& user, size_t bytes);

  bool RefreshBans() { return m_Banned.Refresh(m_Time.Now); }  // true: the list of bans has changed
  bool IsBanned(const User* user, const std::string& address) const;
  bool IsHidden(const User& user) const;  // from the lists of scores and gangs, as he is banned

  void Changed(User& user);  // his name or his attributes
  void TellFriends(const User& user, uint8_t lists = Friends);
  Drav::PlayerNames NamesOf(const Drav::PlayerNames& claimed);  // the names that others may read

  // Picks the request that gives way when too many ask: the oldest one of the address from which most of them come.
  static User& FirstToGiveWay(const std::vector<User*>& askers);

  Reply CheckName(User& user, const Message& request);  // UPDATE_USER_INFO also renames him
  Reply AskFriend(User& user, const Message& request);
  Reply AcceptFriend(User& user, const Message& request);
  Reply EndFriendRequest(User& user, const Message& request);  // which he made or got
  Reply RemoveFriend(User& user, const Message& request);
  Reply Ignore(User& user, const Message& request);
  Reply StopIgnoring(User& user, const Message& request);

 private:
  bool IsPasserBy(const User& user) const;
  engine::JsonValue Befriend(User& asker, User& asked);  // the answer
  void DropRequest(User& asker, User& asked);
  std::vector<engine::Packet> FriendRequestsOf(const User& user) const;

  Outbox& m_Outbox;
  Archive& m_Archive;
  const Leaderboards& m_Leaderboards;
  const StepTime& m_Time;
  Drav::BanList m_Banned;
  Drav::AddressBudget m_Disk{Limits::OntoDisk};
  std::unordered_map<std::string, User> m_Users;  // by id
  std::unordered_map<std::string, User*> m_UsersByExtId;
  NameBook m_Names;
  double m_NextForgetting = 0;
};

}  // namespace ChatHost
