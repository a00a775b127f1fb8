// How long a player waits: from the start of the program to the first picture of the town.
#include <fmt/core.h>

#include <chrono>

#include "engine/render/renderer.h"
#include "engine/render/testing.h"
#include "recipes/car_model.h"
#include "recipes/materials.h"
#include "recipes/town.h"

using namespace engine;

int main() {
  auto start = std::chrono::steady_clock::now();
  // Times count from the start of main, so the cost of a stage is the difference between its line
  // and the one before.
  auto tell = [&](const char* what) {
    fmt::print("{:6.0f} ms  {}\n",
               std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count(), what);
  };
  if (!StartOffscreen(1280, 720)) return 1;
  tell("graphics");
  recipes::LoadLooks("build/cache");
  tell("materials");
  world.Create("town").Add<Town>().Build("port-merrow");
  tell("town");
  SceneObject& car = world.Create("car");
  car.SetPosition({351, 0, 258});
  car.Add<CarModel>().Build("coupe");
  tell("car");
  SceneObject& eye = world.Create("camera");
  // The eye has the car's x and stands 8 units from it along z, 250 against 258, and 2.4 up.
  eye.SetPosition({351, 2.4f, 250});
  eye.Add<Camera>();
  renderer.DrawFrame();
  // Reading the pixels back needs the finished picture, so the time takes in the drawing itself
  // and not just the handing over of commands.
  device.Screen().Read();
  tell("first picture");
  // What a frame costs on this machine, by quality.
  renderer.FollowDisplay = false;
  for (int level = 0; level < Display::QualityLevels; ++level)
    for (bool software : {false, true}) {
      // Quality is set by hand for each pair of level and `software`, so every level is measured
      // both ways.
      renderer.Quality = RenderQuality::Level(level, software);
      // The best of five frames, each with its picture read back as above.
      double best = 1e9;
      for (int i = 0; i < 5; ++i) {
        auto from = std::chrono::steady_clock::now();
        renderer.DrawFrame();
        device.Screen().Read();
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
      }
      fmt::print("quality {}{}: {:.0f} ms a frame\n", level, software ? " without a graphics card" : "", best);
    }
  renderer.Reset();
  return 0;
}
