#pragma once
// The choice among the player's cars, in the middle of a level.
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"
#include "level/level_vehicle_manager.h"

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class SelectVehiclePanel : public BasePanel, public VehicleManagment::ISelectVehiclePanel {
  CLASS(SelectVehiclePanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonClose, ButtonNext, ButtonPrevious, ButtonSelect;
  void SetupVehicleManager(VehicleManagment::LevelVehicleManager& levelVehicleManager) override;
  void UpdateCarCounter();
  void SetActiveSelectButton(bool value) override { ButtonSelect->SetFace(value ? "big" : "bigOther"); }
  void Back() override { ButtonClose->Press(); }
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Text> m_CarNameText, m_CarCounterText;
  UniversalString _formatCarCounter;  // which one, of how many
  engine::Ref<VehicleManagment::LevelVehicleManager> m_LevelVehicleManager;
};

}  // namespace Drav::Gameplay::UI
