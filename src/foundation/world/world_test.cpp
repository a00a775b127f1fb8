/*
 * Checks grid queries, damaged stored cells, tracker events, trigger volumes, the filtered ray and
 * contact relaying against a running world. The world is shared by all the cases, so each one ends
 * its world with Quit() before the next begins. Event order is checked by letting listeners append
 * to a string and comparing the whole text, which also exposes events that are missing or told
 * twice.
 */
#include <doctest/doctest.h>

#include "engine/types/document.h"
#include "foundation/world/grid_area.h"
#include "foundation/world/physic_trigger.h"

using namespace Drav;
using engine::LogCapture;
using engine::world;
using Cells = std::vector<uint8_t>;

TEST_CASE("the grid finds the cell under a point, and the cells near it") {
  LogCapture log;
  auto& grid = world.Create("grid").Add<GridArea>();
  // A fresh area has 0 rows and so no cells; the query must cope with that.
  CHECK(grid.GetActiveCells({}).empty());
  grid.Setup({0, 0}, {100, 100}, 4, 4);
  CHECK(grid.CellCount() == 17);
  // The corner is at -50 and a leaf is 25 wide, so -49 falls into column 0, row 0, the first leaf
  // after the root. The height of 3 lies outside the cells' boxes and must not matter.
  CHECK(grid.GetActiveCells({-49, 3, -49}) == Cells{2});
  CHECK(grid.GetActiveCells({-49, 3, -49}, true) == Cells{1, 2});
  CHECK(grid.GetActiveCells({51, 0, 0}).empty());
  // The point is the centre of an inner leaf. Its eight neighbours are 12.5 or about 17.7 away,
  // within the radius of 25, and the next ring is 37.5 away. A multiplier of 0.4 gives a radius of
  // 10, which reaches none.
  CHECK(grid.GetActiveCells({-12.5f, 0, -12.5f}, false, true).size() == 9);
  CHECK(grid.GetActiveCells({-12.5f, 0, -12.5f}, false, true, 0.4f).size() == 1);
  // At x = 50 the point still counts as inside the root, but its column is 100 / 25 = 4, one past
  // the last. That path warns, whereas a point outside the root does not.
  int warnings = log.Count(engine::LogLevel::Warning);
  CHECK(grid.GetActiveCells({50, 0, 0}).empty());  // on the upper border
  CHECK(log.Count(engine::LogLevel::Warning) == warnings + 1);

  grid.Setup({10, 20}, {60, 30}, 2, 3);
  // Probes x at the leaves' centres, -10, 10 and 30, and z at 12 and 27, which lie in the rows
  // starting at 5 and 20. The ids run from 2 to 7.
  for (int row = 0; row < 2; ++row)
    for (int column = 0; column < 3; ++column)
      CHECK(grid.GetActiveCells({-10.f + 20 * column, 0, 12.f + 15 * row}) == Cells{uint8_t(2 + row * 3 + column)});
  CHECK(!grid.GetCell(9));
  grid.SubdivisionCount(5);
  CHECK(grid.SubdivisionCount() == 1);
  grid.Setup({0, 0}, {100, 100}, 16, 16);
  CHECK(log.Contains("16 x 16 cells"));
  CHECK(grid.CellCount() == 7);  // the good ones stay
  world.Quit();
}

TEST_CASE("stored cells that are damaged end a query with a message") {
  LogCapture log;
  // Loads a 1 x 1 grid whose root is intact and whose only leaf is the given text. The root leaves
  // isLeaf at false, so the query goes on to that leaf.
  auto query = [](const char* leaf) {
    auto& grid = world.Create("grid").Add<GridArea>();
    engine::FieldReader reader("grid", {}, true);
    REQUIRE(reader.ReadRecord(
        &grid, GridArea::StaticType(),
        *engine::ParseJson(fmt::format(
            R"({{ "subdivisions": [[1, 1]], "bakedCells": [ {{ "id": 1, "min": [0, -1, 0], "max": [9, 1, 9] }}, {} ] }})",
            leaf))));
    Cells cells = grid.GetActiveCells({5, 0, 5});
    world.Quit();
    return cells;
  };
  // The size of 9 puts the point into column 0, row 0, but the box ends at 1, so the final check
  // against the box fails.
  CHECK(query(R"({ "id": 2, "parentId": 1, "size": [9, 1, 9], "max": [1, 1, 1] })").empty());
  CHECK(log.Contains("Cell at index 0 doesn't contain position (5, 0, 5)"));
  // Here the box fits, but the leaf names itself as its parent, and only the step limit ends the
  // walk.
  query(R"({ "id": 2, "parentId": 2, "size": [9, 1, 9], "max": [9, 1, 9] })");
  CHECK(log.Contains("Unable to find parent cell for cell ID: 2 after 10 iterations."));
}

