#include "vehicle_sim/player_controller.h"

#include "engine/platform/host.h"
#include "vehicle_sim/camera_controller.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/car_controller_input.h"
#include "vehicle_sim/game_controller.h"
#include "vehicle_sim/vehicle_sfx.h"

namespace Kiv {

using namespace engine;

DESCRIBE(InitializePlayer) { FIELD(TargetVehicle).Optional(); }
DESCRIBE(PlayerController) { FIELDS(InitializeObjects, NeedAddAudiolistinerToCar); }
DESCRIBE(GameController) {}

// ---- A part of the rig ----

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

// ---- The rig ----

void PlayerController::OnStart() {
  if (auto* level = world.FindFirst<ILevelOfPlayer>()) level->SetPlayerController(this);
  InitializePlayer::OnStart();
}

void PlayerController::OnDestroy() {
  if (Vehicle) Vehicle->IsPlayerVehicle = false;
}

std::string PlayerController::TemplateName() {
  return GameSettings::IsMobilePlatform() ? "player/controller_mobile" : "player/controller";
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
    if (!part) continue;
    if (auto* input = dynamic_cast<CarControllerInput*>(part.get())) Input = input;
    if (auto* camera = dynamic_cast<CameraController*>(part.get())) Camera = camera;
    part->Initialize(vehicle);
  }
  Vehicle->IsPlayerVehicle = true;
  if (Car && NeedAddAudiolistinerToCar && Car->GetSfx()) Car->GetSfx()->AddStudioListiner();
  return true;
}

void PlayerController::Uninitialize() {
  if (Car) {
    if (NeedAddAudiolistinerToCar && Car->GetSfx()) Car->GetSfx()->RemoveStudioListiner();
    Car->StopEngine();
  }
  if (Vehicle) Vehicle->IsPlayerVehicle = false;
  InitializePlayer::Uninitialize();
  for (auto& part : InitializeObjects)
    if (part) part->Uninitialize();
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

// ---- The level's side ----

void GameController::Init(CarController* car) {
  PlayerCar1 = car;
  // One set-up at a time: a car that is chosen meanwhile is the one that it takes.
  if (!m_InSetUp) SetUpPlayer().Detach();
  engine::KeepScreenOn(true);
}
void GameController::OnDisable() { engine::KeepScreenOn(false); }

Task<void> GameController::SetUpPlayer() {
  m_InSetUp = true;
  PlayerController* rig = dynamic_cast<PlayerController*>(Player1.get());
  if (!rig) {
    auto creation = PlayerController::GetOrCreatePlayerController();
    rig = co_await creation;
  }
  m_InSetUp = false;
  if (!rig) {
    LogError("There is no template '{}' for the player's rig", PlayerController::TemplateName());
    co_return;
  }
  Player1 = rig;
  if (rig->Initialize(PlayerCar1.get())) rig->Object().Name = "PlayerController_" + PlayerCar1->Object().Name;
  if (auto* level = world.FindFirst<ILevelOfPlayer>()) level->SetCarControllerInput(rig->Input.get());
  if (auto* hud = world.FindFirst<ILevelHud>())
    hud->SetMobileInputUi(rig->Input ? rig->Input->MobileUI.get() : nullptr);
}

void GameController::RestartScene() { content.LoadScene(content.ActiveScene()); }
void GameController::ChangeTimeScale(float delta) { loop.Time.Scale = std::clamp(loop.Time.Scale + delta, 0.1f, 2.f); }

}  // namespace Kiv
