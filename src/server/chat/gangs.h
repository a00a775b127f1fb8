#pragma once
// The players' gangs, which are called clans on the wire: who is in them, who wants to be, and the list of gangs that
// everybody is sent. Each gang has a document in the database, which follows its changes.
#include "server/chat/rooms.h"

namespace ChatHost {

class Gangs {
 public:
  static constexpr const char* Collection = "ChatClans";

  Gangs(Outbox& outbox, People& people, Rooms& rooms, Archive& archive, const StepTime& time);
  bool Load();                     // false: not all could be read
  Gang* Adopt(GangRecord record);  // from the database or a file; none when it has no members or another has its id
  void Connect();                  // after all are loaded: drops requests of players who are gone
  void Store(const Gang& gang);

  Gang* Find(const std::string& id);  // none when there is no such gang
  void Changed(Gang& gang, bool concernsGameServer = true);
  void ListChanged(bool concernsGameServer = true);  // also when the bans have changed
  void SendNews();                                   // in each step
  std::string AllText() const;                       // of all gangs, for the game server
  bool HasNewsForGameServer = true;                  // false once it is being told

  Reply Create(User& user, const Message& request);
  Reply Ask(User& user, const Message& request);  // to join
  Reply Withdraw(User& user, const Message& request);
  Reply Leave(User& user, const Message& request);
  Reply AddExperience(User& user, const Message& request);
  // By the owner:
  Reply AnswerRequest(User& user, const Message& request);  // accepts or declines it
  Reply RemoveMember(User& user, const Message& request);
  Reply SetDescription(User& user, const Message& request);
  Reply HandOver(User& user, const Message& request);

 private:
  Gang* OwnGang(const User& user);        // one that he owns
  bool IsHidden(const Gang& gang) const;  // all its members are
  void WriteText(Gang& gang);

  void AddMember(Gang& gang, User& user, const char* role);
  void Remove(Gang& gang, const std::string& extId);
  void Delete(Gang& gang);
  void MemberLeft(const std::string& extId, const Gang& gang);
  bool MakeRoom(bool isForGang);  // for a member more, and perhaps a gang; false: all places are in use

  void EndRequest(Gang& gang, User& asker);
  void RequestsChanged(Gang& gang, const User& asker);
  void TellOwner(const Gang& gang);  // of the requests to it

  void WriteList();
  engine::Packet ListFor(const User& user);
  std::vector<engine::Packet> RequestsOf(const User& user);

  Outbox& m_Outbox;
  People& m_People;
  Rooms& m_Rooms;
  Archive& m_Archive;
  const StepTime& m_Time;
  std::map<std::string, Gang> m_Gangs;  // by id
  NameBook m_Names;
  size_t m_Members = 0;  // of all gangs
  bool m_ListIsOld = true, m_HasNewsForPlayers = false;
  std::string m_List;  // JSON without its closing bracket
  std::optional<engine::Packet> m_ListFrame;
  double m_NextNews = 0;
};

}  // namespace ChatHost
