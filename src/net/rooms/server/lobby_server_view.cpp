/*
 * Keeps the rooms and players of one lobby and decides when the players are sent the list of its
 * rooms. A change to a room only sets two flags: with m_ListIsOld the next RoomList() builds the
 * list anew, and with m_ListIsDue the next SendRoomList() may send it. An expired room goes in two
 * steps: MarkExpiredRooms() marks it, and SendRoomList() removes it after its round of sending.
 */
#include "net/rooms/server/lobby_server_view.h"

#include <algorithm>

#include "net/rooms/server/server_manager.h"

namespace Drav::Multiplayer::Server::Lobbies {

RoomServerView& LobbyServerView::AddRoom(const RoomOptions& options) {
  RoomServerView& room = *Rooms.emplace_back(std::make_unique<RoomServerView>(options, m_Server, *this));
  OnRoomAdded(room);
  return room;
}

void LobbyServerView::RemoveRoom(RoomServerView& room) {
  // Both calls need a living room. The erase below destroys it, so the caller's reference is dead
  // afterwards.
  room.RefuseWaiting();
  OnRoomRemoved(room);
  m_ListIsOld = m_ListIsDue = true;
  Rooms.erase(std::ranges::find(Rooms, &room, &std::unique_ptr<RoomServerView>::get));
}

RoomServerView* LobbyServerView::GetRoomById(std::string_view id) const {
  for (auto& room : Rooms)
    if (room->Id == id) return room.get();
  return nullptr;
}

RoomServerView* LobbyServerView::GetRoomByName(std::string_view name) const {
  for (auto& room : Rooms)
    if (room->Name == name) return room.get();
  return nullptr;
}

PlayerServerView* LobbyServerView::GetPlayerByUserId(const std::string& userId) const {
  auto found = Players.find(userId);
  return found == Players.end() ? nullptr : found->second.get();
}

void LobbyServerView::RemovePlayer(PlayerServerView& player) {
  // The erase destroys the player, so each room must first forget him in its join queue. He has to
  // be in Players, because erasing end() is undefined.
  for (auto& room : Rooms) room->RemovePlayerFromJoinQueue(player);
  Players.erase(Players.find(player.UserId));
}

void LobbyServerView::HandleUpdatedRoom(RoomServerView& room) {
  m_ListIsOld = m_ListIsDue = true;
  OnRoomUpdated(*this, room);
}

void LobbyServerView::PlayerReturned(PlayerServerView& player) {
  // The first list that is built gets the number 1, so 0 matches none and he is sent the current
  // one.
  player.KnownRoomList = 0;
  m_ListIsDue = true;
}

void LobbyServerView::Update() {
  for (auto& room : Rooms) room->Update();
}

void LobbyServerView::MarkExpiredRooms() {
  for (auto& room : Rooms) {
    if (room->RemovedFromList || !room->Expired(m_Server.UnixTime())) continue;
    room->RemovedFromList = true;
    HandleUpdatedRoom(*room);
  }
}

std::vector<RoomInfo> LobbyServerView::GetRoomsInfo() const {
  constexpr size_t fixedBytes = 16;
  enum Rank { Open, Empty, Full };
  auto rankOf = [](const RoomServerView& room) { return room.IsFull() ? Full : room.Players.empty() ? Empty : Open; };
  // The first pass spends the bytes by rank, the second keeps the order of creation. Rooms that
  // don't fit still add to the sum, so nothing is listed after the first that is too much. With an
  // id of 20 bytes and a name of 36, a room counts 72 bytes, and 1,422 of them fit into 102,400.
  std::vector<bool> isListed(Rooms.size());
  size_t bytes = 0;
  for (Rank rank : {Open, Empty, Full})
    for (size_t i = 0; i < Rooms.size(); ++i) {
      if (rankOf(*Rooms[i]) != rank || Rooms[i]->IsUnused()) continue;
      bytes += Rooms[i]->Id.size() + Rooms[i]->Name.size() + fixedBytes;
      isListed[i] = bytes <= Limits::MaxRoomList;
    }
  std::vector<RoomInfo> rooms;
  for (size_t i = 0; i < Rooms.size(); ++i)
    if (isListed[i]) rooms.push_back(Rooms[i]->CloneAsRoomInfo());
  return rooms;
}

const EncodedCommand& LobbyServerView::RoomList() {
  if (!std::exchange(m_ListIsOld, false)) return m_List;
  EncodedCommand list = ServerNetworkPeer::CreateResponceLobbyEventUpdate(GetRoomsInfo());
  // A rebuilt list with the same bytes keeps its number, so nobody is sent it again.
  if (!m_List || *list != *m_List) ++m_ListNumber;
  m_List = std::move(list);
  return m_List;
}

// Every player in the lobby gets the whole list, so it is packed only once. A player may change it all the time by
// making rooms. So the longer the list is, and the more players get it, the less often it is sent.
void LobbyServerView::SendRoomList() {
  constexpr double shortestPause = 0.2, longestPause = 5, bytesPerSecond = 4e6, bytesPerSecondOfEach = 32e3;
  if (!m_ListIsDue || engine::loop.Time.Real < m_NextList) return;
  m_ListIsDue = false;
  const EncodedCommand list = RoomList();
  std::optional<engine::Packet> packet;
  size_t bytes = 0;
  for (auto& [id, player] : Players) {
    // The order matters: a player in a room is skipped before his number is touched.
    if (!player->LocatedInLobby() || std::exchange(player->KnownRoomList, m_ListNumber) == m_ListNumber) continue;
    if (!packet)
      packet = ServerManager::PacketOf(RoomCall::ReceiveCommandFromServerRPC,
                                       m_Server.CommandTransfer.Write({&list, 1}, m_Server.Network.Tick()));
    m_Server.Network.Send(player->ClientId, *packet);
    bytes += list->size();
  }
  // A list of 100,000 bytes for 100 players gives 2.5 s by the total and 3.125 s by its length, so
  // the pause is 3.125 s.
  const double pause = std::max(double(bytes) / bytesPerSecond, double(list->size()) / bytesPerSecondOfEach);
  m_NextList = engine::loop.Time.Real + std::clamp(pause, shortestPause, longestPause);
  // Backwards, because RemoveRoom() erases from Rooms. It also sets both flags again, so a list
  // without these rooms follows.
  for (size_t i = Rooms.size(); i-- > 0;)
    if (Rooms[i]->RemovedFromList) RemoveRoom(*Rooms[i]);
}

std::string LobbyServerView::ToDebugString() const {
  std::string text = fmt::format("Name: {}\nRoom Count: {}, elemets:\n", Name, Rooms.size());
  for (auto& room : Rooms) text += room->ToDebugString() + "\n";
  text += fmt::format("Player Count: {}, elemets:", Players.size());
  for (auto& [id, player] : Players) text += "\n" + player->ToDebugString();
  return text;
}

}  // namespace Drav::Multiplayer::Server::Lobbies
