#pragma once
// Small pieces that the garage and levels place where they need them: an easing bar, badges, and two popups
// that the garage opens at its start.
#include "engine/ui/widgets.h"
#include "foundation/math_e.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_widgets.h"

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

class RateUsPanel : public BasePopupPanel {
  CLASS(RateUsPanel, BasePopupPanel)
 public:
  bool CanShowPopup() const override;
  void OpenAsPopup() override { Open(); }
  void OnRate();
  void Reward();

 protected:
  void OnCreate() override { AskWhetherPossible().Detach(); }
  void OnStart() override;

 private:
  engine::Task<void> AskWhetherPossible();
  engine::Task<void> Rate();
  engine::Ref<engine::SceneObject> m_ButtonRate, m_ButtonClose, m_ButtonGetReward;
  bool m_CanReview = false, m_CanReviewUpdated = false;
};

class SaveConflictPanel : public BasePopupPanel {
  CLASS(SaveConflictPanel, BasePopupPanel)
 public:
  bool CanShowPopup() const override;
  bool ItMayOpenInNotMainPanel() const override { return true; }
  void OpenAsPopup() override { Open(); }
  BasePanel& Open() override;
  void SelectLocal() { Select(false); }
  void SelectCloud() { Select(true); }
  void Resolve();

 private:
  void Select(bool cloud);
  void ShowChoice();
  engine::Ref<engine::ui::Button> m_LocalButton, m_CloudButton, m_ConfirmButton;
  engine::Ref<engine::ui::Text> m_LocalDescription, m_CloudDescription, m_LocalHint, m_CloudHint;
  bool m_IsCloud = false, m_IsSelected = false;
};

}  // namespace Drav::UI
