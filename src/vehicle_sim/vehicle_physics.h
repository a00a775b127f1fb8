#pragma once
// The physical values of a car. A profile is applied as a whole; cars share profiles, and nothing writes to one while
// the game runs.
#include "engine/math/curve.h"
#include "engine/physics/wheel_collider.h"
#include "engine/scene/content.h"

namespace Kiv {

struct EngineConfig {
  CLASS(EngineConfig, void)
 public:
  float MaxMotorTorque = 150;             // of the whole engine, N m, shared by the drive wheels
  engine::Curve MotorTorqueFromRpmCurve;  // factor, over rpm / 1000
  float MaxRPM = 7000, MinRPM = 700;
  float RPMEngineToRPMWheelsFast = 15;    // how fast the engine follows the wheels under throttle
  float RPMEngineToRPMWheelsSlow = 4;     // and without throttle
  float SpeedLimitKilometersPerHour = 0;  // 0: none
  float CutOffRPM = 6800, TargetCutOffRPM = 6400, CutOffTime = 0.1f;
  bool EnableTurbo = false;
  float TurboIncreaseSpeed = 3, TurboDecreaseSpeed = 10, TurboAdditionalTorque = 0.2f;
  float BoostAdditionalPower = 1, BoostSpeedLimitKilometersPerHour = 0;
  float ProbabilityBackfire = 0.2f;
  float RPMToNextGear = 6500, RPMToPrevGearDiff = 500;

  float SpeedLimitMetersPerSecond() const { return SpeedLimitKilometersPerHour / 3.6f; }
  float BoostSpeedLimitMetersPerSecond() const { return BoostSpeedLimitKilometersPerHour / 3.6f; }
};

struct SteerConfig {
  CLASS(SteerConfig, void)
 public:
  float MaxSteerAngle = 25;  // degrees
  bool EnableSteerLimit = true;
  engine::Curve SteerLimitCurve;  // factor, over m/s
  // Degrees a second, over the angle between the front wheels and the way the car moves.
  engine::Curve SteerChangeSpeedToVelocity, SteerChangeSpeedFromVelocity;
  float MaxVelocityAngleForHelp = 120, MinSpeedForHelp = 1.5f;
  float HelpDriftIntensity = 0.8f;  // how much the wheels point into a slide by themselves
  engine::Curve HandBrakeAngularHelpCurve, DriftResistanceCurve;
  float MaxSpeedForMaxAngularHelp = 20;
  float DriftLimitAngle = 0;  // where a slide stops growing; 0: nowhere
  float BurnoutSteerAngle = 45, BurnoutSteerSpeed = 100;
  float ABS = 0, TCS = 0;  // 0 to 1
};

struct GearboxConfig {
  CLASS(GearboxConfig, void)
 public:
  float ChangeUpGearTime = 0.3f, ChangeDownGearTime = 0.2f;
  bool AutomaticGearBox = true;
  std::vector<float> GearsRatio;  // first gear first
  float MainRatio = 1;
  bool HasRGear = true;
  float ReversGearRatio = 1;  // positive
};

struct BodyConfig {
  CLASS(BodyConfig, void)
 public:
  float Mass = 1000, Drag = 0.05f, AngularDrag = 0;
};

using SuspensionSpring = engine::WheelSpring;
using Friction = engine::WheelFriction;

struct WheelConfig {
  CLASS(WheelConfig, void)
 public:
  WheelConfig() = default;
  explicit WheelConfig(const engine::WheelCollider& wheel);  // copies a wheel's present values
  float Mass = 20;
  float GroundStiffnessMultiplier = 1, GroundStiffnessHandBrakeMultiplier = 0, GroundStiffnessWheelsBurnout = 2;
  bool DriveWheel = false, HandBrake = false, EnableBurnout = false;
  float DrivePercent = 1, AntiRollBar = 1, MaxBrakeTorque = 1000;
  SuspensionSpring Suspension;
  Friction ForwardFriction, SidewaysFriction;
};

struct WheelsConfig {
  CLASS(WheelsConfig, void)
 public:
  WheelConfig ForwardWheels, RearWheels;
};

}  // namespace Kiv

namespace Drav::VehicleManagment::Physics {

// The figures that the garage shows for a model.
struct Promise {
  CLASS(Promise, void)
 public:
  float Hundred = 0;  // seconds from rest to 100 km/h
  float Top = 0;      // km/h
  float Corner = 0;   // km/h round a street corner
};

class VehiclePhysics : public engine::Asset {
  CLASS(VehiclePhysics, engine::Asset)
 public:
  VehicleManagment::Physics::Promise Promise;
  Kiv::BodyConfig Body;
  Kiv::EngineConfig Engine;
  Kiv::SteerConfig Steer;
  Kiv::GearboxConfig Gearbox;
  Kiv::WheelsConfig Wheels;
};

}  // namespace Drav::VehicleManagment::Physics
