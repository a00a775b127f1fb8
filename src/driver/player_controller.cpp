#include "driver/player_controller.h"

#include "driver/camera_controller.h"
#include "driver/car_controller_input.h"
#include "driver/level_of_driver.h"
#include "vehicle_sim/car_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(PlayerController) { FIELDS(InitializeObjects, NeedAddAudiolistinerToCar); }

void PlayerController::OnStart() {
  if (auto* level = world.FindFirst<ILevelOfPlayer>()) level->SetPlayerController(this);
  InitializePlayer::OnStart();
}

void PlayerController::OnDestroy() {
  if (Vehicle) Vehicle->IsPlayerVehicle = false;
}

std::string PlayerController::TemplateName() {
  return GameSettings::IsMobilePlatform() ? "player/controller_mobile"_inContent : "player/controller"_inContent;
}

Task<PlayerController*> PlayerController::GetOrCreatePlayerController() {
  if (Instance()) co_return Instance();
  co_await NextFrame();
  if (!Instance()) s_Instance = content.New<PlayerController>(TemplateName());
  co_return Instance();
}

bool PlayerController::Initialize(VehicleController* vehicle) {
  if (!InitializePlayer::Initialize(vehicle)) return false;
  for (auto& part : InitializeObjects) {
    if (auto* input = dynamic_cast<CarControllerInput*>(part.get())) Input = input;
    if (auto* camera = dynamic_cast<CameraController*>(part.get())) Camera = camera;
    part->Initialize(vehicle);
  }
  Vehicle->IsPlayerVehicle = true;
  if (Car && NeedAddAudiolistinerToCar && Car->VehicleSFX) Car->VehicleSFX->AddStudioListiner();
  return true;
}

void PlayerController::Uninitialize() {
  if (Car) {
    if (NeedAddAudiolistinerToCar && Car->VehicleSFX) Car->VehicleSFX->RemoveStudioListiner();
    Car->StopEngine();
  }
  if (Vehicle) Vehicle->IsPlayerVehicle = false;
  InitializePlayer::Uninitialize();
  for (auto& part : InitializeObjects) part->Uninitialize();
}

void PlayerController::EnterInCar(VehicleController* car) {
  if (Initialize(car)) CanExitFromCar = true;
}

void PlayerController::ExitFromCar() {
  if (!CanExitFromCar) return;
  Ref<VehicleController> car = Vehicle;
  CanExitFromCar = false;
  Uninitialize();
  if (car) OnExitAction(*car);
}

}  // namespace Kiv
