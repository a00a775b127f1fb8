#include "net/rooms/server/room_server_view.h"

#include <algorithm>

#include "net/rooms/server/server_manager.h"

namespace Drav::Multiplayer::Server::Rooms {
namespace {

constexpr size_t MaxPropertyBytes = 60000;  // a room's properties must fit into one message
constexpr int32_t MaxLifeTime = 3600;       // seconds that an empty room may live
constexpr double AdmissionInterval = 0.1;   // seconds between two players who enter

// Remembered for the room's whole life; clients may send neither.
void RemoveServerKeys(PropertyContainer& properties) {
  properties.RemoveProperty(Keys::ROOM_ROPRETIES_ROOM_OBJECTS);
  properties.RemoveProperty(Keys::ROOM_ROPRETIES_ROOM_OBJECTS_LAST_USED_VIEW_ID);
}

Common::GameEvents::EventSystemSetup Limited(Common::GameEvents::EventSystemSetup setup,
                                             const Common::GameEvents::EventSystemSetup& limits) {
  setup.RewardForFirstPlace = std::min(setup.RewardForFirstPlace, limits.RewardForFirstPlace);
  setup.RewardForSecondPlace = std::min(setup.RewardForSecondPlace, limits.RewardForSecondPlace);
  setup.RewardForThirdPlace = std::min(setup.RewardForThirdPlace, limits.RewardForThirdPlace);
  setup.RewardForOtherPlaces = std::min(setup.RewardForOtherPlaces, limits.RewardForOtherPlaces);
  setup.DurationCooldownBetweenEvents =
      std::max(setup.DurationCooldownBetweenEvents, limits.DurationCooldownBetweenEvents);
  return setup;
}

}  // namespace

RoomServerView::RoomServerView(const RoomOptions& options, ServerManager& server, Lobbies::LobbyServerView& lobby)
    : m_Server(server), m_Lobby(lobby) {
  Id = options.id;
  Name = options.Name;
  OwnerUserId = options.OwnerUserId;
  MaxPlayers = std::clamp(options.MaxPlayers, 1, 255);
  LifeTimeWaitOnEnter = std::clamp(options.LifeTimeWaitOnEnter, 0, MaxLifeTime);
  LifeTimeWaitOnLeave = std::clamp(options.LifeTimeWaitOnLeave, 0, MaxLifeTime);
  CustomRoomPropertiesForLobby = options.CustomRoomPropertiesForLobby;
  CreatedRoomTimestamp = LastChangedRoomTimestamp = server.UnixTime();
  MergeProperties(options.CustomProperties);
  if (!options.EventSystemSetup.IsValid())
    NetworkLogger::LogError("[RoomServerView] EventSystemSetup is invalid");
  else if (options.EventSystemSetup.IsEnabled && server.CreateRoomEvents)
    m_EventManager = server.CreateRoomEvents(*this, Limited(options.EventSystemSetup, server.EventLimits));
}

RoomServerView::~RoomServerView() = default;

RoomInfo RoomServerView::CloneAsRoomInfo() const {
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

bool RoomServerView::MergeProperties(const PropertyContainer& properties) {
  PropertyContainer allowed = properties, merged = CustomProperties;
  RemoveServerKeys(allowed);
  // The room plays where its creator said; a member who could change that would keep everybody else out.
  if (CustomProperties.ContainsProperty(Keys::TRANSFER_DATA_LEVEL_ID))
    allowed.RemoveProperty(Keys::TRANSFER_DATA_LEVEL_ID);
  merged.Merge(allowed, false, false);
  Nox::Serialization::BinaryWriter size;
  size.Write(merged);
  if (size.Size() > MaxPropertyBytes) {
    NetworkLogger::LogError("[RoomServerView] Properties of room {} would grow to {} bytes", Id, size.Size());
    return false;
  }
  CustomProperties.Merge(allowed, false, true);
  return true;
}

void RoomServerView::AddPlayerToJoinQueue(PlayerServerView& player) {
  auto isWaiting = [&](const PlayerServerViewQueueData& waiting) { return waiting.UserId == player.UserId; };
  if (player.Room == this || std::ranges::any_of(m_QueueJoinRoom, isWaiting))
    return m_Server.RoomController.SendPlayerJoinRoomResult(player, *this, ResponseCode::PlayerAlreadyInQueueJoinRoom);
  m_QueueJoinRoom.push_back({player.UserId, player.Connection});
  Update();
}

void RoomServerView::Update() {
  while (!m_QueueJoinRoom.empty() && engine::loop.Time.Game >= m_NextAdmission) {
    PlayerServerViewQueueData next = std::move(m_QueueJoinRoom.front());
    m_QueueJoinRoom.pop_front();
    if (Admit(next)) m_NextAdmission = engine::loop.Time.Game + AdmissionInterval;
  }
  if (m_EventManager) m_EventManager->Update();
}

bool RoomServerView::Admit(const PlayerServerViewQueueData& waiting) {
  PlayerServerView* player = m_Lobby.GetPlayerByUserId(waiting.UserId);
  if (!player || player->Connection != waiting.Connection) {
    NetworkLogger::LogError("[ProccesJoinQueue] PlayerServerView not valid, Room: {}", ToDebugString());
    return false;
  }
  RoomMamager& manager = m_Server.RoomController;
  if (player->Room) {  // another room's queue was faster
    manager.SendPlayerJoinRoomResult(*player, *this, ResponseCode::PlayerAlreadyInOtherRoom);
  } else if (IsFull()) {
    manager.SendPlayerJoinRoomResult(*player, *this, ResponseCode::RoomIsFull);
  } else {
    DropTakenExternalId(*player);
    Players.push_back(player);
    player->Room = this;
    MembersChanged();
    manager.SendPlayerJoinRoomResult(*player, *this, ResponseCode::Ok);
    manager.ServerRoomEventUserEnter(*this, *player);
  }
  return true;
}

void RoomServerView::DropTakenExternalId(PlayerServerView& player) const {
  auto idOf = [](const PlayerServerView* view) {
    return view->CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_EXT_ID);
  };
  const std::string id = idOf(&player);
  if (std::ranges::any_of(Players, [&](auto* member) { return member != &player && idOf(member) == id; }))
    player.CustomProperties.RemoveProperty(Keys::PROPERTY_PLAYER_EXT_ID);
}

void RoomServerView::RemovePlayer(PlayerServerView& player) {
  if (player.Room != this) return;
  std::erase(Players, &player);
  player.Room = nullptr;
  MembersChanged();
  m_Lobby.PlayerReturned();

  size_t objects = RoomObjectsInfo.size();
  for (auto& [viewId, object] : RoomObjectsInfo)
    if (object.OwnerUserId == player.UserId) SendToAll(ServerNetworkPeer::RoomEventObjectDestroy(viewId));
  std::erase_if(RoomObjectsInfo, [&](auto& entry) { return entry.second.OwnerUserId == player.UserId; });
  if (RoomObjectsInfo.size() != objects) WriteObjectsProperty();
  std::erase_if(m_BufferedCommands, [&](const Buffered& buffered) { return buffered.UserId == player.UserId; });
  if (m_EventManager) m_EventManager->UnregisterMember(player);
}

void RoomServerView::MembersChanged() {
  PlayerCount = int32_t(Players.size());
  LastChangedRoomTimestamp = m_Server.UnixTime();
  m_Lobby.RoomsChanged();
}

bool RoomServerView::Expired(int64_t now) const {
  if (!Players.empty()) return false;
  int32_t life = CreatedRoomTimestamp == LastChangedRoomTimestamp ? LifeTimeWaitOnEnter : LifeTimeWaitOnLeave;
  return LastChangedRoomTimestamp + life < now;
}

void RoomServerView::SendToOthers(const PlayerServerView& sender, const EncodedCommand& command) const {
  for (const PlayerServerView* player : Players)
    if (player != &sender) m_Server.ServerNetworkPeer.EnqueueCommand(player->Connection, command);
}
void RoomServerView::SendToAll(const EncodedCommand& command) const {
  for (const PlayerServerView* player : Players) m_Server.ServerNetworkPeer.EnqueueCommand(player->Connection, command);
}

int32_t RoomServerView::AllocateViewId() {
  do m_LastUsedViewId = m_LastUsedViewId >= INT32_MAX - 1 ? 1 : m_LastUsedViewId + 1;
  while (RoomObjectsInfo.contains(m_LastUsedViewId));
  return m_LastUsedViewId;
}

void RoomServerView::AddRoomObject(RoomObjectServerInfo info) {
  int32_t viewId = info.ViewId;
  if (RoomObjectsInfo.try_emplace(viewId, std::move(info)).second) WriteObjectsProperty();
}
const RoomObjectServerInfo* RoomServerView::GetOwnObject(const PlayerServerView& owner, int32_t viewId) const {
  auto found = RoomObjectsInfo.find(viewId);
  return found != RoomObjectsInfo.end() && found->second.OwnerUserId == owner.UserId ? &found->second : nullptr;
}
void RoomServerView::RemoveRoomObject(int32_t viewId) {
  if (RoomObjectsInfo.erase(viewId)) WriteObjectsProperty();
}
int RoomServerView::CountObjects(const PlayerServerView& owner) const {
  return int(
      std::ranges::count_if(RoomObjectsInfo, [&](auto& entry) { return entry.second.OwnerUserId == owner.UserId; }));
}

void RoomServerView::WriteObjectsProperty() {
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
