// Pictures of the places that a player sees first, with a few facts that hold on every rasteriser.
#include <doctest/doctest.h>

#include <fstream>
#include <sstream>

#include "engine/render/renderer.h"
#include "engine/render/testing.h"
#include "engine/scene/content.h"
#include "recipes/car_model.h"
#include "recipes/materials.h"
#include "recipes/plant.h"
#include "recipes/town.h"

using namespace engine;

static Image DrawFrom(const Vec3& eye, const Vec3& aim, const std::string& name) {
  SceneObject& camera = world.Create("camera");
  camera.SetPose(eye, Quat::Look(aim - eye));
  camera.Add<Camera>();
  renderer.DrawFrame();
  Image image = device.Screen().Read();
  SavePng("build/pictures/" + name + ".png", image);
  device.Present();
  world.Destroy(&camera);
  return image;
}
static float Brightness(const Color& color) { return (color.r + color.g + color.b) / 3; }

TEST_CASE("a street by day and by night, and the garage") {
  REQUIRE(StartOffscreen(640, 360));
  renderer.FollowDisplay = false;
  renderer.Quality = RenderQuality::Level(1);
  recipes::LoadLooks("build/cache");
  for (const char* file : {"content/world/places.json", "content/world/garage.json"}) {
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    content.AddFile(file, text.str());
  }

  SceneObject* light = content.New("world/day");
  world.Create("town").Add<Town>().Build("port-merrow");
  SceneObject& own = world.Create("car");
  own.SetPosition({352.5f, 0, 257});
  CarModel& car = own.Add<CarModel>();
  car.Build("coupe");
  car.SetPaint({0.85f, 0.1f, 0.08f, 1});
  Image day = DrawFrom({352, 2.5f, 250}, {352.5f, 1.2f, 258}, "street");
  Color sky = day.Average(300, 10, 40, 20), road = day.Average(300, 325, 40, 25), body = day.Average(300, 215, 40, 12);
  CHECK(sky.b > 0.55f);
  CHECK(Brightness(road) < Brightness(sky) * 0.75f);
  CHECK(std::abs(road.r - road.b) < 0.12f);  // asphalt is grey
  CHECK(body.r > body.b * 1.8f);
  CHECK(renderer.Last.Groups < 900);
  CHECK(device.LastFrame.Triangles < 220000);

  world.Destroy(light);
  content.New("world/night");
  Image night = DrawFrom({352, 2.5f, 250}, {352.5f, 1.2f, 258}, "street-night");
  CHECK(Brightness(night.Average(300, 10, 40, 20)) < 0.4f);
  int windows = 0;  // lit ones
  for (int y = 0; y < 180; ++y)
    for (int x = 0; x < 640; ++x) {
      Color pixel = night.Pixel(x, y);
      windows += pixel.r > 0.75f && pixel.r > pixel.b * 1.2f;
    }
  CHECK(windows > 150);
  world.Quit();

  content.New("world/garage");
  SceneObject& shown = world.Create("car");
  shown.SetRotation(Quat::Euler(0, 145, 0));
  shown.Add<CarModel>().Build("coupe");
  Image garage = DrawFrom({0.6f, 1.9f, -6.6f}, {0, 0.9f, 0}, "garage");
  Color door = garage.Average(330, 70, 30, 10);
  CHECK(door.r > door.b * 1.4f);  // yellow
  CHECK(Brightness(garage.Average(0, 0, 640, 360)) > 0.25f);
  world.Quit();
  content.Clear();
}

TEST_CASE("a plant covers as much of the picture before as after it gets its nearer form") {
  REQUIRE(StartOffscreen(320, 320));
  recipes::LoadLooks("build/cache");
  SceneObject& eye = world.Create("camera");
  eye.SetPosition({0, 3, -40});
  eye.Add<Camera>([](Camera& camera) {
    camera.Clear = ClearMode::Color;
    camera.Background = {0, 0, 0, 1};
    camera.FieldOfView = 14;
  });
  for (const std::string kind : {"tree", "tall", "pine", "bush"}) {
    float covered[2] = {};  // by the near form and by the next one
    for (int level : {0, 1})
      for (int variant : {0, 1, 2}) {
        SceneObject& plant = world.Create(kind);
        plant.Add<MeshRenderer>().SetMesh(Mesh::Create(recipes::MakePlant(kind, variant, level), kind));
        renderer.DrawFrame();
        const Image image = device.Screen().Read();
        device.Present();
        for (int i = 0; i < 320 * 320; ++i) covered[level] += Brightness(image.Pixel(i % 320, i / 320)) > 0.02f;
        world.Destroy(&plant);
      }
    CAPTURE(kind);
    REQUIRE(covered[0] > 1000);
    CHECK(covered[1] / covered[0] == doctest::Approx(1).epsilon(0.1));
  }
  world.Quit();
}
