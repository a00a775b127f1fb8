#include "foundation/debug/debug_tools.h"

#include <doctest/doctest.h>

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
