#pragma once
// A wheel of a vehicle: passes the car's commands to its wheel collider, measures slip and ground, and moves the
// visible wheel. It has health: hits bend its rim, and at last it falls off until the car is repaired.
#include "engine/physics/wheel_collider.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/ground_detection.h"
#include "vehicle_sim/vehicle_physics.h"

namespace Kiv {

class VehicleController;

class Wheel : public MoveableDO {
  CLASS(Wheel, MoveableDO)
 public:
  static constexpr float TEMPERATURE_CHANGE_SPEED = 0.1f, STIFFNESS_CHANGE_SPEED = 1, SPEED_CAN_ENABLE_BURNOUT = 5;

  // These belong to the car's build. CarAssembly sets what differs from the values here.
  bool ForwardWheel = false;  // takes the profile's front values
  float SteerPercent = 0;     // -1 to 1; 0: doesn't steer
  engine::Ref<Wheel> AntiRollWheel;
  float MaxSuspensionWheelAngle = 0;  // how far the wheel's lean changes over the spring's travel
  bool DependentSuspension = false;
  engine::Ref<engine::SceneObject> WheelView, WheelHub, CurrentView, BrakeDiskView;
  float MaxVisualDamageAngle = 5, LiveTimeAfterDeath = 5;

  // These come from the physics profile.
  bool DriveWheel = false, HandBrakeWheel = false, EnableBurnout = false;
  float DrivePercent = 1, MaxBrakeTorque = 1000, AntiRollBar = 1;

  engine::Ref<engine::WheelCollider> Rollcore;
  engine::Ref<VehicleController> Vehicle;
  engine::Vec3 InitialCenter;

  // Measured in each physics step
  float CurrentForwardSlip = 0, CurrentSidewaysSlip = 0;
  float ForwardSlipNormalized = 0, SidewaysSlipNormalized = 0, SlipNormalized = 0;  // 1: the slip of best grip
  float SuspensionPos = 0, PrevSuspensionPos = 0, SuspensionPosDiff = 0;            // 0 out, 1 compressed
  float WheelTemperature = 0;
  bool IsBurnout = false;
  bool StopEmitFX = false;  // no particles from this wheel
  const GroundConfig* CurrentGroundConfig = nullptr;
  engine::Vec3 HitPoint;
  float CurrentRotateAngle = 0;

  void SetPhysics(const WheelConfig& config);
  void SetMotorTorque(float motorTorque, bool forceSetTroque = false);
  void SetSteerAngle(float steerAngle);
  void SetBrakeTorque(float brake);  // 0 to 1, of MaxBrakeTorque
  void SetHandBrake(bool handBrake);
  void SetOtherWheelsBurnout(bool hasWheelsBurnout) { m_HasOtherWheelsBurnout = hasWheelsBurnout && !EnableBurnout; }

  float RPM() const;
  bool IsGrounded() const { return !IsDead() && Rollcore && Rollcore->IsGrounded(); }
  bool HasForwardSlip() const;
  bool HasSideSlip() const;
  float CurrentMaxSlip() const { return std::max(CurrentForwardSlip, CurrentSidewaysSlip); }
  float Radius() const { return Rollcore ? Rollcore->Radius : 0.33f; }
  engine::Vec3 Center() const { return Rollcore ? Rollcore->Center : engine::Vec3{}; }
  bool IsSteeringWheel() const { return !engine::Approximately(SteerPercent, 0); }
  const engine::WheelHit& GetHit() const { return Rollcore->Hit(); }
  engine::Vec3 Position() const { return Rollcore->WorldPose().Position; }

  void ChangeWheelCenter(const engine::Vec3& center);  // until RestoreWheelCenter, as when a lowrider jumps
  void RestoreWheelCenter() { ChangeWheelCenter(InitialCenter); }
  void SetInitalCenter(const engine::Vec3& center) { InitialCenter = center; }

  void SetDamage(float damage) override;
  void RestoreObject() override;

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;
  void OnLateUpdate() override;
  void OnDestroy() override;
  void DoDeath() override;
  bool ShowsItself() const;
  engine::Vec3 ViewPlace() const;
  void Spin();

 private:
  engine::WheelCollider* FindCollider();
  void OnResetVehicle();
  void ChangeGround(const GroundConfig* config);
  void MeasureGround();
  void ApplyGrip(float step);
  void ApplyBrake(float step);
  void ApplyAntiRoll();
  float Lean() const;

  // The parts of the model, and how they are turned while undamaged.
  std::vector<std::pair<engine::Ref<engine::SceneObject>, engine::Quat>> ViewChilds;
  engine::Ref<engine::SceneObject> InitialParent;
  engine::RoutineHandle m_SteprunLiveTimeAfterDeath;
  float m_CurrentBrakeTorque = 0, m_BrakeSpeed = 2;
  bool m_HandBraked = false, m_HasOtherWheelsBurnout = false;
  float m_GroundStiffness = 1;
  float m_GroundStiffnessMultiplier = 1, m_GroundStiffnessHandBrakeMultiplier = 1, m_GroundStiffnessWheelsBurnout = 1;
  float m_CurrentGroundStiffnessMultiplier = 1;
  bool m_HasSlipEffect = false;
};

// The wheel of a two-wheeler, whose model neither leans nor steers with it.
// Ready, but no scene has it yet.
class BikeWheel : public Wheel {
  CLASS(BikeWheel, Wheel)
 public:
  void MoveObject(const engine::Vec3& damageVelocity) override;
  void RestoreObject() override;

 protected:
  void OnStart() override;
  void OnLateUpdate() override;

 private:
  engine::Vec3 StartLocalPos;
};

}  // namespace Kiv
