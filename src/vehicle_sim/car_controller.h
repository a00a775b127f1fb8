#pragma once
// A car: asks its driver what to do, and runs engine, gearbox, brakes and steering in each physics step.
#include "vehicle_sim/drive_train.h"
#include "vehicle_sim/vehicle_controller.h"

namespace Kiv {

class CarController;
class DamageableObject;
class TrailerController;

// The driver: the player, an AI, or another player's inputs that come over the network.
class ICarControl {
 public:
  virtual ~ICarControl() = default;
  virtual float Acceleration() const = 0;  // 0 to 1
  virtual float BrakeReverse() const = 0;  // 0 to 1
  virtual float Horizontal() const = 0;    // -1 to 1, right positive
  virtual float Pitch() const { return 0; }
  virtual bool HandBrake() const = 0;
  virtual void SetHandBrake(bool handBrake) = 0;
  virtual bool Boost() const = 0;
  virtual void TryExitFromCar() {}
};

class CarController : public VehicleController, public EngineState, public SteerState {
  CLASS(CarController, VehicleController)
 public:
  using EngineConfig = Kiv::EngineConfig;
  using SteerConfig = Kiv::SteerConfig;
  using GearboxConfig = Kiv::GearboxConfig;
  using VehiclePhysics = Drav::VehicleManagment::Physics::VehiclePhysics;

  engine::Ref<ICarControl> CarControl;
  bool BlockControl = false;  // ignores the driver
  bool ParkingBrake = false, m_StopVehicle = false;
  bool HasWheelsBurnout = false;
  engine::Ref<DamageableObject> EngineDamageableObject;

  // Physics profile
  engine::Ref<const VehiclePhysics> Physics;
  void SetPhysics(const VehiclePhysics* profile);
  void SetPhysicsDefault() { SetPhysics(Vehicle ? Vehicle->GetPhysicsDefault() : nullptr); }
  void ResetPhysicsDrift() { SetPhysicsDefault(); }
  void SetPhysicsDrift() { SetPhysics(Vehicle ? Vehicle->GetPhysicsDrift() : nullptr); }
  bool CanUsePhysicsDrift() const { return Vehicle && Vehicle->GetPhysicsDrift(); }
  bool IsUsedPhysicsDrift() const { return CanUsePhysicsDrift() && Physics == Vehicle->GetPhysicsDrift(); }
  const EngineConfig& Engine() const { return Profile().Engine; }
  const SteerConfig& Steer() const { return Profile().Steer; }
  const GearboxConfig& Gearbox() const { return Profile().Gearbox; }

  // Engine
  engine::Event<float> OnStartEngineAction;  // how long the start takes
  engine::Event<> OnStopEngineAction, BackFireAction;
  bool StartEngineInAwake = false;
  float StartEngineDellay = 0.5f;
  bool EnableBoost = false, m_UseFuel = false;
  float MaxMotorTorque = 0;  // the share of one drive wheel; fixed at creation
  void StartEngine();
  void StopEngine();
  void ResetEngine();
  float CurrentMotorTorque() const { return EngineTorque(*this, Engine(), Steer().TCS, CurrentSpeed); }
  float EngineHealth() const;  // 0 to 1
  float MinRPM() const { return Engine().MinRPM; }
  float MaxRPM() const { return Engine().MaxRPM; }
  void PlayBackfireWithProbability() { PlayBackfireWithProbability(Engine().ProbabilityBackfire); }
  void PlayBackfireWithProbability(float probability);

  // Gearbox
  engine::Event<int> OnChangeGearAction;
  std::vector<float> AllGearsRatio;  // index: gear + 1
  std::vector<engine::Ref<Wheel>> DriveWheels, SteeringWheels;
  float ChangeGearTimer = 0;
  int CurrentGear() const { return m_CurrentGear; }  // -1 reverse, 0 neutral
  void SetCurrentGear(int gear);                     // ignores a gear that the car doesn't have
  int CurrentGearIndex() const { return m_CurrentGear + 1; }
  bool InChangeGear() const { return ChangeGearTimer > 0; }
  void NextGear();
  void PrevGear();

  // Brakes and steering
  bool ABSIsActive = false;
  engine::Ref<engine::SceneObject> SteerWheel;  // in the cabin
  float SteerWheelMaxAngle = 180;
  bool InHandBrake() const {
    return ParkingBrake || m_StopVehicle || (CarControl && !BlockControl && CarControl->HandBrake());
  }
  float HorizontalControl() const { return CarControl && !BlockControl ? CarControl->Horizontal() : 0; }

  // Trailer
  engine::Event<> OnConnectTrailer;  // after each connect or release
  uint32_t TrailerConnectorMask = 0;
  engine::Ref<engine::SceneObject> TrailerConnectorPosition;
  bool CanConnectTrailer = false;
  engine::Ref<TrailerController> NearestTrailer, ConnectedTrailer;
  virtual void TryConnectDisconnectTrailer();
  void ReleaseTrailer();

  void MoveTo(const engine::Pose& pose) override;
  void EnterInCar() {}
  void ExitFromCar() {
    if (CarControl) CarControl->TryExitFromCar();
  }
  void CheckWheelsDeath();

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;
  void OnDisable() override;

 private:
  const VehiclePhysics& Profile() const;
  float EngineStrength() const;
  void EngineStage(float step);
  void TransmissionStage(float step);
  void BrakeStage();
  void SteeringStage(float step);
  void TurnSteerWheel();
  void OnTriggerEnter(engine::Collider& other);
  void OnTriggerExit(engine::Collider& other);
  void LeaveHitch();
  engine::Routine StartingEngine();

  float SteerWheelStartXAngle = 0;
  engine::RoutineHandle StartEngineSteprun;
  int m_CurrentGear = 0;
  int m_PartsAtHitch = 0;  // how many of this car's parts touch the hitch
};

}  // namespace Kiv
