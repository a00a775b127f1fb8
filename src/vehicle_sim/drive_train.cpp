#include "vehicle_sim/drive_train.h"

namespace Kiv {

using engine::Clamp01;
using engine::Lerp;
using engine::MoveTowards;

float TractionFactor(float tcs, float slip) { return Clamp01((tcs * 0.5f + slip - 2) * -2); }

static float TargetEngineRpm(const EngineState& state, const EngineConfig& engine, const EngineReading& seen) {
  if (seen.Gear < 0 && !seen.HasReverse) return 0;
  bool driven = seen.WheelRpm * float(seen.Gear) > 0;
  // The clutch slips while the car pulls away, so that the engine needn't start from idle speed.
  float clutch = driven ? state.CurrentAcceleration * engine.RPMToNextGear * 0.28f : 0;
  if (driven || seen.InHandBrake) return std::max(std::abs(seen.WheelRpm) * std::abs(seen.GearRatio), clutch);
  return (state.EngineRPM + 1000) * state.CurrentAcceleration;  // it revs freely
}

bool StepEngine(EngineState& state, const EngineConfig& engine, float tcs, const EngineReading& seen, float step) {
  state.TCSMultiplayer = tcs > 0 && state.CurrentAcceleration > 0.1f ? TractionFactor(tcs, seen.Slip) : 1;
  state.CurrentAcceleration *= seen.Health;

  if (state.InCutOff) {
    if (state.CutOffTimer > 0) {
      state.CutOffTimer -= step;
      state.EngineRPM = Lerp(state.EngineRPM, engine.TargetCutOffRPM, engine.RPMEngineToRPMWheelsFast * step);
    } else {
      state.EngineRPM = engine.TargetCutOffRPM;
      state.InCutOff = false;
    }
  }

  EngineReading reading = seen;
  if (state.CurrentAcceleration <= 0) reading.WheelRpm = 0;
  state.EngineLoad = 0;
  if (!state.InCutOff) {
    state.TargetRPM = std::clamp(TargetEngineRpm(state, engine, reading), engine.MinRPM, engine.MaxRPM);
    bool revving = std::abs(state.CurrentAcceleration) > 0.1f && state.TargetRPM > state.EngineRPM;
    float rate = revving ? engine.RPMEngineToRPMWheelsFast : engine.RPMEngineToRPMWheelsSlow;
    state.EngineLoad = std::clamp((state.TargetRPM - state.EngineRPM) / 300, -1.f, 1.f) * state.CurrentAcceleration;
    state.EngineRPM = Lerp(state.EngineRPM, state.TargetRPM, rate * step);
  }

  bool cut = state.EngineRPM >= engine.CutOffRPM;
  if (cut) {
    state.InCutOff = true;
    state.CutOffTimer = engine.CutOffTime;
  }

  if (engine.EnableTurbo) {
    float revs = Clamp01(state.EngineRPM / engine.CutOffRPM);
    float target = seen.InChangeGear || state.CurrentAcceleration < 0.2f ? 0 : revs;
    float rate = target > state.CurrentTurbo ? revs * engine.TurboIncreaseSpeed : engine.TurboDecreaseSpeed;
    state.CurrentTurbo = Lerp(state.CurrentTurbo, target, rate * step);
  }
  return cut;
}

float EngineTorque(const EngineState& state, const EngineConfig& engine, float tcs, float speed) {
  float turbo = 1 + state.CurrentTurbo * engine.TurboAdditionalTorque;
  float boost = state.InBoost ? 1 + engine.BoostAdditionalPower : 1;
  float limit = state.InBoost ? engine.BoostSpeedLimitMetersPerSecond() : engine.SpeedLimitMetersPerSecond();
  float fade = limit <= 0 ? 1 : Clamp01((speed - limit) / (limit * 0.5f - limit));
  return engine.MotorTorqueFromRpmCurve(state.EngineRPM * 0.001f) * turbo * boost *
         (tcs > 0 ? state.TCSMultiplayer : 1) * fade;
}

std::vector<float> MakeGearTable(const GearboxConfig& gearbox) {
  std::vector<float> ratios{-gearbox.ReversGearRatio * gearbox.MainRatio, 0};
  for (float ratio : gearbox.GearsRatio) ratios.push_back(ratio * gearbox.MainRatio);
  return ratios;
}

float TorqueOnWheel(float torque, float gearRatio, float engineRpm, float wheelRpm) {
  if (gearRatio == 0 || engineRpm == 0) return torque;
  float matched = engineRpm / gearRatio, margin = std::abs(400 / gearRatio);
  if (wheelRpm * matched < 0) return torque;
  float outrun = std::abs(wheelRpm) / (margin + std::abs(matched));
  return outrun >= 1 ? torque * (1 - outrun) : torque;
}

GearChoice ChooseGear(const EngineConfig& engine, const GearReading& seen) {
  GearChoice choice;
  int gear = seen.Gear, top = int(seen.Ratios.size()) - 2;
  // After a spin the car rolls backwards in a forward gear. Only first gear can turn the wheels forwards again.
  bool against = gear > 0 && seen.WheelRpm < -1;
  // When a car has rolled back, its engine still revs fast while the wheels stand. Second gear couldn't pull it up the
  // slope. A quarter of the usual speed is enough, because lost wheels count as standing ones.
  bool turning = gear <= 0 || seen.WheelRpm * seen.Ratios[size_t(gear) + 1] > engine.RPMToNextGear / 4;
  if (against) {
    gear = 1;
  } else if (!seen.Slipping && seen.Grounded && turning && seen.EngineRPM > engine.RPMToNextGear && gear >= 0 &&
             gear < top) {
    choice.Shift = GearChoice::Up;
    ++gear;
  } else if (gear >= 1 && (gear > 1 || seen.EngineRPM + 10 <= engine.MinRPM)) {
    // Without throttle the engine slows down at any speed. So the wheels tell which gear the driver will need next.
    float rpm = std::max(seen.EngineRPM, seen.WheelRpm * seen.Ratios[size_t(gear) + 1]);
    float rpmBelow = rpm / seen.Ratios[size_t(gear) + 1] * seen.Ratios[size_t(gear)];
    if (engine.RPMToNextGear > rpmBelow + engine.RPMToPrevGearDiff) {
      choice.Shift = GearChoice::Down;
      --gear;
    }
  }
  if (seen.IsCopy) {
    if (gear == 0 && seen.Acceleration > 0) gear = seen.WheelRpm < -1 ? -1 : 1;
  } else if (gear == 0 && seen.Brake > 0) {
    gear = -1;
  } else if (gear == 0 && seen.Acceleration > 0) {
    gear = 1;
  } else if ((gear < 0 && seen.WheelRpm >= 0) || seen.Speed < 1) {
    if (std::abs(seen.Acceleration) <= 0.00001f) gear = 0;
  }
  choice.Gear = gear;
  return choice;
}

WheelBraking BrakeWheel(const BrakeReading& seen, bool driveWheel, float slip) {
  if (seen.InHandBrake) return {.HandBrake = true};
  // Both pedals at low speed: the driven wheels may spin while the others hold the car.
  if (seen.Acceleration > 0 && seen.Brake > 0 && seen.Speed < 5) return {.Pedal = driveWheel ? 0 : seen.Brake};
  if (seen.ABS > 0 && seen.Brake > 0 && slip > 2.8f - 1.2f * seen.ABS) return {.Released = true};
  return {.Pedal = seen.Brake};
}

// Turns the car where a driver with four keys can't: into a slide, round a bend with the hand brake, and out of a spin.
static float HelpYaw(const SteerConfig& steer, const SteerReading& seen, float step) {
  float yaw = seen.YawRate, angle = seen.VelocityAngle;
  float push = seen.Horizontal * Clamp01(seen.Speed / steer.MaxSpeedForMaxAngularHelp) * step;
  float help = 0;
  if (seen.Horizontal * angle >= 0 && std::abs(angle) < 150) {
    float widening = angle < 0 ? yaw : -yaw;
    help = push * steer.DriftResistanceCurve(widening) * Clamp01(std::abs(angle) / 60);
  }
  if (seen.InHandBrake) help += push * steer.HandBrakeAngularHelpCurve(-std::abs(yaw));
  if (steer.DriftLimitAngle > 0 && angle * seen.YawRate < 0) {
    float limit = steer.DriftLimitAngle;
    float grip = Clamp01(step * seen.GroundedShare * 10);
    float keep = Clamp01((std::abs(angle) - limit) / (limit * 0.5f - limit));
    yaw += (yaw * keep - yaw) * grip;
  }
  return help + yaw;
}

float StepSteering(SteerState& state, const SteerConfig& steer, const SteerReading& seen, float step) {
  const float widest = steer.MaxSteerAngle, angle = seen.VelocityAngle;
  float yaw = seen.YawRate, offset = 0;
  bool helping = false;
  if (seen.HasWheelsBurnout) {
    state.BurnoutTargetAngle = MoveTowards(state.BurnoutTargetAngle, seen.Horizontal * steer.BurnoutSteerAngle,
                                           steer.BurnoutSteerSpeed * step);
    float share = steer.BurnoutSteerAngle > 0 ? std::abs(state.BurnoutTargetAngle) / steer.BurnoutSteerAngle : 0;
    yaw = Lerp(yaw, state.BurnoutTargetAngle * step, share);
  } else {
    state.BurnoutTargetAngle = 0;
    helping = std::abs(angle) > 0.001f && std::abs(angle) < steer.MaxVelocityAngleForHelp &&
              seen.Speed > steer.MinSpeedForHelp && seen.Gear >= 1;
    if (helping) {
      if (seen.SteeringWheelGrounded) yaw = HelpYaw(steer, seen, step);
      offset = std::clamp(angle * steer.HelpDriftIntensity, -widest, widest);
    } else if (seen.Speed < steer.MinSpeedForHelp && seen.Acceleration > 0 && seen.Brake > 0) {
      yaw += steer.HandBrakeAngularHelpCurve(std::abs(yaw)) * seen.Horizontal * 5 * step;
    }
  }

  bool forward = seen.Speed >= 1 && std::abs(angle) < 90;
  float counter = forward ? (angle - seen.PrevVelocityAngle) * widest / 90 : 0;
  float limit = forward && steer.EnableSteerLimit ? steer.SteerLimitCurve(seen.Speed) : 1;
  float target = std::clamp(offset + limit * seen.Horizontal * widest, -widest, widest);

  float now = state.CurrentSteerAngle, before = state.PrevSteerAngle;
  bool towardVelocity = (before > now && now > angle) || (before < now && now < angle);
  const engine::Curve& speedCurve =
      helping && !towardVelocity ? steer.SteerChangeSpeedFromVelocity : steer.SteerChangeSpeedToVelocity;
  state.PrevSteerAngle = now;
  now = MoveTowards(now, target, limit * speedCurve(std::abs(angle - now)) * step);
  state.CurrentSteerAngle = std::clamp(now + counter, -widest, widest);
  return yaw;
}

}  // namespace Kiv