TEST_CASE("a tracker tells what it leaves, then what it enters") {
  LogCapture log;
  auto& grid = world.Create("grid").Add<GridArea>();
  grid.Setup({0, 0}, {100, 100}, 4, 4);
  engine::SceneObject& car = world.Create("car");
  car.SetPosition({-40, 0, -40});
  auto& tracker = car.Add<Nox::HierarchicalGrid::BaseGridTracker>();
  std::string told;
  tracker.OnCellExited.Add([&](int cell) { told += "-" + std::to_string(cell); });
  tracker.OnCellEntered.Add([&](int cell) { told += "+" + std::to_string(cell); });
  tracker.OnCellsChanged.Add([&](const std::set<uint8_t>&) { told += "."; });
  // The listeners are already attached, so the starting cell 2 is heard. The null grid makes the
  // tracker find the one in the scene.
  tracker.Initialize(&car, nullptr);
  car.SetPosition({-20, 0, -40});
  // The car is now at column 30 / 25 = 1, cell 3. The second frame finds the same cells and must
  // add nothing.
  world.Frame(0.2);
  world.Frame(0.2);
  CHECK(told == "+2.-2+3.");
  tracker.ForceUpdate(true);
  CHECK(told == "+2.-2+3.+3.");
  world.Quit();
}

TEST_CASE("volumes see solids, not triggers") {
  auto& place = world.Create("place").Add<PhysicBoxTrigger>();
  int stays = 0;
  place.OnStay.Add([&](std::span<engine::Collider* const> found) { stays += int(found.size()); });
  CHECK(place.CheckAvailable());
  // Four boxes stand at each of z = 0, 1 and 2, all within the volume's half depth of 2.5. All
  // twelve overlap it, but the buffer holds ten, hence the count of 10 below.
  for (int i = 0; i < 12; ++i) {
    engine::SceneObject& box = world.Create("box");
    box.SetPosition({0, 1, float(i % 3)});
    box.Add<engine::BoxCollider>();
  }
  CHECK(!place.CheckAvailable());
  CHECK(stays == 10);
  auto& ball = world.Create("ball").Add<SpherePhysicTrigger>();
  // With its centre at 4 and a radius of 1 the ball reaches down to 3, above the boxes; a radius
  // of 3 reaches down to 1 and touches them.
  ball.Height = 4;
  CHECK(ball.CheckAvailable());
  ball.Radius = 3;
  CHECK(!ball.CheckAvailable());
  engine::RayHit hit;
  auto first = world.FindFirst<engine::BoxCollider>();
  CHECK(ColliderExtensions::GetVolume(*first) == doctest::Approx(1).epsilon(0.2));
  CHECK(RaycastWithIgnoreList({0, 1, -5}, {0, 0, 1}, hit, 20, engine::AllLayers, {first}));
  CHECK(hit.Collider != first);
  world.Quit();
}

TEST_CASE("contacts are passed on until they are ignored") {
  engine::SceneObject& zone = world.Create("zone");
  auto& collider = zone.Add<engine::BoxCollider>([](auto& box) { box.Size = {4, 4, 4}; });
  collider.SetTrigger(true);
  auto& events = zone.Add<ColliderEvents>();
  std::string told;
  events.OnTriggerEnterEvent.Add([&](engine::Collider&) { told += "trigger "; });
  events.OnEnterEvent.Add([&](engine::Collider&) { told += "enter "; });
  events.OnExitEvent.Add([&](engine::Collider&) { told += "exit "; });
  engine::SceneObject& car = world.Create("car");
  car.Add<engine::BoxCollider>();
  auto& body = car.Add<engine::RigidBody>();
  body.SetGravity(false);
  for (int i = 0; i < 3; ++i) world.Frame(0.02);
  CHECK(told == "trigger enter ");
  // The car's jump out of the zone would add "exit" to the text if contacts were still passed on.
  events.SetIgnoreContacts(true);
  car.SetPosition({50, 0, 0});
  for (int i = 0; i < 3; ++i) world.Frame(0.02);
  CHECK(told == "trigger enter ");
  world.Quit();
}

TEST_CASE("collisions are those of one collider: not of its body's others, and also without a body") {
  std::string told;
  auto box = [&](const char* name, engine::Vec3 at, engine::SceneObject* parent) -> engine::SceneObject& {
    engine::SceneObject& object = world.Create(name, parent);
    object.SetLocalPosition(at);
    object.Add<engine::BoxCollider>();
    auto& events = object.Add<ColliderEvents>();
    // The inner function outlives this call, so it copies the two pointers to literals and refers
    // only to the string of the test case.
    auto tell = [&told, name](const char* what) {
      return
          [&told, name, what](const engine::Collision& hit) { told += name + (what + hit.Other->Object().Name) + " "; };
    };
    events.OnCollisionEnterEvent.Add(tell("+"));
    events.OnCollisionExitEvent.Add(tell("-"));
    return object;
  };
  box("floor", {}, nullptr);
  engine::SceneObject& cart = world.Create("cart");
  cart.SetPosition({0, 1.2f, 0});
  cart.Add<engine::RigidBody>();
  box("foot", {}, &cart);
  // The roof shares the cart's body but stays above the floor, so any word from it would mean that
  // contacts are told per body.
  box("roof", {0, 1, 0}, &cart);
  for (int i = 0; i < 30; ++i) world.Frame(0.02);
  // Either side may be told first, but each exactly once, even while the cart rests on the floor.
  // The extra parentheses are needed because doctest can't take || apart inside CHECK.
  CHECK((told == "floor+foot foot+floor " || told == "foot+floor floor+foot "));
  told.clear();
  cart.SetPosition({0, 50, 0});
  for (int i = 0; i < 3; ++i) world.Frame(0.02);
  CHECK((told == "floor-foot foot-floor " || told == "foot-floor floor-foot "));
  world.Quit();
}
