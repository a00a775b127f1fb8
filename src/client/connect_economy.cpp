// What the economy asks of others, and gives them.
#include "app/entry_point.h"
#include "clans/nickname_manager.h"
#include "client/client.h"
#include "data/game_data.h"
#include "economy/reward_views.h"
#include "economy/shop/shop_window.h"
#include "garage/popup_manager.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/vehicle_selection.h"
#include "level/ui/ui_controller_input.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav {

using Kelto::RewardSystem::PriceContainer;
using Kelto::RewardSystem::RewardTuning;
using Kelto::ShopSystem::NoMoneyPanel;
using Kelto::ShopSystem::ShopManager;
using VehicleManagment::Tuning::TuningManager;
using VehicleManagment::Tuning::TuningUnlockType;

void ConnectEconomy() {
  // What waits to be taken belongs to the save that was chosen.
  Data::GameData::OnStoreChosen.Add([] { UniversalReward::Forget(); });
  Gameplay::UI::UiControllerInput::OtherPanels.push_back(
      [] { return UniversalReward::Panel() && UniversalReward::Panel()->IsOpen(); });
  Kelto::Nickname::NicknameManager::PremiumMark = PrivilegePremiumHelper::GetSpriteTextPremium;
  Kelto::Nickname::NicknameManager::PremiumColor = PrivilegePremiumHelper::GetColorTextPremium;
  Garage::Popups::PopupManager::IsShopReady = IsReady<ShopManager>;
  Garage::UI::VehicleSelectionManager::ShowNoMoney = [](auto& vehicle) { NoMoneyPanel::Display(vehicle); };
  TuningManager::ShowNoMoney = [](bool crystals) {
    NoMoneyPanel::Display(crystals ? NoMoneyPanel::TypePanel::Hard : NoMoneyPanel::TypePanel::Soft);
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

}  // namespace Drav
