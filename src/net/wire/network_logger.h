#pragma once
// The log of the network, room and service code: every line begins with the time and its level. A server's log has the
// time already.
// Plain and detailed lines exist only in builds that define NETWORK_LOGGER_ENABLED or NETWORK_DETAILED_LOGGER_ENABLED;
// elsewhere NETWORK_LOG(...) and NETWORK_LOG_DETAILED(...) don't even evaluate their arguments.
#include <fmt/core.h>

#include <string>
#include <string_view>

namespace Drav::Multiplayer::Common {

class NetworkLogger {
 public:
  static constexpr std::string_view PrefixDetailed = "[DET] ", PrefixERR = "[ERR] ", PrefixWRN = "[WRN] ";

  static inline bool TellsTime = true;
  static std::string Prefix();  // "[Network 12/18/2026 09:59:31] "
  static void Log(std::string_view message);
  static void LogDetailed(std::string_view message);
  static void LogWarning(std::string_view message);
  static void LogError(std::string_view message);

  template <class First, class... A>
  static void LogWarning(fmt::format_string<First, A...> format, First&& first, A&&... rest) {
    LogWarning(fmt::format(format, std::forward<First>(first), std::forward<A>(rest)...));
  }
  template <class First, class... A>
  static void LogError(fmt::format_string<First, A...> format, First&& first, A&&... rest) {
    LogError(fmt::format(format, std::forward<First>(first), std::forward<A>(rest)...));
  }
  // The context is the name of the object that it is about.
  template <class... A>
  static void LogErrorFormat(std::string_view context, fmt::format_string<A...> format, A&&... arguments) {
    LogError("{} ({})", fmt::format(format, std::forward<A>(arguments)...), context);
  }
};

#ifdef NETWORK_LOGGER_ENABLED
#define NETWORK_LOG(...) ::Drav::Multiplayer::Common::NetworkLogger::Log(fmt::format(__VA_ARGS__))
#else
#define NETWORK_LOG(...) static_cast<void>(0)
#endif
#ifdef NETWORK_DETAILED_LOGGER_ENABLED
#define NETWORK_LOG_DETAILED(...) ::Drav::Multiplayer::Common::NetworkLogger::LogDetailed(fmt::format(__VA_ARGS__))
#else
#define NETWORK_LOG_DETAILED(...) static_cast<void>(0)
#endif

}  // namespace Drav::Multiplayer::Common
