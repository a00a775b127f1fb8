#pragma once
// The clock that schedules and countdowns go by. It is the device's until a server's time is known; whoever learns it
// (the time manager, or a test) puts its own in.
#include <functional>

#include "engine/text/date.h"

namespace Drav {

struct ServerClock {
  static inline std::function<int64_t()> Timestamp = [] {
    return engine::DateTime::UtcNow().ToUnix();
  };  // Unix seconds
  static inline std::function<int64_t()> DeviceTime = [] { return engine::DateTime::UtcNow().ToUnix(); };

  // In seconds. A stored moment that is further ahead than it can be was noted while the clock was wrong. Whoever
  // waited for it might wait for years.
  static constexpr int64_t Tolerance = 86400;
  static bool HasCome(int64_t moment, int64_t latest, int64_t now = Timestamp()) {
    return now >= moment || moment > latest + Tolerance;
  }
};

}  // namespace Drav
