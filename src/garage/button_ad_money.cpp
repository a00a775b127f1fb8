#include "garage/button_ad_money.h"

#include "app/portal/game_sdk.h"
#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/ui/toast.h"
#include "platform/ads_manager.h"
#include "platform/bridge/remote_config.h"
#include "records/prices.h"
#include "records/remote_settings.h"

namespace Drav::Garage::UI {

DESCRIBE(ButtonAdMoney) {
  FIELDS(Button, TextGet, m_ScenodeTimer, m_TextTimer, m_ImageColorized, m_ColorAvailable, m_ColorNotAvailable);
}

void ButtonAdMoney::OnStart() {
  IsFromRussia = GameSDK::IsFromRussia() && RemoteConfig::Get(GameConstants::RC_NAME_ENABLE_NEW_AD_LOGIC_FOR_RUSSIA,
                                                              GameConstants::RC_DEFAULT_ENABLE_NEW_AD_LOGIC_FOR_RUSSIA);
  Interval = RemoteConfig::Get(GameConstants::RC_NAME_GARAGE_MONEY_INTERVAL, Interval);
  Reward = RemoteConfig::Get(GameConstants::RC_NAME_GARAGE_MONEY_AFTER_AD, Reward);
  m_IsUseTimer =
      RemoteConfig::Get(GameConstants::RC_NAME_GARAGE_MONEY_USE_TIMER, GameConstants::GARAGE_MONEY_USE_TIMER);
  ShowNextFrame().Detach();
  engine::localization.OnLanguageChanged.Add(this, &ButtonAdMoney::Show);
  SetAsAvailable(true);
  m_Timer.OnChanged.Add(this, [this](int seconds) { m_TextTimer->Show(FormattingSeconds(float(seconds), true)); });
  m_Timer.OnEnd.Add(this, [this](const std::string&) { SetAsAvailable(false); });
}
engine::Task<void> ButtonAdMoney::ShowNextFrame() {
  engine::CancelToken token = LifeToken();
  Hide();
  co_await engine::NextFrame(token);
  Show();
}
void ButtonAdMoney::Show() {
  Button->SetInteractable(true);
  TextGet->Object().SetActive(true);
  TextGet->Show(fmt::format("{}\n${}", engine::Translate("key_get"), Reward));
}
void ButtonAdMoney::Hide() {
  Button->SetInteractable(false);
  TextGet->Object().SetActive(false);
}

void ButtonAdMoney::SetAsAvailable(bool force) {
  if (IsAvailable && !force) return;
  IsAvailable = true;
  m_ScenodeTimer->SetActive(false);
  m_ImageColorized->SetColor(m_ColorAvailable);
}
void ButtonAdMoney::SetAsNotAvailable() {
  if (!IsAvailable) return;
  IsAvailable = false;
  m_ScenodeTimer->SetActive(true);
  m_ImageColorized->SetColor(m_ColorNotAvailable);
}
void ButtonAdMoney::OnEnable() {
  if (!IsAvailable) m_Timer.Start(m_TimeLastReceived);
}

bool ButtonAdMoney::TryShow() {
  const engine::Ref ads = AdsManager::Instance();
  if (!IsAvailable) {
    Toast::Show(engine::FormatText(engine::Translate("key_can_use_once_every_{0}_seconds"), Interval));
    return false;
  }
  auto give = [button = engine::Ref(this)] {
    if (button) button->GiveReward();
  };
  if (IsFromRussia && ads->Interstitial.IsReady())
    ads->Interstitial.Show("button_ad_money", give, give);
  else
    ads->Rewarded.Show("button_ad_money", {}, {}, give);
  return true;
}
void ButtonAdMoney::GiveReward() {
  PlayerData::Money().Add(Reward, true);
  // Without an advert the button pays at once, so only this pause limits it.
  if (!AdsManager::IsAllAdsRemoved() && !(IsFromRussia && m_IsUseTimer)) return;
  SetAsNotAvailable();
  m_TimeLastReceived = ServerClock::DeviceTime() + Interval;
  m_Timer.Start(m_TimeLastReceived);
}

std::string ButtonAdMoney::FormattingSeconds(float seconds, bool useSymbol) const {
  bool minutes = seconds >= 60;
  std::string number = engine::FormatText(seconds < 1 ? "{0:0.#}" : "{0:F0}", minutes ? seconds / 60 : seconds);
  return useSymbol ? number + engine::Translate(minutes ? "key_symbol_minute" : "key_symbol_second") : number;
}

}  // namespace Drav::Garage::UI
