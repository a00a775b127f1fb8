// What a frame of the town costs besides the rasteriser: traffic, people's jobs, HUD, map, ten cars of players that
// drive about, and everything that the picture needs culled and sorted.
#define DOCTEST_CONFIG_IMPLEMENT
#include <ctime>

#include "engine/render/renderer.h"
#include "level/ui/testing.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/car_controller.h"

using namespace engine;
using namespace Drav;
using VehicleManagment::Vehicle;

static double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

int main() {
  doctest::Context context;  // the town is made by the tests' own helper
  context.setAsDefaultForAssertsOutOfTestCases();
  Town town;
  Vehicle& own = *town.Level->SelectedVehicle;
  std::vector<Ref<Vehicle>> cars{&own};
  for (int i = 1; i < 10; ++i) {
    Pose place = own.Object().Pose();
    place.Position += place.Rotation * Vec3{i % 2 ? 3.5f : 0.f, 0.2f, -7.f * float(i / 2 + i % 2)};
    auto& car = *world.Instantiate(own.Object(), place.Position, place.Rotation).Get<Vehicle>();
    car.Initialize(true, true, false);
    cars.push_back(&car);
  }
  std::vector<double> logic, picture;
  Shared<RenderTarget> target = RenderTarget::Create(1280, 720);
  for (int i = 0; i < 1500; ++i) {
    for (auto& car : cars)
      if (car && car->CarController->CurrentSpeed < 12)
        car->CarController->RB->AddForce(car->Object().Forward() * 2500.f);
    double start = Milliseconds();
    world.Frame(1.0 / 60);
    double between = Milliseconds();
    if (Camera* camera = Camera::Main()) renderer.Draw(*camera, *target);
    if (i < 200) continue;
    logic.push_back(between - start);
    picture.push_back(Milliseconds() - between);
  }
  for (auto& [name, times] : {std::pair("logic", &logic), std::pair("picture", &picture)}) {
    std::ranges::sort(*times);
    double sum = 0;
    for (double time : *times) sum += time;
    fmt::print("{}: {:.2f} ms a frame, 1 % take longer than {:.2f} ms\n", name, sum / double(times->size()),
               (*times)[times->size() * 99 / 100]);
  }
}
