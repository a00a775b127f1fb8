#pragma once
// Logs that the game is ready, and when it is being played. A games portal would be told here.
#include "engine/scene/scene.h"

namespace Vandor::Yandex {

struct GameReadyAPI {
  static inline bool Logging = false;
  static void Ready() { Log("Ready"); }
  static void GameplayStart() { Log("Gameplay Start"); }
  static void GameplayStop() { Log("Gameplay Stop"); }

 private:
  static void Log(const char* what) {
    if (Logging) engine::LogInfo("GameReadyAPI: {}", what);
  }
};

}  // namespace Vandor::Yandex

namespace Drav {

using Vandor::Yandex::GameReadyAPI;

}  // namespace Drav
