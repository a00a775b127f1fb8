/*
 * Passes the game's own calls to a provider, and the provider's pauses back to the game. The way
 * back runs through ICallbacks: XGame::Init installs an object that raises OnPause and OnResume.
 * The provider chosen there decides where a pause comes from, the app's monitor or a direct call.
 */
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
  // These do nothing unless overridden. MobileGameProvider overrides none of them, so with it
  // XGame::Pause has no effect.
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
  // Ties the two listeners, which capture this, to the provider's life.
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
  // Another call replaces the provider, while listeners of OnPause and OnResume stay, as those
  // events belong to XGame.
  static void Init(std::unique_ptr<IGameProvider> provider = std::make_unique<MobileGameProvider>());
  static inline engine::Event<> OnPause, OnResume;
  static void GameReady() {
    if (_gameProvider) _gameProvider->GameReady();
  }
  static void GameplayStart() {
    if (_gameProvider) _gameProvider->GameplayStart();
  }
  static void GameplayStop() {
    if (_gameProvider) _gameProvider->GameplayStop();
  }
  static void Pause() {
    if (_gameProvider) _gameProvider->Pause();
  }
  static void Resume() {
    if (_gameProvider) _gameProvider->Resume();
  }
  static bool IsPaused() { return _gameProvider && _gameProvider->IsPaused(); }

 private:
  static inline std::unique_ptr<IGameProvider> _gameProvider;
};

}  // namespace Spanlet::Modules

namespace Drav {

using Spanlet::Modules::XGame;

}  // namespace Drav
