/*
 * Searches the vehicles in the content for the lowest soft-currency price that advances a buying
 * goal. GoalPrice chooses the kind of purchase by the message type that the goal receives, and
 * asks one of two helpers per car. A price of 0 means "nothing to buy here" throughout, so the
 * search passes over it.
 */
#include "quests/goal_price.h"

#include "data/player_data.h"
#include "quests/quest_configs.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::QuestSystem {

using Drav::PlayerData;
using Drav::TypeCurrency;
using Drav::UpgradeType;
using Drav::VehicleManagment::VehicleCofiguraton;

static int NextCarPrice(const VehicleCofiguraton& car) {
  using enum Drav::VehicleManagment::UnlockType;
  const bool isForMoney = !car.Id.empty() && car.UnlockType == Purchasable && car.TypeCurrency == TypeCurrency::Soft;
  return isForMoney && !car.IsPurchased() ? car.Price() : 0;
}
static int FirstUpgradePrice(const VehicleCofiguraton& car) {
  if (!car.IsPurchased() || !car.UpdateConfig) return 0;
  const auto levels = PlayerData::GetUpgradeData(car.Id);
  // A car with an upgrade no longer counts: levels 0, 1, 0 add up to 1.
  if (levels.Helth.Index + levels.EngineFuel.Index + levels.EngineNitro.Index > 0) return 0;
  int cheapest = 0;
  for (UpgradeType type : {UpgradeType::EngineNitro, UpgradeType::EngineFuel, UpgradeType::Health}) {
    // Level 0 is the car without upgrades, so the price wanted is that of level 1. Prices 500,
    // 300, 400 leave 300.
    if (car.UpdateConfig->IsMax(type, 0) || car.UpdateConfig->GetTypeCurrency(type, 1) != TypeCurrency::Soft) continue;
    const int price = car.UpdateConfig->GetPrice(type, 1);
    if (!cheapest || price < cheapest) cheapest = price;
  }
  return cheapest;
}

int GoalPrice(const SingleQuestConfig& goal) {
  const QuestMessageType wanted = goal.MessageRule().ReceivingType();
  const bool isCar = wanted == QuestMessageType::OwnsVehiclesTotal;
  if (!isCar && wanted != QuestMessageType::UpgradeVehicleAnyStats) return 0;
  int cheapest = 0;
  for (const VehicleCofiguraton* car : engine::content.FindAll<VehicleCofiguraton>()) {
    const int price = isCar ? NextCarPrice(*car) : FirstUpgradePrice(*car);
    if (price > 0 && (!cheapest || price < cheapest)) cheapest = price;
  }
  return cheapest;
}

}  // namespace Kelto::QuestSystem
