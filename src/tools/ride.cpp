// Drives a car over the test ground by script and takes pictures as the player sees them:  ride [recipe] [physics]
#include "driver/camera_controller.h"
#include "driver/player_controller.h"
#include "engine/render/renderer.h"
#include "engine/ui/testing.h"
#include "recipes/town.h"
#include "vehicle_sim/testing.h"

using namespace engine;
using recipes::Place;
using namespace Kiv;

// The order matters: the town is built before its places and heights are asked for, the car is
// made on it, and the rig is then tied to the car. The runs share one world, so each goes on from
// where the last one left the car.
int main(int count, char** arguments) {
  std::string recipe = count > 1 ? arguments[1] : "saloon", physics = count > 2 ? arguments[2] : "saloon";
  GameSettings::SetMobilePlatform(false);
  if (!StartOffscreen(1280, 720)) return 1;
  renderer.Quality = RenderQuality::Level(3);
  ui::LoadInterfaceContent();
  OpenVehicleContent();
  auto overlay = renderer.OnOverlay.Add(&ui::DrawInterface);

  SceneObject& ground = world.Create("town");
  ground.Add<TownGroundEntity>();
  Town& town = ground.Add<Town>();
  town.Build("test-ground");
  content.New("vehicles/grounds");
  auto spawns = town.Places("spawn");
  Pose start;
  // Without a spawn the car starts at the default pose. A place is flat, so its y is the world's
  // z, and the car is set down 0.1 above the ground.
  if (!spawns.empty()) {
    Vec2 at = spawns[0].At;
    start = {{at.x, town.Height({at.x, 0, at.y}) + 0.1f, at.y}, Quat::Euler(0, spawns[0].Yaw, 0)};
  }
  TestCar car = MakeTestCar(recipe, physics, start);
  CameraController::AddCloseCamera = [](SceneObject&) {};  // the game draws the cabin with a camera of its own
  PlayerController* rig = content.New<PlayerController>("player/controller");
  if (!rig) return 1;
  rig->Initialize(car.Car);
  // Assigned after Initialize, so that the script's keys have the last word.
  car.Car->CarControl = car.Keys;  // the script drives, not the keyboard

  int number = 0;
  // Holds the keys for some seconds at 50 steps a second, 75 steps for 1.5 s, then draws and saves
  // a single picture. Keys left out are released.
  auto run = [&](const char* what, float seconds, int steer, bool up, bool down = false, bool hand = false) {
    car.Keys->Steer = steer, car.Keys->Up = up, car.Keys->Down = down, car.Keys->Space = hand;
    for (int i = 0; i < int(seconds * 50); ++i) world.Frame(0.02);
    renderer.DrawFrame();
    SavePng(fmt::format("build/pictures/ride-{}.png", ++number), device.Screen().Read());
    device.Present();
    Vec3 place = car.Object.Position();
    fmt::print("{}: {:<22} at {:.0f} {:.1f} {:.0f}, {:.0f} km/h, gear {}, slide {:.0f}\n", number, what, place.x,
               place.y, place.z, car.Car->SpeedInHour(), car.Car->CurrentGear(), car.Car->VelocityAngle);
  };
  run("standing", 1.5f, 0, false);
  run("full throttle", 4, 0, true);
  run("a bend", 0.8f, 1, true);
  run("hand brake", 0.9f, 1, false, false, true);
  run("going on", 2, 0, true);
  rig->Camera->SetNextCamera();
  run("the near view", 1, 0, true);
  rig->Camera->SetNextCamera();
  run("the driver's seat", 1, 0, true);
  // Round and round in the field, then over the grass.
  rig->Camera->SetNextCamera();
  // The second spawn, so the test ground must have two.
  Place field = town.Places("spawn")[1];
  car.Car->ResetVehicle();
  car.Object.SetPose({{field.At.x, 0.1f, field.At.y}, Quat::Euler(0, field.Yaw, 0)});
  // The car starts already moving, which gives the hand brake some speed to work on after just
  // five steps.
  car.Car->RB->SetVelocity({14, 0, 0});
  run("back in the field", 0.1f, 0, true);
  run("hand brake", 0.7f, 1, true, false, true);
  run("throttle in the bend", 3, 1, true);
  car.Object.SetPose({{210, 0.3f, 300}, Quat::Euler(0, field.Yaw, 0)});
  run("over the grass", 3, 0, true);
  run("bend on the grass", 1, 1, true);
  world.Quit();
}
