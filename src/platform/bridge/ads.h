/*
 * Offers the game static functions and events for adverts, and hides the advertising service
 * behind interfaces. Requests go from XAds through IAdsProvider to an IBanner or IFullScreenAd,
 * and reports return through the callbacks interfaces to the events of each kind. The state is
 * static, so one provider, one list of places and one switch serve all callers. XAds::Init has to
 * finish before an advert can be shown.
 */
#pragma once
// The bridge's advertising module: a banner, full-screen adverts, and full-screen adverts that end with a reward. It
// keeps the full-screen ones loaded, and answers every request to show one exactly once.
#include "engine/scene/scene.h"
#include "platform/bridge/sdk.h"

namespace Spanlet::Modules::Ads {

using Sdk::AdRevenue;

// A place is known by its name alone; two objects with the same name count as the same place.
struct AdPlace {
  std::string Name;
};

class IBannerCallbacks {
 public:
  virtual ~IBannerCallbacks() = default;
  virtual void OnAdRevenue(const AdRevenue& revenue) = 0;
  virtual void OnLoaded() = 0;
  virtual void OnLoadFailed(const std::string& description, int code) = 0;
  virtual void OnClicked() = 0;
  // Receives the banner's height, the same value that GetSize returns afterwards.
  virtual void OnExpanded(int px) = 0;
  virtual void OnCollapsed() = 0;
};
class IFullScreenCallbacks {  // of interstitial and rewarded adverts; only the latter report a reward
 public:
  virtual ~IFullScreenCallbacks() = default;
  virtual void OnAdRevenue(const AdRevenue& revenue) = 0;
  virtual void OnLoaded() = 0;
  virtual void OnLoadFailed(const std::string& description, int code) = 0;
  virtual void OnShowError() = 0;
  virtual void OnClicked() = 0;
  virtual void OnShow() = 0;
  virtual void OnClose() = 0;
  // Whichever of this, OnClose and OnShowError comes first answers the request in XAds.
  virtual void OnReceivedReward() = 0;
};

class IBanner {
 public:
  virtual ~IBanner() = default;
  // Ownership stays with the caller. The banner keeps the bare pointer, so the callbacks have to
  // outlive it or be replaced.
  virtual void SetCallbacks(IBannerCallbacks* callbacks) = 0;
  virtual void Load() = 0;
  virtual void Show() = 0;
  virtual void Hide() = 0;
  virtual bool IsExpanded() const = 0;
  virtual int GetSize() const = 0;  // its height in pixels
  virtual void StartAutoRefresh() = 0;
  virtual void StopAutoRefresh() = 0;
};
class IFullScreenAd {
 public:
  virtual ~IFullScreenAd() = default;
  virtual void SetCallbacks(IFullScreenCallbacks* callbacks) = 0;
  virtual void Show() = 0;
  virtual void Load() = 0;
  // XAds asks this before each Show, and answers with a show error if it is false.
  virtual bool IsReady() const = 0;
};
class IAdsProvider {
 public:
  virtual ~IAdsProvider() = default;
  // The getters return null until this has finished.
  virtual engine::Task<void> Init() = 0;
  virtual IBanner* GetBanner() = 0;  // none of a kind that isn't configured
  virtual IFullScreenAd* GetInterstitial() = 0;
  virtual IFullScreenAd* GetRewarded() = 0;
};

using AdCall = std::function<void()>;
using AdLoadFailed = std::function<void(const std::string& description, int code)>;

class XAds {
 public:
  static engine::Task<void> Init();
  // True once the first loads have been requested, which doesn't mean that an advert has arrived;
  // IsReady tells that.
  static bool IsInitialized() { return s_IsInitialized; }
  // A null place passes without being looked up. Adding an entry can move the others, so pointers
  // to them don't last.
  static inline std::vector<AdPlace> AdPlaces;  // no advert is shown for a place that isn't listed
  // When false, a full-screen request is answered as closed without an advert, full-screen loads
  // are skipped, and no banner is shown.
  static inline bool AdsEnabled = true;
  static void Reset();  // for tests

  class Banner {
   public:
    static inline engine::Event<const AdRevenue&> OnAdRevenue;
    static inline engine::Event<> OnLoaded, OnClicked, OnCollapsed;
    static inline engine::Event<const std::string&, int> OnLoadFailed;
    static inline engine::Event<int> OnExpanded;
    // At most one of the two callbacks is made, for the first result that comes after the call.
    static void Load(AdCall onLoad = {}, AdLoadFailed onLoadFailed = {});
    static void Show(const AdPlace* place = nullptr);
    static void Hide();
    static void StartAutoRefresh();
    static void StopAutoRefresh();
    static bool IsExpanded();
    static int GetSize();
  };

  // The functions of both full-screen kinds; `Tag` keeps their events apart.
  template <class Tag> class FullScreen {
   public:
    static inline engine::Event<const AdRevenue&> OnAdRevenue;
    // OnClose and OnShowError are also raised for requests that are answered without showing
    // anything. OnReceivedReward exists for both kinds, but an interstitial doesn't raise it.
    static inline engine::Event<> OnLoaded, OnClicked, OnShow, OnShowError, OnClose, OnReceivedReward;
    static inline engine::Event<const std::string&, int> OnLoadFailed;
    static void Load(AdCall onLoad = {}, AdLoadFailed onLoadFailed = {});
    static bool IsReady();

   protected:
    // Exactly one of the calls is made.
    static void ShowAd(const AdPlace* place, AdCall onRewarded, AdCall onClose, AdCall onShowError);
  };
  // The class hands itself over as the tag, which gives it its own events and leads AdOf to its
  // advert.
  class Interstitial : public FullScreen<Interstitial> {
   public:
    static void Show(const AdPlace* place, AdCall onClose = {}, AdCall onShowError = {}) {
      ShowAd(place, {}, std::move(onClose), std::move(onShowError));
    }
  };
  class Rewarded : public FullScreen<Rewarded> {
   public:
    // A reward is answered with onRewarded instead of onClose, not with both; onClose alone means
    // that no reward came first.
    static void Show(const AdPlace* place, AdCall onRewarded = {}, AdCall onClose = {}, AdCall onShowError = {}) {
      ShowAd(place, std::move(onRewarded), std::move(onClose), std::move(onShowError));
    }
  };

 private:
  // The parameter only selects the overload. The result is null without a provider, or if the
  // provider has no advert of this kind.
  static IFullScreenAd* AdOf(Interstitial*) { return _adsProvider ? _adsProvider->GetInterstitial() : nullptr; }
  static IFullScreenAd* AdOf(Rewarded*) { return _adsProvider ? _adsProvider->GetRewarded() : nullptr; }
  static IBanner* BannerAd() { return _adsProvider ? _adsProvider->GetBanner() : nullptr; }
  static bool Knows(const AdPlace* place);

  // Owns the adverts through the provider, so replacing or clearing it ends them as well.
  static inline std::unique_ptr<IAdsProvider> _adsProvider;
  static inline bool s_IsInitialized = false;
};

// Over the ad mediation SDK.
class AdlumeAdsProvider final : public IAdsProvider {
 public:
  engine::Task<void> Init() override;
  IBanner* GetBanner() override { return _banner.get(); }
  IFullScreenAd* GetInterstitial() override { return _interstitial.get(); }
  IFullScreenAd* GetRewarded() override { return _rewarded.get(); }

 private:
  // Each stays null if its kind has no unit id, and callers take that as an advert that isn't
  // there.
  std::unique_ptr<IBanner> _banner;
  std::unique_ptr<IFullScreenAd> _interstitial, _rewarded;
};

}  // namespace Spanlet::Modules::Ads
