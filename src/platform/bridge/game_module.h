#pragma once
// The bridge's module for the game as the device sees it.
#include "platform/bridge/device.h"

namespace Spanlet::Modules {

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
  engine::Connections _connections;
};
class EditorGameProvider final : public IGameProvider {  // for runs without a device: pauses when it is told to
 public:
  void SetCallbacks(ICallbacks* callbacks) override { _callbacks = callbacks; }
  void Pause() override;
  void Resume() override;
  bool IsPaused() override { return _paused; }

 private:
  ICallbacks* _callbacks = nullptr;
  bool _paused = false;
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

}  // namespace Spanlet::Modules

namespace Drav {

using Spanlet::Modules::XGame;

}  // namespace Drav
