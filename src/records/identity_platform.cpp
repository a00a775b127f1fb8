/*
 * Lists the known identity platforms and checks values and raw indices against those lists. The
 * valid platforms are all but the first, and the index check first converts the number, then
 * applies the platform check.
 */
#include "records/identity_platform.h"

#include <algorithm>

namespace Network::Common::Data {

const std::vector<IdentityPlatform>& IdentityPlatformHandler::AllPlatforms() {
  // Keep none first, since ValidPlatforms drops the first entry by position. The list is built on
  // the first call and lives on, so the returned reference stays usable.
  static const std::vector<IdentityPlatform> all{IdentityPlatform::none, IdentityPlatform::Internal,
                                                 IdentityPlatform::Editor, IdentityPlatform::YandexGames,
                                                 IdentityPlatform::Google};
  return all;
}
const std::vector<IdentityPlatform>& IdentityPlatformHandler::ValidPlatforms() {
  static const std::vector<IdentityPlatform> valid(AllPlatforms().begin() + 1, AllPlatforms().end());
  return valid;
}

bool IdentityPlatformHandler::TryGetPlatform(int32_t platformIndex, IdentityPlatform& platform) {
  // Written before the check, so platform changes even when the result is false.
  platform = IdentityPlatform(uint8_t(platformIndex));
  return std::ranges::count(AllPlatforms(), platform) > 0;
}
bool IdentityPlatformHandler::IsValid(IdentityPlatform platform) {
  return std::ranges::count(ValidPlatforms(), platform) > 0;
}
bool IdentityPlatformHandler::IsValid(int32_t platformIndex) {
  IdentityPlatform platform;
  return TryGetPlatform(platformIndex, platform) && IsValid(platform);
}

std::string ToDebugString(IdentityPlatform platform) {
  static constexpr const char* names[] = {"none", "Internal", "Editor", "YandexGames", "Google"};
  std::string number = std::to_string(ToIndex(platform));
  // Names are picked by numeric value, so their order must follow the enum. A value past the table
  // shows its number twice, as in "9(9)".
  return (size_t(platform) < std::size(names) ? names[size_t(platform)] : number) + "(" + number + ")";
}

}  // namespace Network::Common::Data
