#include <doctest/doctest.h>

#include "level/world/crossing.h"
#include "level/world/spline_ai.h"

namespace {

using namespace Drav::Gameplay::Environment::SplineTraffic;
using engine::Vec3;
using engine::world;

SplinePath& StraightPath(float length, float precision = 0.005f) {
  engine::SceneObject& object = world.Create("path");
  object.Add<SplineContainer>([&](SplineContainer& c) { c.Points = {{0, 0, 0}, {0, 0, length / 2}, {0, 0, length}}; });
  return object.Add<SplinePath>();
}
RigibodySplineVehicle& Vehicle(SplinePath& path, float speed) {
  auto& vehicle = world.Create("vehicle").Add<RigibodySplineVehicle>();
  vehicle.SetPath(path, 0, speed);
  return vehicle;
}
void Run(float seconds) {
  for (float passed = 0; passed < seconds - 0.001f; passed += 0.02f) world.Frame(0.02);
}

}  // namespace

TEST_CASE("a path reads the nearest of its samples, or between two") {
  SplinePath& path = StraightPath(100);
  SplinePathCache cache(path.Get<SplineContainer>(), 0.005f);
  CHECK(cache.PositionCache().size() == 201);
  CHECK(cache.EvaluatePosition(0.0125f).z == doctest::Approx(1));  // 2.5 samples: the even one
  CHECK(cache.EvaluatePosition(0.0175f).z == doctest::Approx(2));
  CHECK(cache.EvaluatePositionInterpolated(0.0125f).z == doctest::Approx(1.25));
  CHECK(cache.EvaluatePosition(1.7f).z == doctest::Approx(100));
  CHECK(cache.EvaluatePosition(-0.3f).z == doctest::Approx(0));
  CHECK(cache.EvaluatePosition(NAN).z == doctest::Approx(100));
  CHECK(SplinePathCache(path.Get<SplineContainer>(), 0).PositionCache().size() == 10001);
  CHECK_THROWS_AS(SplinePathCache(nullptr, 1), std::invalid_argument);
  world.Quit();
}

TEST_CASE("vehicles advance as an animation does") {
  SplinePath& path = StraightPath(100);
  CHECK(DrivingState::CalculateDuration(10, 100, EasingMode::EaseIn) == 20);
  RigibodySplineVehicle &once = Vehicle(path, 10), &pingPong = Vehicle(path, 10), &midway = Vehicle(path, 10);
  pingPong.LoopMode = LoopMode::PingPong;
  midway.SetPath(path, 0.25f, 10);
  for (auto* vehicle : {&once, &pingPong, &midway}) {
    vehicle->Move(1);
    vehicle->Drive();
  }
  Run(5);
  CHECK(once.PathProgress == doctest::Approx(0.5).epsilon(0.01));
  CHECK(midway.PathProgress == doctest::Approx(0.75).epsilon(0.01));
  Run(6);
  CHECK(once.PathProgress == 1);
  CHECK(pingPong.PathProgress == doctest::Approx(0.9).epsilon(0.01));
  once.Move(-0.5f);  // back, half as fast
  Run(4);
  CHECK(once.PathProgress == doctest::Approx(0.8).epsilon(0.01));
  CHECK(once.Object().Position().z == doctest::Approx(80).epsilon(0.01));
  world.Quit();
}

TEST_CASE("a script drives a vehicle, waits, and ends") {
  SplinePath& path = StraightPath(100);
  engine::SceneObject& train = world.Create("train");
  auto& vehicle = train.Add<RigibodySplineVehicle>();
  Ai::Instruction drive, wait;
  drive.Container = wait.Container = path;
  drive.MaxSpeed = 50;
  wait.IsWaitable = true;
  wait.StartedProgress = 1;
  wait.Duration = 0.1f;
  auto& script = train.Add<Ai::BaseAi>([&](Ai::BaseAi& ai) { ai.Instructions = {drive, wait}; });
  Run(1.9f);
  CHECK(script.CurrentIndexInstruction == 0);
  CHECK(vehicle.PathProgress > 0.8f);
  Run(0.16f);
  CHECK(script.CurrentIndexInstruction == 1);
  Run(0.2f);
  CHECK(script.CurrentIndexInstruction == -1);
  CHECK(script.IsComplete);
  world.Quit();
}
