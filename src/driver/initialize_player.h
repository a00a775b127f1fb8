#pragma once
// Base of the parts of the player's rig: input, camera, HUD. Each is bound to one vehicle at a time, and switched off
// while it has none.
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/vehicle_controller.h"

namespace Kiv {

class CarController;
class GameController;

class InitializePlayer : public engine::Component {
  CLASS(InitializePlayer, engine::Component)
 public:
  engine::Ref<VehicleController> TargetVehicle;  // one of the scene, to which it binds itself at the start
  engine::Ref<VehicleController> Vehicle;
  engine::Ref<CarController> Car;  // the same, when it is a car
  bool IsInitialized = false;

  virtual bool Initialize(VehicleController* vehicle);
  virtual void Uninitialize();
  static Kiv::GameController* GameController();

 protected:
  void OnStart() override;
};

}  // namespace Kiv
