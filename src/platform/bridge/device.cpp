#include "platform/bridge/device.h"

#include "engine/platform/application.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Modules {

engine::Task<void> XPlatform::Init() {
  s_Provider = std::make_unique<MobilePlatform>();
  co_await s_Provider->Init();
  s_IsInitialized = true;
}
std::string XPlatform::GetLanguageIsoCode() { return Localization::ToIsoCode(GetLanguage()); }

DESCRIBE(AppStateMonitor) {}

AppStateMonitor& AppStateMonitor::Instance() {
  if (!_instance) _instance = engine::world.FindFirst<AppStateMonitor>();
  if (!_instance) _instance = engine::world.Create("AppStateMonitor").Add<AppStateMonitor>();
  return *_instance;
}
void AppStateMonitor::OnCreate() {
  if (_instance && _instance != this) {
    engine::world.Destroy(&Object());
    return;
  }
  _instance = this;
  Object().Persist();
  engine::application.OnPauseChanged.Add(this, [this](bool paused) {
    IsPaused = paused;
    (paused ? OnAppPaused : OnAppResumed)();
  });
}

MobileGameProvider::MobileGameProvider() {
  m_Connections += AppStateMonitor::Instance().OnAppPaused.Add([this] {
    if (_callbacks) _callbacks->OnGamePause();
  });
  m_Connections += AppStateMonitor::Instance().OnAppResumed.Add([this] {
    if (_callbacks) _callbacks->OnGameResume();
  });
}
void EditorGameProvider::Pause() {
  m_Paused = true;
  if (_callbacks) _callbacks->OnGamePause();
}
void EditorGameProvider::Resume() {
  m_Paused = false;
  if (_callbacks) _callbacks->OnGameResume();
}

void XGame::Init(std::unique_ptr<IGameProvider> provider) {
  static struct : IGameProvider::ICallbacks {
    void OnGamePause() override { OnPause(); }
    void OnGameResume() override { OnResume(); }
  } callbacks;
  s_Provider = std::move(provider);
  s_Provider->SetCallbacks(&callbacks);
}

engine::Task<void> GooglePlayAppReviewProvider::GetReviewInfo() {
  if (co_await Sdk::services.Review->RequestFlow()) _playReviewInfo = true;
}
engine::Task<bool> GooglePlayAppReviewProvider::RequestReview() {
  bool launched = co_await Sdk::services.Review->LaunchFlow();
  _playReviewInfo = false;
  co_await GetReviewInfo();
  co_return launched;
}
engine::Task<void> XAppReview::Init() {
  s_Provider = std::make_unique<GooglePlayAppReviewProvider>();
  co_await s_Provider->Init();
  s_IsInitialized = true;
}
engine::Task<bool> XAppReview::RequestReview() {
  if (!s_Provider) co_return false;
  co_return co_await s_Provider->RequestReview();
}

}  // namespace Spanlet::Modules
