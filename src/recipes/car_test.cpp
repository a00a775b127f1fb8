#include "recipes/car_model.h"

#include <doctest/doctest.h>

#include "engine/render/renderer.h"
#include "engine/render/testing.h"
#include "recipes/materials.h"
#include "recipes/recipe.h"
#include "recipes/spoiler.h"

using namespace engine;
using namespace engine::recipes;

static const char* const CarNames[] = {"saloon",  "estate",    "hatch",      "coupe",  "supercar", "formula",
                                       "classic", "van",       "offroader",  "pickup", "bus",      "anvil",
                                       "goliath", "sandpiper", "shovelnose", "lumen"};

TEST_CASE("all car recipes make whole cars, near and far") {
  REQUIRE(StartOffscreen(1800, 900));
  LoadLooks();
  for (auto [detail, most] : {std::pair(CarDetail::Full, 10500), {CarDetail::Low, 2600}, {CarDetail::Hint, 700}})
    for (const char* name : CarNames) {
      CarShape car = MakeCar(name, detail);
      INFO(name << " " << car.Triangles());
      CHECK(car.Triangles() > most / 20);
      CHECK(car.Triangles() < most);
      CHECK(car.Size.z > 3);
      CHECK(car.Size.x < 3);
      const MeshData& body = car.Parts[0].Mesh;
      CHECK(body.Vertices.size() < body.Indices.size() / 2);  // neighbours share theirs: each costs time and memory
      for (const CarPart& part : car.Parts)
        for (const Vertex& vertex : part.Mesh.Vertices) {
          REQUIRE(std::isfinite(vertex.Position.x + vertex.Normal.x));
          REQUIRE(Length(vertex.Normal) == doctest::Approx(1).epsilon(0.01));
        }
    }
}

TEST_CASE("a car in the scene has panels, wheels, lamps and plates, and shares its meshes") {
  LoadLooks();
  CarModel& car = world.Create("car").Add<CarModel>();
  car.Build("saloon");
  CarModel& other = world.Create("other").Add<CarModel>();
  other.Build("saloon");
  MeshRenderer* bonnet = car.Panel("bonnet");
  REQUIRE(bonnet);
  CHECK(bonnet->Mesh() == other.Panel("bonnet")->Mesh());
  Dent(bonnet->OwnMesh().Edit(), {0, 0.9f, 1.5f}, {0, -0.2f, 0}, 0.8f);
  CHECK(bonnet->Mesh() != other.Panel("bonnet")->Mesh());
  CHECK(car.Panel("front door left"));
  CHECK(car.Panel("front door right"));
  CHECK(car.Wheel(0)->LocalPosition().x > 0.5f);
  CHECK(car.Wheel(3)->LocalPosition().z < -1);
  CHECK(car.FrontPlate()->LocalPosition().z > 2);
  for (const char* material : {"paint", "glass", "white", "red"}) CHECK(!car.Slots(material).empty());
  car.SetPaint({0.9f, 0.1f, 0.1f, 1});
  MaterialSlots paint = car.Slots("paint")[0];
  CHECK(paint.Renderer->GetPropertyBlock(paint.Slots[0]).Get("_Color")->x == 0.9f);
  world.Quit();
}

TEST_CASE("every spoiler reaches down to the lid that carries it") {
  const Recipe spoilers = Recipe::Load("spoilers");
  for (auto& [name, spoiler] : spoilers.Members()) {
    INFO(name);
    CHECK(MakeSpoiler(spoiler).Bounds().Min.y < -0.02f);
  }
}

TEST_CASE("a wrong recipe is refused with its place") {
  Recipe recipe = Recipe::Parse("{\n \"body\": {\"plan\": 3}}", "cars/odd");
  CHECK_THROWS_WITH(recipe["body"]["plan"].Points(), "cars/odd/body/plan (line 2): a list is wanted");
  CHECK_THROWS_AS(MakeCar("no such car"), Fault);
}

TEST_CASE("a car is prepared beside the frames, and those that nobody shows any more leave the graphics card") {
  REQUIRE(StartOffscreen(64, 64));
  LoadLooks();
  renderer.FollowDisplay = true;
  auto prepare = [](const std::string& recipe) {
    for (Task<void> task = CarModel::Prepare(recipe); !task.Done();) world.Frame(0);
  };
  prepare("coupe");
  CarModel& shown = world.Create("car").Add<CarModel>();
  const size_t prepared = device.Memory();
  shown.Build("coupe");
  shown.Panels()[0]->Mesh()->Upload();
  CHECK(device.Memory() == prepared);
  for (const char* other : {"hatch", "van", "saloon", "estate", "pickup", "no such car"}) prepare(other);
  CHECK(CarModel::Prepare("coupe").Done());
  CHECK(CarModel::Prepare("pickup").Done());
  Task<void> again = CarModel::Prepare("hatch");
  CHECK(!again.Done());
  while (!again.Done()) world.Frame(0);
  world.Quit();
}
