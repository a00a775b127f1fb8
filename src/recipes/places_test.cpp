#include <doctest/doctest.h>

#include <fstream>
#include <sstream>

#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/mesh_renderer.h"
#include "engine/scene/content.h"
#include "recipes/materials.h"
#include "recipes/thing.h"
#include "recipes/town.h"
#include "testing/page_example.h"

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

TEST_CASE("the thing that docs/recipes.md describes stands as high as it says") {
  const auto page = recipes::Recipe::Parse(PageExample("docs/recipes.md"), "docs/recipes.md");
  const recipes::Thing bollard = recipes::MakeThing(page["bollard"]);
  CHECK(bollard.Mesh.Bounds().Max.y == doctest::Approx(0.82));
  CHECK(bollard.Solid.y == 0.9f);
  recipes::LoadLooks();
  for (const MeshData::Slot& slot : bollard.Mesh.Slots) CHECK(KnownMaterial(slot.Material));
}
