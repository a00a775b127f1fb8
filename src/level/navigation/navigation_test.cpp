#include <doctest/doctest.h>

#include "engine/recipes/ground.h"
#include "level/navigation/road_network.h"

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
    if (lane.Next.empty()) continue;  // a ramp stands there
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
