#include "app/panels/progress_bar.h"

#include "foundation/game_events.h"

namespace Drav::UI {

DESCRIBE(ProgressBar) { FIELDS(m_Slider, m_Ease); }

void ProgressBar::SetValue(float value, float duration, bool force) {
  if (std::abs(value - m_LastTargetValue) <= 0.00001f) return;
  m_Steprun.Stop();
  m_LastTargetValue = value;
  if (force || !Object().Active() || duration <= 0)
    SetValueSlider(value);
  else
    m_Steprun = StartRoutine(Animate(value, duration));
}
engine::Routine ProgressBar::Animate(float value, float duration) {
  auto ease = EasingFunction::GetEasingFunction(m_Ease);
  for (float t = 0; t < 1;) {
    t += engine::loop.Time.UnscaledDelta / duration;
    if (t < 1) SetValueSlider(ease(m_Slider->Value(), value, t));
    co_await engine::NextFrame();
  }
  SetValueSlider(value);
}

}  // namespace Drav::UI
