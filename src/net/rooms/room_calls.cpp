#include "net/rooms/room_calls.h"

#include "engine/net/token.h"

namespace Drav::Multiplayer::Common {

std::string RoomUserId(std::string_view chatUserId) { return engine::Fingerprint(chatUserId); }

}  // namespace Drav::Multiplayer::Common
