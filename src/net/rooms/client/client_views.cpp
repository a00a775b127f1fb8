/*
 * Keeps the client's copies of the players and of its room in step with property containers. A
 * player's fields and his properties mirror each other: the setters write both, and ReadProperties
 * copies the properties back into the fields after a change event or a merge. A room holds its
 * players by shared pointers and finds them by user id, and adding or removing one sets
 * PlayerCount to the length of that list.
 */
#include "net/rooms/client/client_views.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/random.h"

namespace Drav::Multiplayer::Client {
namespace {

std::string NewGuid() {
  std::string id = engine::random.Guid();
  std::erase(id, '-');
  return id;
}

}  // namespace

namespace Players {

PlayerClientView::PlayerClientView(const PropertyContainer& container) : CustomProperties(container) {
  ReadProperties();
  // The handler holds this, so it is bound to this very object. The view can't be copied, or a
  // copy's handler would go on filling the first one.
  CustomProperties.OnPropertiesChanged.Add([this](PropertyContainer&) { ReadProperties(); });
}

PlayerClientView::PlayerClientView(const std::string& name, const std::string& userId, const std::string& extId) {
  if (Extensions::IsBlank(extId)) engine::LogError("[PlayerClientView] Error Create!!! ExtID is Null or Empty!!!");
  SetUserId(Extensions::IsBlank(userId) ? NewGuid() : userId);
  SetExtId(Extensions::IsBlank(extId) ? userId : extId);
  SetName(Extensions::IsBlank(name) ? userId : name);
  // Added after the setters, so that no event from their writes runs ReadProperties while the view
  // is half filled.
  CustomProperties.OnPropertiesChanged.Add([this](PropertyContainer&) { ReadProperties(); });
}

void PlayerClientView::SetUserId(const std::string& userId) {
  UserId = userId;
  CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_USER_ID, userId);
}
void PlayerClientView::SetExtId(const std::string& extId) {
  ExtId = extId;
  CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_EXT_ID, extId);
}
void PlayerClientView::SetName(const std::string& name) {
  Name = name;
  CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_NAME, name);
}
void PlayerClientView::SetModifiedName(const std::string& modifiedName) {
  // The fallback is the name at this moment. With Name "Ace" an empty text stores "Ace", and a
  // later SetName leaves that as it is.
  ModifiedName = modifiedName.empty() ? Name : modifiedName;
  CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_MODIFIED_NAME, ModifiedName);
}

void PlayerClientView::SyncByProperties(const PropertyContainer& container, bool removeKeysNotInContainer,
                                        bool sendEvent) {
  CustomProperties.Merge(container, removeKeysNotInContainer, sendEvent);
  // Read here too, since with sendEvent false the fields can't count on the handler.
  ReadProperties();
}

// Overwrites all four fields, so a value written to a field without its setter is lost at the next
// read.
void PlayerClientView::ReadProperties() {
  Name = CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_NAME);
  ModifiedName = CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_MODIFIED_NAME);
  UserId = CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID);
  ExtId = CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_EXT_ID);
}

std::string PlayerClientView::ToDebugString() const {
  return fmt::format("Name: {},\nUserId: {},\nExtId: {},\nCustomProperties: {} keys, elements:\n{}", Name, UserId,
                     ExtId, CustomProperties.Count(), CustomProperties.ToDebugString());
}

}  // namespace Players

namespace Rooms {

RoomClientView::RoomClientView(std::string name, int maxPlayers, std::string id,
                               const PropertyContainer& customProperties) {
  Id = Extensions::IsBlank(id) ? NewGuid() : std::move(id);
  Name = std::move(name);
  // A limit of 0 becomes 1, and 300 becomes 255.
  MaxPlayers = std::clamp(maxPlayers, 1, 255);
  CustomProperties.Merge(customProperties, false, true);
}

// Takes id and limit as info has them, without the new id or the clamping of the other
// constructor.
RoomClientView::RoomClientView(const RoomInfo& info, const PropertyContainer& customProperties) : RoomInfo(info) {
  CustomProperties.Merge(customProperties, false, true);
}

std::vector<RoomObjectServerInfo> RoomClientView::GetListRoomObjectsView() const {
  return CustomProperties.GetPropertyOr<std::vector<RoomObjectServerInfo>>(Keys::ROOM_ROPRETIES_ROOM_OBJECTS);
}

PlayerPointer RoomClientView::TryAddPlayerInRoom(const PropertyContainer& container, const PlayerPointer& localPlayer) {
  auto userId = container.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID);
  if (userId.empty() || TryGetPlayerByUserId(userId)) return {};
  bool isLocal = localPlayer && localPlayer->UserId == userId;
  // The room and the client share one object for the local player, so a change made through either
  // is seen by both. The container isn't merged into it.
  Players.push_back(isLocal ? localPlayer : std::make_shared<Players::PlayerClientView>(container));
  PlayerCount = int32_t(Players.size());
  return Players.back();
}

PlayerPointer RoomClientView::TryRemovePlayerFromRoom(const PropertyContainer& container) {
  PlayerPointer player = TryGetPlayerByUserId(container.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID));
  // If nobody was found, player is null and nothing is erased, as TryAddPlayerInRoom adds no null
  // pointers. Otherwise the returned pointer keeps the view alive after its removal.
  std::erase(Players, player);
  PlayerCount = int32_t(Players.size());
  return player;
}

// An empty id finds nobody, even if a player's own id is empty.
PlayerPointer RoomClientView::TryGetPlayerByUserId(std::string_view userId) const {
  for (const PlayerPointer& player : Players)
    if (!userId.empty() && player->UserId == userId) return player;
  return {};
}

std::string RoomClientView::ToDebugString() const {
  return fmt::format(
      "Id: {},\nName: {},\nCountPlayers: {},\nMaxPlayers: {},\nRemovedFromList: {}\nCustomProperties: {}", Id, Name,
      Players.size(), MaxPlayers, RemovedFromList, CustomProperties.ToDebugString());
}

}  // namespace Rooms

}  // namespace Drav::Multiplayer::Client
