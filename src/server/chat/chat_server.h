#pragma once
// A small chat server for one machine, so that the game can be developed and played without the real one. Users,
// friendships and clans stand in a file; rooms and messages live as long as it runs.
#include <deque>
#include <map>
#include <set>

#include "engine/core/event.h"
#include "engine/net/http_server.h"
#include "engine/net/transport.h"
#include "net/service/chat_messages.h"
#include "net/service/clan.h"
#include "net/service/leaderboard.h"

namespace ChatStandIn {

using Kelto::Leaderboard::LeaderboardEntry;
using TesselChat::Message;
using TesselChat::TypeMessage;
using TesselChat::Modules::Clan::Scripts::Clan;
using TesselChat::Modules::Clan::Scripts::JoinRequest;

struct UserRecord {  // what is kept of a user
  CLASS(UserRecord, void)
  std::string Id, ExtId, Name;                         // the id is the login
  std::vector<std::string> FriendIds, Ignored, Asked;  // by external id; Asked: whom he wants as a friend
  std::map<std::string, std::string> Attributes;
};

struct Options {
  std::string File;  // what is kept
  uint16_t Port = 0;
  uint16_t ServicePort = 0;  // attributes of users, what the game server asks, and leaderboards
  std::string GameServer;    // where it wants to hear of clans, such as http://127.0.0.1:6778; "" for nowhere
  bool LoopbackOnly = true;  // only players of this machine
  int KickSeconds = 300;     // how long a kicked player stays out
  int FloodMessages = 20;    // in ten seconds
};

class ChatServer {
 public:
  explicit ChatServer(Options options);
  std::string Start();  // what prevents it, or ""
  uint16_t Port() const { return m_Port; }
  uint16_t ServicePort() const { return m_Service->Port(); }
  void Step();  // each frame

  engine::Event<const Message&> OnAnalytics;  // events and profiles, which aren't kept
  bool Answers = true;                        // false: swallows what clients ask, as a server in trouble
  void CloseAll(uint16_t code);               // as a restart would

 private:
  struct User {
    UserRecord Kept;
    TesselChat::UserLocation Location = TesselChat::UserLocation::Offline();
    std::set<engine::ConnectionId> Connections;
    std::deque<int64_t> Written;  // times of the last messages
    bool IsVisitor = false;       // came without a name and has asked nothing: such as look whether anybody answers
  };
  struct Room {
    int MaxPlayers = 10;
    bool IsOfGame = false;  // not everybody's, nor a clan's
    std::vector<User*> Members;
    std::map<std::string, int64_t> KickedUntil;  // by external id
    bool IsAdmin(const User& user) const { return IsOfGame && !Members.empty() && Members.front() == &user; }
  };
  // A reply, or none for requests that nobody waits for.
  using Reply = std::optional<engine::JsonValue>;
  using Handler = Reply (ChatServer::*)(User& user, const Message& request);
  static const std::map<TypeMessage, Handler>& Handlers();

  // chat_server.cpp: connections, names, rooms
  void LoadKept();
  void SaveKept() const;
  void Login(engine::ConnectionId connection, const std::string& target);
  void Leave(engine::ConnectionId connection);
  void LeaveRoom(User& user, const std::string& roomId);
  void Notice(User& user, const std::string& roomId, const char* what);
  Reply CheckName(User& user, const std::string& name, bool rename);
  Reply TellDate(User&, const Message&);
  Reply CheckNickname(User& user, const Message& request);
  Reply Rename(User& user, const Message& request);
  Reply EnterRoom(User& user, const Message& request);
  Reply LeaveRoomRequest(User& user, const Message& request);
  Reply Write(User& user, const Message& request);
  Reply Kick(User& user, const Message& request);
  Reply Report(User& user, const Message& request);
  Reply ChangeLocation(User& user, const Message& request);
  Reply CheckText(User& user, const Message& request);
  Reply TakeAnalytics(User&, const Message&);

  // people.cpp: friends and the ignored
  void SendPeople(User& user);
  void TellFriends(const User& user);
  void TellFriendsOfMembers(const Room& room);  // they see how full it is
  engine::JsonValue PublicRecord(const User& user) const;
  Reply AskFriend(User& user, const Message& request);
  Reply AcceptFriend(User& user, const Message& request);
  Reply DeclineFriend(User& user, const Message& request);
  Reply WithdrawFriend(User& user, const Message& request);
  Reply RemoveFriend(User& user, const Message& request);
  Reply Ignore(User& user, const Message& request);
  Reply StopIgnoring(User& user, const Message& request);

  // clans.cpp
  void UserChanged(const User& user);  // his name or his attributes
  void ClansChanged();
  void TellGameServer();
  void SendClans(const User& user);
  Clan* ClanOf(const std::string& extId);
  Clan* OwnClan(const User& user);  // one that he owns
  const char* FaultIn(const Clan& clan) const;
  Reply CreateClan(User& user, const Message& request);
  Reply AskClan(User& user, const Message& request);
  Reply WithdrawFromClan(User& user, const Message& request);
  Reply LeaveClan(User& user, const Message& request);
  Reply AddClanXp(User& user, const Message& request);
  Reply AcceptMember(User& user, const Message& request);
  Reply DeclineMember(User& user, const Message& request);
  Reply KickMember(User& user, const Message& request);
  Reply DescribeClan(User& user, const Message& request);
  Reply TransferClan(User& user, const Message& request);
  engine::HttpReply Serve(const engine::HttpHead& head, const std::string& body);  // on the service port

  // leaderboards.cpp: the scores of the players' tournaments
  engine::HttpReply ServeLeaderboard(const engine::HttpHead& head, const std::string& body);
  std::vector<LeaderboardEntry> Ranking(const std::string& leaderboard) const;
  bool SaveScore(LeaderboardEntry entry);

  User* FindByExtId(const std::string& extId);
  static engine::JsonValue MemberRecord(const Room& room, const User& user);
  void Send(const User& user, Message message);
  void Push(const User& user, TypeMessage type, engine::JsonValue content);
  void SendToRoom(const Room& room, const Message& message, const User* except = nullptr);

  Options m_Options;
  std::unique_ptr<engine::ServerTransport> m_Transport;
  std::unique_ptr<engine::HttpServer> m_Service;
  uint16_t m_Port = 0;
  std::map<std::string, User> m_Users;  // by id
  std::map<engine::ConnectionId, User*> m_Connected;
  std::map<std::string, Room> m_Rooms;
  std::vector<Clan> m_Clans;
  std::vector<JoinRequest> m_JoinRequests;
  std::vector<LeaderboardEntry> m_Scores;
  int64_t m_LastMessage = 0;
};

engine::JsonValue AttributesOf(const UserRecord& user);
engine::JsonValue Success();
engine::JsonValue Refusal(const char* word);

}  // namespace ChatStandIn
