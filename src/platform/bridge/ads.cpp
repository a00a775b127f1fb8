/*
 * Carries advert requests from the static XAds functions down to the mediation SDK, and the SDK's
 * reports back up as events. A report reaches the Adlume advert first, which drops those of other
 * kinds, then a callbacks object, which raises the static event of its kind. Callers' own
 * callbacks hang on these shared events in one-shot groups. Init has to finish before an advert
 * can be shown; from then on the callbacks objects load the next full-screen advert after a close
 * or a failure.
 */
#include "platform/bridge/ads.h"

#include "engine/core/reset.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Modules::Ads {

static const engine::AtReset s_AtReset{&XAds::Reset};

namespace {

// A group of handlers. The first one to run removes them all.
class OneShot {
 public:
  // The handlers share the connection list and keep it alive after the OneShot itself, a local of
  // the calling function, is gone. An empty call is bound too, because its event must still end
  // the group: if only onLoad is given and the load fails, onLoad must not wait for a later load.
  template <class... A, class F> void Bind(engine::Event<A...>& event, F call) {
    auto group = m_Group;
    group->push_back(event.Add([group, call](A... arguments) {
      // The list is emptied and the handlers are disconnected before the call is made, so a call
      // that requests another advert binds a new group without meeting this one.
      auto all = std::move(*group);
      group->clear();
      for (engine::Connection& connection : all) connection.Disconnect();
      if (call) call(arguments...);
    }));
  }

 private:
  std::shared_ptr<std::vector<engine::Connection>> m_Group = std::make_shared<std::vector<engine::Connection>>();
};

// Passes reports on and nothing more: unlike a full-screen advert, a banner that fails to load
// isn't retried here.
class BannerCallbacks final : public IBannerCallbacks {
  using Banner = XAds::Banner;
  void OnAdRevenue(const AdRevenue& revenue) override { Banner::OnAdRevenue(revenue); }
  void OnLoaded() override { Banner::OnLoaded(); }
  void OnLoadFailed(const std::string& description, int code) override { Banner::OnLoadFailed(description, code); }
  void OnClicked() override { Banner::OnClicked(); }
  void OnExpanded(int px) override { Banner::OnExpanded(px); }
  void OnCollapsed() override { Banner::OnCollapsed(); }
};

// Each kind has its own instance, so failures of one don't lengthen the wait of the other.
template <class Kind> class FullScreenCallbacks final : public IFullScreenCallbacks {
  void OnAdRevenue(const AdRevenue& revenue) override { Kind::OnAdRevenue(revenue); }
  void OnLoaded() override {
    _retryAttempt = 0;
    Kind::OnLoaded();
  }
  void OnLoadFailed(const std::string& description, int code) override {
    Kind::OnLoadFailed(description, code);
    ++_retryAttempt;
    // The wait doubles with each failure in a row and stops growing from the sixth on. Detach lets
    // it run by itself, so the report returns at once.
    Retry(double(1 << std::min(6, _retryAttempt)) / 1000).Detach();
  }
  void OnShowError() override { Kind::OnShowError(); }
  void OnClicked() override { Kind::OnClicked(); }
  void OnShow() override { Kind::OnShow(); }
  void OnClose() override {
    Kind::Load();  // the next one is on its way before the game goes on
    Kind::OnClose();
  }
  void OnReceivedReward() override { Kind::OnReceivedReward(); }

  static engine::Task<void> Retry(double seconds) {
    // The unscaled clock lets the wait pass while game time is stopped. If the provider is gone by
    // then, Load does nothing.
    co_await engine::Delay(seconds, engine::Clock::Unscaled);
    Kind::Load();
  }
  // Failures since the last successful load; an advert that loaded but couldn't be displayed
  // counts as well.
  int _retryAttempt = 0;
};

// These are static because the adverts hold only bare pointers to them, which must stay valid as
// long as the provider lives.
BannerCallbacks s_BannerCallbacks;
FullScreenCallbacks<XAds::Interstitial> s_InterstitialCallbacks;
FullScreenCallbacks<XAds::Rewarded> s_RewardedCallbacks;

}  // namespace

