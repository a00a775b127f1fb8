#pragma once
// A small chat server for one machine, so that the game can be developed and played without the real one. It keeps its
// users in a file; rooms and messages live as long as it runs.
#include <deque>
#include <map>
#include <set>

#include "engine/net/transport.h"
#include "social/chat/messages.h"

namespace ChatStandIn {

using TesselChat::Message;
using TesselChat::TypeMessage;

class ChatServer {
 public:
  explicit ChatServer(std::string usersFile) : m_UsersFile(std::move(usersFile)) { LoadUsers(); }
  std::string Start(const engine::ListenOptions& options);  // what prevents it, or ""
  uint16_t Port() const { return m_Port; }
  void Step();  // each frame

  int KickSeconds = 300;         // how long a kicked player stays out
  int FloodMessages = 20;        // in ten seconds
  bool Answers = true;           // false: swallows what clients ask, as a server in trouble
  void CloseAll(uint16_t code);  // as a restart would

 private:
  struct User {
    std::string Id, ExtId, Name;  // the id is the login
    TesselChat::UserLocation Location;
    std::set<engine::ConnectionId> Connections;
    std::deque<int64_t> Written;  // times of the last messages
  };
  struct Room {
    int MaxPlayers = 10;
    std::vector<User*> Members;                  // the first one may kick
    std::map<std::string, int64_t> KickedUntil;  // by external id
  };
  using Reply = engine::JsonValue;

  void LoadUsers();
  void SaveUsers() const;
  void Login(engine::ConnectionId connection, const std::string& target);
  void Leave(engine::ConnectionId connection);
  void Receive(User& user, engine::ConnectionId from, const Message& request);
  Reply Handle(User& user, const Message& request);

  Reply CheckName(User& user, const std::string& name, bool rename);
  Reply EnterRoom(User& user, const std::string& roomId, int maxPlayers);
  void LeaveRoom(User& user, const std::string& roomId);
  void Write(User& user, const Message& message);
  void Kick(User& user, const std::string& extId, const std::string& roomId);
  void Notice(User& user, const std::string& roomId, const char* what, engine::JsonValue details = {});

  User* FindByExtId(const std::string& extId);
  static engine::JsonValue MemberRecord(const Room& room, const User& user);
  void Send(const User& user, const Message& message);
  void SendToRoom(const Room& room, const Message& message, const User* except = nullptr);

  std::string m_UsersFile;
  std::unique_ptr<engine::ServerTransport> m_Transport;
  uint16_t m_Port = 0;
  std::map<std::string, User> m_Users;  // by id
  std::map<engine::ConnectionId, User*> m_Connected;
  std::map<std::string, Room> m_Rooms;
  int64_t m_LastMessage = 0;
};

}  // namespace ChatStandIn
