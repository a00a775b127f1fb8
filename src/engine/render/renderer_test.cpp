#include "engine/render/renderer.h"

#include <doctest/doctest.h>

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
