#pragma once
// The plate below the car that tells whether it may serve in the police.
#include <string>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::UI {

using Drav::UI::BasePanel;

class TrafficPolicePlate : public BasePanel {
  CLASS(TrafficPolicePlate, BasePanel)
 public:
  void Show(const std::string& localizationKey);
  void Hide() { Close(); }

 private:
  engine::Ref<engine::ui::Text> m_Text;
};
// Tells that the car on the stand may serve in the police.
class VehiclePlatesPanel : public BasePanel {
  CLASS(VehiclePlatesPanel, BasePanel)
 public:
  void VehicleChanged();

 protected:
  void OnCreate() override;

 private:
  engine::Ref<TrafficPolicePlate> m_TrafficPolicePlate;
};

}  // namespace Drav::Garage::UI
