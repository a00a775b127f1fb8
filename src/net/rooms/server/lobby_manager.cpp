#include "net/rooms/server/lobby_manager.h"

#include <algorithm>

#include "net/rooms/server/server_manager.h"

namespace Drav::Multiplayer::Server::Lobbies {

static constexpr size_t MaxNameLength = 128, MaxEmptyLobbies = 100;

LobbyMamager::LobbyMamager(ServerManager& server) : m_Server(server) {}

LobbyServerView* LobbyMamager::GetLobbyByName(std::string_view name) const {
  for (auto& lobby : m_Lobbies)
    if (lobby->Name == name) return lobby.get();
  return nullptr;
}

PlayerServerView* LobbyMamager::GetPlayerByConnection(ConnectionId connection) const {
  auto found = m_Players.find(connection);
  return found == m_Players.end() ? nullptr : found->second;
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
  if (lobbyName.size() > MaxNameLength || userName.size() > MaxNameLength) return ResponseCode::DataNotValid;

  // One live connection a player, and one player a connection.
  if (PlayerServerView* earlier = GetPlayerByConnection(connection)) RemovePlayer(*earlier, true);
  for (auto& lobby : m_Lobbies) {
    PlayerServerView* elsewhere = lobby->GetPlayerByUserId(userId);
    if (!elsewhere) continue;
    ConnectionId other = elsewhere->Connection;
    RemovePlayer(*elsewhere, false);
    m_Server.Call(other, RoomCall::TargetDisconnectPlayer,
                  TransferBuilder().Write(uint8_t(DisconnectCause::ConnectionAnotherDevice)));
    break;
  }

  LobbyServerView* lobby = GetLobbyByName(lobbyName);
  if (!lobby) lobby = m_Lobbies.emplace_back(std::make_unique<LobbyServerView>(lobbyName, m_Server)).get();
  auto player = std::make_unique<PlayerServerView>(connection, userName, userId, *lobby);
  m_Players[connection] = player.get();
  lobby->Players[userId] = std::move(player);
  return ResponseCode::Ok;
}

void LobbyMamager::CmdServerLobbyUpdate(ConnectionId connection, const std::string& lobbyName) {
  if (LobbyServerView* lobby = GetLobbyByName(lobbyName))
    m_Server.ServerNetworkPeer.EnqueueCommand(connection, lobby->RoomList());
}

void LobbyMamager::ServerLeaveLobby(ConnectionId connection, std::span<const uint8_t> transfer) {
  TransferReader reader(transfer);
  std::string lobbyName = reader.ReadNext<std::string>(), userId = reader.ReadNext<std::string>();
  ResponseCode code = ResponseCode::LobbyNotFound;
  if (Extensions::IsBlank(lobbyName)) {
    code = ResponseCode::LobbyNameIsNullOrWhiteSpace;
  } else if (GetLobbyByName(lobbyName)) {
    PlayerServerView* player = GetPlayerByConnection(connection);
    code = ResponseCode::PlayerServerViewNotFound;
    if (player && player->UserId == userId && player->Lobby.Name == lobbyName) {
      RemovePlayer(*player, true);
      code = ResponseCode::Ok;
    }
  }
  m_Server.Call(connection, RoomCall::TargetLeaveLobbyResult, TransferBuilder().Write(lobbyName).Write(code));
}

void LobbyMamager::PlayerDisconnectHandler(ConnectionId connection) {
  if (PlayerServerView* player = GetPlayerByConnection(connection)) RemovePlayer(*player, true);
}

void LobbyMamager::RemovePlayer(PlayerServerView& player, bool sendRoomLeaveEvent) {
  if (RoomServerView* room = player.Room) {
    room->RemovePlayer(player);
    if (sendRoomLeaveEvent) m_Server.RoomController.ServerRoomEventUserLeave(*room, player);
  }
  player.Lobby.ForgetRoomsOf(player);
  m_Players.erase(player.Connection);
  player.Lobby.Players.erase(std::string(player.UserId));  // ends the player, and so his own id
}

void LobbyMamager::Update() {
  bool clean = engine::loop.Time.Real >= m_NextCleaning;
  if (clean) m_NextCleaning = engine::loop.Time.Real + 1;
  for (auto& lobby : m_Lobbies) {
    if (clean) lobby->RemoveExpiredRooms();
    lobby->Update();
  }
  auto isEmpty = [](auto& lobby) { return lobby->Players.empty() && lobby->Rooms.empty(); };
  if (clean && std::ranges::count_if(m_Lobbies, isEmpty) > int(MaxEmptyLobbies)) std::erase_if(m_Lobbies, isEmpty);
}

// Views of a lobby and of a player.

RoomServerView& LobbyServerView::AddRoom(const RoomOptions& options) {
  RoomsChanged();
  return *Rooms.emplace_back(std::make_unique<RoomServerView>(options, m_Server, *this));
}

RoomServerView* LobbyServerView::GetRoomById(std::string_view id) const {
  for (auto& room : Rooms)
    if (room->Id == id) return room.get();
  return nullptr;
}

PlayerServerView* LobbyServerView::GetPlayerByUserId(const std::string& userId) const {
  auto found = Players.find(userId);
  return found == Players.end() ? nullptr : found->second.get();
}

void LobbyServerView::ForgetRoomsOf(const PlayerServerView& owner) {
  for (auto& room : Rooms)
    if (room->OwnerUserId == owner.UserId && room->CreatedRoomTimestamp == room->LastChangedRoomTimestamp)
      room->LifeTimeWaitOnEnter = 0;
}

void LobbyServerView::Update() {
  for (auto& room : Rooms) room->Update();
  if (!m_Changed || engine::loop.Time.Real < m_NextList) return;
  m_Changed = false;
  m_NextList = engine::loop.Time.Real + ListInterval;
  SendRoomList();
}

void LobbyServerView::RemoveExpiredRooms() {
  bool found = false;
  for (auto& room : Rooms)
    if (room->Expired(m_Server.UnixTime())) found = room->RemovedFromList = true;
  if (!found) return;
  SendRoomList();  // first with the rooms that go, marked as such, then without them
  std::erase_if(Rooms, [](auto& room) { return room->RemovedFromList; });
  RoomsChanged();
}

EncodedCommand LobbyServerView::RoomList() const {
  std::vector<RoomInfo> rooms;
  for (auto& room : Rooms) rooms.push_back(room->CloneAsRoomInfo());
  return ServerNetworkPeer::LobbyEventUpdate(std::move(rooms));
}

void LobbyServerView::SendRoomList() {
  EncodedCommand list = RoomList();
  if (!list || (m_LastList && *list == *m_LastList)) return;  // most changes in rooms don't show in it
  m_LastList = list;
  for (auto& [id, player] : Players)
    if (!player->LocatedInRoom()) m_Server.ServerNetworkPeer.EnqueueCommand(player->Connection, list);
}

std::string LobbyServerView::ToDebugString() const {
  std::string text = fmt::format("Name: {}\nRoom Count: {}, elemets:\n", Name, Rooms.size());
  for (auto& room : Rooms) text += room->ToDebugString() + "\n";
  text += fmt::format("Player Count: {}, elemets:", Players.size());
  for (auto& [id, player] : Players) text += "\n" + player->ToDebugString();
  return text;
}

}  // namespace Drav::Multiplayer::Server::Lobbies

namespace Drav::Multiplayer::Server::Players {

void PlayerServerView::SyncByProperties(const PropertyContainer& properties) {
  if (properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != UserId) return;
  CustomProperties.Merge(properties, true, true);
  Name = CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_NAME);
}

std::string PlayerServerView::ToDebugString() const {
  return fmt::format("Name: {},\nUserId: {},\nClientId: {},\nCustomProperties: {} keys, elements:\n{}", Name, UserId,
                     Connection, CustomProperties.Count(), CustomProperties.ToDebugString());
}

}  // namespace Drav::Multiplayer::Server::Players
