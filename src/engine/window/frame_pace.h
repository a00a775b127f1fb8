#pragma once
// Chooses which of a display's frames the game draws: all, every second, every third and so on. If pictures lasted one
// frame and two in turns, a driving car would jerk.
#include <array>
#include <cstddef>

namespace engine {

class FramePace {
 public:
  FramePace() { m_Gaps.fill(1. / 60); }

  // 1 to draw every frame, 2 for every second and so on: what comes nearest to the cap. Both are in frames a second.
  static int ShareOf(double displayRate, double cap);

  // Asked once in each frame of a display that doesn't tell its rate, with the time at which it began, in seconds.
  bool IsDue(double time, double cap);

 private:
  std::array<double, 20> m_Gaps;  // between the last frames
  size_t m_Next = 0;
  double m_Last = 0, m_Drawn = 0;
};

}  // namespace engine
