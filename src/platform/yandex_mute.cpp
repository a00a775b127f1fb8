/*
 * Combines two reasons for a pause, lost focus and a count of callers, into one paused state for
 * game time and master sound. Both paths end in Apply, which acts just when the combined state
 * changes. Closing or failing rewarded adverts switch the focus reason off for a moment.
 */
#include "platform/yandex_mute.h"

#include <algorithm>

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

void YandexMute::Count(int callers) {
  // The count stops at zero, so a surplus UnpauseGame can't cancel a later PauseGame.
  m_Callers = std::max(0, m_Callers + callers);
  Apply();
}
void YandexMute::Apply() {
  const bool paused = m_PausedIsMe || m_Callers > 0;
  // Without this check a second reason would record our own pause as the previous state, and time
  // would never be resumed.
  if (std::exchange(m_IsPaused, paused) == paused) return;
  if (paused) {
    m_PreviousPauseValue = GameControl::IsTimePaused();
    m_PreviousMuteValue = WebAudioController::MasterMute();
  }
  // What was already paused or muted is left alone both ways: if the sound was muted before, only
  // time is stopped and later resumed.
  if (!m_PreviousPauseValue) GameControl::SetTimePaused(paused);
  if (!m_PreviousMuteValue) WebAudioController::MasterMute(paused);
}

void YandexMute::OnFocus(bool focused) {
  if (focused) {
    if (std::exchange(m_PreviousGameplayValue, false)) GameControl::SetGameplay(true);
  } else if ((m_PreviousGameplayValue = GameControl::InGameplay())) {
    GameControl::SetGameplay(false);
  }
  // A new pause for lost focus needs m_CanControll and nothing paused yet. One that is already
  // ours gets past this check, so returning focus can end it even just after an advert.
  if (!m_PauseInLossFocus || (!m_PausedIsMe && (!m_CanControll || m_IsPaused))) return;
  m_PausedIsMe = !focused;
  Apply();
}

void YandexMute::DontControll() {
  // A second call during the wait neither starts another timer nor prolongs the first.
  if (std::exchange(m_CanControll, false)) StartRoutine(ControllAgain());
}
engine::Routine YandexMute::ControllAgain() {
  co_await engine::Delay(0.2, engine::Clock::Real);
  m_CanControll = true;
}

}  // namespace Vandor::Yandex::Setup
