#include "foundation/debug/debug_tools.h"

#include <doctest/doctest.h>

#include "foundation/debug/debug_point.h"

using namespace Drav;
using engine::world;

TEST_CASE("the search finds by exact and partial name, and leaves out children of what it found") {
  engine::SceneObject& street = world.Create("Street");
  for (const char* name : {"Lamp", "lamp post"}) world.Create(name, &street).Add<RigibodyInfo>();
  world.Create("lamp bulb", street.FindChild("Lamp")).Add<RigibodyInfo>();
  auto& search = street.Add<EditorExt>();
  search.nameObject = "lamp";
  search.Search();
  CHECK(search.ObjectsForReplace.empty());
  search.IsPartialMatch = true;
  search.Search();
  CHECK(search.ObjectsForReplace.size() == 2);
  search.nameObject = "rigibody";
  search.searchType = EditorExt::SearchType::constrainsNameComponent;
  search.Search();
  CHECK(search.ObjectsForReplace.size() == 3);
  DebugExt::DrawWireCube({}, {2, 2, 2}, {}, 1);
  CHECK(engine::DebugLines::All.size() == 12);
  engine::DebugLines::All.clear();
  world.Quit();
}

TEST_CASE("a debug point follows the cells under it") {
  engine::LogCapture log;
  world.Create("grid").Add<GridArea>().Setup({0, 0}, {100, 100}, 1, 4);
  auto& point = world.Create("point").Add<Nox::HierarchicalGrid::DebugPoint>();
  point.Object().SetPosition({-40, 0, 0});
  world.Frame(0.2);
  CHECK(point.ActiveCells() == std::vector<uint8_t>{1, 2, 3, 4, 5});
  point.Object().SetPosition({-60, 0, 0});
  point.ForceUpdate();
  CHECK(point.PrimaryCell() == 0);
  CHECK(log.Contains("[DebugPoint] Updated at (-60, 0, 0). Active cells: "));
  world.Quit();
}
