#include "net/rooms/room_calls.h"

#include <openssl/evp.h>

namespace Drav::Multiplayer::Common {

std::string RoomUserId(std::string_view chatUserId) {
  unsigned char hash[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  EVP_Digest(chatUserId.data(), chatUserId.size(), hash, &size, EVP_sha256(), nullptr);
  std::string id;
  for (int i = 0; i < 16; ++i) id += fmt::format("{:02x}", hash[i]);
  return id;
}

}  // namespace Drav::Multiplayer::Common
