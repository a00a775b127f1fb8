#pragma once
// The bridge's modules for the device itself: its language and vibration, the app's pauses, reviews in the store.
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
  static std::string GetLanguage() { return s_Provider ? s_Provider->GetLanguage() : ""; }
  static std::string GetLanguageIsoCode();  // "en" when it has none
  static bool IsMobile() { return s_Provider && s_Provider->IsMobile(); }
  static bool IsVibrationSupport() { return s_Provider && s_Provider->IsVibrationSupport(); }
  static void Vibrate(int64_t duration) {
    if (s_Provider) s_Provider->Vibrate(duration);
  }
  static void RequestFullscreen() {
    if (s_Provider) s_Provider->RequestFullscreen();
  }

 private:
  static inline std::unique_ptr<IPlatformProvider> s_Provider;
  static inline bool s_IsInitialized = false;
};

class AppStateMonitor : public engine::Component {  // one for the whole run
  CLASS(AppStateMonitor, engine::Component)
 public:
  static AppStateMonitor& Instance();
  engine::Event<> OnAppPaused, OnAppResumed;
  bool IsPaused = false;

 protected:
  void OnCreate() override;

 private:
  static inline engine::Ref<AppStateMonitor> _instance;
};

class IGameProvider {
 public:
  struct ICallbacks {
    virtual ~ICallbacks() = default;
    virtual void OnGamePause() = 0;
    virtual void OnGameResume() = 0;
  };
  virtual ~IGameProvider() = default;
  virtual void SetCallbacks(ICallbacks* callbacks) = 0;
  virtual void GameReady() {}
  virtual void GameplayStart() {}
  virtual void GameplayStop() {}
  virtual void Pause() {}
  virtual void Resume() {}
  virtual bool IsPaused() = 0;
};
class MobileGameProvider final : public IGameProvider {
 public:
  MobileGameProvider();
  void SetCallbacks(ICallbacks* callbacks) override { _callbacks = callbacks; }
  bool IsPaused() override { return AppStateMonitor::Instance().IsPaused; }

 private:
  ICallbacks* _callbacks = nullptr;
  engine::Connections m_Connections;
};
class EditorGameProvider final : public IGameProvider {  // for runs without a device: pauses when it is told to
 public:
  void SetCallbacks(ICallbacks* callbacks) override { _callbacks = callbacks; }
  void Pause() override;
  void Resume() override;
  bool IsPaused() override { return m_Paused; }

 private:
  ICallbacks* _callbacks = nullptr;
  bool m_Paused = false;
};

class XGame {
 public:
  static void Init(std::unique_ptr<IGameProvider> provider = std::make_unique<MobileGameProvider>());
  static inline engine::Event<> OnPause, OnResume;
  static void GameReady() {
    if (s_Provider) s_Provider->GameReady();
  }
  static void GameplayStart() {
    if (s_Provider) s_Provider->GameplayStart();
  }
  static void GameplayStop() {
    if (s_Provider) s_Provider->GameplayStop();
  }
  static void Pause() {
    if (s_Provider) s_Provider->Pause();
  }
  static void Resume() {
    if (s_Provider) s_Provider->Resume();
  }
  static bool IsPaused() { return s_Provider && s_Provider->IsPaused(); }

 private:
  static inline std::unique_ptr<IGameProvider> s_Provider;
};

class IAppReviewProvider {
 public:
  virtual ~IAppReviewProvider() = default;
  virtual engine::Task<void> Init() = 0;
  virtual bool CanReview() = 0;
  virtual engine::Task<bool> RequestReview() = 0;
};
class GooglePlayAppReviewProvider final : public IAppReviewProvider {
 public:
  engine::Task<void> Init() override { return GetReviewInfo(); }
  bool CanReview() override { return _playReviewInfo; }
  engine::Task<bool> RequestReview() override;

 private:
  engine::Task<void> GetReviewInfo();
  bool _playReviewInfo = false;
};
class XAppReview {
 public:
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static engine::Task<bool> CanReview() { co_return s_Provider && s_Provider->CanReview(); }
  static engine::Task<bool> RequestReview();

 private:
  static inline std::unique_ptr<IAppReviewProvider> s_Provider;
  static inline bool s_IsInitialized = false;
};

}  // namespace Spanlet::Modules

namespace Drav {
using Spanlet::Modules::XAppReview;
using Spanlet::Modules::XGame;
using Spanlet::Modules::XPlatform;
}  // namespace Drav
