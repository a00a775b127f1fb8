/*
 * Keeps the server's lobbies and the players in them, and carries out joins, departures, bans and
 * cleaning. m_Lobbies owns the lobbies and a lobby's Players owns its players, while the maps by
 * name, connection and user id hold plain pointers that must be erased along with the objects. A
 * join makes all its checks before it changes anything, then removes earlier players of the same
 * connection or user, and only then enters the new one. Leaving, joining again and losing the
 * connection all end in ServerDisconectPlayer.
 */
#include "net/rooms/server/lobby_manager.h"

#include <algorithm>

#include "net/rooms/server/server_manager.h"

namespace Drav::Multiplayer::Server::Lobbies {

LobbyMamager::LobbyMamager(ServerManager& server) : m_Server(server) {}

LobbyServerView* LobbyMamager::GetLobbyByName(std::string_view name) const {
  auto found = m_LobbiesByName.find(name);
  return found == m_LobbiesByName.end() ? nullptr : found->second;
}

RoomServerView* LobbyMamager::FindRoom(std::string_view id) const {
  for (auto& lobby : m_Lobbies)
    if (RoomServerView* room = lobby->GetRoomById(id)) return room;
  return nullptr;
}

LobbyServerView& LobbyMamager::ServerGetOrCreateLobbyByName(const std::string& name) {
  // For a new name this creates a null entry, and the reference lets the next line fill it without
  // a second lookup.
  LobbyServerView*& lobby = m_LobbiesByName[name];
  if (!lobby) lobby = m_Lobbies.emplace_back(std::make_unique<LobbyServerView>(name, m_Server)).get();
  return *lobby;
}

PlayerServerView* LobbyMamager::ServerGetPlayerByClientId(ConnectionId clientId) const {
  auto found = m_Players.find(clientId);
  return found == m_Players.end() ? nullptr : found->second;
}

PlayerServerView* LobbyMamager::FindPlayer(const std::string& userId) const {
  auto found = m_PlayersByUserId.find(userId);
  return found == m_PlayersByUserId.end() ? nullptr : found->second;
}

void LobbyMamager::CmdServerJoinOrCreateLobby(ConnectionId connection, const std::string& userId,
                                              const std::string& userName, const std::string& lobbyName,
                                              std::string_view chatUserId) {
  ResponseCode code = Join(connection, userId, userName, lobbyName, chatUserId);
  m_Server.ServerNetworkPeer.CmdLobbyJoinOrCreate(connection, code, lobbyName);
}

ResponseCode LobbyMamager::Join(ConnectionId connection, const std::string& userId, const std::string& userName,
                                const std::string& lobbyName, std::string_view chatUserId) {
  if (Extensions::IsBlank(lobbyName)) return ResponseCode::LobbyNameIsNullOrWhiteSpace;
  if (Extensions::IsBlank(userId) || Extensions::IsBlank(userName)) return ResponseCode::ClientUserIdIsNullOrWhiteSpace;
  // Everybody in a room learns the user ids of the others, so knowing one proves nothing.
  if (chatUserId.empty() || Common::RoomUserId(chatUserId) != userId) return ResponseCode::DataNotValid;
  if (IsBanned(connection, userId)) return ResponseCode::UnavailableFromServer;
  if (lobbyName.size() > Limits::MaxText || userName.size() > Limits::MaxText) return ResponseCode::DataNotValid;

  // One live connection a player, and one player a connection.
  if (PlayerServerView* earlier = ServerGetPlayerByClientId(connection)) ServerDisconectPlayer(*earlier);
  // The connection's own earlier player is already gone, so a player found now belongs to another
  // connection, and the notice about another device cannot reach the one that is joining.
  ServerTryDisconectPlayerInAnyAnotherLobby(userId);

  LobbyServerView& lobby = ServerGetOrCreateLobbyByName(lobbyName);
  auto player = std::make_unique<PlayerServerView>(connection, userId, lobby);
  m_Players[connection] = m_PlayersByUserId[userId] = player.get();
  // Moving the pointer does not move the player, so the addresses just stored in both maps stay
  // valid.
  lobby.Players[userId] = std::move(player);
  return ResponseCode::Ok;
}

void LobbyMamager::ServerTryDisconectPlayerInAnyAnotherLobby(const std::string& userId) {
  PlayerServerView* player = FindPlayer(userId);
  if (!player) return;
  // Copied first, because the lobby owns the player and he may no longer exist after the removal.
  const ConnectionId other = player->ClientId;
  ServerDisconectPlayer(*player);
  m_Server.Network.Call(other, engine::CallId(RoomCall::TargetDisconnectPlayer),
                        TransferBuilder().Write(uint8_t(DisconnectCause::ConnectionAnotherDevice)).Build());
}

void LobbyMamager::CmdServerLobbyUpdate(ConnectionId connection, const std::string& lobbyName) {
  LobbyServerView* lobby = GetLobbyByName(lobbyName);
  if (!lobby) return;
  m_Server.Answer(connection, lobby->RoomList());
  // The list of any existing lobby may be requested, but its number is remembered only for a
  // player of that same lobby.
  if (PlayerServerView* player = ServerGetPlayerByClientId(connection); player && &player->Lobby == lobby)
    player->KnownRoomList = lobby->RoomListNumber();
}

void LobbyMamager::ServerLeaveLobby(ConnectionId connection, TransferReader& transfer) {
  // The two reads happen in the order written, because declarators are initialised from left to
  // right; as arguments of one function call they would have no fixed order.
  std::string lobbyName = transfer.ReadNext<std::string>(), userId = transfer.ReadNext<std::string>();
  ResponseCode code = ResponseCode::LobbyNotFound;
  if (Extensions::IsBlank(lobbyName)) {
    code = ResponseCode::LobbyNameIsNullOrWhiteSpace;
  } else if (GetLobbyByName(lobbyName)) {
    PlayerServerView* player = ServerGetPlayerByClientId(connection);
    code = ResponseCode::PlayerServerViewNotFound;
    // The connection must own the player it names. Someone in lobby A who names an existing lobby
    // B gets PlayerServerViewNotFound and stays in A.
    if (player && player->UserId == userId && player->Lobby.Name == lobbyName) {
      ServerDisconectPlayer(*player);
      code = ResponseCode::Ok;
    }
  }
  m_Server.Answer(connection, RoomCall::TargetLeaveLobbyResult, TransferBuilder().Write(lobbyName).Write(code));
}

void LobbyMamager::PlayerDisconnectHandler(ConnectionId connection) {
  if (PlayerServerView* player = ServerGetPlayerByClientId(connection)) ServerDisconectPlayer(*player);
}

bool LobbyMamager::IsBanned(ConnectionId connection, const std::string& userId) const {
  // A ban can match the user id or the address, so a new user id does not lift a ban on the
  // address.
  return m_Server.IsBanned(userId) || m_Server.IsBanned(m_Server.Intake.AddressOf(connection));
}
void LobbyMamager::DisconnectBanned() {
  // Collected first, so that nothing a disconnection sets off can change the map while the loop
  // walks through it.
  std::vector<ConnectionId> banned;
  for (auto& [userId, player] : m_PlayersByUserId)
    if (IsBanned(player->ClientId, userId)) banned.push_back(player->ClientId);
  for (ConnectionId connection : banned) m_Server.Network.Disconnect(connection);
}

void LobbyMamager::ServerDisconectPlayer(PlayerServerView& player) {
  if (player.Room) player.Room->RemovePlayer(player);
  m_Players.erase(player.ClientId);
  m_PlayersByUserId.erase(player.UserId);
  // Must come last: the lobby owns the player, and the lines above still read his room, connection
  // and user id.
  player.Lobby.RemovePlayer(player);
}

void LobbyMamager::MakeWayForRoom(const std::string& makersAddress) {
  std::vector<RoomServerView*> empty, ofAddress;
  for (auto& lobby : m_Lobbies)
    for (auto& room : lobby->Rooms)
      if (room->Players.empty()) empty.push_back(room.get());
  std::ranges::copy_if(empty, std::back_inserter(ofAddress),
                       [&](const RoomServerView* room) { return room->MakersAddress == makersAddress; });
  const bool hasTooMany = ofAddress.size() >= Limits::MaxEmptyRoomsOfAddress;
  // At most one room goes per call. If the limit for an address were 3, an address with 3 empty
  // rooms would lose its oldest; with 2, the oldest of all empty rooms goes, but only once the
  // total limit is reached.
  if (!hasTooMany && empty.size() < Limits::MaxEmptyRooms) return;
  // Taking the minimum needs a list that is not empty, which holds as long as both limits are
  // above zero.
  RoomServerView& oldest =
      **std::ranges::min_element(hasTooMany ? ofAddress : empty, {}, &RoomServerView::LastChangedRoomTimestamp);
  oldest.Lobby.RemoveRoom(oldest);
}

void LobbyMamager::Update() {
  for (auto& lobby : m_Lobbies) lobby->Update();
  if (engine::loop.Time.Real < m_NextCleaning) return;
  // Counted from now and not from the missed time: a cleaning due at 10.0 that runs at 10.4 sets
  // the next to 11.4, so a long frame is not followed by a burst of cleanings.
  m_NextCleaning = engine::loop.Time.Real + 1;
  for (auto& lobby : m_Lobbies) {
    for (auto& room : lobby->Rooms) room->TellWhatIsLate();
    lobby->MarkExpiredRooms();
  }
  RemoveEmptyLobbies();
}

// Empty lobbies are tolerated up to the limit, and beyond it all of them go, not just the surplus.
// With a limit of 10, ten would stay, but an eleventh clears all eleven.
void LobbyMamager::RemoveEmptyLobbies() {
  auto isEmpty = [](auto& lobby) { return lobby->Players.empty() && lobby->Rooms.empty(); };
  if (size_t(std::ranges::count_if(m_Lobbies, isEmpty)) <= Limits::MaxEmptyLobbies) return;
  // The names go first, because the test reads the lobbies through these pointers and the next
  // line destroys them.
  std::erase_if(m_LobbiesByName, [&](auto& entry) { return isEmpty(entry.second); });
  std::erase_if(m_Lobbies, isEmpty);
}

void LobbyMamager::SendRoomLists() {
  for (auto& lobby : m_Lobbies) lobby->SendRoomList();
}

}  // namespace Drav::Multiplayer::Server::Lobbies
