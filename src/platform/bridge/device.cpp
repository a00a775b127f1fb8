/*
 * Starts the device module, and keeps a single monitor that turns the application's pause signal
 * into two events.
 */
#include "platform/bridge/device.h"

#include "engine/platform/application.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Modules {

engine::Task<void> XPlatform::Init() {
  _platformProvider = std::make_unique<MobilePlatform>();
  co_await _platformProvider->Init();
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
  // A later monitor destroys its whole object, other components included, and never subscribes.
  if (_instance && _instance != this) {
    engine::world.Destroy(&Object());
    return;
  }
  _instance = this;
  Object().Persist();
  engine::application.OnPauseChanged.Add(this, [this](bool paused) {
    // Stored before the events are raised, so a listener that asks IsPaused gets the new state.
    IsPaused = paused;
    (paused ? OnAppPaused : OnAppResumed)();
  });
}

}  // namespace Spanlet::Modules
