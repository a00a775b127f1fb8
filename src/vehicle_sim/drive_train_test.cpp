#include <doctest/doctest.h>

#include "vehicle_sim/drive_train.h"

using namespace engine;
using namespace Kiv;

TEST_CASE("gears: one table for reverse, neutral and forward") {
  GearboxConfig gearbox;
  gearbox.MainRatio = 4;
  gearbox.ReversGearRatio = 3;
  gearbox.GearsRatio = {3.5f, 2};
  std::vector<float> ratios = MakeGearTable(gearbox);
  CHECK(ratios == std::vector<float>{-12, 0, 14, 8});

  EngineConfig engine;
  auto choose = [&](int gear, float rpm, float wheelRpm, float acceleration, float brake = 0) {
    GearReading seen{.Gear = gear, .Ratios = ratios, .EngineRPM = rpm, .Acceleration = acceleration, .Brake = brake};
    seen.Speed = 10, seen.WheelRpm = wheelRpm;
    return ChooseGear(engine, seen);
  };
  CHECK(choose(1, engine.RPMToNextGear + 100, 900, 1).Shift == GearChoice::Up);
  CHECK(choose(2, engine.RPMToNextGear + 100, 900, 1).Shift == GearChoice::Stay);  // there is no third
  CHECK(choose(2, engine.MinRPM, 100, 1).Shift == GearChoice::Down);
  CHECK(choose(2, engine.MinRPM, 700, 0).Shift == GearChoice::Stay);  // it coasts fast
  CHECK(choose(0, engine.MinRPM, 0, 1).Gear == 1);
  CHECK(choose(0, engine.MinRPM, 0, 0, 1).Gear == -1);
  // After a spin the car rolls backwards: the revs say nothing about the next gear.
  GearChoice spun = choose(2, engine.RPMToNextGear + 100, -900, 1);
  CHECK(spun.Shift == GearChoice::Stay);
  CHECK(spun.Gear == 1);
}

TEST_CASE("the engine brakes a wheel that turns too fast, but not in neutral or when it is off") {
  CHECK(TorqueOnWheel(100, 0, 3000, 500) == 100);
  CHECK(TorqueOnWheel(100, 10, 0, 500) == 100);
  CHECK(TorqueOnWheel(100, 10, 3000, 300) == 100);   // 300 matches; 340 is the margin
  CHECK(TorqueOnWheel(100, 10, 3000, -300) == 100);  // rolls the other way
  CHECK(TorqueOnWheel(100, 10, 3000, 510) == doctest::Approx(-50));
}

TEST_CASE("stronger anti-lock brakes let go at less slip, and both pedals together spin the drive wheels") {
  BrakeReading seen{.Brake = 1, .Speed = 20, .ABS = 1};
  CHECK_FALSE(BrakeWheel(seen, true, 1.5f).Released);
  CHECK(BrakeWheel(seen, true, 1.7f).Released);
  seen.ABS = 0.5f;
  CHECK_FALSE(BrakeWheel(seen, true, 2.1f).Released);
  seen.ABS = 0;
  CHECK_FALSE(BrakeWheel(seen, true, 9).Released);
  seen = {.Acceleration = 1, .Brake = 1, .Speed = 1};
  CHECK(BrakeWheel(seen, true, 0).Pedal == 0);
  CHECK(BrakeWheel(seen, false, 0).Pedal == 1);
  seen.InHandBrake = true;
  CHECK(BrakeWheel(seen, false, 0).HandBrake);
}

TEST_CASE("the limiter cuts, and the power fades out towards the speed limit") {
  EngineConfig engine;
  EngineState state;
  state.EngineIsOn = true;
  state.EngineRPM = engine.CutOffRPM + 50;
  state.CurrentAcceleration = 1;
  EngineReading seen{.WheelRpm = 5000, .Gear = 1, .GearRatio = 14};
  int cuts = 0;
  for (int i = 0; i < 50; ++i) cuts += StepEngine(state, engine, 0, seen, 0.02f);
  CHECK(cuts > 1);
  CHECK(state.EngineRPM <= engine.MaxRPM);
  engine.MotorTorqueFromRpmCurve = {{0, 1}, {9, 1}};
  engine.SpeedLimitKilometersPerHour = 144;
  for (auto [speed, torque] : {std::pair(20, 1.f), {30, 0.5f}, {40, 0.f}, {60, 0.f}})
    CHECK(EngineTorque(state, engine, 0, float(speed)) == doctest::Approx(torque));
}
