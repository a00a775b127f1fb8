#pragma once
// The date by which a server ends cups and deletes old data. When the clock jumps by more than a day, it may be wrong.
// So the old date goes on until the new one has lasted for `patience` seconds.
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "foundation/clock.h"

namespace Drav {

class SettledDate {
 public:
  explicit SettledDate(double patience) : m_Patience(patience) {}  // in seconds, like all times here

  void Resume(int64_t lastKnown) { m_Believed.Date = lastKnown; }  // before the first question; 0: nothing is known

  // `clock` is the machine's date, and `running` a time that nobody can set.
  int64_t Now(int64_t clock, double running) {
    const Reading reading{clock, running};
    if (!std::exchange(m_IsAsked, true)) m_Believed.At = running;
    if (m_Believed.Date != 0 && !m_Believed.Expects(reading)) {
      if (!m_Doubted.Expects(reading)) m_Doubted = reading;
      if (running - m_Doubted.At < m_Patience) return m_Believed.DateAt(running);
    }
    m_Doubted = {};
    m_Believed = reading;
    return clock;
  }

 private:
  struct Reading {
    int64_t Date = 0;
    double At = 0;
    int64_t DateAt(double running) const { return Date + int64_t(running - At); }
    bool Expects(const Reading& later) const {
      return std::abs(later.Date - DateAt(later.At)) <= ServerClock::Tolerance;
    }
  };
  const double m_Patience;
  bool m_IsAsked = false;
  Reading m_Believed, m_Doubted;
};

}  // namespace Drav
