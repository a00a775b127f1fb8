#include "engine/window/frame_pace.h"

#include <algorithm>
#include <utility>

namespace engine {

// Prefers fewer pictures: 45 a second at 90 Hz, since phones with such displays can't draw them all.
int FramePace::ShareOf(double displayRate, double cap) { return std::max(1, int(displayRate / cap + 0.55)); }

bool FramePace::IsDue(double time, double cap) {
  constexpr double shortest = 0.002, longest = 0.05;  // more is a stall, or a page that was hidden
  const double gap = time - std::exchange(m_Last, time);
  if (gap > shortest && gap < longest) m_Gaps[m_Next++ % m_Gaps.size()] = gap;
  if (cap <= 0) return true;
  // The display skips frames when drawing takes long, so its true rate shows in the short gaps.
  std::array gaps = m_Gaps;
  std::ranges::nth_element(gaps, gaps.begin() + gaps.size() / 5);
  const double frame = gaps[gaps.size() / 5];
  if (time > m_Drawn && time - m_Drawn < (ShareOf(1 / frame, cap) - 0.5) * frame) return false;
  m_Drawn = time;
  return true;
}

}  // namespace engine
