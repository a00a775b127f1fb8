/*
 * Carries pauses from the app's monitor, or from direct calls to the editor provider, to the
 * events of XGame.
 */
#include "platform/bridge/game_module.h"

#include "platform/bridge/device.h"

namespace Spanlet::Modules {

MobileGameProvider::MobileGameProvider() {
  _connections += AppStateMonitor::Instance().OnAppPaused.Add([this] {
    // Null until SetCallbacks has run; a pause before that is dropped.
    if (_callbacks) _callbacks->OnGamePause();
  });
  _connections += AppStateMonitor::Instance().OnAppResumed.Add([this] {
    if (_callbacks) _callbacks->OnGameResume();
  });
}
void EditorGameProvider::Pause() {
  _paused = true;
  if (_callbacks) _callbacks->OnGamePause();
}
void EditorGameProvider::Resume() {
  _paused = false;
  if (_callbacks) _callbacks->OnGameResume();
}

void XGame::Init(std::unique_ptr<IGameProvider> provider) {
  // Static, because a provider keeps only its address and calls it long after Init has returned.
  static struct : IGameProvider::ICallbacks {
    void OnGamePause() override { OnPause(); }
    void OnGameResume() override { OnResume(); }
  } callbacks;
  _gameProvider = std::move(provider);
  _gameProvider->SetCallbacks(&callbacks);
}

}  // namespace Spanlet::Modules
