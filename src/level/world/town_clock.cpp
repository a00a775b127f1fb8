#include "level/world/town_clock.h"

#include "engine/text/date.h"

namespace Drav::Gameplay::Environment {

DESCRIBE(TownClock) {
  FIELDS(m_StoppedAt, m_HourHands, m_MinuteHands);
  METHOD(Go);
}

void TownClock::Go() {
  if (!m_Running.Running()) m_Running = StartRoutine(Run());
}

engine::Routine TownClock::Run() {
  while (true) {
    const engine::DateTime now = engine::DateTime::Now();
    Show(now.Hour * 60 + now.Minute);
    co_await engine::Delay(5);
  }
}

void TownClock::Show(int minutes) {
  for (auto& hand : m_HourHands) hand->SetLocalRotation(engine::Quat::Euler(0, 0, float(minutes) / 2));
  for (auto& hand : m_MinuteHands) hand->SetLocalRotation(engine::Quat::Euler(0, 0, float(minutes % 60) * 6));
}

}  // namespace Drav::Gameplay::Environment
