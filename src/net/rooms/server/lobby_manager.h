#pragma once
// The lobbies, and the players in them. A player joins a lobby by its name, which creates it. When he disconnects, or
// comes back from another device, he leaves his lobby and his room.
#include "net/rooms/server/lobby_server_view.h"

namespace Drav::Multiplayer::Server {
namespace Lobbies {

class LobbyMamager {
 public:
  explicit LobbyMamager(ServerManager& server);

  // Clients ask for these.
  void CmdServerJoinOrCreateLobby(ConnectionId connection, const std::string& userId, const std::string& userName,
                                  const std::string& lobbyName, std::string_view chatUserId);
  void CmdServerLobbyUpdate(ConnectionId connection, const std::string& lobbyName);
  void ServerLeaveLobby(ConnectionId connection, TransferReader& transfer);

  LobbyServerView* GetLobbyByName(std::string_view name) const;
  RoomServerView* FindRoom(std::string_view id) const;  // in whichever lobby: the chat knows rooms by their ids alone
  PlayerServerView* ServerGetPlayerByClientId(ConnectionId clientId) const;
  PlayerServerView* FindPlayer(const std::string& userId) const;
  const std::vector<std::unique_ptr<LobbyServerView>>& Lobbies() const { return m_Lobbies; }

  void PlayerDisconnectHandler(ConnectionId connection);
  void DisconnectBanned();
  // Removes the oldest empty room if there are too many, from the new room's address or in all.
  void MakeWayForRoom(const std::string& makersAddress);
  void Update();
  void SendRoomLists();

 private:
  ResponseCode Join(ConnectionId connection, const std::string& userId, const std::string& userName,
                    const std::string& lobbyName, std::string_view chatUserId);
  LobbyServerView& ServerGetOrCreateLobbyByName(const std::string& name);
  void ServerTryDisconectPlayerInAnyAnotherLobby(const std::string& userId);
  bool IsBanned(ConnectionId connection, const std::string& userId) const;
  void ServerDisconectPlayer(PlayerServerView& player);  // from his room, too
  void RemoveEmptyLobbies();

  ServerManager& m_Server;
  std::vector<std::unique_ptr<LobbyServerView>> m_Lobbies;
  std::map<std::string, LobbyServerView*, std::less<>> m_LobbiesByName;
  std::unordered_map<ConnectionId, PlayerServerView*> m_Players;
  std::unordered_map<std::string, PlayerServerView*> m_PlayersByUserId;
  double m_NextCleaning = 0;  // real time
};

}  // namespace Lobbies
using Lobbies::LobbyMamager;

}  // namespace Drav::Multiplayer::Server
