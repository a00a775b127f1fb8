#pragma once
// The platform pauses the running game through these while an advert plays or the game is hidden.
#include "engine/core/hook.h"
#include "records/scene_mode.h"

namespace Drav {

struct GameControl {
  static inline engine::Hook<bool()> IsTimePaused{"GameControl::IsTimePaused"};
  static inline engine::Hook<void(bool pause)> SetTimePaused{"GameControl::SetTimePaused"};
  static inline engine::Hook<bool()> InGameplay{"GameControl::InGameplay"};
  // Starts or stops the session's gameplay.
  static inline engine::Hook<void(bool gameplay)> SetGameplay{"GameControl::SetGameplay"};
  // The saved ones; also picks the language.
  static inline engine::Hook<void()> RestoreSettings{"GameControl::RestoreSettings"};
  static inline engine::Hook<SceneMode()> CurrentMode{"GameControl::CurrentMode"};
};

}  // namespace Drav