engine::Task<void> XAds::Init() {
  // Stored before the wait, so calls made meanwhile find a provider without adverts: loads do
  // nothing, and a full-screen request gets a show error while adverts are enabled.
  _adsProvider = std::make_unique<AdlumeAdsProvider>();
  co_await _adsProvider->Init();
  // Callbacks are set before each load, or an early result would be lost. A kind without an advert
  // is passed over.
  if (IBanner* banner = BannerAd()) banner->SetCallbacks(&s_BannerCallbacks);
  Banner::Load();
  if (IFullScreenAd* ad = _adsProvider->GetInterstitial()) ad->SetCallbacks(&s_InterstitialCallbacks);
  Interstitial::Load();
  if (IFullScreenAd* ad = _adsProvider->GetRewarded()) ad->SetCallbacks(&s_RewardedCallbacks);
  Rewarded::Load();
  s_IsInitialized = true;
}
void XAds::Reset() {
  // Destroys the adverts along with the provider. Until Init runs again, loads do nothing and
  // full-screen requests get a show error.
  _adsProvider = nullptr;
  s_IsInitialized = false;
  AdsEnabled = true;
  AdPlaces.clear();
}
// Places are compared by name, not by address, and no place at all is accepted.
bool XAds::Knows(const AdPlace* place) {
  return !place ||
         std::any_of(AdPlaces.begin(), AdPlaces.end(), [&](auto& known) { return known.Name == place->Name; });
}

void XAds::Banner::Load(AdCall onLoad, AdLoadFailed onLoadFailed) {
  if (!_adsProvider) return;
  if (onLoad || onLoadFailed) {
    OneShot group;
    // Bound before the load starts, so a result that arrives during the call is still heard.
    group.Bind(OnLoaded, std::move(onLoad));
    group.Bind(OnLoadFailed, std::move(onLoadFailed));
  }
  if (IBanner* banner = BannerAd()) banner->Load();
}
void XAds::Banner::Show(const AdPlace* place) {
  IBanner* banner = BannerAd();
  if (!banner || !AdsEnabled || !Knows(place)) return;
  banner->Show();
  StartAutoRefresh();
}
void XAds::Banner::Hide() {
  // Hiding doesn't depend on AdsEnabled, so a visible banner can still go after adverts are
  // switched off.
  if (IBanner* banner = BannerAd()) banner->Hide();
  StopAutoRefresh();
}
void XAds::Banner::StartAutoRefresh() {
  if (IBanner* banner = AdsEnabled ? BannerAd() : nullptr) banner->StartAutoRefresh();
}
void XAds::Banner::StopAutoRefresh() {
  if (IBanner* banner = AdsEnabled ? BannerAd() : nullptr) banner->StopAutoRefresh();
}
bool XAds::Banner::IsExpanded() {
  IBanner* banner = BannerAd();
  return banner && banner->IsExpanded();
}
int XAds::Banner::GetSize() {
  IBanner* banner = BannerAd();
  return banner ? banner->GetSize() : 0;
}

