#pragma once
// A lobby on the game server: the players who joined it and their rooms. It lives as long as the server.
#include <unordered_map>

#include "net/rooms/server/room_server_view.h"

namespace Drav::Multiplayer::Server {
namespace Lobbies {

class LobbyServerView {
 public:
  LobbyServerView(std::string name, ServerManager& server) : Name(std::move(name)), m_Server(server) {}

  const std::string Name;
  std::vector<std::unique_ptr<RoomServerView>> Rooms;                          // in the order of their creation
  std::unordered_map<std::string, std::unique_ptr<PlayerServerView>> Players;  // by user id, also those in rooms

  RoomServerView& AddRoom(const RoomOptions& options);
  RoomServerView* GetRoomById(std::string_view id) const;
  PlayerServerView* GetPlayerByUserId(const std::string& userId) const;

  void ForgetRoomsOf(const PlayerServerView& owner);  // he goes: nobody waits any more for those he never entered

  void RoomsChanged() { m_Changed = true; }  // the players in the lobby soon see the new list
  void PlayerReturned() {                    // from a room: he needs the list even if it is as before
    m_Changed = true;
    m_LastList.reset();
  }
  void Update();
  void RemoveExpiredRooms();  // once a second
  EncodedCommand RoomList() const;
  std::string ToDebugString() const;

 private:
  void SendRoomList();

  ServerManager& m_Server;
  static constexpr double ListInterval = 0.2;  // seconds; everybody in the lobby gets the whole list
  bool m_Changed = false;
  double m_NextList = 0;
  EncodedCommand m_LastList;
};

}  // namespace Lobbies
using Lobbies::LobbyServerView;

}  // namespace Drav::Multiplayer::Server
