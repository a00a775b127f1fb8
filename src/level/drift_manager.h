#pragma once
// Shows the points of a drift while it lasts, and tells the level of them.
#include "app/entry_point.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"
#include "records/scene_mode.h"

namespace Drav::Gameplay::Drift {

class VehicleDriftTracker;

namespace UI {

class DriftScorePanel : public Drav::UI::BasePanel {
  CLASS(DriftScorePanel, Drav::UI::BasePanel)
 public:
  DriftScorePanel& SetTextScore(std::string_view text);
  DriftScorePanel& SetTextMultiplayer(std::string_view text);
  DriftScorePanel& PlayAnimationMultiplayer();
  DriftScorePanel& SetValieSliderWaitTime(float value);

 private:
  engine::Ref<engine::ui::Text> m_TextScore, m_TextMultiplayer;
  engine::Ref<engine::ui::Progress> m_SliderWaitTime;
  engine::Ref<Drav::UI::UiAnimator> m_UiAnimatorMultiplayer;
};

class DriftPanel : public Drav::UI::BasePanel {  // open while a drift lasts
  CLASS(DriftPanel, Drav::UI::BasePanel)
 public:
  engine::Ref<UI::DriftScorePanel> DriftScorePanel;
  engine::States<SceneMode> Mode;  // in a room the running event has the top of the screen
};

}  // namespace UI

class DriftManager : public engine::Component, public IInitializable {
  CLASS(DriftManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }

 private:
  void InitializeDriftPhysics();  // drift handling was switched on
  void Start();
  void End();
  void Refresh();
  engine::Ref<VehicleDriftTracker> m_DriftTracker;
  engine::Ref<UI::DriftPanel> m_DriftPanel;
};

}  // namespace Drav::Gameplay::Drift
