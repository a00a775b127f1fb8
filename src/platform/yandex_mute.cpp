#include "platform/yandex_mute.h"

#include "engine/platform/application.h"
#include "engine/platform/host.h"
#include "platform/ads_manager.h"
#include "platform/game_control.h"
#include "platform/web_audio.h"

namespace Vandor::Yandex::Setup {

using Drav::GameControl;
using Web::Audio::WebAudioController;

DESCRIBE(YandexMute) { FIELDS(m_PauseInLossFocus); }

void YandexMute::OnCreate() {
  if (RemoveIfSurplus()) return;
  SetDontDestroyOnLoad();
  if (engine::ThisHost().IsPage) m_PauseInLossFocus = true;  // content speaks for the desktop
  engine::application.OnFocusChanged.Add(this, &YandexMute::OnFocus);
  ListenToAds().Detach();
}
engine::Task<void> YandexMute::ListenToAds() {
  co_await engine::Until([] { return Ads::AdsManager::Instance() != nullptr; });
  co_await engine::NextFrame();
  if (auto* ads = Ads::AdsManager::Instance()) {
    ads->Rewarded.OnClose.Add(this, &YandexMute::DontControll);
    ads->Rewarded.OnError.Add(this, &YandexMute::DontControll);
  }
}

void YandexMute::Pause(bool isFocusPause) {
  if (std::exchange(m_IsPaused, true)) return;
  m_PausedIsMe = isFocusPause;
  m_PreviousPauseValue = GameControl::IsTimePaused();
  m_PreviousMuteValue = WebAudioController::MasterMute();
  if (!m_PreviousPauseValue) GameControl::SetTimePaused(true);
  WebAudioController::MasterMute(true);
}
void YandexMute::Unpause() {
  if (!std::exchange(m_IsPaused, false)) return;
  m_PausedIsMe = false;
  if (!m_PreviousPauseValue) GameControl::SetTimePaused(false);
  if (!m_PreviousMuteValue) WebAudioController::MasterMute(false);
}

void YandexMute::OnFocus(bool focused) {
  if (focused) {
    if (std::exchange(m_PreviousGameplayValue, false)) GameControl::SetGameplay(true);
  } else if ((m_PreviousGameplayValue = GameControl::InGameplay())) {
    GameControl::SetGameplay(false);
  }
  if (!m_PauseInLossFocus || !m_CanControll || (m_IsPaused && !m_PausedIsMe)) return;
  if (focused)
    Unpause();
  else
    Pause(true);
}

void YandexMute::DontControll() {
  if (std::exchange(m_CanControll, false)) StartRoutine(ControllAgain());
}
engine::Routine YandexMute::ControllAgain() {
  co_await engine::Delay(0.2, engine::Clock::Real);
  m_CanControll = true;
}

}  // namespace Vandor::Yandex::Setup
