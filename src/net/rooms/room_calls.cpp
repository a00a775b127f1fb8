/*
 * Turns a chat user id into its fingerprint, and recognises text of exactly 32 lowercase
 * hexadecimal digits; uppercase letters fail.
 */
#include "net/rooms/room_calls.h"

#include "engine/net/token.h"

namespace Drav::Multiplayer::Common {

std::string RoomUserId(std::string_view chatUserId) { return engine::Fingerprint(chatUserId); }
bool IsRoomUserId(std::string_view text) {
  constexpr size_t digits = 32;
  return text.size() == digits && text.find_first_not_of("0123456789abcdef") == text.npos;
}

}  // namespace Drav::Multiplayer::Common
