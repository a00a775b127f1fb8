#pragma once
// A car's drive train as plain functions: each stage takes the car's state and what it sees in this physics step. The
// car controller gathers the readings and hands the results to the wheels.
#include "vehicle_sim/vehicle_physics.h"

namespace Kiv {

struct EngineState {
  bool EngineIsOn = false;
  float EngineRPM = 0, TargetRPM = 0;
  float EngineLoad = 0;                             // -1 to 1, for the sound
  float CurrentAcceleration = 0, CurrentBrake = 0;  // the pedals in effect
  float CurrentTurbo = 0;                           // boost pressure, 0 to 1
  bool InCutOff = false;                            // the rev limiter is cutting
  float CutOffTimer = 0;
  bool InBoost = false;
  float TCSMultiplayer = 1;
};

struct EngineReading {
  float Slip = 0;      // mean of the drive wheels; 1: the slip of best grip
  float WheelRpm = 0;  // mean of the drive wheels that are still on
  int Gear = 0;
  float GearRatio = 0;  // of that gear, with the main ratio
  bool HasReverse = true, InHandBrake = false, InChangeGear = false;
  float Health = 1;  // 0 to 1, scales the throttle
};

// The engine's speed, limiter and turbo. True when the limiter begins a cut.
bool StepEngine(EngineState& state, const EngineConfig& engine, float tcs, const EngineReading& seen, float step);
// The torque as a factor of the engine's greatest.
float EngineTorque(const EngineState& state, const EngineConfig& engine, float tcs, float speed);
float TractionFactor(float tcs, float slip);

// All ratios with the main one: reverse (negative), neutral (0), first gear...
std::vector<float> MakeGearTable(const GearboxConfig& gearbox);
// The torque that reaches a wheel. A wheel that outruns the engine is braked by it.
float TorqueOnWheel(float torque, float gearRatio, float engineRpm, float wheelRpm);

struct GearReading {
  int Gear = 0;
  std::span<const float> Ratios;
  float EngineRPM = 0, Acceleration = 0, Brake = 0, Speed = 0;
  bool Slipping = false, Grounded = true;
  float WheelRpm = 0;   // mean of the drive wheels
  bool IsCopy = false;  // another player's car; its pedals arrive already swapped for reverse
};
struct GearChoice {
  enum Kind { Stay, Up, Down } Shift = Stay;
  int Gear = 0;  // the gear to be in after the shift
};
GearChoice ChooseGear(const EngineConfig& engine, const GearReading& seen);

struct BrakeReading {
  bool InHandBrake = false;
  float Acceleration = 0, Brake = 0, Speed = 0, ABS = 0;
};
struct WheelBraking {
  bool HandBrake = false;  // full force, but only on wheels that have a hand brake
  float Pedal = 0;         // the share of the wheel's brake torque
  bool Released = false;   // by the anti-lock brakes
};
WheelBraking BrakeWheel(const BrakeReading& seen, bool driveWheel, float slip);

struct SteerState {
  float CurrentSteerAngle = 0, PrevSteerAngle = 0, BurnoutTargetAngle = 0;
};
struct SteerReading {
  float Horizontal = 0;  // -1 to 1, right positive
  float Speed = 0, VelocityAngle = 0, PrevVelocityAngle = 0;
  int Gear = 0;
  float Acceleration = 0, Brake = 0;
  bool HasWheelsBurnout = false, InHandBrake = false;
  bool SteeringWheelGrounded = true;
  float GroundedShare = 1;  // of all wheels
  float YawRate = 0;        // radians a second, right positive
};
// Moves the steer angle. Returns the body's new yaw rate, which helps the driver into and out of slides.
float StepSteering(SteerState& state, const SteerConfig& steer, const SteerReading& seen, float step);

}  // namespace Kiv
