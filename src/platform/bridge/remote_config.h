#pragma once
// The one place where game code reads remotely configured values. Callers pass their own default and get it back
// whenever there is no better value; keys don't depend on letter case.
#include <string>
#include <string_view>
#include <vector>

namespace Vandor::Yandex::RemoteConfiguration {

class RemoteConfig {
 public:
  static bool IsInitialized();  // after the first fetch, also when nothing could be fetched
  static std::string Get(std::string_view key, const char* defaultValue);
  static bool Get(std::string_view key, bool defaultValue);
  static int Get(std::string_view key, int defaultValue);
  static void AutoFetch();  // at the start, unless the build leaves that to whoever hosts it
  static void Fetch();      // again, later in the run
};

struct RemoteConfigExtensions {
  // A list in one value, "5; 10; 20". False when there is nothing.
  static bool TryGetParts(std::string_view key, const char* defaultValue, char separator,
                          std::vector<std::string>& parts);
  static bool TryGetMultiValues(std::string_view key, std::vector<std::string>& values, const char* defaultValue = "",
                                char separator = ';') {
    return TryGetParts(key, defaultValue, separator, values);
  }
  static bool TryGetMultiValues(std::string_view key, std::vector<int>& values, const char* defaultValue = "",
                                char separator = ';');  // false, without any values, when one isn't a number
};

}  // namespace Vandor::Yandex::RemoteConfiguration

namespace Drav {
using Vandor::Yandex::RemoteConfiguration::RemoteConfig;
using Vandor::Yandex::RemoteConfiguration::RemoteConfigExtensions;
}  // namespace Drav
