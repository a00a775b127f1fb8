#pragma once
// The player's rig: binds its parts to the car that the player drives.
#include "driver/initialize_player.h"

namespace Kiv {

class CameraController;
class CarControllerInput;

class PlayerController : public InitializePlayer {
  CLASS(PlayerController, InitializePlayer)
 public:
  enum class DeviceType : int32_t { ConcoleOrPC = 0, Mobile = 1 };

  std::vector<engine::Ref<InitializePlayer>> InitializeObjects;
  bool NeedAddAudiolistinerToCar = true;
  engine::Ref<CarControllerInput> Input;
  engine::Ref<CameraController> Camera;
  bool CanExitFromCar = false;
  engine::Event<VehicleController&> OnExitAction;

  static PlayerController* Instance() { return s_Instance.get(); }
  static engine::Task<PlayerController*> GetOrCreatePlayerController();
  static std::string TemplateName();

  bool Initialize(VehicleController* vehicle) override;
  void Uninitialize() override;
  void EnterInCar(VehicleController* car);
  void ExitFromCar();
  void SetWorldPos(const engine::SceneObject& transform) { Object().SetPose(transform.Pose()); }

 protected:
  void OnCreate() override { s_Instance = this; }
  void OnStart() override;
  void OnDestroy() override;

 private:
  static inline engine::Ref<PlayerController> s_Instance;
};

}  // namespace Kiv
