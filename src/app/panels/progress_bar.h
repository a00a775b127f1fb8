#pragma once
// A bar that eases towards its value.
#include "engine/ui/widgets.h"
#include "foundation/math_e.h"
#include "foundation/ui/small_animations.h"

namespace Drav::UI {

class ProgressBar : public engine::Component {
  CLASS(ProgressBar, engine::Component)
 public:
  void SetValue(float value, bool force = false) { SetValue(value, 1.f, force); }
  void SetValue(float value, float duration, bool force = false);
  void SetValueSlider(float value) { m_Slider->Set(value); }

 protected:
  void OnEnable() override { SetValueSlider(m_LastTargetValue); }
  void OnDisable() override { m_Steprun.Stop(); }

 private:
  engine::Routine Animate(float value, float duration);
  engine::Ref<engine::ui::Progress> m_Slider;
  engine::Ease m_Ease = engine::Ease::EaseInOutQuad;
  float m_LastTargetValue = 0;
  engine::RoutineHandle m_Steprun;
};

}  // namespace Drav::UI
