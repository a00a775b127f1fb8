#pragma once
// The one place where game code reads remotely configured values. Callers pass their own default and get it back
// whenever there is no better value; keys don't depend on letter case.
#include <string>
#include <string_view>

namespace Vandor::Yandex::RemoteConfiguration {

class RemoteConfig {
 public:
  static bool IsInitialized();
  static std::string Get(std::string_view key, const char* defaultValue);
  static bool Get(std::string_view key, bool defaultValue);
  static int Get(std::string_view key, int defaultValue);
};

}  // namespace Vandor::Yandex::RemoteConfiguration

namespace Drav {
using Vandor::Yandex::RemoteConfiguration::RemoteConfig;
}
