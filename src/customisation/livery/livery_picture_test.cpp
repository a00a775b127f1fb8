#include "vehicle/livery_picture.h"

#include <doctest/doctest.h>

#include "engine/render/testing.h"
#include "engine/scene/scene.h"

TEST_CASE("liveries that were tried on leave the graphics card; one that is worn is shared") {
  using namespace engine;
  REQUIRE(StartOffscreen(64, 64));
  auto load = [](const std::string& name, int size) {
    Shared<Texture> texture;
    auto take = [&]() -> Task<void> { texture = co_await Drav::VehicleManagment::LoadLivery(name, size); };
    for (Task<void> taken = take(); !taken.Done();) world.Frame(0);
    return texture;
  };
  const auto liveries = recipes::Recipe::Load("liveries").Members();
  const Shared<Texture> worn = load(liveries[0].first, 256);
  REQUIRE(worn);
  load(liveries[1].first, 256);
  const size_t withOneMore = device.Memory();
  for (auto& [name, recipe] : liveries) CHECK(load(name, 256));
  CHECK(device.Memory() <= withOneMore);
  CHECK(load(liveries[0].first, 256) == worn);
  CHECK(load(liveries[0].first, 128)->Width() == 128);
  CHECK(!load("no such livery", 256));
  world.Quit();
}
