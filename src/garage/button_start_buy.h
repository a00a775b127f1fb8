#pragma once
// The big button below the car on the stand. The player drives the car with it, buys it, or sees where he can win it.
#include "engine/ui/widgets.h"

namespace Drav::VehicleManagment {
class VehicleCofiguraton;
}

namespace Drav::Garage::UI {

class ButtonStartBuy : public engine::Component {
  CLASS(ButtonStartBuy, engine::Component)
 public:
  engine::Ref<engine::ui::Button> Button;
  engine::Ref<engine::SceneObject> ButtonStartContent, ButtonBuyContent, ButtonAvailableInDailyReward,
      ButtonAvailableInQuest;
  engine::Ref<engine::ui::Text> ButtonBuyPrice;
  bool IsBuyContent = false, IsDailyRewardContent = false, IsQuestContent = false;

  bool CanStart() const { return !IsBuyContent && !IsDailyRewardContent && !IsQuestContent; }
  void PressOther();  // handles a press while the car can't be driven
  void TryRebuild();
  void RebuildAsStart();
  void RebuildAsBuy(const Drav::VehicleManagment::VehicleCofiguraton& config);
  void RebuildAsAvailableInDailyReward();
  void RebuildAsQuest(Drav::VehicleManagment::VehicleCofiguraton& config);  // or on the wheel of fortune
  void HideAll();

 protected:
  void OnStart() override;
};

}  // namespace Drav::Garage::UI
