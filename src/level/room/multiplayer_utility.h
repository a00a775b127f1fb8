#pragma once
// Names for players and rooms that were given none.
#include <string>

namespace Multiplayer::UtilityScripts {

struct MultiplayerUtility {
  static std::string GetRandomNickName();  // "Player 512"
  static std::string GetRandomRoomName();
};

}  // namespace Multiplayer::UtilityScripts
