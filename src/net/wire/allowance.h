#pragma once
// An allowance that is used up by taking from it, and fills up again with time. So it allows bursts, but no flood.
#include <algorithm>

namespace Drav::Multiplayer::Common {

class Allowance {
 public:
  constexpr Allowance(double most, double perSecond) : m_Most(most), m_PerSecond(perSecond), m_Left(most) {}

  double Left(double now) {  // the time is in seconds
    m_Left = std::min(m_Most, m_Left + std::max(0.0, now - m_Since) * m_PerSecond);
    m_Since = now;
    return m_Left;
  }
  bool Take(double amount, double now) {  // false: not that much is left, and nothing is taken
    if (amount > Left(now)) return false;
    m_Left -= amount;
    return true;
  }
  double Most() const { return m_Most; }
  // The time at which it will be full, if nothing more is taken.
  double FullAgain() const { return m_Since + (m_Most - m_Left) / m_PerSecond; }
  // Takes the amount for what has already happened, even if too little is left.
  void Owe(double amount, double now) { m_Left = Left(now) - amount; }

 private:
  double m_Most, m_PerSecond, m_Left, m_Since = 0;
};

}  // namespace Drav::Multiplayer::Common
