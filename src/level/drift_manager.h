#pragma once
// Shows the points of a drift while it lasts, and tells the level of them.
#include "app/entry_point.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"

namespace Drav::Gameplay::Drift {

class VehicleDriftTracker;

namespace UI {

class DriftPanel : public Drav::UI::BasePanel {
  CLASS(DriftPanel, Drav::UI::BasePanel)
 public:
  void SetTextScore(std::string_view text) { m_TextScore->ShowPlain(text); }
  void SetTextMultiplayer(std::string_view text) { m_TextMultiplayer->ShowPlain(text); }
  void PlayAnimationMultiplayer();
  void SetValieSliderWaitTime(float value) { m_SliderWaitTime->Set(engine::Clamp01(value)); }

 private:
  engine::Ref<engine::ui::Text> m_TextScore, m_TextMultiplayer;
  engine::Ref<engine::ui::Progress> m_SliderWaitTime;
  engine::Ref<Drav::UI::UiAnimator> m_UiAnimatorMultiplayer;
};

}  // namespace UI

class DriftManager : public engine::Component, public IInitializable {
  CLASS(DriftManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool TryWriteLeaderboardScore(int bestScore, bool force);

 private:
  void InitializeDriftPhysics();  // drift handling was switched on
  void Start();
  void End();
  void Refresh();
  engine::Ref<VehicleDriftTracker> m_DriftTracker;
  engine::Ref<UI::DriftPanel> m_DriftPanel;
};

}  // namespace Drav::Gameplay::Drift
