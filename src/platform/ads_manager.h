#pragma once
// The game's one entry to full-screen adverts. Everybody who shows one names a place, and gets exactly one answer;
// while it is on screen the game waits, or its room goes on without sound.
#include <functional>
#include <string>

#include "foundation/singletons.h"
#include "records/scene_mode.h"

namespace Spanlet::Modules::Ads {
struct AdPlace;
}

namespace Vandor::Yandex::Ads {

using AdCall = std::function<void()>;

class AdsManager;

// The base of both kinds of full-screen advert: the game pauses from the request until the answer.
class FullScreenAd {
 public:
  engine::Event<> OnOpen, OnClose, OnError;
  engine::Event<const std::string&, bool> OnAdShowAnalytics;  // the place; true: skipped, thanks to a privilege
  bool IsOnScreen() const { return _onScreen; }
  void RestFor(double seconds);  // until then it isn't ready

 protected:
  explicit FullScreenAd(AdsManager& manager) : _manager(manager) {}
  bool IsRested() const;
  const Spanlet::Modules::Ads::AdPlace* Begin(const std::string& placement, AdCall onOpen);
  void Opened();
  AdCall Ending(AdCall tell);  // for the advertising service to call

  AdsManager& _manager;
  engine::Connections _connections;

 private:
  std::string _placement;
  AdCall _onOpen;
  double _nextAvailableTime = 0;
  bool _onScreen = false;
};

// An advert that may interrupt: it keeps its distance from the one before, and privileges remove it.
class Interstitial : public FullScreenAd {
 public:
  explicit Interstitial(AdsManager& manager);
  bool IsReady() const;
  void Show(const std::string& placement, AdCall onClose = {}, AdCall onError = {}, AdCall onOpen = {});
};

// An advert that the player chooses to watch, for a reward.
class Rewarded : public FullScreenAd {
 public:
  explicit Rewarded(AdsManager& manager);
  engine::Event<> OnRewarded;
  bool IsReady() const;  // always, if the player sees no adverts
  void Show(const std::string& placement, AdCall onOpen = {}, AdCall onClose = {}, AdCall onRewarded = {},
            AdCall onError = {});
};

class AdsManager : public Drav::SingletoneNulleble<AdsManager> {
  CLASS(AdsManager, engine::Component)
 public:
  AdsManager() : Interstitial(*this), Rewarded(*this) {}
  Ads::Interstitial Interstitial;
  Ads::Rewarded Rewarded;

  bool UseAdPlaces = true;
  int FirstInterstitialInterval = 120, InterstitialInterval = 60, RewardedInterval = 1;  // seconds

  static bool IsAllAdsRemoved();
  static bool IsInterstitialAdsRemoved();
  bool IsAdOnScreen() const { return Interstitial.IsOnScreen() || Rewarded.IsOnScreen(); }
  const Spanlet::Modules::Ads::AdPlace* GetAdPlace(const std::string& placement) const;  // none without a name
  void PauseGame();                                                                      // when the first advert comes
  void ResumeGame();                                                                     // when the last one has gone

 protected:
  void OnCreate() override;

 private:
  // Remembers what was paused for the advert. It goes on afterwards, also when another scene runs by then.
  struct {
    bool Time = false, Gameplay = false, Sound = false;
  } m_Paused;
};

}  // namespace Vandor::Yandex::Ads

namespace Drav {
using Vandor::Yandex::Ads::AdsManager;
}
