#pragma once
// What the platform may do to the running game while an advert plays or nobody looks. The application puts its own
// functions in at start; until then only the engine's clock is stopped.
#include <functional>

#include "engine/loop/task.h"
#include "records/scene_mode.h"

namespace Drav {

struct GameControl {
  static inline std::function<bool()> IsTimePaused = [] { return engine::loop.Time.Scale == 0; };
  static inline std::function<void(bool pause)> SetTimePaused = [](bool pause) {
    engine::loop.Time.Scale = pause ? 0.f : 1.f;
  };
  static inline std::function<bool()> InGameplay = [] { return false; };
  static inline std::function<void(bool gameplay)> SetGameplay = [](bool) {};  // starts or stops the session's gameplay
  static inline std::function<void()> RestoreSettings = [] {};  // the saved ones; also picks the language
  static inline std::function<SceneMode()> CurrentMode = [] { return SceneMode::None; };
};

}  // namespace Drav
