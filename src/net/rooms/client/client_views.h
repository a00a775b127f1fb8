#pragma once
// The client's picture of the lobby and the room it is in, and of the players there.
#include "net/rooms/room_calls.h"
#include "net/wire/allowance.h"

namespace Drav::Multiplayer::Client {
namespace Players {

class PlayerClientView {
 public:
  explicit PlayerClientView(const PropertyContainer& container);
  // The local player. If he has no external id, he gets his user id as one.
  PlayerClientView(const std::string& name, const std::string& userId, const std::string& extId);
  PlayerClientView(const PlayerClientView&) = delete;

  PropertyContainer CustomProperties;
  std::string Name, ModifiedName, UserId, ExtId;  // as the properties have them
  Common::Allowance CarsToBuild{1, 2};            // building one is dear, so he can't ask for many

  explicit operator bool() const { return !UserId.empty(); }
  void SetUserId(const std::string& userId);
  void SetExtId(const std::string& extId);
  void SetName(const std::string& name);
  void SetModifiedName(const std::string& modifiedName);  // empty: the plain name
  void SyncByProperties(const PropertyContainer& container, bool removeKeysNotInContainer, bool sendEvent);
  bool EqualsByUserId(const PlayerClientView* other) const { return other && other->UserId == UserId; }
  std::string ToDebugString() const;

 private:
  void ReadProperties();
};

}  // namespace Players

namespace Lobbies {

struct LobbyClientView {
  std::string Name;
  explicit operator bool() const { return !Name.empty(); }
  std::string ToDebugString() const { return "Name: " + Name; }
};

}  // namespace Lobbies

namespace Rooms {

using PlayerPointer = std::shared_ptr<Players::PlayerClientView>;  // nobody, or valid as long as it is held

class RoomClientView : public RoomInfo {
 public:
  RoomClientView(std::string name, int maxPlayers, std::string id, const PropertyContainer& customProperties);
  RoomClientView(const RoomInfo& info, const PropertyContainer& customProperties);
  RoomClientView(const RoomClientView&) = delete;

  std::vector<PlayerPointer> Players;  // in the order of their entry
  PropertyContainer CustomProperties;
  Common::Allowance CarsToBuild{Keys::ROOM_MAX_PLAYERS, 4};  // for all members together, who may come and go

  bool IsFull() const { return PlayerCount >= MaxPlayers; }
  std::string HostUserId() const { return CustomProperties.GetPropertyOr<std::string>(Keys::ROOM_PROPERTIES_HOST); }
  std::vector<RoomObjectServerInfo> GetListRoomObjectsView() const;
  // Both find the player by the user id among the properties. For the local player the room keeps the view that exists
  // already. They return nobody if there is no id, or if he is already in the room (or already gone).
  PlayerPointer TryAddPlayerInRoom(const PropertyContainer& container, const PlayerPointer& localPlayer);
  PlayerPointer TryRemovePlayerFromRoom(const PropertyContainer& container);
  PlayerPointer TryGetPlayerByUserId(std::string_view userId) const;
  std::string ToDebugString() const;
};

}  // namespace Rooms

using Lobbies::LobbyClientView;
using Players::PlayerClientView;
using Rooms::PlayerPointer;
using Rooms::RoomClientView;

}  // namespace Drav::Multiplayer::Client
