/*
 * Makes a name from a translated word and a random number; nothing compares it with names in use,
 * so two players can get the same one.
 */
#include "level/room/multiplayer_utility.h"

#include <fmt/format.h>

#include "engine/core/random.h"
#include "engine/text/localization.h"

namespace Multiplayer::UtilityScripts {

static std::string WithNumber(std::string_view term) {
  return fmt::format("{} {}", engine::Translate(term), engine::random.Range(0, 1000));
}
std::string MultiplayerUtility::GetRandomNickName() { return WithNumber("key_player"); }
std::string MultiplayerUtility::GetRandomRoomName() { return WithNumber("key_room"); }

}  // namespace Multiplayer::UtilityScripts
