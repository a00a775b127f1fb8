/*
 * Checks the lanes made from a whole town recipe, and route finding on a graph of five nodes. The
 * lane tests build the same plan, ground and RoadNetwork, then walk the lanes to see that they
 * connect, lie on a road surface and keep clear of what stands in the town. Several limits leave
 * room for exceptions, so a change to the town can tip them as well as a change to the code.
 */
#include <doctest/doctest.h>

#include <map>

#include "engine/math/rotation.h"
#include "level/navigation/navigation.h"
#include "level/navigation/road_network.h"
#include "recipes/layout.h"
#include "recipes/thing.h"

TEST_CASE("streets become a net of lanes that lead everywhere and stay on the road") {
  using namespace engine;
  using namespace Drav::Gameplay::Navigation;
  recipes::TownPlan plan(recipes::Recipe::Load("towns/port-merrow"));
  recipes::Ground ground(plan);
  RoadNetwork net(plan, [&](const Vec2& p) { return ground.Height(p); });
  std::vector<bool> reached(net.Lanes().size());
  std::vector<int> open;
  for (size_t i = 0; open.empty(); ++i)
    if (!net.Lanes()[i].Next.empty()) open.push_back(int(i));
  // Changing to the lane beside counts as a way, not just following Next.
  while (!open.empty()) {
    int lane = open.back();
    open.pop_back();
    if (reached[size_t(lane)]) continue;
    reached[size_t(lane)] = true;
    for (int next : net.Lanes()[size_t(lane)].Next) open.push_back(next);
    for (int beside : {net.Lanes()[size_t(lane)].Left, net.Lanes()[size_t(lane)].Right})
      if (beside >= 0) open.push_back(beside);
  }
  size_t usable = 0, lost = 0, aside = 0, points = 0;
  for (size_t i = 0; i < reached.size(); ++i) {
    const Lane& lane = net.Lanes()[i];
    REQUIRE(!lane.Next.empty());
    ++usable;
    lost += !reached[i];
    for (const Vec3& p : lane.Line) {
      recipes::Surface surface = ground.At({p.x, p.z});
      ++points;
      aside += p.y > -1 && surface != recipes::Surface::Asphalt && surface != recipes::Surface::Cobbles &&
               ground.LineHeight({p.x, p.z}) < 5;  // there is a tunnel below the hill
    }
    REQUIRE(std::isfinite(lane.Length()));
  }
  CHECK(lost < 20);
  CHECK(usable > 250);
  CHECK(aside < points / 100);
  CHECK(net.Lanes().size() > 300);
}

TEST_CASE("the way between two places follows the edges") {
  using namespace engine;
  using namespace Drav::Gameplay::Navigation;
  auto& manager = world.Create("navigation").Add<NavigationManager>();
  // The reference is to the component, not to an entry of Nodes, so it stays good while the vector
  // grows.
  auto add = [&](float x, float z) -> NavigationNode& {
    SceneObject& object = world.Create("node");
    object.SetPosition({x, 0, z});
    manager.Nodes.push_back(object.Add<NavigationNode>());
    return *manager.Nodes.back();
  };
  // A square of 100 metres, driven around in one direction, with a dead end in the north.
  NavigationNode &a = add(0, 0), &b = add(100, 0), &c = add(100, 100), &d = add(0, 100), &end = add(0, 300);
  a.Connect(b);
  b.Connect(c);
  c.Connect(d);
  d.Connect(a);
  end.Connect(d);
  using Path = NavigationManager::Path;
  // The start lies 5 metres from the edge a to b, nearer to a; the target lies on c to d, nearer
  // to c.
  CHECK(manager.FindPath({10, 0, 5}, {90, 0, 100}, false, false) == Path{{0, 0, 0}, {100, 0, 0}, {100, 0, 100}});
  // b to a is against the one direction, so the way goes round by c and d.
  CHECK(manager.FindPath({95, 0, 0}, {4, 0, 0}, true, true) ==
        Path{{95, 0, 0}, {100, 0, 0}, {100, 0, 100}, {0, 0, 100}, {0, 0, 0}, {4, 0, 0}});
  CHECK(manager.FindPath({10, 0, 0}, {20, 0, 0}, false, false) == Path{{10, 0, 0}, {20, 0, 0}});  // near one node
  // end has an edge out but none in; what remains is the added start, not node a.
  CHECK(manager.FindPath({0, 0, 0}, {0, 0, 290}, true, true) == Path{{0, 0, 0}});                 // no edge leads there
  // 400 metres are beyond MaxDistanceToNode, so both places take their closest node, a and b.
  CHECK(manager.FindPath({-400, 0, 0}, {100, 0, 0}, false, false).size() == 2);                   // far from any edge
  d.Naighbors[0].SetDistance(1000);
  d.Connect(end);
  end.Connect(a);
  // d to a now costs 1000, by way of end 200 + 300. The new edge from end to a also passes through
  // the start, but the edge from d is found first and keeps the tie.
  CHECK(manager.FindPath({0, 0, 99}, {1, 0, 0}, false, false).size() == 3);  // the longer way counts less
  manager.Nodes.clear();
  CHECK(manager.FindPath({0, 0, 0}, {9, 0, 0}, true, true).empty());
  world.Quit();
}

TEST_CASE("nothing solid stands in a lane") {
  using namespace engine;
  recipes::TownPlan plan(recipes::Recipe::Load("towns/port-merrow"));
  recipes::Ground ground(plan);
  Drav::Gameplay::Navigation::RoadNetwork net(plan, [&](const Vec2& p) { return ground.Height(p); });
  auto layout = recipes::TownLayout::Read(recipes::Recipe::Load("towns/port-merrow.layout"));
  recipes::Recipe things = recipes::Recipe::Load("things");
  std::map<std::string, Vec3> sizes;
  auto blocks = [&](const recipes::Standing& thing, const Vec3& size) {
    // Turns offsets into the thing's own frame, where its sides run along x and z.
    Quat back = Inverse(Quat::Euler(0, thing.Yaw, 0));
    for (const auto& lane : net.Lanes())
      for (float way = 0; !lane.Next.empty() && way < lane.Length(); way += 1.5f) {
        Vec3 away = lane.At(way) - Vec3{thing.At.x, lane.At(way).y, thing.At.y};
        if (LengthSquared(away) > 150 || ground.LineHeight(thing.At) > lane.At(way).y + 4) continue;  // above a tunnel
        away = back * away;
        // With the margin of 0.8 a parked car blocks within 1.7 metres sideways and 2.95
        // lengthwise.
        if (std::abs(away.x) < size.x / 2 + 0.8f && std::abs(away.z) < size.z / 2 + 0.8f) return true;
      }
    return false;
  };
  int parked = 0;
  for (const recipes::Standing& thing : layout.Things) {
    if (thing.Kind.starts_with("parked ")) {
      parked += blocks(thing, {1.8f, 1.4f, 4.3f});
      continue;
    }
    auto [size, isNew] = sizes.try_emplace(thing.Kind);
    // The model is made once for a kind; later things of that kind use the stored size.
    if (isNew) size->second = recipes::MakeThing(things[thing.Kind]).Solid;
    INFO(thing.Kind << " at " << thing.At.x << ", " << thing.At.y);
    CHECK((size->second.y <= 0 || !blocks(thing, size->second)));
  }
  CHECK(parked <= 4);
  for (const recipes::Standing& plant : layout.Plants) {
    INFO(plant.Kind << " at " << plant.At.x << ", " << plant.At.y);
    CHECK((plant.Kind == "bush" || !blocks(plant, {0.4f, 4, 0.4f})));
  }
}
