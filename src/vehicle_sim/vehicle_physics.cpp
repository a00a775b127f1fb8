#include "vehicle_sim/vehicle_physics.h"

namespace Kiv {

DESCRIBE(EngineConfig) {
  FIELDS(MaxMotorTorque, MotorTorqueFromRpmCurve, MaxRPM, MinRPM, RPMEngineToRPMWheelsFast, RPMEngineToRPMWheelsSlow,
         SpeedLimitKilometersPerHour, CutOffRPM, TargetCutOffRPM, CutOffTime, EnableTurbo, TurboIncreaseSpeed,
         TurboDecreaseSpeed, TurboAdditionalTorque, BoostAdditionalPower, BoostSpeedLimitKilometersPerHour,
         ProbabilityBackfire, RPMToNextGear, RPMToPrevGearDiff);
}
DESCRIBE(SteerConfig) {
  FIELDS(MaxSteerAngle, EnableSteerLimit, SteerLimitCurve, SteerChangeSpeedToVelocity, SteerChangeSpeedFromVelocity,
         MaxVelocityAngleForHelp, MinSpeedForHelp, HelpDriftIntensity, HandBrakeAngularHelpCurve, DriftResistanceCurve,
         MaxSpeedForMaxAngularHelp, DriftLimitAngle, BurnoutSteerAngle, BurnoutSteerSpeed, ABS, TCS);
}
DESCRIBE(GearboxConfig) {
  FIELDS(ChangeUpGearTime, ChangeDownGearTime, AutomaticGearBox, GearsRatio, MainRatio, HasRGear, ReversGearRatio);
}
DESCRIBE(BodyConfig) { FIELDS(Mass, Drag, AngularDrag); }
DESCRIBE(WheelConfig) {
  FIELDS(Mass, GroundStiffnessMultiplier, GroundStiffnessHandBrakeMultiplier, GroundStiffnessWheelsBurnout, DriveWheel,
         HandBrake, EnableBurnout, DrivePercent, AntiRollBar, MaxBrakeTorque, Suspension, ForwardFriction,
         SidewaysFriction);
}
DESCRIBE(WheelsConfig) { FIELDS(ForwardWheels, RearWheels); }

WheelConfig::WheelConfig(const engine::WheelCollider& wheel)
    : Mass(wheel.Mass),
      Suspension{wheel.Suspension.Spring, wheel.Suspension.Damper, wheel.SuspensionDistance},
      ForwardFriction(wheel.ForwardFriction),
      SidewaysFriction(wheel.SidewaysFriction) {}

}  // namespace Kiv

namespace Drav::VehicleManagment::Physics {

DESCRIBE(Promise) { FIELDS(Hundred, Top, Corner); }
DESCRIBE(VehiclePhysics) { FIELDS(Promise, Body, Engine, Steer, Gearbox, Wheels); }

}  // namespace Drav::VehicleManagment::Physics
