#include "level/ui/fitting_panels.h"

#include "app/services.h"
#include "data/player_data.h"
#include "economy/privileges.h"
#include "economy/shop/no_money_panel.h"
#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "level/level_manager.h"
#include "platform/ads_manager.h"
#include "vehicle/vehicle.h"

namespace Drav::Gameplay::UI {

using Kelto::ShopSystem::NoMoneyPanel;
using VehicleManagment::LevelManager;

DESCRIBE(FittingPanel) { FIELDS(m_ButtonRepairAd, m_ButtonRepairCrystals, m_ButtonSkip); }
DESCRIBE(FittingFuel) {}
DESCRIBE(FittingRepair) {}
DESCRIBE(FittingNikiPanel) {
  FIELDS(m_ButtonGet, m_ButtonSkip, m_Slider, m_TextTime, m_TextRewards);
  METHOD(GetReward);
}

static void RepairCar(bool restoreNitroFuel) {
  if (auto* level = EntryPoint::Get<LevelManager>()) level->Repair(true, false, true, restoreNitroFuel);
}

// ---- In a level ----

void FittingPanel::Initialize(Drav::VehicleManagment::Vehicle& vehicle) {
  m_Vehicle = vehicle;
  m_ButtonSkip->Object().SetActive(false);
  m_ButtonRepairCrystals->SetText(TextLocalizePresets::GetCurrencyValueText(Price, "Hard"));
  m_ButtonRepairAd->OnClick.Add(this, &FittingPanel::ShowAd);
  m_ButtonRepairCrystals->OnClick.Add(this, &FittingPanel::Repair);
  m_ButtonSkip->OnClick.Add(this, &FittingPanel::Skip);
}
BasePanel& FittingPanel::Open() {
  BasePanel::Open();
  StartRoutine(ShowSkipLater());
  return *this;
}
engine::Routine FittingPanel::ShowSkipLater() {
  co_await engine::Delay(3);
  m_ButtonSkip->Object().SetActive(true);
}
void FittingPanel::Finish() {
  if (std::exchange(m_Finished, true)) return;
  engine::Ref<FittingPanel> panel = this;
  if (auto closed = OnClosePanel) closed();  // may destroy it
  if (panel) panel->Close();
}
void FittingPanel::Skip() {
  if (OnSkipPanel) OnSkipPanel();
  Finish();
}
void FittingPanel::Repair() {
  if (!PlayerData::Crystals().TrySpend(Price)) {
    NoMoneyPanel::Display(NoMoneyPanel::TypePanel::Hard);
    return;
  }
  RepairCar(true);
  if (OnFuelRepaired) OnFuelRepaired();
  Finish();
}
void FittingPanel::ShowAd() {
  auto* ads = AdsManager::Instance();
  if (!ads || !ads->Rewarded.IsReady()) return;
  engine::Ref<FittingPanel> panel = this;
  auto finish = [panel] {
    if (panel) panel->Finish();
  };
  auto rewarded = [panel] {
    RepairCar(false);
    if (!panel) return;
    if (panel->OnFuelRepaired) panel->OnFuelRepaired();
    panel->Finish();
  };
  ads->Rewarded.Show(Placement(), {}, finish, rewarded, finish);
}

// ---- In the garage ----

void FittingNikiPanel::GetRewards(int& soft, int& hard) {
  soft = 5000, hard = 15;
  PrivilegePremiumHelper::GetMultipliedSoftAndHard(soft, hard, soft, hard);
}
void FittingNikiPanel::OnEnable() {
  BasePopupPanel::OnEnable();
  int soft, hard;
  GetRewards(soft, hard);
  m_TextRewards->Show(TextLocalizePresets::GetCurrencyValueText(soft, "Soft") + " " +
                      TextLocalizePresets::GetCurrencyValueText(hard, "Hard"));
  m_ButtonSkip->Object().SetActive(false);
  m_Slider->Set(1);
  m_Countdown.Stop();
  m_Countdown = StartRoutine(CountDown());
}
engine::Routine FittingNikiPanel::CountDown() {
  float shown = 1, speed = 0;
  for (float elapsed = 0; elapsed < Duration; elapsed += engine::loop.Time.Delta) {
    if (elapsed >= 3) m_ButtonSkip->Object().SetActive(true);
    float left = Duration - elapsed;
    shown = engine::SmoothDamp(shown, left / Duration, speed, 0.1f, engine::loop.Time.Delta);
    m_Slider->Set(shown);
    m_TextTime->Show(std::to_string(int(std::ceil(left))) + engine::Translate("key_sec") + ".");
    co_await engine::NextFrame();
  }
  Close();
}
void FittingNikiPanel::GetReward() {
  auto* ads = AdsManager::Instance();
  engine::Ref<FittingNikiPanel> panel = this;
  auto close = [panel] {
    if (panel) panel->Close();
  };
  if (!ads || !ads->Rewarded.IsReady()) {
    engine::LogWarning(">>>>> Реклама не готова");
    return close();
  }
  auto failed = [close] {
    engine::LogWarning(">>>>> Ошибка показа рекламы");
    close();
  };
  auto rewarded = [close] {
    engine::LogInfo(">>>>> Получена награда, выдаём!");
    int soft, hard;
    GetRewards(soft, hard);
    services.ShowReward(soft, hard);
    close();
  };
  engine::LogInfo(">>>>> Показ вознаграждаемой рекламы запущен");
  ads->Rewarded.Show(
      "fitting_nika", [] { engine::LogInfo(">>>>> Реклама открылась"); },
      [] { engine::LogInfo(">>>>> Реклама закрылась (без награды?)"); }, rewarded, failed);
}
void FittingNikiPanel::Close() {
  BasePopupPanel::Close();
  OnPanelClosed();
}

}  // namespace Drav::Gameplay::UI

namespace Drav::UI {

template <class... A> static void ShowReward(float duration, const char* term, const A&... values) {
  Toast::Show(engine::FormatText(engine::Translate(term), values...), duration);
}
void ToastExtension::ShowADRewardMoney(int money, float duration) {
  ShowReward(duration, "key_toast_reward_received_{0}_money", money);
}
void ToastExtension::ShowADRewardGold(int gold, float duration) {
  ShowReward(duration, "key_toast_reward_received_{0}_gold", gold);
}
void ToastExtension::ShowADRewardX3Multiple(float duration) { ShowReward(duration, "key_toast_reward_x3_multiple"); }
void ToastExtension::ShowADRewardTestDrive(float duration) { ShowReward(duration, "key_toast_reward_testdrive"); }
void ToastExtension::ShowADRewardCarUpgrade(float duration) { ShowReward(duration, "key_toast_reward_car_upgrade"); }
void ToastExtension::ShowADRewardFortuneWheel(float duration) {
  ShowReward(duration, "key_toast_reward_fortune_wheel");
}
void ToastExtension::ShowADRewardLootBox(const std::string& lootBoxName, float duration) {
  ShowReward(duration, "key_toast_reward_{0}_lootbox_unlock", lootBoxName);
}

}  // namespace Drav::UI
