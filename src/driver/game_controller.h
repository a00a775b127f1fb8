#pragma once
// Gives the player's car of a level its rig, and hands the rig's input to the level.
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/package_helpers.h"

namespace Kiv {

class InitializePlayer;
class PlayerController;

class GameController : public Singleton<GameController> {
  CLASS(GameController, engine::Component)
 public:
  static constexpr bool SplitScreen = false;
  std::vector<engine::Ref<CarController>> AllCars;
  std::vector<engine::Ref<VehicleController>> AllVehicles;
  engine::Ref<InitializePlayer> Player1, Player2;
  engine::Ref<CarController> PlayerCar1, PlayerCar2;

  void Init(CarController* car);
  static void RestartScene();
  static void ChangeTimeScale(float delta);

 private:
  engine::Task<void> SetUpPlayer();
  bool m_InSetUp = false;
};

}  // namespace Kiv
