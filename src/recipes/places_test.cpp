#include <doctest/doctest.h>

#include <fstream>
#include <sstream>

#include "engine/render/camera.h"
#include "engine/render/mesh_renderer.h"
#include "engine/scene/content.h"
#include "recipes/materials.h"
#include "recipes/town.h"

using namespace engine;

TEST_CASE("the places that content describes can be built") {
  recipes::LoadLooks();
  for (const char* file : {"content/world/places.json", "content/world/garage.json"}) {
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    content.AddFile(file, text.str());
  }

  SceneObject* garage = content.New("world/garage");
  REQUIRE(garage);
  MeshRenderer* hall = garage->GetInChildren<MeshRenderer>();
  REQUIRE(hall);
  REQUIRE(hall->Mesh());
  CHECK(hall->Mesh()->Bounds().Size().x > 10);
  CHECK(garage->GetInChildren<Environment>()->Studio > 0.5f);
  CHECK(content.New<Environment>("world/night")->NightLights == 1);
  world.Quit();
  content.Clear();
}
