#pragma once
// Which service vouches for a player.
#include <cstdint>
#include <string>
#include <vector>

namespace Network::Common::Data {

enum class IdentityPlatform : uint8_t { none, Internal, Editor, YandexGames, Google };

class IdentityPlatformHandler {
 public:
  static bool TryGetPlatform(int32_t platformIndex, IdentityPlatform& platform);  // only the low byte counts
  static bool IsValid(IdentityPlatform platform);                                 // declared, and not `none`
  static bool IsValid(int32_t platformIndex);
  static const std::vector<IdentityPlatform>& AllPlatforms();
  static const std::vector<IdentityPlatform>& ValidPlatforms();
};

inline int32_t ToIndex(IdentityPlatform platform) { return int32_t(platform); }
std::string ToDebugString(IdentityPlatform platform);  // "Google(4)"

}  // namespace Network::Common::Data
