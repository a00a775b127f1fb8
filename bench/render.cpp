// Processor time of a frame besides the rasteriser: without a window everything is culled, sorted and laid out, and
// only the calls to the graphics card stay out. Ten thousand objects of fifty kinds, then the town with ten cars.
#include <fmt/core.h>

#include <ctime>

#include "engine/core/random.h"
#include "engine/render/renderer.h"
#include "recipes/car_model.h"
#include "recipes/materials.h"
#include "recipes/town.h"

using namespace engine;

// Counts just the time in which the calling thread itself runs, so neither sleep nor other
// programs blur a result; work done on other threads is missing from it as well. Its zero means
// nothing here, so use differences.
static double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

// The camera turns six degrees a frame, so 60 frames make one full turn. The printed counts are
// those of the last frame, at 354 degrees, while the times come from all 60; sorted, times[30] is
// the middle one.
static void Measure(const char* what, Camera& camera) {
  Shared<RenderTarget> target = RenderTarget::Create(1280, 720);
  std::vector<double> times;
  for (int i = 0; i < 60; ++i) {
    camera.Object().SetRotation(Quat::Euler(4, float(i) * 6, 0));
    double start = Milliseconds();
    renderer.Draw(camera, *target);
    times.push_back(Milliseconds() - start);
  }
  std::sort(times.begin(), times.end());
  fmt::print("{}: {} considered, {} drawn in {} groups, {} casters; {:.2f} ms (middle), {:.2f} ms (worst)\n", what,
             renderer.Last.Considered, renderer.Last.Drawn, renderer.Last.Groups, renderer.Last.ShadowCasters,
             times[30], times.back());
}

int main() {
  renderer.FollowDisplay = false;
  recipes::LoadLooks();
  Random dice(3);
  SceneObject& eye = world.Create("camera");
  Camera& camera = eye.Add<Camera>();
  {
    std::vector<Shared<Mesh>> kinds;
    for (int i = 0; i < 50; ++i) {
      MeshData box;
      shapes::Box(box, {-0.5f, 0, -0.5f}, {0.5f, 1 + float(i) * 0.1f, 0.5f});
      kinds.push_back(Mesh::Create(std::move(box)));
    }
    SceneObject& root = world.Create("field");
    for (int i = 0; i < 10000; ++i) {
      SceneObject& object = world.Create("thing", &root);
      object.SetLocalPosition({dice.Range(-400.f, 400.f), 0, dice.Range(-400.f, 400.f)});
      // Objects 0, 50, 100 and so on share the first mesh, so each mesh serves 200 objects.
      object.Add<MeshRenderer>().SetMesh(kinds[size_t(i % 50)]);
    }
    eye.SetPosition({0, 3, 0});
    Measure("field", camera);
    camera.FieldOfView = 170;  // nearly everything is seen
    Measure("field, wide", camera);
    camera.FieldOfView = 60;
    // The field has to go before the town is measured, or its ten thousand objects would weigh on
    // that result too.
    world.Destroy(&root);
    world.Frame(0);
  }
  double start = Milliseconds();
  world.Create("town").Add<Town>().Build("port-merrow");
  fmt::print("town built in {:.0f} ms\n", Milliseconds() - start);
  static constexpr const char* cars[] = {"saloon", "hatch", "coupe", "supercar", "van"};
  for (int i = 0; i < 10; ++i) {
    SceneObject& car = world.Create("car");
    // Two columns six apart, with z from 260 to 341 while the camera stands at 250. With five
    // models, cars i and i + 5 are alike.
    car.SetPosition({340 + float(i % 2) * 6, 0, 260 + float(i) * 9});
    car.Add<CarModel>().Build(cars[i % 5]);
  }
  eye.SetPosition({351, 2, 250});
  Measure("town", camera);
  return 0;
}
