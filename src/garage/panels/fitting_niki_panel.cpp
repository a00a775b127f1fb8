#include "garage/panels/fitting_niki_panel.h"

#include "app/services.h"
#include "economy/privileges.h"
#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "platform/ads_manager.h"
#include "records/prices.h"

namespace Drav::Gameplay::UI {

DESCRIBE(FittingNikiPanel) {
  FIELDS(m_ButtonGet, m_ButtonSkip, m_Slider, m_TextTime, m_TextRewards);
  METHOD(GetReward);
}

void FittingNikiPanel::GetRewards(int& soft, int& hard) {
  soft = GameConstants::SAVE_KEY_MONEY_AD_FITTING;
  hard = GameConstants::SAVE_KEY_CRYSTALS_AD_FITTING;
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
  const engine::Ref ads = AdsManager::Instance();
  engine::Ref<FittingNikiPanel> panel = this;
  auto close = [panel] {
    if (panel) panel->Close();
  };
  if (!ads->Rewarded.IsReady()) {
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
