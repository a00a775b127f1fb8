#pragma once
// How much of a long piece of work is done in one frame:
//   for (TimeSlice slice(TimeSlice::InPlay); !done; DoSome())
//     if (slice.Over()) co_await slice.Next();
#include <chrono>

#include "engine/loop/task.h"

namespace engine {

class TimeSlice {
 public:
  // Milliseconds. Behind a loading screen only its animation has to go on.
  static constexpr int InPlay = 4, BehindLoadingScreen = 30;

  explicit TimeSlice(int milliseconds) : m_Length(milliseconds) {}
  bool Over() const { return Watch::now() - m_Start > m_Length; }
  Task<void> Next(CancelToken token = {}) {
    co_await NextFrame(std::move(token));
    m_Start = Watch::now();
  }

 private:
  using Watch = std::chrono::steady_clock;
  std::chrono::milliseconds m_Length;
  Watch::time_point m_Start = Watch::now();
};

}  // namespace engine
