/*
 * Holds the main panel's references to its buttons, texts and currency displays, together with the
 * calls that fill the car's text and switch the currencies on and off.
 */
#pragma once
// The garage's first screen: the ways to everything else, around the car on the stand.
#include <vector>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Garage::UI {

using Drav::UI::BasePanel;

class ButtonAdMoney;
class ButtonStartBuy;

class MainPanel : public BasePanel {
  CLASS(MainPanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonPlay, ButtonClan, ButtonNextVehicle, ButtonPreviousVehicle, ButtonTuning,
      ButtonVehicle, ButtonDailyReward, ButtonShop, ButtonUpgrade, ButtonRewardPrize, ButtonQuests, ButtonCascadeOffer,
      ButtonTournaments, ButtonAchievements;
  engine::Ref<ButtonAdMoney> ButtonFreeMoney;
  // The member has the same name as its type and hides it inside the class, so the type is written
  // with UI:: in front.
  engine::Ref<UI::ButtonStartBuy> ButtonStartBuy;
  engine::Ref<engine::SceneObject> DailyRewardNotification;
  // Entries may be null; showing and hiding skip them.
  std::vector<engine::Ref<engine::SceneObject>> Currencies;

  using BasePanel::Open;
  // An override of one Open would hide the base's other overloads, which the using line keeps
  // callable.
  BasePanel& Open() override;
  void ShowCurrencies();
  void HideCurrencies();

 protected:
  void OnCreate() override;

 private:
  // Null is accepted and leaves the old text standing.
  void ShowVehicle(VehicleManagment::Vehicle* vehicle);
  engine::Ref<engine::ui::Text> m_VehicleName, m_VehicleNumber;
};

}  // namespace Drav::Garage::UI
