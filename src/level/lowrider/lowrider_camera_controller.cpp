#include "level/lowrider/lowrider_camera_controller.h"

#include "driver/camera_controller.h"
#include "driver/player_controller.h"
#include "engine/core/random.h"
#include "engine/physics/physics.h"
#include "foundation/utility.h"
#include "level/level_manager.h"
#include "level/lowrider/lowrider_controler.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::LowriderGame {

using engine::Vec3;

void LowriderCameraController::Initialize(Vehicle& vehicle, LevelManager& levelManager,
                                          LowriderControler& lowriderControler, engine::CancelToken token,
                                          std::function<bool()> funcPaused) {
  m_CameraController = levelManager.PlayerController->Camera;
  Show(vehicle, lowriderControler, std::move(funcPaused), m_CancellationTokenSource.Restart(token)).Detach();
}
void LowriderCameraController::Dispose() { m_CancellationTokenSource.Cancel(); }
engine::Task<void> LowriderCameraController::Show(engine::Ref<Vehicle> vehicle, engine::Ref<LowriderControler> settings,
                                                  std::function<bool()> paused, engine::CancelToken token) {
  const Kiv::CarController& car = *vehicle->CarController;
  while (!token.Cancelled() && vehicle) {  // it is gone when a room closes
    auto between = [](float a, float b) { return a + (b - a) * engine::random.Value(); };
    Vec3 aim = vehicle->Object().Position() + Vec3::Up * settings->CameraOffsetY;
    const Vec3 middle = aim + Vec3::Up * (car.Height / 2);
    Vec3 place;
    engine::RayHit hit;
    for (int tries = 0; tries < 10; ++tries) {  // until no wall and no other car stands before the camera, or around it
      float height = car.Height * between(settings->CameraMinHeightMultiplier, settings->CameraMaxHeightMultiplier);
      place = Utility::GetPointOnCircle(aim + Vec3::Up * height, car.Size * settings->CameraDistanceMultiplier,
                                        engine::random.Value());
      if (!engine::physics.Raycast(middle, place - middle, Distance(middle, place) + 0.5f, hit,
                                   {.Ignored = car.RB.get()}))
        break;
    }
    engine::Quat roll =
        engine::Quat::Euler(0, 0, between(settings->CameraMinHorizontAngle, settings->CameraMaxHorizontAngle));
    m_CameraController->SetCameraPositionAndRotation(place, engine::Quat::Look(aim - place) * roll);
    co_await engine::Delay(between(settings->CameraMinDelayToSwitch, settings->CameraMaxDelayToSwitch),
                           engine::Clock::Game, token);
    co_await engine::Until([paused] { return !paused(); }, token);
  }
}

}  // namespace Drav::Gameplay::LowriderGame
