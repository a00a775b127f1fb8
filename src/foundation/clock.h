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
};

}  // namespace Drav
