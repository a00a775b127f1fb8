#include "example/shop_sign.h"

#include <doctest/doctest.h>

#include "engine/scene/content.h"
#include "testing/page_example.h"

using namespace engine;
using example::ShopSign;

TEST_CASE("a blinking sign opens late, tells its visitors, and stops with its object") {
  content.AddFile("docs/component.md", PageExample("docs/component.md"));
  content.Check();
  REQUIRE(content.Problems().empty());

  SceneObject* row = content.New("row of shops");
  auto signs = row->GetAllInChildren<ShopSign>();
  SceneObject* lamp = signs[0]->Object().FirstChild();
  int visits = 0;
  signs[1]->OnVisited.Add(signs[0], [&](int count) { visits = count; });  // ends with signs[0]

  world.Frame(0.3);
  CHECK(!signs[0]->Open());
  for (int i = 0; i < 3; ++i) world.Frame(0.3);
  CHECK(lamp->Active());
  CHECK(visits == 1);
  for (int i = 0; i < 2; ++i) world.Frame(0.3);
  CHECK(!lamp->Active());

  world.Destroy(&signs[0]->Object());
  signs[1]->Visit();
  CHECK(visits == 1);
  world.Quit();  // leaves nothing to the next test
  content.Clear();
}
