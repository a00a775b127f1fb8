#pragma once
// The game server sends these records about its rooms to the chat, and the chat's rooms of the same id follow them.
// Players are named by the fingerprint of their chat login, which is their id in rooms, too.
#include <map>
#include <string>
#include <vector>

#include "engine/types/document.h"

namespace Drav {

struct PlayerNames {  // the names that his game claims; the chat answers with his real ones
  CLASS(PlayerNames, void)
  std::string Id, ExtId, Name, Decorated;
  bool operator==(const PlayerNames&) const = default;
};

struct RoomNews {
  CLASS(RoomNews, void)
  std::string Id;
  int32_t Size = 0;  // seats
  std::vector<std::string> Players;
  std::string Host;
  std::map<std::string, int32_t> Barred;  // seconds that each still has to stay out
  std::vector<PlayerNames> NewNames;      // that the chat has yet to look at
};

struct KickRequest {  // the chat sends it when a host removes a player
  CLASS(KickRequest, void)
  std::string Room, By, Whom;
};

}  // namespace Drav
