#pragma once
// The game's one entry to full-screen adverts. Everybody who shows one names a place, and gets exactly one answer;
// while it is on screen the game waits.
#include <functional>
#include <string>

#include "foundation/singletons.h"
#include "records/scene_mode.h"

namespace Spanlet::Modules::Ads {
struct AdPlace;
}

namespace Vandor::Yandex::Ads {

using AdCall = std::function<void()>;

// An advert that may interrupt: it keeps its distance from the one before, and privileges remove it.
class Interstitial {
 public:
  engine::Event<> OnOpen, OnClose, OnError;
  engine::Event<const std::string&, bool> OnAdShowAnalytics;  // the place; true: skipped, thanks to a privilege
  bool IsReady() const;
  void Show(const std::string& placement, AdCall onClose = {}, AdCall onError = {}, AdCall onOpen = {});

 private:
  friend class AdsManager;
  explicit Interstitial(class AdsManager& manager);
  void Opened();
  void Finish(engine::Event<>& event, const AdCall& call);

  AdsManager& m_Manager;
  engine::Connections m_Connections;
  std::string _placement;
  AdCall _onOpen;
  double _nextAvailableTime = 0;
  bool m_OnScreen = false;
};

// An advert that the player chooses to watch, for a reward.
class Rewarded {
 public:
  engine::Event<> OnOpen, OnRewarded, OnClose, OnError;
  engine::Event<const std::string&, bool> OnAdShowAnalytics;
  bool IsReady() const;
  void Show(const std::string& placement, AdCall onOpen = {}, AdCall onClose = {}, AdCall onRewarded = {},
            AdCall onError = {});

 private:
  friend class AdsManager;
  explicit Rewarded(AdsManager& manager);
  void Opened();
  void Finish();

  AdsManager& m_Manager;
  engine::Connections m_Connections;
  std::string _placement;
  AdCall _onOpen;
  double _nextAvailableTime = 0;
  bool m_OnScreen = false;
};

class AdsManager : public Drav::SingletoneNulleble<AdsManager> {
  CLASS(AdsManager, engine::Component)
 public:
  AdsManager() : Interstitial(*this), Rewarded(*this) {}
  Ads::Interstitial Interstitial;
  Ads::Rewarded Rewarded;

  static bool IsAllAdsRemoved();
  static bool IsInterstitialAdsRemoved();
  void PauseGame();
  void ResumeGame();

 protected:
  void OnCreate() override;

 private:
  friend class Ads::Interstitial;
  friend class Ads::Rewarded;
  const Spanlet::Modules::Ads::AdPlace* GetAdPlace(const std::string& placement) const;  // none without a name

  bool UseAdPlaces = true;
  int FirstInterstitialInterval = 120, InterstitialInterval = 60, RewardedInterval = 1;  // seconds

  // What was done to the game for the advert, to be undone whatever scene runs by then.
  struct {
    bool Time = false, Gameplay = false, Sound = false;
  } m_Paused;
};

}  // namespace Vandor::Yandex::Ads

namespace Drav {
using Vandor::Yandex::Ads::AdsManager;
}
