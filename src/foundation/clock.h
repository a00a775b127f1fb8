#pragma once
// The clock for schedules and countdowns. It shows the device's time until the time manager replaces it with the
// server's. Tests put in their own.
#include <functional>

#include "engine/text/date.h"

namespace Drav {

struct ServerClock {
  static inline std::function<int64_t()> Timestamp = [] {
    return engine::DateTime::UtcNow().ToUnix();
  };  // Unix seconds
  static inline std::function<int64_t()> DeviceTime = [] { return engine::DateTime::UtcNow().ToUnix(); };

  // A moment far beyond `latest` was stored while the clock was wrong. It counts as come, or the player might wait for
  // years. All times are in seconds.
  static constexpr int64_t Tolerance = 86400;
  static bool HasCome(int64_t moment, int64_t latest, int64_t now = Timestamp()) {
    return now >= moment || moment > latest + Tolerance;
  }
};

}  // namespace Drav
