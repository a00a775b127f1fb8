#pragma once
// A player as the game server knows him: made when his client joins a lobby.
#include "engine/loop/task.h"
#include "net/rooms/room_calls.h"
#include "net/service/room_news.h"

namespace Drav::Multiplayer::Server {

namespace Lobbies {
class LobbyServerView;
}
namespace Rooms {
class RoomServerView;
}

namespace Players {

class PlayerServerView {
 public:
  PlayerServerView(ConnectionId clientId, std::string userId, Lobbies::LobbyServerView& lobby)
      : UserId(std::move(userId)), ClientId(clientId), Lobby(lobby) {}

  const std::string UserId;
  const ConnectionId ClientId;                  // his connection
  const double Since = engine::loop.Time.Real;  // when he came
  PropertyContainer CustomProperties;
  Lobbies::LobbyServerView& Lobby;
  Rooms::RoomServerView* Room = nullptr;
  // While the others in his room have yet to be told of his properties: the calls that come after these, as another car
  // takes its look from them.
  std::optional<std::vector<EncodedCommand>> LateCalls;
  uint64_t KnownRoomList = 0;  // the number of the last one that he was sent
  PlayerNames ProvedNames;     // what the chat has said last; without an Id while it hasn't
  PlayerNames AskedNames;      // that his game has given since: the others read them when the chat agrees

  // That the others in his room read, too.
  std::string Name() const { return CustomProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_NAME); }
  PlayerNames Names() const;  // for the chat: one that it can't read becomes one that isn't his
  bool HasProvedNames() const { return AskedNames.Id.empty() && !ProvedNames.Id.empty() && Shows(ProvedNames); }
  bool Shows(const PlayerNames& names) const;
  static void SetNames(PropertyContainer& properties, const PlayerNames& names);
  // Of the properties that his game sends: once the chat has said who he is, others wait for its word.
  void HoldNames(PropertyContainer& properties);
  bool LocatedInLobby() const { return Room == nullptr; }
  bool LocatedInRoom() const { return Room != nullptr; }
  bool EqualsByUserId(const PlayerServerView& other) const { return UserId == other.UserId; }
  // The player's properties become these, unless they claim to be somebody else's.
  void SyncByProperties(const PropertyContainer& properties);
  std::string ToDebugString() const;
};

}  // namespace Players
using Players::PlayerServerView;

}  // namespace Drav::Multiplayer::Server
