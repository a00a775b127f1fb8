#include "level/stations.h"

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "level/level_manager.h"
#include "platform/statwell.h"
#include "quests/quest_controller.h"

namespace Drav::Gameplay::VehicleManagment {

using engine::Translate;
using Kelto::Utils::TextHelper;
using Kelto::Utils::TextLocalizePresets;

static std::string PriceText(int cost) { return fmt::format("{} {}", TextHelper::GetSpriteText("Soft"), cost); }

static engine::Task<void> OfferMoneyLater(engine::Component& station, float seconds) {
  co_await engine::Delay(seconds);
  if (Stations::OfferMoney) Stations::OfferMoney();
}
static void ShowInsufficientFunds(engine::Component& station, const char* labelTerm, int cost, float offerAfter) {
  Toast::Show(TextLocalizePresets::GetInsufficientFundsText(engine::Color{1, 0.35f, 0.3f, 1}),
              TextLocalizePresets::GetPaymentRequirementText(Translate(labelTerm), cost, "Soft"), 2.f);
  OfferMoneyLater(station, offerAfter).Detach();
}

namespace RepairStations {

DESCRIBE(RepairStation) {}

InteractionOptionalViewData RepairStation::GetOptionalInteractionViewData() {
  return {.descriptionArgs = {PriceText(REPAIR_COST)}};
}

bool RepairStation::PrepareInteraction(engine::Collider& playerCollider) {
  if (!playerCollider.Object().GetInParents<Vehicle>()) return false;
  if (PlayerData::Money().EnoughValue(REPAIR_COST)) return true;
  ShowInsufficientFunds(*this, "key_vehicle_repair_label_notify", REPAIR_COST, 3);
  return false;
}

InteractionData RepairStation::Interact(engine::Collider& playerCollider, bool) {
  if (!playerCollider.Object().GetInParents<Vehicle>()) return {};
  if (!PlayerData::Money().TrySpend(REPAIR_COST)) {
    ShowInsufficientFunds(*this, "key_vehicle_repair_label_notify", REPAIR_COST, 3);
    return {};
  }
  StatwellSender::SendEvent("repair_loc");
  EntryPoint::Get<LevelManager>()->Repair(true, false, true, false);
  if (auto* quests = EntryPoint::Get<QuestController>()) quests->SendMessage({QuestMessageType::RepairCar, 1});
  Toast::Show(Translate("key_repair_car_notify"), TextLocalizePresets::GetSpentCurrencyText(REPAIR_COST, "Soft"), 2.f);
  return {true, true};
}

}  // namespace RepairStations

namespace FuelStations {

DESCRIBE(FuelStation) { FIELD(Kind); }

namespace {

struct Texts {
  const char *Full, *Filled, *Label, *EventName;
};
const Texts s_Texts[] = {
    {"key_vehicle_battery_full_notify", "key_vehicle_charge_notify", "key_electro_label_notify", "refuel_electric"},
    {"key_vehicle_fuel_full_notify", "key_vehicle_refuel_notify", "key_gasolin_label_notify", "refuel_gas"},
    {"key_vehicle_nitro_full_notify", "key_vehicle_nitro_buy_notify", "key_nitro_label_notify", "refuel_nitro"},
};

}  // namespace

FuelStation::Tank* FuelStation::FindTank(const engine::SceneObject& car) const {
  using namespace Drav::VehicleManagment::Fuel;
  auto* vehicle = car.GetInParents<Vehicle>();
  if (!vehicle) return nullptr;
  switch (Kind) {
    case FuelKind::Electro: return vehicle->Object().GetInChildren<ElectroFuel>();
    case FuelKind::Gasoline: return vehicle->Object().GetInChildren<GasolineFuel>();
    case FuelKind::Nitro: return vehicle->Object().GetInChildren<Drav::VehicleManagment::Fuel::NitroFuel>();
  }
  return nullptr;
}

InteractionOptionalViewData FuelStation::GetOptionalInteractionViewData() {
  auto* level = EntryPoint::Get<LevelManager>();
  Tank* tank = level && level->SelectedVehicle ? FindTank(level->SelectedVehicle->Object()) : nullptr;
  InteractionOptionalViewData data{.descriptionArgs = {PriceText(tank ? tank->GetCost() : 0)}};
  if (!tank)
    data.overrideDescription = TextHelper::MarkupColorText(
        Translate("key_station_not_supported_description_interaction"), engine::Color{1, 0.35f, 0.3f, 1});
  return data;
}

bool FuelStation::PrepareInteraction(engine::Collider& playerCollider) {
  Tank* tank = FindTank(playerCollider.Object());
  if (!tank) return false;
  if (tank->Fuel >= tank->MaxFuel) {
    Toast::Show(Translate(s_Texts[int(Kind)].Full), 2.f);
    return false;
  }
  if (PlayerData::Money().EnoughValue(tank->GetCost())) return true;
  ShowInsufficientFunds(*this, s_Texts[int(Kind)].Label, tank->GetCost(), 2);
  return false;
}

InteractionData FuelStation::Interact(engine::Collider& playerCollider, bool success) {
  if (!success) return {};
  Tank* tank = FindTank(playerCollider.Object());
  if (!tank) return {false, true};
  int price = tank->GetCost();
  if (!PlayerData::Money().TrySpend(price)) {
    ShowInsufficientFunds(*this, s_Texts[int(Kind)].Label, price, 2);
    return {false, true};
  }
  StatwellSender::SendEvent(s_Texts[int(Kind)].EventName);
  tank->Full();
  if (auto* quests = EntryPoint::Get<QuestController>())
    quests->SendMessage(
        {QuestMessageType::Refual,
         1,
         {{Kelto::QuestSystem::QuestMessageParameterType::FuelType, std::string(engine::EnumText(Kind))}}});
  Toast::Show(Translate(s_Texts[int(Kind)].Filled), TextLocalizePresets::GetSpentCurrencyText(price, "Soft"), 2.f,
              true);
  return {true, true};
}

}  // namespace FuelStations
}  // namespace Drav::Gameplay::VehicleManagment
