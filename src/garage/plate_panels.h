#pragma once
// Plates that tell something about the car on the stand: that it may serve in the police, that it isn't the player's.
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

// Shown in panels that change the car on the stand. The player may change a car that he doesn't own, but he should know
// it.
class NotYoursPlate : public engine::Component {
  CLASS(NotYoursPlate, engine::Component)
 private:
  void OnEnable() override;

  engine::Ref<engine::SceneObject> m_Plate;
};

}  // namespace Drav::Garage::UI
