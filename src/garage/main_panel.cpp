/*
 * Shows the current car's name and its place in the list on the garage's main panel. The text is
 * filled once at creation and again at each change event, both times through ShowVehicle. Opening
 * the panel first switches the currency displays back on, which undoes an earlier HideCurrencies.
 */
#include "garage/main_panel.h"

#include "app/entry_point.h"
#include "garage/button_ad_money.h"
#include "garage/button_start_buy.h"
#include "garage/garage_events.h"
#include "garage/vehicle_manager.h"
#include "vehicle/vehicle.h"

namespace Drav::Garage::UI {

using VehicleManagment::Vehicle;
using VehicleManagment::VehicleManager;

DESCRIBE_AS(MainPanel, "GarageMainPanel") {
  FIELDS(ButtonPlay, ButtonStartBuy, ButtonNextVehicle, ButtonPreviousVehicle, ButtonVehicle, Currencies, m_VehicleName,
         m_VehicleNumber);
  FIELDS(ButtonClan, ButtonTuning, ButtonDailyReward, ButtonShop, ButtonUpgrade, ButtonRewardPrize, ButtonQuests);
  FIELDS(ButtonCascadeOffer, ButtonTournaments, ButtonFreeMoney, DailyRewardNotification);
  FIELD(ButtonAchievements).Optional();  // they are reached through the quests
}

void MainPanel::OnCreate() {
  GarageEvents::OnChangeVehicle.Add(this, &MainPanel::ShowVehicle);
  // The event tells only of later changes, so a car that is already chosen has to be shown here.
  if (auto* manager = EntryPoint::Get<VehicleManager>()) ShowVehicle(manager->CurrentVehicle.get());
}
void MainPanel::ShowVehicle(VehicleManagment::Vehicle* vehicle) {
  if (!vehicle) return;  // it is still being made
  const engine::Ref manager = EntryPoint::Get<VehicleManager>();
  m_VehicleName->ShowTerm(vehicle->Cofiguraton->Name);
  // The number comes from the manager, not from the vehicle passed in, so the manager's index must
  // be up to date before the event is sent. It counts from 0: index 0 among 12 cars is shown as 1
  // and 12.
  m_VehicleNumber->ShowTerm("garage_car_of", manager->CurrentVehicleIndex + 1, manager->VehicleIds.size());
}
BasePanel& MainPanel::Open() {
  ShowCurrencies();
  return BasePanel::Open();
}
void MainPanel::ShowCurrencies() {
  for (auto& display : Currencies)
    if (display) display->SetActive(true);
}
void MainPanel::HideCurrencies() {
  for (auto& display : Currencies)
    if (display) display->SetActive(false);
}

}  // namespace Drav::Garage::UI
