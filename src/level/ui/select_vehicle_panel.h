#pragma once
// Small panels of a level: the choice among the player's cars, the radio, and how to play.
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "foundation/ui/ui_animator.h"
#include "level/level_vehicle_manager.h"
#include "records/scene_mode.h"

namespace Drav::Gameplay::RadioSystem {
class Radio;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class SelectVehiclePanel : public BasePanel, public VehicleManagment::ISelectVehiclePanel {
  CLASS(SelectVehiclePanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonClose, ButtonNext, ButtonPrevious, ButtonSelect;
  void SetupVehicleManager(VehicleManagment::LevelVehicleManager& levelVehicleManager) override;
  void UpdateCarCounter();
  void UpdateButtons();
  void SetActiveSelectButton(bool value) override { ButtonSelect->SetFace(value ? "big" : "bigOther"); }
  void Back() override { ButtonClose->Press(); }
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Text> m_CarCounterText;
  UniversalString _formatCarCounter;  // which one, of how many
  bool _hideEdgeButtons = true;
  engine::Ref<VehicleManagment::LevelVehicleManager> m_LevelVehicleManager;
};

class RadioPanel : public BasePanel {
  CLASS(RadioPanel, BasePanel)
 public:
  void Toggle();  // folds the strip out or in
  void UpdateView();

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Button> m_ButtonToggle, m_ButtonMute, m_ButtonNext, m_ButtonPrevious;
  engine::Ref<engine::SceneObject> m_Content;
  engine::Ref<Drav::UI::UiAnimator> m_CloseContentAnimator;
  engine::Ref<RadioSystem::Radio> m_Radio;
};

class HowToPlayPanel : public BasePanel {
  CLASS(HowToPlayPanel, BasePanel)
 public:
  void SetContentWithMode(SceneMode mode);
  using BasePanel::Open;
  BasePanel& Open() override;  // for the mode that is played
  void CloseWithAnimation();

 private:
  engine::Ref<Drav::UI::UiAnimator> m_AnimatorClose;
  engine::Ref<engine::SceneObject> m_ContentSingleplayer, m_ContentMultiplayer;
};

}  // namespace Drav::Gameplay::UI
