// Connects the hooks through which the application and the economy call the garage, its cars and its shop.
#include "app/entry_point.h"
#include "app/services.h"
#include "client/connect.h"
#include "data/game_data.h"
#include "economy/rewards.h"
#include "economy/universal_reward.h"
#include "engine/scene/content.h"
#include "garage/garage_events.h"
#include "garage/offers/offers.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/ui_garage_controller.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav {

static std::vector<std::string> VehicleIds() {
  std::vector<std::string> ids;
  for (auto* catalogue : engine::content.FindAll<VehicleManagment::VehicleResourceContainer>())
    for (const VehicleManagment::VehicleResource& vehicle : catalogue->Vehicles) ids.push_back(vehicle.id);
  return ids;
}

void FillGarageHooks() {
  using Kelto::RewardSystem::PriceContainer, Kelto::RewardSystem::RewardTuning;
  using VehicleManagment::Tuning::TuningManager, VehicleManagment::Tuning::TuningUnlockType;

  services.VehicleIds = VehicleIds;
  services.CommunityLink = UI::TelegramUrl::GetUrl;
  services.UserVehicleInitialized = [](void (*handler)()) {
    return GarageEvents::OnUserVehicleInitialized.Add(handler);
  };
  services.OpenShop = [] {
    if (auto* garage = EntryPoint::Get<Garage::UI::UiGarageController>()) garage->Click(Garage::UI::ButtonKey::Shop);
  };
  services.ShowReward = [](int money, int crystals) {
    UniversalReward::ShowAddMoney(money);
    UniversalReward::ShowAddCrystals(crystals);
  };
  RewardTuning::PriceOf = [](const auto& element, auto type) {
    auto* shop = EntryPoint::Get<TuningManager>();
    if (!shop) return PriceContainer();
    int price = shop->GetElementPrice(element, type);
    TuningUnlockType unlock = shop->GetElementUnlockType(element, type);
    return PriceContainer{unlock == TuningUnlockType::BuyByMoney ? price : 0,
                          unlock == TuningUnlockType::BuyByCrystal ? price : 0};
  };
}

void ListenInGarage(engine::Connections& connections) {
  // The waiting rewards are stored in the save, so another save brings its own.
  connections += Data::GameData::OnStoreChosen.Add([] { UniversalReward::Forget(); });
}

}  // namespace Drav
