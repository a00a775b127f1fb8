// Drives a car into things and draws what is left:  crash [recipe] [build/pictures/crash]
// New, after a wall at 60 km/h, after a pole in the side, after a wall from behind, and repaired.
#include <cstring>

#include "engine/input/display.h"
#include "engine/render/renderer.h"
#include "engine/render/testing.h"
#include "vehicle_sim/testing.h"

using namespace engine;
using namespace Kiv;

namespace {

// The box has a collider but no mesh, so it stops the car without hiding damage in the pictures.
// Obstacles stay until the end, which is why each crash has its own place along x: 0, 30 and 60.
void Stand(const Vec3& position, const Vec3& size, float yaw = 0) {
  SceneObject& object = world.Create("obstacle");
  object.SetPose(position, Quat::Euler(0, yaw, 0));
  object.Add<BoxCollider>([&](BoxCollider& box) { box.Size = size; });
}

// The yaw is added to the car's own heading, so a car that spun is still seen from the same side:
// 0 is straight ahead of it, 150 nearly behind. Pitch and roll are left out, so a tilted car looks
// tilted. The camera is destroyed after its picture, because each call makes a new one.
Image Look(const SceneObject& car, float yaw) {
  SceneObject& object = world.Create("camera");
  Vec3 aim = car.Position() + Vec3::Up * 0.6f;
  Vec3 eye = aim + Quat::Euler(0, EulerAngles(car.Rotation()).y + yaw, 0) * Vec3{0, 1.1f, 8.5f};
  object.SetPose(eye, Quat::Look(aim - eye));
  object.Add<Camera>().FieldOfView = 24;
  renderer.DrawFrame();
  Image picture = device.Screen().Read();
  device.Present();
  world.Destroy(&object);
  return picture;
}

// Steps are fixed at 0.02 s, so Run(2) is 100 frames however long they take to compute.
void Run(float seconds) {
  for (int i = 0; i < int(seconds * 50); ++i) world.Frame(0.02);
}

// The wheels must turn as fast as the car moves, or the tyres would drag from the first step.
// Speed over radius is radians per second, and 30 / Pi makes that rpm: 60 km/h is 16.7 m/s, which
// on a wheel of 0.3 m gives about 531 rpm.
void Launch(TestCar& car, const Vec3& velocity) {
  car.Car->RB->SetVelocity(velocity);
  for (auto& wheel : car.Car->Wheels) wheel->Rollcore->SetRpm(Length(velocity) / wheel->Radius() * 30 / Pi);
}

}  // namespace

int main(int count, char** arguments) {
  std::string recipe = count > 1 ? arguments[1] : "saloon", out = count > 2 ? arguments[2] : "build/pictures/crash";
  constexpr int Width = 720, Height = 440;
  if (!StartOffscreen(Width, Height)) return 1;
  renderer.FollowDisplay = false;
  renderer.Quality = RenderQuality::Level(3);
  int stage = 0;
  auto look = [&](const TestCar& car) {
    Image sheet(Width * 2, Height * 2);
    int place = 0;
    for (float yaw : {35.f, -35.f, 80.f, 150.f}) {
      Image picture = Look(car.Object, yaw);
      // Copies row by row, since a row of the sheet is two pictures wide. Place 3 starts at x 720,
      // y 440.
      for (int y = 0; y < Height; ++y)
        std::memcpy(sheet.At(place % 2 * Width, place / 2 * Height + y), picture.At(0, y), Width * 4);
      ++place;
    }
    SavePng(fmt::format("{}-{}.png", out, ++stage), sheet);
  };
  MakeTestGround();
  SceneObject& floor = world.Create("floor");
  floor.SetLocalScale({400, 1, 400});
  floor.Add<MeshRenderer>().SetMesh(FindMesh("plane"));
  TestCar car = MakeTestCar(recipe, "saloon");
  Run(1);
  look(car);
  auto tell = [&](const char* what) {
    int loose = 0, off = 0, dead = 0;
    auto* damage = car.Object.Get<VehicleDamageController>();
    for (auto& panel : damage->DetachableObjects())
      loose += panel && panel->IsLoose(), off += panel && panel->IsDetached();
    for (auto& part : damage->DamageableObjects()) dead += part.DamageableObject && part.DamageableObject->IsDead();
    fmt::print("{:<24}{} panels loose, {} off, {} parts broken\n", what, loose, off, dead);
  };

  // Turned by 8 degrees and set off centre, so that the front is not hit evenly.
  Stand({0.5f, 1, 8}, {4, 2, 1}, 8);
  Launch(car, {0, 0, 60 / 3.6f});
  Run(2);
  tell("wall at 60 km/h:");
  look(car);

  // Only the pose is reset. Damage from the wall stays and adds to what follows. The car faces
  // along z but is launched along x, so the pole meets its side.
  car.Object.SetPose({30, 0, 0}, Quat::Euler(0, 0, 0));
  Stand({34, 1.5f, 0.2f}, {0.4f, 3, 0.4f});
  Launch(car, {45 / 3.6f, 0, 0});
  Run(2);
  tell("pole in the side:");
  look(car);

  car.Object.SetPose({60, 0, 0}, {});
  Stand({60, 1, -8}, {4, 2, 1}, -12);
  Launch(car, {0, 0, -50 / 3.6f});
  Run(2);
  tell("wall from behind:");
  look(car);

  car.Object.Get<VehicleDamageController>()->RestoreCar(true, true, false, false, [] { fmt::print("repaired\n"); });
  Run(4);
  tell("after the repair:");
  look(car);

  world.Quit();
}
