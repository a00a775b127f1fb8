// What the economy asks of others, and gives them.
#include "app/entry_point.h"
#include "client/client.h"
#include "data/game_data.h"
#include "economy/reward_views.h"
#include "garage/tuning/tuning_manager.h"
#include "level/ui/ui_controller_input.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav {

using Kelto::RewardSystem::PriceContainer;
using Kelto::RewardSystem::RewardTuning;
using VehicleManagment::Tuning::TuningManager;
using VehicleManagment::Tuning::TuningUnlockType;

void ConnectEconomy() {
  // What waits to be taken belongs to the save that was chosen.
  Data::GameData::OnStoreChosen.Add([] { UniversalReward::Forget(); });
  Gameplay::UI::UiControllerInput::OtherPanels.push_back(
      [] { return UniversalReward::Panel() && UniversalReward::Panel()->IsOpen(); });
  RewardTuning::PriceOf = [](const auto& element, auto type) {
    auto* shop = EntryPoint::Get<TuningManager>();
    if (!shop) return PriceContainer();
    int price = shop->GetElementPrice(element, type);
    TuningUnlockType unlock = shop->GetElementUnlockType(element, type);
    return PriceContainer{unlock == TuningUnlockType::BuyByMoney ? price : 0,
                          unlock == TuningUnlockType::BuyByCrystal ? price : 0};
  };
}

}  // namespace Drav
