#include "level/stations.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/shop/no_money_panel.h"
#include "foundation/ui/toast.h"
#include "level/clear_road.h"
#include "level/level_manager.h"
#include "platform/statwell.h"
#include "quests/quest_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::VehicleManagment {

using engine::Translate;
using Kelto::ShopSystem::NoMoneyPanel;
using Kelto::Utils::TextHelper;
using Kelto::Utils::TextLocalizePresets;

static const engine::Color s_Red{1, 0, 0, 1};

static std::string PriceText(int cost) { return fmt::format("{} {}", TextHelper::GetSpriteText("Soft"), cost); }

static engine::Task<void> OfferMoneyLater(engine::Component& station, float seconds) {
  co_await engine::Delay(seconds);
  auto isThere = [place = station.Object().Position()] {
    const engine::Ref car = engine::Ref(EntryPoint::Get<LevelManager>())->SelectedVehicle;
    return car && Distance(car->Object().Position(), place) < 15;
  };
  ClearRoad::OfferMoney(station, isThere);
}
// A player who gets the money while he stands here needn't drive out and in again: a dry car couldn't.
static void ShowInsufficientFunds(engine::Component& station, engine::Connection& money, const std::string& label,
                                  int cost) {
  Toast::Show(TextLocalizePresets::GetInsufficientFundsText(s_Red),
              TextLocalizePresets::GetPaymentRequirementText(label, cost, "Soft"), 2.f);
  money.Disconnect();
  money = PlayerData::Money().OnAdd.Add(&station, [&station, &money, cost](int) {
    if (!PlayerData::Money().EnoughValue(cost)) return;
    auto* trigger = station.Get<Kelto::InteractionSystem::InteractionTrigger>();
    if (trigger) trigger->AskAgain();  // gone at the level's end, when finished missions are paid
    money.Disconnect();
  });
}

namespace RepairStations {

DESCRIBE(RepairStation) {}

void RepairStation::RefusePayment() {
  ShowInsufficientFunds(*this, m_Money, Translate("key_vehicle_repair_label_notify"), REPAIR_COST);
  OfferMoneyLater(*this, 3).Detach();
}

InteractionOptionalViewData RepairStation::GetOptionalInteractionViewData() {
  return {.descriptionArgs = {PriceText(REPAIR_COST)}};
}

static bool NeedsNothing(const Vehicle& car) {
  const auto* tank = car.EngineFuel.get();
  return (!tank || tank->Fuel > tank->MaxFuel * 0.95f) &&
         std::ranges::all_of(car.DamageController->DamageableObjects(), [](const auto& part) {
           return !part.DamageableObject || part.DamageableObject->HealthPercent >= 1;
         });
}

bool RepairStation::PrepareInteraction(engine::Collider& playerCollider) {
  if (!PlayerData::Money().EnoughValue(REPAIR_COST)) {
    RefusePayment();
    return false;
  }
  if (NeedsNothing(*playerCollider.Object().GetInParents<Vehicle>()))
    Toast::Show(Translate("key_vehicle_whole_notify"), Translate("key_vehicle_whole_repair_notify"), 3.f);
  return true;
}

InteractionData RepairStation::Interact(engine::Collider&, bool success) {
  if (!success) return {};
  if (!PlayerData::Money().TrySpend(REPAIR_COST)) {
    RefusePayment();
    return {};
  }
  StatwellSender::SendEvent("repair_loc");
  EntryPoint::Get<LevelManager>()->Repair(true, false, true, false);
  engine::Ref(EntryPoint::Get<QuestController>())->SendMessage({QuestMessageType::RepairCar, 1});
  Toast::Show(Translate("key_repair_car_notify"), TextLocalizePresets::GetSpentCurrencyText(REPAIR_COST, "Soft"), 2.f);
  return {true, true};
}

}  // namespace RepairStations

namespace FuelStations {

DESCRIBE(AbstractStation) {}
DESCRIBE(ElectroStation) {}
DESCRIBE(GasolineStation) {}
DESCRIBE(NitroStation) {}

static std::string PumpTitle(const char* fuelTerm) {
  return fmt::format("{} ({})", Translate("key_gas_station"), Translate(fuelTerm));
}
std::string GasolineStation::GetTextStationTitle() const { return PumpTitle("key_fuel"); }
std::string NitroStation::GetTextStationTitle() const { return PumpTitle("key_nitro"); }

const engine::SceneObject* FindStation(const Vehicle& car) {
  const engine::SceneObject* nearest = nullptr;
  auto away = [&](const engine::SceneObject& place) { return Distance(place.Position(), car.Object().Position()); };
  for (auto* station : engine::world.FindAll<AbstractStation>())
    if (station->Fills(car) && (!nearest || away(station->Object()) < away(*nearest))) nearest = &station->Object();
  return nearest;
}
bool AbstractStation::Fills(const Vehicle& car) const {
  return car.EngineFuel && GetTank(car.Object()) == car.EngineFuel;
}

AbstractStation::Tank* AbstractStation::FindTank(const engine::SceneObject& partOfCar) const {
  return GetTank(partOfCar.GetInParents<Vehicle>()->Object());
}

void AbstractStation::RefusePayment(int price) {
  ShowInsufficientFunds(*this, m_Money, GetTextLabelPaymentRequirement(), price);
  if (!NoMoneyPanel::IsDisplayed()) OfferMoneyLater(*this, 2).Detach();
}

InteractionOptionalViewData AbstractStation::GetOptionalInteractionViewData() {
  const engine::Ref car = engine::Ref(EntryPoint::Get<LevelManager>())->SelectedVehicle;
  Tank* tank = car ? GetTank(car->Object()) : nullptr;
  InteractionOptionalViewData data{.titleArgs = {GetTextStationTitle()},
                                   .descriptionArgs = {PriceText(tank ? tank->GetCost() : 0)}};
  if (!tank)
    data.overrideDescription =
        TextHelper::MarkupColorText(Translate("key_station_not_supported_description_interaction"), s_Red);
  return data;
}

bool AbstractStation::PrepareInteraction(engine::Collider& playerCollider) {
  Tank* tank = FindTank(playerCollider.Object());
  if (!tank) return false;
  if (tank->Fuel >= tank->MaxFuel) {
    Toast::Show(GetTextMaxFuel(), 2.f);
    return false;
  }
  if (PlayerData::Money().EnoughValue(tank->GetCost())) return true;
  RefusePayment(tank->GetCost());
  return false;
}

InteractionData AbstractStation::Interact(engine::Collider& playerCollider, bool success) {
  if (!success) return {};
  Tank* tank = FindTank(playerCollider.Object());
  if (!tank) return {false, true};
  int price = tank->GetCost();
  if (!PlayerData::Money().TrySpend(price)) {
    RefusePayment(price);
    return {false, true};
  }
  StatwellSender::SendEvent(GetStatwellEventName());
  tank->Full();
  using Kelto::QuestSystem::QuestMessageParameterType;
  engine::Ref(EntryPoint::Get<QuestController>())
      ->SendMessage({QuestMessageType::Refual, 1, {{QuestMessageParameterType::FuelType, GetTextStationType()}}});
  Toast::Show(GetTextRefual(), TextLocalizePresets::GetSpentCurrencyText(price, "Soft"), 2.f, true);
  return {true, true};
}

}  // namespace FuelStations
}  // namespace Drav::Gameplay::VehicleManagment
