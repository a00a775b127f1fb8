#include "platform/bridge/ads.h"

#include "engine/core/reset.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Modules::Ads {

static const engine::AtReset s_AtReset{&XAds::Reset};

namespace {

// Handlers of which the first that runs removes all.
class OneShot {
 public:
  template <class... A, class F> void Bind(engine::Event<A...>& event, F call) {
    auto group = m_Group;
    group->push_back(event.Add([group, call](A... arguments) {
      auto all = std::move(*group);
      group->clear();
      for (engine::Connection& connection : all) connection.Disconnect();
      if (call) call(arguments...);
    }));
  }

 private:
  std::shared_ptr<std::vector<engine::Connection>> m_Group = std::make_shared<std::vector<engine::Connection>>();
};

class BannerCallbacks final : public IBannerCallbacks {
  using Banner = XAds::Banner;
  void OnAdRevenue(const AdRevenue& revenue) override { Banner::OnAdRevenue(revenue); }
  void OnLoaded() override { Banner::OnLoaded(); }
  void OnLoadFailed(const std::string& description, int code) override { Banner::OnLoadFailed(description, code); }
  void OnClicked() override { Banner::OnClicked(); }
  void OnExpanded(int px) override { Banner::OnExpanded(px); }
  void OnCollapsed() override { Banner::OnCollapsed(); }
};

template <class Kind> class FullScreenCallbacks final : public IFullScreenCallbacks {
  void OnAdRevenue(const AdRevenue& revenue) override { Kind::OnAdRevenue(revenue); }
  void OnLoaded() override {
    _retryAttempt = 0;
    Kind::OnLoaded();
  }
  void OnLoadFailed(const std::string& description, int code) override {
    Kind::OnLoadFailed(description, code);
    ++_retryAttempt;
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
    co_await engine::Delay(seconds, engine::Clock::Unscaled);
    Kind::Load();
  }
  int _retryAttempt = 0;
};

BannerCallbacks s_BannerCallbacks;
FullScreenCallbacks<XAds::Interstitial> s_InterstitialCallbacks;
FullScreenCallbacks<XAds::Rewarded> s_RewardedCallbacks;

}  // namespace

engine::Task<void> XAds::Init() {
  s_AdsProvider = std::make_unique<AdlumeAdsProvider>();
  co_await s_AdsProvider->Init();
  if (IBanner* banner = BannerAd()) banner->SetCallbacks(&s_BannerCallbacks);
  Banner::Load();
  if (IFullScreenAd* ad = s_AdsProvider->GetInterstitial()) ad->SetCallbacks(&s_InterstitialCallbacks);
  Interstitial::Load();
  if (IFullScreenAd* ad = s_AdsProvider->GetRewarded()) ad->SetCallbacks(&s_RewardedCallbacks);
  Rewarded::Load();
  s_IsInitialized = true;
}
void XAds::Reset() {
  s_AdsProvider = nullptr;
  s_IsInitialized = false;
  AdsEnabled = true;
  AdPlaces.clear();
}
bool XAds::Knows(const AdPlace* place) {
  return !place ||
         std::any_of(AdPlaces.begin(), AdPlaces.end(), [&](auto& known) { return known.Name == place->Name; });
}

