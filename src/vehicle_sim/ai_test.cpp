#include <doctest/doctest.h>

#include "foundation/layers.h"
#include "vehicle_sim/ai_drivers.h"
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/testing.h"

using namespace engine;
using namespace Kiv;

namespace {

// A lap with straights, a wide bend, a hairpin and an S.
constexpr Vec2 RouteCorners[] = {{0, 0},     {0, 60},  {0, 120},  {15, 155}, {50, 170},  {85, 155},
                                 {100, 120}, {92, 85}, {105, 50}, {130, 20}, {125, -20}, {95, -40},
                                 {75, -15},  {60, 0},  {45, -20}, {35, -50}, {12, -45}};

AIPath& MakeRoute() {
  return world.Create("route").Add<AIPath>([](AIPath& path) {
    for (Vec2 at : RouteCorners) {
      WaypointData& point = path.Waypoints.emplace_back();
      point.Place = {at.x, 0, at.y};
      point.SpeedLimit = 30;
      point.OvertakeZoneLeft = point.OvertakeZoneRight = 3.5f;
    }
  });
}

struct Racer {
  const char* Name;
  TestCar Car;
  float Distance = 0, Longest = 0, Still = 0;  // metres driven, longest and current stop in seconds
  float Aside = 0;                             // metres off the route, the mean
};

template <class T> Racer Enter(const char* config, const char* recipe, const char* physics, const Pose& pose) {
  Racer racer{config, MakeTestCar(recipe, physics, pose)};
  racer.Car.Object.Add<T>([&](T& driver) { driver.AIConfigAsset = content.Find<BaseAIConfigAsset>(config); });
  return racer;
}

}  // namespace

TEST_CASE("AI drivers lap a route past a broken-down car, and none stays stuck") {
  MakeTestGround();
  AIPath& route = MakeRoute();
  TestCar wreck = MakeTestCar("van", "saloon", {{0.5f, 0, 90}, Quat::Euler(0, 20, 0)});
  wreck.Car->ParkingBrake = true;
  std::vector<Racer> racers;
  racers.push_back(Enter<RaceAIControl>("drivers/race", "hatch", "hatch", {{0, 0, 20}, {}}));
  racers.push_back(Enter<RaceAIControl>("drivers/race", "saloon", "saloon", {{0, 0, 10}, {}}));
  racers.push_back(Enter<RaceAIControl>("drivers/race", "coupe", "saloon", {{0, 0, 0}, {}}));
  racers.push_back(Enter<DriftAIControl>("drivers/drift", "coupe", "drift", {{0, 0, -12}, {}}));
  racers.push_back(Enter<PursuitAIControl>("drivers/pursuit", "saloon", "hatch", {{0, 0, -30}, {}}));
  racers.back().Car.Object.Get<PursuitAIControl>()->TargetRB = racers[0].Car.Car->RB;
  // The pursuer passes through other cars. Otherwise it could hold the racer off the route for good.
  OtherExtentions::SetLayerRecursively(racers.back().Car.Object, Drav::Layers::PassiveCar);

  constexpr float Time = 240;
  for (float time = 0; time < Time; time += 0.02f) {
    world.Frame(0.02);
    for (Racer& racer : racers) {
      racer.Distance += racer.Car.Car->CurrentSpeed * 0.02f;
      auto* pursuer = racer.Car.Object.Get<PursuitAIControl>();
      bool waits = pursuer && !pursuer->InPursuit;
      racer.Still = racer.Car.Car->CurrentSpeed < 1 && !waits ? racer.Still + 0.02f : 0;
      racer.Longest = std::max(racer.Longest, racer.Still);
      if (auto* driver = racer.Car.Object.Get<PositioningAIControl>())
        racer.Aside += Distance(driver->ProgressPoint.Position, racer.Car.Object.Position()) / (Time / 0.02f);
    }
  }
  fmt::print("{:<18}{:>8}{:>10}{:>16}{:>10}\n", "driver", "laps", "mean km/h", "longest stop s", "off m");
  for (Racer& racer : racers) {
    auto* driver = racer.Car.Object.Get<PositioningAIControl>();
    float laps = (driver ? driver->ProgressDistance : racer.Distance) / route.Length();
    fmt::print("{:<18}{:>8.1f}{:>10.0f}{:>16.1f}{:>10.1f}\n", racer.Name, laps, racer.Distance / Time * 3.6f,
               racer.Longest, racer.Aside);
    CHECK(laps > 4);
    CHECK(racer.Longest < 15);
  }
  fmt::print("the lap is {:.0f} m long\n", route.Length());
  world.Quit();
}

TEST_CASE("a driver uses his boost as long as he is in a place that allows it") {
  MakeTestGround();
  world.Create("route").Add<AIPath>([](AIPath& path) {
    path.LoopedPath = false;
    for (float z : {0.f, 100.f, 200.f, 300.f})
      path.Waypoints.emplace_back(WaypointData{.Place = {0, 0, z}, .SpeedLimit = 40});
  });
  for (auto [z, probability] : {std::pair{40.f, 0.f}, {80.f, 1.f}}) {
    SceneObject& place = world.Create("place");
    place.SetPosition({0, 1, z});
    place.Add<BoxCollider>([](BoxCollider& box) {
      box.Size = {10, 4, 20};
      box.SetTrigger(true);
    });
    place.Add<AITrigger>().BoostProbability = probability;
  }
  Racer racer = Enter<RaceAIControl>("drivers/race", "saloon", "saloon", {});
  float first = INFINITY, last = 0;
  for (float time = 0; time < 20; time += 0.02f) {
    world.Frame(0.02);
    if (!racer.Car.Car->InBoost) continue;
    first = std::min(first, racer.Car.Object.Position().z);
    last = racer.Car.Object.Position().z;
  }
  CHECK(first == doctest::Approx(68).epsilon(0.05));  // his bonnet enters first, and his boot leaves last
  CHECK(last == doctest::Approx(92).epsilon(0.05));
  CHECK(racer.Car.Object.Position().z > 250);
  world.Quit();
}
