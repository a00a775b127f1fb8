#include "engine/render/renderer.h"

#include <doctest/doctest.h>

#include "engine/render/effects.h"
#include "engine/render/testing.h"

using namespace engine;

TEST_CASE("a small scene has sky, sun, shadow, overrides and see-through things") {
  REQUIRE(StartOffscreen(640, 360));
  SceneObject& eye = world.Create("camera");
  eye.Tag = "MainCamera";
  eye.Add<Camera>();
  eye.SetPose({0, 3, -8}, Quat::Euler(12, 0, 0));
  auto add = [&](const char* mesh, Vec3 place, Vec3 scale, Color color) -> MeshRenderer& {
    SceneObject& object = world.Create(mesh);
    object.SetLocalPosition(place);
    object.SetLocalScale(scale);
    MeshRenderer& renderer = object.Add<MeshRenderer>();
    renderer.SetMesh(FindMesh(mesh));
    PropertyBlock block;
    block.Set("_Color", color);
    renderer.SetPropertyBlock(block);
    return renderer;
  };
  add("plane", {}, {60, 1, 60}, {0.5f, 0.5f, 0.5f, 1});
  add("box", {-2, 1, 0}, {2, 2, 2}, {0.8f, 0.1f, 0.1f, 1});
  MeshRenderer& green = add("ball", {2, 1, 0}, {2, 2, 2}, {0.1f, 0.6f, 0.1f, 1});
  MeshRenderer& behind = add("ball", {2, 1, -30}, {2, 2, 2}, {});
  renderer.DrawFrame();
  Image image = device.Screen().Read();
  SavePng("build/pictures/renderer.png", image);
  Color sky = image.Average(300, 5, 40, 20);
  CHECK(sky.b > 0.5f);
  CHECK(sky.b >= sky.r);
  Color red = image.Average(200, 150, 20, 20), leaf = image.Average(400, 150, 20, 20);
  CHECK(red.r > red.g * 1.5f);
  CHECK(leaf.g > leaf.r * 1.2f);
  CHECK(green.Visible());
  CHECK(!behind.Visible());
  device.Present();
  world.Quit();
}

TEST_CASE("particles, trails and pictures live, age and are drawn") {
  REQUIRE(StartOffscreen(320, 180));
  SceneObject& eye = world.Create("camera");
  eye.Add<Camera>([](Camera& camera) {
    camera.Clear = ClearMode::Color;
    camera.Background = {0, 0, 0, 1};
  });
  eye.SetPosition({0, 0, -5});
  ParticleSystem& smoke = world.Create("smoke").Add<ParticleSystem>([](ParticleSystem& system) {
    system.PlayOnStart = false;
    system.StartLifetime = 0.5f;
  });
  CHECK(!smoke.IsAlive());
  smoke.Emit({.Position = {-1.5f, 0, 0}, .Size = 1.5f, .Lifetime = 1}, 6);
  SceneObject& runner = world.Create("runner");
  TrailRenderer& trail = runner.Add<TrailRenderer>([](TrailRenderer& t) { t.Width = 0.5f; });
  SpriteRenderer& sign = world.Create("sign").Add<SpriteRenderer>();
  sign.Color = {1, 0, 0, 1};
  sign.Object().SetPosition({1.5f, -1, 0});
  for (int i = 0; i < 10; ++i) {
    runner.SetPosition({float(i) * 0.2f, 1, 0});
    world.Frame(0.02);
  }
  CHECK(trail.PointCount() == 10);
  renderer.DrawFrame();
  Image image = device.Screen().Read();
  SavePng("build/pictures/effects.png", image);
  auto at = [&](Vec3 place) {
    Vec3 pixel = Camera::Main()->WorldToScreen(place);
    return image.Pixel(int(pixel.x), 179 - int(pixel.y));
  };
  CHECK(at({-1.5f, 0, 0}).r > 0.1f);
  CHECK(at({1, 1, 0}).r > 0.3f);
  CHECK(at({1.5f, -1, 0}).r > 0.9f);
  CHECK(at({1.5f, -1, 0}).g < 0.1f);
  for (int i = 0; i < 70; ++i) world.Frame(0.02);
  CHECK(smoke.ParticleCount() == 0);
  world.Quit();
}