void XAds::Banner::Load(AdCall onLoad, AdLoadFailed onLoadFailed) {
  if (!s_AdsProvider) return;
  if (onLoad || onLoadFailed) {
    OneShot group;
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
  if (!s_AdsProvider || !AdsEnabled) return;
  if (onLoad || onLoadFailed) {
    OneShot group;
    group.Bind(OnLoaded, std::move(onLoad));
    group.Bind(OnLoadFailed, std::move(onLoadFailed));
  }
  if (IFullScreenAd* ad = AdOf(static_cast<Tag*>(nullptr))) ad->Load();
}
template <class Tag> bool XAds::FullScreen<Tag>::IsReady() {
  IFullScreenAd* ad = AdOf(static_cast<Tag*>(nullptr));
  return ad && ad->IsReady();
}
template <class Tag>
void XAds::FullScreen<Tag>::ShowAd(const AdPlace* place, AdCall onRewarded, AdCall onClose, AdCall onShowError) {
  auto answer = [](engine::Event<>& event, const AdCall& call) {
    event();
    if (call) call();
  };
  if (s_AdsProvider && !AdsEnabled) return answer(OnClose, onClose);
  if (!s_AdsProvider || !Knows(place) || !IsReady()) return answer(OnShowError, onShowError);
  OneShot group;
  if constexpr (std::is_same_v<Tag, Rewarded>) group.Bind(OnReceivedReward, std::move(onRewarded));
  group.Bind(OnClose, std::move(onClose));
  group.Bind(OnShowError, std::move(onShowError));
  AdOf(static_cast<Tag*>(nullptr))->Show();
}
template class XAds::FullScreen<XAds::Interstitial>;
template class XAds::FullScreen<XAds::Rewarded>;

// ---- over the SDK

namespace {

using Sdk::AdKind;

class AdlumeBanner final : public IBanner {
 public:
  explicit AdlumeBanner(std::string unitId) : m_UnitId(std::move(unitId)) {
    Listen(m_Sdk->OnLoaded, [](IBannerCallbacks& to) { to.OnLoaded(); });
    Listen(m_Sdk->OnClicked, [](IBannerCallbacks& to) { to.OnClicked(); });
    m_Connections += m_Sdk->OnLoadFailed.Add([this](AdKind kind, const std::string& message, int code) {
      if (kind == AdKind::Banner && m_Callbacks) m_Callbacks->OnLoadFailed(message, code);
    });
    m_Connections += m_Sdk->OnRevenuePaid.Add([this](AdKind kind, const AdRevenue& revenue) {
      if (kind == AdKind::Banner && m_Callbacks) m_Callbacks->OnAdRevenue(revenue);
    });
    m_Connections += m_Sdk->OnExpanded.Add([this](int, int height) {
      m_BannerHeight = height;
      m_IsExpanded = true;
      if (m_Callbacks) m_Callbacks->OnExpanded(height);
    });
    m_Connections += m_Sdk->OnCollapsed.Add([this] {
      m_IsExpanded = false;
      if (m_Callbacks) m_Callbacks->OnCollapsed();
    });
  }
  void SetCallbacks(IBannerCallbacks* callbacks) override { m_Callbacks = callbacks; }
  void Load() override { m_Sdk->Load(AdKind::Banner, m_UnitId); }
  void Show() override { m_Sdk->Show(AdKind::Banner, m_UnitId); }
  void Hide() override { m_Sdk->Hide(AdKind::Banner, m_UnitId); }
  bool IsExpanded() const override { return m_IsExpanded; }
  int GetSize() const override { return m_BannerHeight; }
  void StartAutoRefresh() override { m_Sdk->SetAutoRefresh(m_UnitId, true); }
  void StopAutoRefresh() override { m_Sdk->SetAutoRefresh(m_UnitId, false); }

 private:
  void Listen(engine::Event<AdKind>& event, void (*tell)(IBannerCallbacks&)) {
    m_Connections += event.Add([this, tell](AdKind kind) {
      if (kind == AdKind::Banner && m_Callbacks) tell(*m_Callbacks);
    });
  }
  std::shared_ptr<Sdk::AdMediation> m_Sdk = Sdk::services.Ads;
  engine::Connections m_Connections;
  std::string m_UnitId;
  IBannerCallbacks* m_Callbacks = nullptr;
  bool m_IsExpanded = false;
  int m_BannerHeight = 0;
};

class AdlumeFullScreenAd : public IFullScreenAd {
 public:
  AdlumeFullScreenAd(AdKind kind, std::string unitId) : m_Kind(kind), m_UnitId(std::move(unitId)) {
    Listen(m_Sdk->OnLoaded, &IFullScreenCallbacks::OnLoaded);
    Listen(m_Sdk->OnDisplayed, &IFullScreenCallbacks::OnShow);
    Listen(m_Sdk->OnClicked, &IFullScreenCallbacks::OnClicked);
    Listen(m_Sdk->OnHidden, &IFullScreenCallbacks::OnClose);
    if (kind == AdKind::Rewarded) Listen(m_Sdk->OnReceivedReward, &IFullScreenCallbacks::OnReceivedReward);
    m_Connections += m_Sdk->OnLoadFailed.Add([this](AdKind kind, const std::string& message, int code) {
      if (kind == m_Kind && m_Callbacks) m_Callbacks->OnLoadFailed(message, code);
    });
    m_Connections += m_Sdk->OnDisplayFailed.Add([this](AdKind kind, const std::string& message, int code) {
      if (kind != m_Kind || !m_Callbacks) return;
      m_Callbacks->OnLoadFailed(message, code);  // so that another one is loaded
      m_Callbacks->OnShowError();
    });
    m_Connections += m_Sdk->OnRevenuePaid.Add([this](AdKind kind, const AdRevenue& revenue) {
      if (kind == m_Kind && m_Callbacks) m_Callbacks->OnAdRevenue(revenue);
    });
  }
  void SetCallbacks(IFullScreenCallbacks* callbacks) override { m_Callbacks = callbacks; }
  void Show() override { m_Sdk->Show(m_Kind, m_UnitId); }
  void Load() override { m_Sdk->Load(m_Kind, m_UnitId); }
  bool IsReady() const override { return m_Sdk->IsReady(m_Kind, m_UnitId); }

 private:
  void Listen(engine::Event<AdKind>& event, void (IFullScreenCallbacks::*tell)()) {
    m_Connections += event.Add([this, tell](AdKind kind) {
      if (kind == m_Kind && m_Callbacks) (m_Callbacks->*tell)();
    });
  }
  std::shared_ptr<Sdk::AdMediation> m_Sdk = Sdk::services.Ads;
  engine::Connections m_Connections;
  AdKind m_Kind;
  std::string m_UnitId;
  IFullScreenCallbacks* m_Callbacks = nullptr;
};
struct AdlumeInterstitial final : AdlumeFullScreenAd {
  explicit AdlumeInterstitial(std::string unitId) : AdlumeFullScreenAd(AdKind::Interstitial, std::move(unitId)) {}
};
struct AdlumeRewarded final : AdlumeFullScreenAd {
  explicit AdlumeRewarded(std::string unitId) : AdlumeFullScreenAd(AdKind::Rewarded, std::move(unitId)) {}
};

}  // namespace

engine::Task<void> AdlumeAdsProvider::Init() {
  co_await Sdk::services.Ads->Initialize();
  if (std::string unit = SpanletConfig::GetConfigValue("AdlumeBannerUnitId", ""); !unit.empty())
    _banner = std::make_unique<AdlumeBanner>(unit);
  if (std::string unit = SpanletConfig::GetConfigValue("AdlumeInterstitialUnitId", ""); !unit.empty())
    _interstitial = std::make_unique<AdlumeInterstitial>(unit);
  if (std::string unit = SpanletConfig::GetConfigValue("AdlumeRewardedUnitId", ""); !unit.empty())
    _rewarded = std::make_unique<AdlumeRewarded>(unit);
}

}  // namespace Spanlet::Modules::Ads