template <class Tag> void XAds::FullScreen<Tag>::Load(AdCall onLoad, AdLoadFailed onLoadFailed) {
  // The callbacks aren't bound in this case, so the caller hears nothing.
  if (!_adsProvider || !AdsEnabled) return;
  if (onLoad || onLoadFailed) {
    OneShot group;
    group.Bind(OnLoaded, std::move(onLoad));
    group.Bind(OnLoadFailed, std::move(onLoadFailed));
  }
  // The null pointer is never read; its type alone picks the right AdOf overload.
  if (IFullScreenAd* ad = AdOf(static_cast<Tag*>(nullptr))) ad->Load();
}
template <class Tag> bool XAds::FullScreen<Tag>::IsReady() {
  IFullScreenAd* ad = AdOf(static_cast<Tag*>(nullptr));
  return ad && ad->IsReady();
}
// Answers at once if there is nothing to show. With adverts switched off the request counts as
// closed, so the caller goes on as after an advert; without a provider, with an unlisted place or
// with nothing loaded it is a show error. Otherwise the first of the bound events to come is the
// answer.
template <class Tag>
void XAds::FullScreen<Tag>::ShowAd(const AdPlace* place, AdCall onRewarded, AdCall onClose, AdCall onShowError) {
  auto answer = [](engine::Event<>& event, const AdCall& call) {
    event();
    if (call) call();
  };
  if (_adsProvider && !AdsEnabled) return answer(OnClose, onClose);
  if (!_adsProvider || !Knows(place) || !IsReady()) return answer(OnShowError, onShowError);
  OneShot group;
  // A reward ends the group, so the close that follows it no longer reaches onClose. A caller that
  // needs both has to handle the close in onRewarded.
  if constexpr (std::is_same_v<Tag, Rewarded>) group.Bind(OnReceivedReward, std::move(onRewarded));
  group.Bind(OnClose, std::move(onClose));
  group.Bind(OnShowError, std::move(onShowError));
  // Comes after the binding, so that an answer given during the call isn't missed. The advert
  // can't be null here, as IsReady has just checked it.
  AdOf(static_cast<Tag*>(nullptr))->Show();
}
// The member templates are defined in this source file, so both kinds are instantiated here for
// callers elsewhere to link against.
template class XAds::FullScreen<XAds::Interstitial>;
template class XAds::FullScreen<XAds::Rewarded>;

// ---- over the SDK

namespace {

using Sdk::AdKind;

// The SDK reports on every kind through the same events, so handlers compare the kind first. The
// expand and collapse events carry no kind and are taken as the banner's.
class AdlumeBanner final : public IBanner {
 public:
  explicit AdlumeBanner(std::string unitId) : _unitId(std::move(unitId)) {
    Listen(_sdk->OnLoaded, [](IBannerCallbacks& to) { to.OnLoaded(); });
    Listen(_sdk->OnClicked, [](IBannerCallbacks& to) { to.OnClicked(); });
    _connections += _sdk->OnLoadFailed.Add([this](AdKind kind, const std::string& message, int code) {
      if (kind == AdKind::Banner && _callbacks) _callbacks->OnLoadFailed(message, code);
    });
    _connections += _sdk->OnRevenuePaid.Add([this](AdKind kind, const AdRevenue& revenue) {
      if (kind == AdKind::Banner && _callbacks) _callbacks->OnAdRevenue(revenue);
    });
    _connections += _sdk->OnExpanded.Add([this](int, int height) {
      // The state is updated before the callback, so a listener that asks for the size or
      // IsExpanded gets the new values. It is also kept when no callbacks are set.
      _bannerHeight = height;
      _isExpanded = true;
      if (_callbacks) _callbacks->OnExpanded(height);
    });
    _connections += _sdk->OnCollapsed.Add([this] {
      _isExpanded = false;
      if (_callbacks) _callbacks->OnCollapsed();
    });
  }
  void SetCallbacks(IBannerCallbacks* callbacks) override { _callbacks = callbacks; }
  void Load() override { _sdk->Load(AdKind::Banner, _unitId); }
  void Show() override { _sdk->Show(AdKind::Banner, _unitId); }
  void Hide() override { _sdk->Hide(AdKind::Banner, _unitId); }
  bool IsExpanded() const override { return _isExpanded; }
  int GetSize() const override { return _bannerHeight; }
  void StartAutoRefresh() override { _sdk->SetAutoRefresh(_unitId, true); }
  void StopAutoRefresh() override { _sdk->SetAutoRefresh(_unitId, false); }

