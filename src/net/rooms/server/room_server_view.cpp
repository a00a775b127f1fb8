/*
 * Keeps one room's state on the server and tells the members when it changes. A join request waits
 * in a queue, and whoever is let in leaves his former room, is added here, gets his answer and is
 * then announced. Host, objects and scores are published through CustomProperties, so each of them
 * has to be written there to reach the players. What one member sends to the others is charged to
 * his address in Relay, and TellWhatIsLate sends what was put aside meanwhile. Players are held as
 * plain pointers, so they must be out of the list and the queue before they are destroyed.
 */
#include "net/rooms/server/room_server_view.h"

#include <algorithm>
#include <cmath>

#include "engine/net/seats.h"
#include "net/rooms/server/server_manager.h"
#include "net/wire/binary_serializer.h"
#include "net/wire/leaderboard_table.h"

namespace Drav::Multiplayer::Server::Rooms {
namespace {

constexpr double AdmissionInterval = 0.1;  // seconds between two players who enter

// Keeps the events that a room's maker asks for within the server's limits.
Common::GameEvents::EventSystemSetup Limited(Common::GameEvents::EventSystemSetup setup,
                                             const Common::GameEvents::EventSystemSetup& limits) {
  // This limit is a floor, while those of the rewards below are ceilings. With a limit of 60, a
  // cooldown of 10 becomes 60 and one of 90 stays.
  setup.DurationCooldownBetweenEvents =
      std::max(setup.DurationCooldownBetweenEvents, limits.DurationCooldownBetweenEvents);
  using Setup = Common::GameEvents::EventSystemSetup;
  for (auto reward : {&Setup::RewardForFirstPlace, &Setup::RewardForSecondPlace, &Setup::RewardForThirdPlace,
                      &Setup::RewardForOtherPlaces})
    setup.*reward = std::min(setup.*reward, limits.*reward);
  return setup;
}

}  // namespace

// Nobody gets a larger room, or one that stands empty for longer, than the game itself asks for.
RoomServerView::RoomServerView(const RoomOptions& options, ServerManager& server, Lobbies::LobbyServerView& lobby)
    : Lobby(lobby), m_Server(server) {
  Id = options.id;
  Name = options.Name;
  OwnerUserId = options.OwnerUserId;
  // At least 1, because with 0 IsFull would be true even for an empty room and nobody could enter.
  MaxPlayers = std::clamp(options.MaxPlayers, 1, Keys::ROOM_MAX_PLAYERS);
  LifeTimeWaitOnEnter = std::clamp(options.LifeTimeWaitOnEnter, 0, Keys::ROOM_EMPTY_LIFE_TIME_WAIT_ENTER);
  LifeTimeWaitOnLeave = std::clamp(options.LifeTimeWaitOnLeave, 0, Keys::ROOM_EMPTY_LIFE_TIME_WAIT_LEAVE);
  CustomRoomPropertiesForLobby = options.CustomRoomPropertiesForLobby;
  // One reading of the clock for both, because IsUnused takes equal stamps to mean that nobody has
  // been in yet. Two readings could fall into different seconds.
  CreatedRoomTimestamp = LastChangedRoomTimestamp = server.UnixTime();
  SetProperties(options.CustomProperties);
  // The events come last because they get a reference to this room, whose fields are set by now.
  // Without a valid and enabled setup m_EventManager stays null, so its users have to check it.
  if (!options.EventSystemSetup.IsValid())
    NetworkLogger::LogError("[RoomServerView] EventSystemSetup is invalid");
  else if (options.EventSystemSetup.IsEnabled && server.CreateRoomEvents)
    m_EventManager = server.CreateRoomEvents(*this, Limited(options.EventSystemSetup, server.EventLimits));
}

RoomServerView::~RoomServerView() = default;

RoomInfo RoomServerView::CloneAsRoomInfo() const {
  // Copies only the RoomInfo part. Members, queue, objects and custom properties stay behind.
  RoomInfo info = *this;
  info.OwnerUserId.clear();
  return info;
}

std::string RoomServerView::ToDebugString() const {
  return fmt::format(
      "Id: {},\nName: {},\nCountPlayers: {},\nMaxPlayers: {},\nIsFull: {},\nLifeTimeWaitOnEnter: {},"
      "\nLifeTimeWaitOnLeaving: {},\nRemovedFromList: {},\nCustomProperties: {}",
      Id, Name, Players.size(), MaxPlayers, IsFull(), LifeTimeWaitOnEnter, LifeTimeWaitOnLeave, RemovedFromList,
      CustomProperties.ToDebugString());
}

// Only the room's maker sets these, once. A member who could change them might keep all others out.
void RoomServerView::SetProperties(const PropertyContainer& ofMaker) {
  PropertyContainer properties = ofMaker;
  // The server writes these keys itself. If they were kept, the maker could name any host or list
  // objects that RoomObjectsInfo doesn't hold.
  for (auto key : {Keys::ROOM_ROPRETIES_ROOM_OBJECTS, Keys::ROOM_ROPRETIES_ROOM_OBJECTS_LAST_USED_VIEW_ID,
                   Keys::ROOM_PROPERTIES_HOST})
    properties.RemoveProperty(key);
  for (const auto& table : GameConstants::MP_LEADERBOARDS) properties.RemoveProperty(table.id);
  // Half of the keys stay free for what the server adds later: host, objects and score tables.
  // Properties over the limit are refused as a whole, and the room then starts without them.
  if (properties.Count() > Limits::MaxKeys / 2 ||
      !Nox::Serialization::BinarySerializer::CostOf(properties, Limits::RoomProperties))
    return NetworkLogger::LogError("[RoomServerView] The properties of room {} are too large", Id);
  CustomProperties.Merge(properties, false, true);
}

bool RoomServerView::TakeScores(const PlayerServerView& player, const PropertyContainer& sent) {
  using Client::Rooms::Leaderboard::LeaderboardEntry;
  using Client::Rooms::Leaderboard::LeaderboardTable;
  bool isNew = false;
  // Goes through the game's own tables, so a table with any other id is ignored. So is a value
  // that isn't a table, or a table without a row for the sender.
  for (const auto& known : GameConstants::MP_LEADERBOARDS) {
    const Value* value = sent.Properties().Find(known.id);
    const auto* his = value ? value->If<LeaderboardTable>() : nullptr;
    if (!his) continue;
    const auto row = std::ranges::find(his->Entries, player.UserId, &LeaderboardEntry::UserId);
    if (row == his->Entries.end()) continue;
    auto table = CustomProperties.GetPropertyOr<LeaderboardTable>(known.id);
    // The entries are moved out of the table below, so this copy serves for finding his earlier
    // row and for seeing whether anything has changed.
    const std::vector<LeaderboardEntry> before = table.Entries;
    const auto earlier = std::ranges::find(before, player.UserId, &LeaderboardEntry::UserId);
    // Without a proved id he keeps the name that his row already shows. With one, or on his first
    // entry, he gets his present name.
    const bool keepsName = player.Proved.Id.empty() && earlier != before.end();
    const std::string name = keepsName ? earlier->Username : player.NameInLists();
    // Only the entries survive from the stored table. Its id, order, size and rule are set anew
    // from the game's constants, which also fills in a table that the room doesn't have yet.
    table = {known.id, known.sortType, known.maxEntries, std::move(table.Entries), 0, known.updateRule};
    table.Compete(player.UserId, name, row->Score);
    if (table.Entries == before) continue;
    CustomProperties.SetProperty(known.id, std::move(table));
    isNew = true;
  }
  return isNew;
}

void RoomServerView::RenameInLists(const PlayerServerView& player) {
  using namespace Client::Rooms::Leaderboard;
  const std::string name = player.NameInLists();
  if (m_EventManager) m_EventManager->RenameMember(player.UserId, name);
  bool isNew = false;
  for (const auto& known : GameConstants::MP_LEADERBOARDS) {
    auto table = CustomProperties.GetPropertyOr<LeaderboardTable>(known.id);
    const auto row = std::ranges::find(table.Entries, player.UserId, &LeaderboardEntry::UserId);
    // Rows that already show the name don't count as a change, so a rename that alters nothing
    // sends nothing. Several changed tables still make one command.
    if (row == table.Entries.end() || row->Username == name) continue;
    row->Username = name;
    CustomProperties.SetProperty(known.id, std::move(table));
    isNew = true;
  }
  if (isNew) SendToAll(ServerNetworkPeer::RoomEventPropertiesChanged(CustomProperties));
}

void RoomServerView::AddPlayerToJoinQueue(PlayerServerView& player) {
  RoomMamager& manager = m_Server.RoomController;
  if (player.Room == this || std::ranges::count(m_QueueJoinRoom, &player, &PlayerServerViewQueueData::Player))
    return manager.SendPlayerJoinRoomResult(player, *this, ResponseCode::PlayerAlreadyInQueueJoinRoom);
  // The bound comes from the game's largest room, not from this room's MaxPlayers. If that were
  // 20, the queue would hold 40 and the next player would be refused at once.
  if (m_QueueJoinRoom.size() >= 2 * size_t(Keys::ROOM_MAX_PLAYERS))
    return manager.SendPlayerJoinRoomResult(player, *this, ResponseCode::RoomIsFull);
  // Notes the room that he is in now, or null, so that ProccesJoinQueue can tell whether he has
  // moved while waiting.
  m_QueueJoinRoom.push_back({&player, player.Room});
  ProccesJoinQueue();
}

void RoomServerView::RemovePlayerFromJoinQueue(const PlayerServerView& player) {
  std::erase_if(m_QueueJoinRoom, [&](const PlayerServerViewQueueData& waiting) { return waiting.Player == &player; });
}

void RoomServerView::RefuseWaiting() {
  // The queue is emptied before the first answer goes out, so nobody in it can be let in or
  // answered twice.
  for (const PlayerServerViewQueueData& waiting : std::exchange(m_QueueJoinRoom, {}))
    m_Server.RoomController.SendPlayerJoinRoomResult(*waiting.Player, *this, ResponseCode::RoomRemovedFromList);
}

void RoomServerView::Update() {
  // Comes before the check for events, since rooms without events have a queue too.
  ProccesJoinQueue();
  if (!m_EventManager) return;
  try {
    m_EventManager->Update();
  } catch (const std::exception& error) {  // the next pass goes on, and so do all other rooms
    NetworkLogger::LogError("[RoomServerView] The events of room {} failed: {}", Id, error.what());
  }
}

void RoomServerView::ProccesJoinQueue() {
  RoomMamager& manager = m_Server.RoomController;
  // Only an admission moves m_NextAdmission, so refusals cost no time. If three wait at 5.0 and
  // the first is refused, the second enters at once and the third no earlier than 5.1.
  while (!m_QueueJoinRoom.empty() && engine::loop.Time.Game >= m_NextAdmission) {
    const PlayerServerViewQueueData next = m_QueueJoinRoom.front();
    PlayerServerView& player = *next.Player;
    m_QueueJoinRoom.pop_front();
    // Say he asked rooms A and B while in none, so both noted null. Once A lets him in, his Room
    // is A, and B refuses him here.
    if (player.Room != next.From) {  // another room's queue was faster
      manager.SendPlayerJoinRoomResult(player, *this, ResponseCode::PlayerAlreadyInOtherRoom);
    } else if (IsFull()) {
      manager.SendPlayerJoinRoomResult(player, *this, ResponseCode::RoomIsFull);
    } else if (RemovedFromList) {
      manager.SendPlayerJoinRoomResult(player, *this, ResponseCode::RoomRemovedFromList);
    } else {
      m_NextAdmission = engine::loop.Time.Game + AdmissionInterval;
      // He has to leave first. After AddPlayer, his Room would be this one, so the old room's
      // RemovePlayer would return early and keep him in its list.
      if (player.Room) player.Room->RemovePlayer(player);
      AddPlayer(player);
      manager.SendPlayerJoinRoomResult(player, *this, ResponseCode::Ok);
      manager.ServerRoomEventUserEnter(*this, player);
    }
  }
}

void RoomServerView::AddPlayer(PlayerServerView& player) {
  DropTakenExternalId(player);
  // His properties may still describe the car that he had in another room.
  for (auto key : Keys::TRANSFER_DATA_CAR) player.CustomProperties.RemoveProperty(key);
  Players.push_back(&player);
  player.Room = this;
  // The maker becomes host whenever he enters, even if another member is host by then. Anyone else
  // does only in an empty room.
  if (player.UserId == OwnerUserId || Players.size() == 1) SetHost(player.UserId, &player);
  RoomChanged();
  OnJoin(*this, player);
}

void RoomServerView::DropTakenExternalId(PlayerServerView& player) const {
  // Two empty ids also match, but then clearing changes nothing.
  auto hasTaken = [&](auto* member) { return member != &player && member->Names().ExtId == player.Claimed.ExtId; };
  if (std::ranges::any_of(Players, hasTaken)) player.Claimed.ExtId.clear();
}

void RoomServerView::RemovePlayer(PlayerServerView& player) {
  if (player.Room != this) return;
  // He is out of the list before anything is sent, so the messages below go only to those who
  // stay.
  std::erase(Players, &player);
  player.Room = nullptr;
  player.LateCalls.reset();
  // Players is in order of entry, so the front is the member who has been here longest. In an
  // empty room the host becomes an empty string.
  if (player.UserId == HostUserId()) SetHost(Players.empty() ? "" : Players.front()->UserId);
  RoomChanged();
  Lobby.PlayerReturned(player);
  OnLeave(*this, player);

  size_t objects = RoomObjectsInfo.size();
  // The others are told while the entries still exist; the map is changed only after this loop.
  for (auto& [viewId, object] : RoomObjectsInfo)
    if (object.OwnerUserId == player.UserId) SendToAll(ServerNetworkPeer::CreateResponceRoomEventObjectDestroy(viewId));
  std::erase_if(RoomObjectsInfo, [&](auto& entry) { return entry.second.OwnerUserId == player.UserId; });
  if (RoomObjectsInfo.size() != objects) WriteObjectsProperty();
  // Otherwise those who join later would still receive commands of a player who is gone.
  std::erase_if(m_BufferedCommands, [&](const Buffered& buffered) { return buffered.UserId == player.UserId; });
  if (m_EventManager) m_EventManager->UnregisterMember(player);
  m_Server.RoomController.ServerRoomEventUserLeave(*this, player);
}

// Tells all members but `informed`, who is just coming in and reads it in the answer to his request.
void RoomServerView::SetHost(const std::string& userId, const PlayerServerView* informed) {
  // The property is the only place where the host is stored; HostUserId reads it back.
  CustomProperties.SetProperty(Keys::ROOM_PROPERTIES_HOST, userId);
  const EncodedCommand news = ServerNetworkPeer::RoomEventPropertiesChanged(CustomProperties);
  for (const PlayerServerView* player : Players)
    if (player != informed) m_Server.ServerNetworkPeer.EnqueueCommand(player->ClientId, news);
}

void RoomServerView::Bar(const std::string& userId, int seconds) {
  const double now = engine::loop.Time.Real;
  // Removing his own entry lets a new bar replace the old one, even by a shorter time, and puts
  // him at the end of the list.
  std::erase_if(m_Barred, [&](const BarredPlayer& entry) { return entry.UserId == userId || entry.Until <= now; });
  // At the limit, the bar that was set first ends early to make room.
  if (m_Barred.size() >= Limits::MaxBarred) m_Barred.erase(m_Barred.begin());
  m_Barred.push_back({userId, now + seconds});
}

int RoomServerView::SecondsBarred(const std::string& userId) const {
  auto entry = std::ranges::find(m_Barred, userId, &BarredPlayer::UserId);
  // Rounded up, so 0.2 seconds still count as 1 and the result is 0 only when the bar is over.
  // Entries that have run out may still be in the list.
  return entry == m_Barred.end() ? 0 : int(std::ceil(std::max(entry->Until - engine::loop.Time.Real, 0.0)));
}

std::map<std::string, int32_t> RoomServerView::Barred() const {
  std::map<std::string, int32_t> barred;
  for (const BarredPlayer& entry : m_Barred)
    if (const int seconds = SecondsBarred(entry.UserId)) barred[entry.UserId] = seconds;
  return barred;
}

void RoomServerView::RoomChanged() {
  PlayerCount = int32_t(Players.size());
  LastChangedRoomTimestamp = m_Server.UnixTime();
  // Comes last, so that the lobby finds the new count and time.
  Lobby.HandleUpdatedRoom(*this);
}

bool RoomServerView::Expired(int64_t now) const {
  if (!Players.empty()) return false;
  const int32_t life = IsUnused() ? LifeTimeWaitOnEnter : LifeTimeWaitOnLeave;
  // With a life of 30 and the last change at 1000, the room still lives at 1030 and expires at
  // 1031.
  return LastChangedRoomTimestamp + life < now;
}

Common::Allowance& RoomServerView::ShareOf(const PlayerServerView& sender) {
  const std::string address = m_Server.Intake.AddressOf(sender.ClientId);
  // A proxy may hide many homes behind its address. So that address has a full allowance each time.
  if (address == engine::Seats::ProxyAddress) m_Shares.erase(address);
  // An address that is already known keeps what is left of its share. The reference points into
  // the map, so don't hold it past TellWhatIsLate, which erases entries.
  return m_Shares.try_emplace(address, Limits::RelayingOfAddress).first->second;
}

bool RoomServerView::Relay(const PlayerServerView& sender, const EncodedCommand& command, bool mustArrive) {
  const double bytes = command ? double(command->size()) : 0, now = engine::loop.Time.Real;
  Common::Allowance& share = ShareOf(sender);
  // What must arrive is charged too but never refused, so it leaves less for what may be dropped.
  if (mustArrive)
    share.Owe(bytes, now);
  else if (!share.Take(bytes, now))
    return false;
  SendToOthers(sender, command);
  return true;
}

void RoomServerView::TellWhatIsLate() {
  // A share that is full again equals a new one, so dropping it gives nobody an advantage and
  // keeps the map small.
  std::erase_if(m_Shares, [](auto& share) { return share.second.FullAgain() <= engine::loop.Time.Real; });
  // The flag is cleared as it is read, so all score changes since the last pass go out in one
  // command.
  if (std::exchange(AreScoresLate, false)) SendToAll(ServerNetworkPeer::RoomEventPropertiesChanged(CustomProperties));
  for (PlayerServerView* player : Players) {
    const auto calls = std::exchange(player->LateCalls, {});
    // Null means that nothing is due. A list that exists but is empty still makes his properties
    // go out.
    if (!calls) continue;
    Relay(*player, ServerNetworkPeer::RoomEventUserPropertiesChanged(player->UserId, player->PublicProperties()), true);
    for (const EncodedCommand& call : *calls) Relay(*player, call, true);
  }
}

void RoomServerView::SendToOthers(const PlayerServerView& sender, const EncodedCommand& command) const {
  for (const PlayerServerView* player : Players)
    if (player != &sender) m_Server.ServerNetworkPeer.EnqueueCommand(player->ClientId, command);
}
void RoomServerView::SendToAll(const EncodedCommand& command) const {
  for (const PlayerServerView* player : Players) m_Server.ServerNetworkPeer.EnqueueCommand(player->ClientId, command);
}

int32_t RoomServerView::AllocateViewId() {
  // Ids run from 1 to INT32_MAX - 1 and then start over, passing those in use. After 5, with 6
  // taken, comes 7. Zero is never given out.
  do m_LastUsedViewId = m_LastUsedViewId >= INT32_MAX - 1 ? 1 : m_LastUsedViewId + 1;
  while (RoomObjectsInfo.contains(m_LastUsedViewId));
  return m_LastUsedViewId;
}

void RoomServerView::AddRoomObject(RoomObjectServerInfo info) {
  // Copied first, because info is moved from in the same call that needs the id. If the id is
  // taken, the earlier object stays.
  int32_t viewId = info.ViewId;
  if (RoomObjectsInfo.try_emplace(viewId, std::move(info)).second) WriteObjectsProperty();
}
const RoomObjectServerInfo* RoomServerView::GetRoomObjectById(int32_t viewId) const {
  auto found = RoomObjectsInfo.find(viewId);
  return found == RoomObjectsInfo.end() ? nullptr : &found->second;
}
void RoomServerView::RemoveRoomObject(int32_t viewId) {
  if (RoomObjectsInfo.erase(viewId)) WriteObjectsProperty();
}
std::vector<const RoomObjectServerInfo*> RoomServerView::ObjectsOf(const PlayerServerView& owner) const {
  std::vector<const RoomObjectServerInfo*> objects;
  for (auto& [viewId, object] : RoomObjectsInfo)
    if (object.OwnerUserId == owner.UserId) objects.push_back(&object);
  return objects;
}

void RoomServerView::WriteObjectsProperty() {
  // Writes the whole list anew. Whatever changes RoomObjectsInfo has to call this, or the property
  // no longer matches the map.
  std::vector<RoomObjectServerInfo> objects;
  for (auto& [viewId, object] : RoomObjectsInfo) objects.push_back(object);
  CustomProperties.SetProperty(Keys::ROOM_ROPRETIES_ROOM_OBJECTS, std::move(objects));
}

void RoomServerView::BufferedCommand(const PlayerServerView& sender, const std::string& bufferKey,
                                     EncodedCommand command) {
  if (bufferKey.empty())
    return NetworkLogger::LogError("[BufferedCommand] BufferedKey is null or empty, command can't be buffered");
  for (Buffered& buffered : m_BufferedCommands)
    if (buffered.UserId == sender.UserId && buffered.Key == bufferKey) {
      // The new command takes the old one's place. After keys a, b and a again, a late joiner gets
      // the newer a first, then b.
      buffered.Command = std::move(command);
      return;
    }
  m_BufferedCommands.push_back({sender.UserId, bufferKey, std::move(command)});
}

void RoomServerView::RemoveBufferedCommand(const PlayerServerView& sender, std::string_view bufferKey) {
  std::erase_if(m_BufferedCommands, [&](const Buffered& buffered) {
    return buffered.UserId == sender.UserId && buffered.Key == bufferKey;
  });
}

std::vector<EncodedCommand> RoomServerView::GetAllBufferedCommands(const PlayerServerView& newUser) const {
  std::vector<EncodedCommand> commands;
  for (const Buffered& buffered : m_BufferedCommands)
    if (buffered.UserId != newUser.UserId) commands.push_back(buffered.Command);
  return commands;
}

}  // namespace Drav::Multiplayer::Server::Rooms
