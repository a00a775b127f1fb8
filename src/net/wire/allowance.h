#pragma once
// How much somebody may send: a store that fills up by itself. It bears bursts, but no flood.
#include <algorithm>

namespace Drav::Multiplayer::Common {

class Allowance {
 public:
  static constexpr double Most = 512 * 1024, PerSecond = 64 * 1024;

  bool Take(double amount, double now) {  // false: not that much is left
    m_Left = std::min(Most, m_Left + (now - m_Since) * PerSecond);
    m_Since = now;
    if (amount > m_Left) return false;
    m_Left -= amount;
    return true;
  }

 private:
  double m_Left = Most, m_Since = 0;
};

}  // namespace Drav::Multiplayer::Common
