#include "driver/initialize_player.h"

#include "driver/game_controller.h"
#include "vehicle_sim/car_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(InitializePlayer) { FIELD(TargetVehicle).Optional(); }

Kiv::GameController* InitializePlayer::GameController() { return Kiv::GameController::Instance(); }

void InitializePlayer::OnStart() {
  if (IsInitialized) return;
  if (TargetVehicle)
    Initialize(TargetVehicle.get());
  else
    Object().SetActive(false);
}

bool InitializePlayer::Initialize(VehicleController* vehicle) {
  if (IsInitialized) Uninitialize();
  Object().SetActive(true);
  Vehicle = vehicle;
  Car = dynamic_cast<CarController*>(vehicle);
  IsInitialized = vehicle;
  if (!vehicle) LogError("Error initialize player: Car is null");
  return IsInitialized;
}

void InitializePlayer::Uninitialize() {
  Vehicle = nullptr;
  Car = nullptr;
  IsInitialized = false;
  Object().SetActive(false);
}

}  // namespace Kiv
