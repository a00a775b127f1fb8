// What cars cost besides drawing: ten full cars that drive and slide about, with damage, sound and effects, and the
// worst frame of heavy crashes.
#include <ctime>

#include "app/data_transfer.h"
#include "engine/audio/clip.h"
#include "engine/render/camera.h"
#include "vehicle/vehicle_sfx.h"
#include "vehicle_sim/testing.h"

using namespace engine;
using namespace Kiv;

namespace {

// Times whole frames of the world in CPU time of the calling thread, so that waiting and the work
// of other threads don't count. Both measurements go the same way: they make the ground and full
// cars, step the world by hand through TimeFrame, and quit it before the next scene is built.
// Driving is reported as an average, crashes by their longest frame. The sounds and the vehicle
// content have to be loaded first, since the cars are made from them.
double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}
double TimeFrame(double seconds) {
  double begun = Milliseconds();
  world.Frame(seconds);
  return Milliseconds() - begun;
}

TestCar MakeFullCar(const char* recipe, const char* physics, const Pose& pose) {
  TestCar car = MakeTestCar(recipe, physics, pose);
  content.New("sounds/car", &car.Object);
  content.New("sounds/hot", &car.Object);
  return car;
}

void MeasureDriving() {
  MakeTestGround();
  constexpr const char* recipes[] = {"saloon", "hatch", "coupe", "estate", "van"};
  std::vector<TestCar> cars;
  // Two rows of five, 14 apart. Cars 0, 3, 6 and 9 get the drift physics, the other six the
  // saloon's.
  for (int i = 0; i < 10; ++i)
    cars.push_back(
        MakeFullCar(recipes[i % 5], i % 3 ? "saloon" : "drift", {{float(i % 5) * 14, 0, float(i / 5) * 14}, {}}));
  // All in sight and hearing, as far as that goes without a picture.
  Drav::DataTransfer::SetSceneMode(Drav::SceneMode::Garage);
  SceneObject& eye = world.Create("camera", &cars[5].Object);
  eye.Tag = "MainCamera";
  eye.Add<Camera>();
  double stepped = 0, still = 0;
  constexpr int Frames = 1500;
  // The 200 rounds below zero warm up: the cars drive, but their times aren't added.
  for (int i = -200; i < Frames; ++i) {
    for (size_t c = 0; c < cars.size(); ++c) {  // bends, hand brakes and standing starts
      // Adding 200 keeps the phase from being negative. It changes every 100 rounds: at i = 100 it
      // is 300 / 100 % 5 = 3, the hand brake without throttle.
      int phase = (i + 200) / 100 % 5;
      cars[c].Keys->Up = phase != 3;
      cars[c].Keys->Steer = phase == 4 ? 0 : phase % 2 ? 1 : -1;
      cars[c].Keys->Space = phase == 3;
    }
    // The long frame holds a physics step and the tiny one next to nothing of it, so their
    // difference is the step's cost: averages of 3 ms and 1 ms would print as 1 ms a frame and 2
    // ms a step.
    double step = TimeFrame(0.02), frame = TimeFrame(1e-7);
    if (i >= 0) stepped += step, still += frame;
  }
  fmt::print("10 cars: {:.3f} ms a frame, and {:.3f} ms a physics step\n", still / Frames, (stepped - still) / Frames);
  world.Quit();
}

void MeasureCrashes() {
  double worst = 0, before = 0;
  for (const char* recipe : {"saloon", "hatch", "coupe", "van"})
    for (float speed : {15.f, 25.f, 40.f}) {
      MakeTestGround();
      SceneObject& wall = world.Create("wall");
      wall.SetPose({0.5f, 1, 12}, Quat::Euler(0, 8, 0));
      wall.Add<BoxCollider>([](BoxCollider& box) { box.Size = {6, 3, 1}; });
      TestCar car = MakeFullCar(recipe, "saloon", {});
      // The car settles before it gets its speed. The first six frames run untimed and count as 0,
      // so that the cost of starting up doesn't pass for an ordinary frame.
      for (int i = 0; i < 50; ++i) before = std::max(before, i > 5 ? TimeFrame(0.02) : (world.Frame(0.02), 0));
      car.Car->RB->SetVelocity({0, 0, speed});
      double longest = 0;
      for (int i = 0; i < 100; ++i) longest = std::max(longest, TimeFrame(0.02));
      fmt::print("{:<8} into a wall at {:>3.0f} km/h: longest frame {:.2f} ms\n", recipe, speed * 3.6f, longest);
      worst = std::max(worst, longest);
      world.Quit();
    }
  fmt::print("longest frame of all crashes {:.2f} ms, without one {:.2f} ms\n", worst, before);
}

}  // namespace

int main() {
  audioClips.Open("content/sounds");
  OpenVehicleContent();
  std::ifstream file("content/vehicles/sounds.json");
  content.AddFile("sounds.json", std::string(std::istreambuf_iterator<char>(file), {}));
  MeasureDriving();
  MeasureCrashes();
}
