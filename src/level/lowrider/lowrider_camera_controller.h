#pragma once
// Shows a hopping car from a new side every few seconds.
#include <functional>

#include "level/level_manager.h"

namespace Kiv {
class CameraController;
}

namespace Drav::Gameplay::LowriderGame {

class LowriderControler;
using Drav::VehicleManagment::Vehicle;
using VehicleManagment::LevelManager;

class LowriderCameraController {
 public:
  ~LowriderCameraController() { Dispose(); }
  void Initialize(Vehicle& vehicle, LevelManager& levelManager, LowriderControler& lowriderControler,
                  engine::CancelToken token, std::function<bool()> funcPaused);
  void Dispose();

 private:
  engine::Task<void> Show(engine::Ref<Vehicle> vehicle, engine::Ref<LowriderControler> settings,
                          std::function<bool()> paused, engine::CancelToken token);
  engine::CancelSource m_CancellationTokenSource;
  engine::Ref<Kiv::CameraController> m_CameraController;
};

}  // namespace Drav::Gameplay::LowriderGame
