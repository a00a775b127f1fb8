#include "garage/ui_garage_controller.h"

#include "app/data_transfer.h"
#include "app/level_data.h"
#include "app/loader.h"
#include "app/panels/settings_panel.h"
#include "data/game_data.h"
#include "engine/core/log.h"
#include "engine/text/localization.h"
#include "garage/button_ad_money.h"
#include "garage/button_start_buy.h"
#include "garage/modes.h"
#include "garage/upgrades.h"
#include "garage/vehicle_manager.h"

namespace Drav::Garage::UI {

using Upgrade::UpgradeManager;
using VehicleManagment::VehicleManager;

DESCRIBE(UiGarageController) {
  FIELDS(PanelHeader, PanelMain, PanelMode, PanelLevels, VehicleSelectionPanel);
  FIELDS(PanelTuning, PanelDailyReward, TelegramPanel, LabelPanel, QuestsPanel, ShopMainPanel, ShopPopupPanel,
         PrizePanel);
  FIELDS(CascadeOfferPanel, TournamentsPanel, AchievementsPanel, ClanPanel, PremiumControllerUI, WheelOfFortune);
  FIELDS(NumberPlateTuningUI, NumberPlateCaseUI, TournamentClanPanel);
  FIELD(PrivilegeIAPBonusPopup).Optional();  // nothing is sold for real money
  METHOD(Click);
  METHOD(Back);
}

static IGarageLobby& Lobby() { return *engine::world.FindFirst<IGarageLobby>(); }
static IGarageTuning& Tuning() { return *engine::world.FindFirst<IGarageTuning>(); }
static UpgradeManager& Upgrades() { return *EntryPoint::Get<UpgradeManager>(); }

bool UiGarageController::IsRoomInBackground() {
  auto* lobby = engine::world.FindFirst<IGarageLobby>();  // none in a level, where the chat asks, too
  return lobby && lobby->IsRoomInBackground();
}

static void Show(engine::Component* part, bool shown) {
  if (part) part->Object().SetActive(shown);
}
static bool IsOffered(const engine::Ref<BasePanel>& panel) {
  auto* offer = dynamic_cast<IGarageOffer*>(panel.get());
  return !offer || offer->IsOffered();
}

std::vector<engine::Ref<BasePanel>> UiGarageController::OtherPanels() const {  // all that may lie over the main panel
  return {PanelMode.get(),    PanelTuning,      PanelLevels.get(),
          PanelDailyReward,   TelegramPanel,    VehicleSelectionPanel.get(),
          CascadeOfferPanel,  TournamentsPanel, AchievementsPanel,
          QuestsPanel,        ShopMainPanel,    ClanPanel,
          TournamentClanPanel};
}
void UiGarageController::CloseOtherPanels() {
  Upgrades().ReleaseUpgradePanel();
  PanelMain->Open();
  for (auto& panel : OtherPanels()) panel->Close();
  Lobby().CloseAll();
}

void UiGarageController::Initialize() {
  CloseOtherPanels();
  PanelHeader->CommunityPanel->Init();
  PanelIsInited = true;
  InitButtons();
  UpdateHeader();
}

void UiGarageController::InitButtons() {
  auto bind = [this](const engine::Ref<engine::ui::Button>& button, ButtonKey key, bool available = true) {
    if (!button) return;  // there is no leaderboard yet, so its button may be missing
    button->Object().SetActive(available);
    button->OnClick.Add(this, [this, key] { Click(key); });
  };
  auto open = [this](const engine::Ref<engine::ui::Button>& button, const engine::Ref<BasePanel>& panel) {
    button->OnClick.Add(this, [panel] { panel->Open(); });
  };
  bind(PanelHeader->ButtonSettings, ButtonKey::Settings);
  bind(PanelHeader->ButtonLeaderboard, ButtonKey::Leaderboard, false);
  bind(PanelHeader->ButtonTelegram, ButtonKey::Telegram, IsOffered(TelegramPanel));
  bind(PanelHeader->ButtonPrize, ButtonKey::Label, IsOffered(LabelPanel));

  MainPanel& main = *PanelMain;
  main.ButtonPlay->OnClick.Add(this, &UiGarageController::PressStart);
  bind(main.ButtonNextVehicle, ButtonKey::NextVehicle);
  bind(main.ButtonPreviousVehicle, ButtonKey::PreviousVehicle);
  bind(main.ButtonVehicle, ButtonKey::Vehicle);
  bind(main.ButtonTuning, ButtonKey::Tuning);
  bind(main.ButtonDailyReward, ButtonKey::DailyReward);
  bind(main.ButtonShop, ButtonKey::Shop);
  bind(main.ButtonUpgrade, ButtonKey::Upgrade);
  bind(main.ButtonQuests, ButtonKey::Quests);
  bind(main.ButtonRewardPrize, ButtonKey::RewardPrize);
  bind(main.ButtonFreeMoney->Button, ButtonKey::FreeMoney);
  open(main.ButtonCascadeOffer, CascadeOfferPanel);
  open(main.ButtonTournaments, TournamentsPanel);
  open(main.ButtonClan, ClanPanel);
  bind(VehicleSelectionPanel->ButtonClose, ButtonKey::Back);
}

void UiGarageController::UpdateHeader() {
  bool main = PanelMain->IsOpen();
  PanelHeader->Home->SetActive(main);
  Show(PanelHeader->ButtonSettings.get(), main);
  Show(PanelHeader->ButtonTelegram.get(), main && IsOffered(TelegramPanel));
  Show(PanelHeader->ButtonPrize.get(), main && IsOffered(LabelPanel));
  PanelHeader->ButtonPremium->SetActive(main);
  PanelHeader->CommunityPanel->SetActiveMainPanel(main);
}
void UiGarageController::OpenDefaultPanels() {
  Go(nullptr);
  CloseOtherPanels();
  UpdateHeader();
}
bool UiGarageController::OpenedOnlyMainPanel() const {
  if (!PanelMain->IsOpen() || Lobby().IsRoomListOpen()) return false;
  auto others = OtherPanels();
  others.insert(others.end(),
                {WheelOfFortune, PremiumControllerUI, NumberPlateTuningUI, NumberPlateCaseUI, PrizePanel});
  return std::ranges::none_of(others, [](auto& panel) { return panel->IsOpen(); });
}

void UiGarageController::Go(BasePanel* panel) {
  const auto before = std::exchange(CurrentPanel, panel);
  if (before && before != panel) {
    before->Close();
    if (before == PanelTuning) Tuning().BackButtonAction();  // whichever way the player leaves the shop
  }
  if (panel) panel->Open();
}
void UiGarageController::ReturnToMain() {
  Go(nullptr);
  PanelMain->Open();
}

void UiGarageController::Click(ButtonKey key) {
  const engine::Ref manager = EntryPoint::Get<VehicleManager>();
  if (!manager->IsChanging()) return Do(key);
  constexpr ButtonKey needCar[] = {ButtonKey::Play, ButtonKey::Vehicle, ButtonKey::Tuning, ButtonKey::Upgrade};
  manager->OnceItStands(nullptr);
  if (std::ranges::find(needCar, key) == std::end(needCar)) return Do(key);
  manager->OnceItStands([self = engine::Ref(this), key] {
    if (self) self->Do(key);
  });
}

// Only the big button itself buys a car.
void UiGarageController::PressStart() {
  const engine::Ref manager = EntryPoint::Get<VehicleManager>();
  manager->OnceItStands([self = engine::Ref(this), spokeOfAnother = manager->IsChanging()] {
    if (!self) return;
    ButtonStartBuy& button = *self->PanelMain->ButtonStartBuy;
    if (button.CanStart())
      self->Do(ButtonKey::Play);
    else if (!spokeOfAnother)
      button.PressOther();  // nothing is bought whose price nobody has seen
  });
}

void UiGarageController::Do(ButtonKey key) {
  const engine::Ref manager = EntryPoint::Get<VehicleManager>();
  switch (key) {
    case ButtonKey::Play:
      manager->SelectVehicleBy(manager->SelectedVehicleIndex);  // he sees what he will drive
      Go(PanelMode.get());
      PanelMain->Close();
      break;
    case ButtonKey::NextVehicle: manager->Next(); break;
    case ButtonKey::PreviousVehicle: manager->Previous(); break;
    case ButtonKey::Tuning:
      Go(PanelTuning.get());
      PanelMain->Close();
      Tuning().StartTuning();
      break;
    case ButtonKey::FreeMoney: PanelMain->ButtonFreeMoney->TryShow(); break;
    case ButtonKey::Back: Back(); break;
    case ButtonKey::Leaderboard: engine::LogError("[UiGarageController] Leaderboard not implemented"); break;
    case ButtonKey::Levels: Go(PanelLevels.get()); break;
    case ButtonKey::Multiplayer:
      Go(nullptr);
      Lobby().OpenRooms();
      break;
    case ButtonKey::DailyReward: Go(PanelDailyReward.get()); break;
    case ButtonKey::Shop: ShopMainPanel->Open(); break;
    case ButtonKey::CommunityChannel: break;
    case ButtonKey::Settings: GameSettings::Settings::OpenPanelAsync(); break;
    case ButtonKey::Upgrade: Upgrades().ShowUpgradePanel(); break;
    case ButtonKey::Telegram: TelegramPanel->Open(); break;
    case ButtonKey::Label: LabelPanel->Open(); break;
    case ButtonKey::Quests: QuestsPanel->Open(); break;
    case ButtonKey::Vehicle:
      PanelMain->Close();
      Go(VehicleSelectionPanel.get());
      break;
    case ButtonKey::RewardPrize: PrizePanel->Open(); break;
  }
  UpdateHeader();
}

void UiGarageController::OverrideBackButton(std::function<void()> action) {
  m_IsOverrideBackButton = true;
  m_OverrideBackButtonAction = std::move(action);
}
void UiGarageController::Back() {
  if (std::exchange(m_IsOverrideBackButton, false)) {
    if (auto action = std::exchange(m_OverrideBackButtonAction, nullptr)) action();
    return;
  }
  if (Lobby().IsRoomListOpen()) {
    Lobby().CloseAll();
    Go(PanelMode.get());
  } else if (CurrentPanel && CurrentPanel == PanelTuning) {
    BackFromTuning();
  } else if (CurrentPanel && (CurrentPanel == PanelMode || CurrentPanel == VehicleSelectionPanel)) {
    ReturnToMain();
  } else if (CurrentPanel && CurrentPanel == PanelLevels) {
    Go(PanelMode.get());
    engine::Ref(EntryPoint::Get<Mode::ModeManager>())->ReleaseLevels();
  }
}

void UiGarageController::BackFromTuning() {
  if (Tuning().IsTypeSelected()) return Tuning().BackButtonActionToMenu();
  if (Tuning().IsCarRepairShopFromMultiplayer()) return Lobby().ReturnAndLoadCurrentRoom();
  if (Tuning().IsCarRepairShop()) return ReturnToLevel();
  ReturnToMain();
  GameData::Current().ForceSave();
}

void UiGarageController::ReturnToLevel() {
  const engine::Ref<LevelData> level = DataTransfer::CurrentCarRepairShopData().levelData;
  DataTransfer::SetIsCarRepairShop(false);  // also if the level can't be loaded
  DataTransfer::LeaveByDoor();
  Mode::ModeManager::ChangeUserLocation(Mode::ModeManager::SINGLE_PLAYER_LOCATION);  // his friends read it
  Loader::LoadScene(*level, engine::Translate("key_city"), SceneMode::Single, false, false);
  DataTransfer::SetSelectedLevelData(level.get());  // the next visit asks for it
}

}  // namespace Drav::Garage::UI
