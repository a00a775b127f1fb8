#pragma once
// Which of a display's frames the game draws. Always every first, every second and so on: where pictures last one frame
// and two in turns, a driving car jerks.
#include <array>

namespace engine {

class FramePace {
 public:
  FramePace() { m_Gaps.fill(1. / 60); }

  // Every how many-th frame comes nearest to the cap; both in frames a second.
  static int ShareOf(double displayRate, double cap);

  // Asked once in each frame of a display that doesn't tell its rate, with the time at which it began, in seconds.
  bool IsDue(double time, double cap);

 private:
  std::array<double, 20> m_Gaps;  // between the last frames
  size_t m_Next = 0;
  double m_Last = 0, m_Drawn = 0;
};

}  // namespace engine