 private:
  void Listen(engine::Event<AdKind>& event, void (*tell)(IBannerCallbacks&)) {
    _connections += event.Add([this, tell](AdKind kind) {
      if (kind == AdKind::Banner && _callbacks) tell(*_callbacks);
    });
  }
  // Declared before _connections and therefore destroyed after it, so the SDK object is still held
  // while the handlers are removed.
  std::shared_ptr<Sdk::AdMediation> _sdk = Sdk::services.Ads;
  engine::Connections _connections;
  std::string _unitId;
  IBannerCallbacks* _callbacks = nullptr;
  bool _isExpanded = false;
  // Stays 0 until the banner first expands, and keeps the last height after it collapses.
  int _bannerHeight = 0;
};

class AdlumeFullScreenAd : public IFullScreenAd {
 public:
  AdlumeFullScreenAd(AdKind kind, std::string unitId) : _kind(kind), _unitId(std::move(unitId)) {
    Listen(_sdk->OnLoaded, &IFullScreenCallbacks::OnLoaded);
    Listen(_sdk->OnDisplayed, &IFullScreenCallbacks::OnShow);
    Listen(_sdk->OnClicked, &IFullScreenCallbacks::OnClicked);
    Listen(_sdk->OnHidden, &IFullScreenCallbacks::OnClose);
    if (kind == AdKind::Rewarded) Listen(_sdk->OnReceivedReward, &IFullScreenCallbacks::OnReceivedReward);
    _connections += _sdk->OnLoadFailed.Add([this](AdKind kind, const std::string& message, int code) {
      if (kind == _kind && _callbacks) _callbacks->OnLoadFailed(message, code);
    });
    // A failed display takes the path of a failed load first, so it raises that event too and
    // starts the retry wait. Only then does the show error answer the request.
    _connections += _sdk->OnDisplayFailed.Add([this](AdKind kind, const std::string& message, int code) {
      if (kind != _kind || !_callbacks) return;
      _callbacks->OnLoadFailed(message, code);  // so that another one is loaded
      _callbacks->OnShowError();
    });
    _connections += _sdk->OnRevenuePaid.Add([this](AdKind kind, const AdRevenue& revenue) {
      if (kind == _kind && _callbacks) _callbacks->OnAdRevenue(revenue);
    });
  }
  void SetCallbacks(IFullScreenCallbacks* callbacks) override { _callbacks = callbacks; }
  void Show() override { _sdk->Show(_kind, _unitId); }
  void Load() override { _sdk->Load(_kind, _unitId); }
  bool IsReady() const override { return _sdk->IsReady(_kind, _unitId); }

 private:
  // Takes a pointer to the interface's method, so one handler body serves the reports that carry
  // nothing but a kind.
  void Listen(engine::Event<AdKind>& event, void (IFullScreenCallbacks::*tell)()) {
    _connections += event.Add([this, tell](AdKind kind) {
      if (kind == _kind && _callbacks) (_callbacks->*tell)();
    });
  }
  std::shared_ptr<Sdk::AdMediation> _sdk = Sdk::services.Ads;
  engine::Connections _connections;
  AdKind _kind;
  std::string _unitId;
  IFullScreenCallbacks* _callbacks = nullptr;
};
struct AdlumeInterstitial final : AdlumeFullScreenAd {
  explicit AdlumeInterstitial(std::string unitId) : AdlumeFullScreenAd(AdKind::Interstitial, std::move(unitId)) {}
};
struct AdlumeRewarded final : AdlumeFullScreenAd {
  explicit AdlumeRewarded(std::string unitId) : AdlumeFullScreenAd(AdKind::Rewarded, std::move(unitId)) {}
};

}  // namespace

engine::Task<void> AdlumeAdsProvider::Init() {
  // The adverts are created only after the SDK is initialized. A kind whose unit id comes back
  // empty isn't created, and its getter goes on returning null.
  co_await Sdk::services.Ads->Initialize();
  if (std::string unit = SpanletConfig::GetConfigValue("AdlumeBannerUnitId", ""); !unit.empty())
    _banner = std::make_unique<AdlumeBanner>(unit);
  if (std::string unit = SpanletConfig::GetConfigValue("AdlumeInterstitialUnitId", ""); !unit.empty())
    _interstitial = std::make_unique<AdlumeInterstitial>(unit);
  if (std::string unit = SpanletConfig::GetConfigValue("AdlumeRewardedUnitId", ""); !unit.empty())
    _rewarded = std::make_unique<AdlumeRewarded>(unit);
}

}  // namespace Spanlet::Modules::Ads
