#include <doctest/doctest.h>

#include "vehicle_sim/testing.h"

using namespace engine;
using namespace Kiv;

TEST_CASE("saloon, hatchback and drift car: figures") {
  fmt::print("{:<10}{:>12}{:>12}{:>12}{:>14}\n", "car", "0-100 s", "top km/h", "100-0 m", "0-100 gears");
  struct {
    const char *Recipe, *Physics;
  } cars[] = {{"saloon", "saloon"}, {"hatch", "hatch"}, {"coupe", "drift"}};
  for (auto& [recipe, physics] : cars) {
    MakeTestGround(20000);
    TestCar test = MakeTestCar(recipe, physics);
    for (int i = 0; i < 50; ++i) world.Frame(0.02);
    float hundred = 0, time = 0;
    int gears = 0;
    test.Keys->Up = true;
    for (; time < 50; time += 0.02f) {
      world.Frame(0.02);
      if (hundred == 0 && test.Car->CurrentSpeed > 100 / 3.6f) hundred = time, gears = test.Car->CurrentGear();
    }
    float top = test.Car->SpeedInHour();
    test.Keys->Up = false;
    test.Keys->Down = true;
    Vec3 start;
    while (test.Car->CurrentSpeed > 1) {
      if (test.Car->CurrentSpeed > 100 / 3.6f) start = test.Object.Position();
      world.Frame(0.02);
    }
    fmt::print("{:<10}{:>12.2f}{:>12.0f}{:>12.1f}{:>14}\n", physics, hundred, top,
               Distance(start, test.Object.Position()), gears);
    CHECK(hundred > 4);
    CHECK(hundred < 10);
    world.Quit();
  }
}
