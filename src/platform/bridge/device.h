/*
 * Hides the device behind IPlatformProvider and offers it through the static XPlatform, which owns
 * the provider. Until XPlatform::Init has created one, the language is empty, questions answer
 * false and commands do nothing. AppStateMonitor is separate from both: a component in the world
 * whose events listeners subscribe to.
 */
#pragma once
// The bridge's modules for the device itself: its language and vibration, and the app's pauses.
#include "engine/scene/scene.h"
#include "platform/bridge/sdk.h"

namespace Spanlet::Modules {

class IPlatformProvider {
 public:
  virtual ~IPlatformProvider() = default;
  virtual engine::Task<void> Init() = 0;
  virtual std::string GetLanguage() = 0;  // "Russian"
  virtual bool IsMobile() = 0;
  virtual bool IsVibrationSupport() = 0;
  virtual void Vibrate(int64_t duration) = 0;  // milliseconds
  virtual void RequestFullscreen() = 0;
};
class MobilePlatform final : public IPlatformProvider {
 public:
  engine::Task<void> Init() override { co_return; }
  // Asked of the service at each call and not kept, so a changed language shows at the next call.
  std::string GetLanguage() override { return Sdk::services.Device->Language(); }
  bool IsMobile() override { return true; }
  bool IsVibrationSupport() override { return Sdk::services.Device->HasVibrator(); }
  void Vibrate(int64_t duration) override { Sdk::services.Device->Vibrate(duration); }
  void RequestFullscreen() override { Sdk::services.Device->RequestFullscreen(); }
};

class XPlatform {
 public:
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static std::string GetLanguage() { return _platformProvider ? _platformProvider->GetLanguage() : ""; }
  static std::string GetLanguageIsoCode();  // "en" when it has none
  static bool IsMobile() { return _platformProvider && _platformProvider->IsMobile(); }
  static bool IsVibrationSupport() { return _platformProvider && _platformProvider->IsVibrationSupport(); }
  static void Vibrate(int64_t duration) {
    if (_platformProvider) _platformProvider->Vibrate(duration);
  }
  static void RequestFullscreen() {
    if (_platformProvider) _platformProvider->RequestFullscreen();
  }

 private:
  static inline std::unique_ptr<IPlatformProvider> _platformProvider;
  static inline bool s_IsInitialized = false;
};

class AppStateMonitor : public engine::Component {  // one for the whole run
  CLASS(AppStateMonitor, engine::Component)
 public:
  // May add an object to the world: it takes the known monitor, else one found in the world, else
  // creates one.
  static AppStateMonitor& Instance();
  engine::Event<> OnAppPaused, OnAppResumed;
  bool IsPaused = false;

 protected:
  void OnCreate() override;

 private:
  // Set by OnCreate or by Instance, which searches again whenever this tests false.
  static inline engine::Ref<AppStateMonitor> _instance;
};

}  // namespace Spanlet::Modules

namespace Drav {

using Spanlet::Modules::XPlatform;

}  // namespace Drav
