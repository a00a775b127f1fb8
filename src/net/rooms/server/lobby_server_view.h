#pragma once
// A lobby on the game server: the players who joined it, their rooms, and the list of rooms that they are sent.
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
  engine::Event<RoomServerView&> OnRoomAdded, OnRoomRemoved;
  engine::Event<LobbyServerView&, RoomServerView&> OnRoomUpdated;

  RoomServerView& AddRoom(const RoomOptions& options);
  void RemoveRoom(RoomServerView& room);  // an empty one
  RoomServerView* GetRoomById(std::string_view id) const;
  RoomServerView* GetRoomByName(std::string_view name) const;
  bool ContainsRoomByName(std::string_view name) const { return GetRoomByName(name) != nullptr; }
  PlayerServerView* GetPlayerByUserId(const std::string& userId) const;

  void RemovePlayer(PlayerServerView& player);    // he is in no room; this destroys the object
  void HandleUpdatedRoom(RoomServerView& room);   // the players in the lobby soon see the new list
  void PlayerReturned(PlayerServerView& player);  // from a room: he needs the list even if it is as before

  void Update();
  void MarkExpiredRooms();  // once a second
  void SendRoomList();      // to those who lack it, when its time has come; then removes the marked rooms

  // As many as a list holds: if there are more, the full ones are left out first, then the empty ones.
  std::vector<RoomInfo> GetRoomsInfo() const;
  const EncodedCommand& RoomList();
  uint64_t RoomListNumber() const { return m_ListNumber; }
  std::string ToDebugString() const;

 private:
  ServerManager& m_Server;
  EncodedCommand m_List;
  uint64_t m_ListNumber = 0;  // grows with each list that differs from the one before
  bool m_ListIsOld = true, m_ListIsDue = false;
  double m_NextList = 0;  // real time
};

}  // namespace Lobbies
using Lobbies::LobbyServerView;

}  // namespace Drav::Multiplayer::Server
