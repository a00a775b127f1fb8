#pragma once
// What the game server tells the chat of its rooms, which the chat's rooms of the same id follow. Players are named by
// the fingerprint of their chat login, which is their id in rooms, too.
#include <map>
#include <string>
#include <vector>

#include "engine/types/document.h"

namespace Drav {

struct PlayerNames {  // as his game gives them; the chat answers with those that are his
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

struct KickRequest {  // and what a host says in the chat
  CLASS(KickRequest, void)
  std::string Room, By, Whom;
};

}  // namespace Drav
