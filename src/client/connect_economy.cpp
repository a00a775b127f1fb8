// What the economy asks of others, and gives them.
#include "app/entry_point.h"
#include "client/client.h"
#include "customisation/livery/livery_painter_manager.h"
#include "data/game_data.h"
#include "economy/reward_views.h"
#include "economy/shop/shop_window.h"
#include "garage/lobby/lobby_controller.h"
#include "garage/popup_manager.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_selection.h"
#include "level/activities/activity_zones.h"
#include "level/stations.h"
#include "level/ui/fitting_panels.h"
#include "level/ui/ui_controller_input.h"
#include "social/clans/clan_manager.h"
#include "social/clans/client_attributes.h"
#include "social/clans/nickname_manager.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav {

using Kelto::LiveryCreatorSystem::DecalsAvailableChecker;
using Kelto::RewardSystem::PriceContainer;
using Kelto::RewardSystem::RewardTuning;
using Kelto::ShopSystem::NoMoneyPanel;
using Kelto::ShopSystem::ShopManager;
using VehicleManagment::Tuning::TuningManager;
using VehicleManagment::Tuning::TuningUnlockType;

static void ConnectRewards() {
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
  using Kelto::Nickname::NicknameManager;
  NicknameManager::PremiumMark = PrivilegePremiumHelper::GetSpriteTextPremium;
  NicknameManager::PremiumColor = PrivilegePremiumHelper::GetColorTextPremium;
  NicknameManager::ClientAttributes = []() -> const NicknameManager::Attributes& {
    return TesselChat::Attributes::ClientAttributesController::ClientAttributes;
  };
  Garage::Lobby::LobbyController::ModifiedNickname = NicknameManager::GetClientModifiedNickname;
  Gameplay::UI::FittingNikiPanel::Multiply = [](int& soft, int& hard) {
    PrivilegePremiumHelper::GetMultipliedSoftAndHard(soft, hard, soft, hard);
  };
}

// Whoever is short of something is led to where it is sold.
static void ConnectShop() {
  Garage::Popups::PopupManager::IsShopReady = IsReady<ShopManager>;
  Gameplay::UI::UiControllerInput::OtherPanels.push_back(NoMoneyPanel::IsDisplayed);
  Gameplay::VehicleManagment::Stations::IsMoneyOffered = NoMoneyPanel::IsDisplayed;
  Garage::UI::VehicleSelectionManager::ShowNoMoney = [](auto& vehicle) { NoMoneyPanel::Display(vehicle); };
  TuningManager::ShowNoMoney = [](auto& currency) { NoMoneyPanel::Display(currency); };
  Gameplay::VehicleManagment::Stations::OfferMoney =
      Kelto::InteractiveActivitySystem::InteractiveActivityZoneFine::OfferMoney =
          [] { NoMoneyPanel::Display(NoMoneyPanel::TypePanel::Soft); };
  Gameplay::UI::FittingPanel::ShowNoCrystals = [] { NoMoneyPanel::Display(NoMoneyPanel::TypePanel::Hard); };
}

static void ConnectTuning() {
  auto gang = [](int level) {
    auto* clans = Clans::ClanManager::Instance();
    return clans && clans->MyClanHasLevel(level);
  };
  TuningManager::MyClanHasLevel = DecalsAvailableChecker::MyClanHasLevel = gang;
  TuningManager::OpenUnlockPanel = [](TuningUnlockType type) {
    auto* garage = EntryPoint::Get<Garage::UI::UiGarageController>();
    if (!garage) return;
    auto& panel = type == TuningUnlockType::InRewardChain ? garage->CascadeOfferPanel
                  : type == TuningUnlockType::ClanLevel   ? garage->ClanPanel
                                                          : garage->WheelOfFortune;
    if (panel) panel->Open();
  };
}

void ConnectEconomy() {
  ConnectRewards();
  ConnectShop();
  ConnectTuning();
}

}  // namespace Drav
