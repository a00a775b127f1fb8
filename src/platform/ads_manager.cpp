/*
 * Shows full-screen adverts and keeps the game paused from the request until the answer. A Show
 * call passes the privilege and readiness checks; then Begin pauses the game and XAds is asked for
 * the advert. The calls handed to XAds are wrapped by Ending, which resumes the game before events
 * and callbacks run. Both kinds of advert share the manager's record of what was paused, and their
 * on-screen flags decide who pauses and who resumes.
 */
#include "platform/ads_manager.h"

#include "foundation/conditions.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/remote_config.h"
#include "platform/game_control.h"
#include "platform/web_audio.h"
#include "platform/yandex_mute.h"
#include "records/remote_settings.h"

namespace Vandor::Yandex::Ads {

namespace GameConstants = Drav::GameConstants;

using Drav::GameControl;
using Drav::PrivilegeType;
using Drav::SceneMode;
using Spanlet::Modules::Ads::XAds;
using Web::Audio::WebAudioController;

static double RealTime() { return engine::loop.Time.Real; }
static void CallIfSet(const AdCall& call) {
  if (call) call();
}

// Replaces the deadline instead of adding to it: RestFor(120) at second 10 gives 130, and
// RestFor(60) at second 20 then brings it forward to 80.
void FullScreenAd::RestFor(double seconds) { _nextAvailableTime = RealTime() + seconds; }
bool FullScreenAd::IsRested() const { return RealTime() >= _nextAvailableTime; }

const Spanlet::Modules::Ads::AdPlace* FullScreenAd::Begin(const std::string& placement, AdCall onOpen) {
  _placement = placement;
  _onOpen = std::move(onOpen);
  // Checked before _onScreen is set, since IsAdOnScreen reads that flag. With another advert up, a
  // second PauseGame would find the sound already muted, and ResumeGame would then leave it muted.
  if (!_manager.IsAdOnScreen()) _manager.PauseGame();
  _onScreen = true;
  return _manager.GetAdPlace(placement);
}
void FullScreenAd::Opened() {
  OnOpen();
  // The callback is taken out before it runs, so a Show from inside it can store its own.
  CallIfSet(std::exchange(_onOpen, {}));
  OnAdShowAnalytics(_placement, false);
}
// The game runs again before anybody is told that the advert has ended. So the next advert can be shown from inside
// that call, and pauses the game anew.
AdCall FullScreenAd::Ending(AdCall tell) {
  return [this, manager = engine::Ref<AdsManager>(_manager), tell] {
    // The advert is a member of the manager, so this check has to come before any use of its
    // fields.
    if (!manager) return;
    _onOpen = {};
    if (std::exchange(_onScreen, false) && !_manager.IsAdOnScreen()) _manager.ResumeGame();
    tell();
  };
}
static AdCall Telling(engine::Event<>& everybody, AdCall caller) {
  return [&everybody, caller] {
    everybody();
    CallIfSet(caller);
  };
}

Interstitial::Interstitial(AdsManager& manager) : FullScreenAd(manager) {
  _connections += XAds::Interstitial::OnShow.Add([this] {
    RestFor(_manager.InterstitialInterval);
    Opened();
  });
}
bool Interstitial::IsReady() const { return XAds::Interstitial::IsReady() && IsRested(); }

void Interstitial::Show(const std::string& placement, AdCall onClose, AdCall onError, AdCall onOpen) {
  if (AdsManager::IsAllAdsRemoved() || AdsManager::IsInterstitialAdsRemoved()) {
    // Asked before the callback runs. Only a call that would have shown an advert starts the rest
    // and is reported as skipped; others just get onError.
    bool skipped = IsReady();
    CallIfSet(onError);
    if (!skipped) return;
    RestFor(_manager.InterstitialInterval);
    OnAdShowAnalytics(placement, true);
    return;
  }
  if (!IsReady()) return CallIfSet(onError);
  XAds::Interstitial::Show(Begin(placement, std::move(onOpen)), Ending(Telling(OnClose, onClose)),
                           Ending(Telling(OnError, onError)));
}

Rewarded::Rewarded(AdsManager& manager) : FullScreenAd(manager) {
  _connections += XAds::Rewarded::OnShow.Add([this] { Opened(); });
}
bool Rewarded::IsReady() const { return AdsManager::IsAllAdsRemoved() || (XAds::Rewarded::IsReady() && IsRested()); }

void Rewarded::Show(const std::string& placement, AdCall onOpen, AdCall onClose, AdCall onRewarded, AdCall onError) {
  if (AdsManager::IsAllAdsRemoved()) {  // the reward comes without an advert
    CallIfSet(onRewarded);
    OnRewarded();
    OnAdShowAnalytics(placement, true);
    return;
  }
  if (!IsReady()) return CallIfSet(onError);
  // Counts from the request, while an interstitial's rest counts from the moment it appears. A
  // second request within the interval gets onError.
  RestFor(_manager.RewardedInterval);
  const AdCall closed = Telling(OnClose, onClose);
  // XAds makes just one of the three calls, so the one for the reward has to report the close as
  // well.
  const AdCall earned = [rewarded = Telling(OnRewarded, onRewarded), closed] {
    rewarded();
    closed();
  };
  XAds::Rewarded::Show(Begin(placement, std::move(onOpen)), Ending(earned), Ending(closed),
                       Ending(Telling(OnError, onError)));
}

DESCRIBE(AdsManager) { FIELDS(UseAdPlaces, FirstInterstitialInterval, InterstitialInterval, RewardedInterval); }

void AdsManager::OnCreate() {
  if (RemoveIfSurplus()) return;
  FirstInterstitialInterval =
      Drav::RemoteConfig::Get(GameConstants::FLAG_FIRST_INTER_AD_DELAY, FirstInterstitialInterval);
  InterstitialInterval = Drav::RemoteConfig::Get(GameConstants::FLAG_INTER_AD_DELAY, InterstitialInterval);
  // Has to follow the remote values, or the first rest would use the built-in interval.
  Interstitial.RestFor(FirstInterstitialInterval);
  SetDontDestroyOnLoad();
}

static bool HasPrivilege(PrivilegeType type) {
  auto* privileges = engine::world.FindFirst<Drav::IPrivilegeSource>();
  return privileges && privileges->IsPrivilegeActive(type);
}
bool AdsManager::IsAllAdsRemoved() { return HasPrivilege(PrivilegeType::NoAds); }
bool AdsManager::IsInterstitialAdsRemoved() { return HasPrivilege(PrivilegeType::Premium); }

const Spanlet::Modules::Ads::AdPlace* AdsManager::GetAdPlace(const std::string& placement) const {
  if (!UseAdPlaces || placement.empty()) return nullptr;
  auto& places = XAds::AdPlaces;
  auto known = std::find_if(places.begin(), places.end(), [&](auto& place) { return place.Name == placement; });
  // An unknown name is added, since XAds refuses places that aren't listed. The pointer leads into
  // a vector, so don't keep it beyond the next addition.
  return known == places.end() ? &places.emplace_back(placement) : &*known;
}

// Rooms play on while somebody watches an advert: there only the sound stops.
void AdsManager::PauseGame() {
  SceneMode mode = GameControl::CurrentMode();
  m_Paused = {};
  m_Paused.Time = mode != SceneMode::Multiplayer;
  m_Paused.Gameplay = (mode == SceneMode::Single || mode == SceneMode::Multiplayer) && GameControl::InGameplay();
  if (m_Paused.Time) Drav::YandexMute::Instance().PauseGame();
  // A mute that is already on stays out of the record, so ResumeGame won't lift it.
  m_Paused.Sound = !WebAudioController::MasterMute();  // the settings pause the game, but not its sound
  if (m_Paused.Gameplay) GameControl::SetGameplay(false);
  if (m_Paused.Sound) WebAudioController::MasterMute(true);
}
void AdsManager::ResumeGame() {
  // The record is emptied as it is taken, so a second call undoes nothing.
  auto done = std::exchange(m_Paused, {});
  if (done.Time) Drav::YandexMute::Instance().UnpauseGame();
  if (done.Gameplay) GameControl::SetGameplay(true);
  if (done.Sound) WebAudioController::MasterMute(false);
}

}  // namespace Vandor::Yandex::Ads
