#pragma once
// Tells everybody in a level when the game pauses and when the driving panel comes and goes.
#include "engine/core/event.h"

namespace Drav::Gameplay::UI {

class GameplayUiEvents {
 public:
  static inline engine::Event<> OnPauseEvent, OnUnpauseEvent, OnMainPanelClose, OnMainPanelOpen;
  static inline bool IsPaused = false;

  static void OnPauseInvoke() {
    IsPaused = true;
    OnPauseEvent();
  }
  static void OnUnpauseInvoke() {
    IsPaused = false;
    OnUnpauseEvent();
  }
  static void InvokeMainPanelOpen() { OnMainPanelOpen(); }
  static void InvokeMainPanelClose() { OnMainPanelClose(); }
};

}  // namespace Drav::Gameplay::UI
