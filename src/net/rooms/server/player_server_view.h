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
  const ConnectionId ClientId;         // his connection
  PropertyContainer CustomProperties;  // without his names
  Lobbies::LobbyServerView& Lobby;
  Rooms::RoomServerView* Room = nullptr;
  // While the others in his room still miss his newest properties, the server keeps his short remote calls here. One of
  // them may announce another car, whose look is in these properties.
  std::optional<std::vector<EncodedCommand>> LateCalls;
  uint64_t KnownRoomList = 0;  // the number of the last one that he was sent

  PlayerNames Claimed;      // the names that his game sent last
  PlayerNames Proved;       // his real names, from the chat; the Id is empty while they are unknown
  bool IsAnswered = false;  // the chat has checked the claimed names
  const PlayerNames& Names() const { return Proved.Id.empty() ? Claimed : Proved; }
  std::string Name() const { return Names().Name; }
  // His name in scores and events. It stays there when he has gone, so it is his own only if the chat has confirmed it.
  std::string NameInLists() const;
  PropertyContainer PublicProperties() const;  // with these names
  static void SetNames(PropertyContainer& properties, const PlayerNames& names);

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
