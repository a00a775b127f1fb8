#include "level/navigation/navigation.h"

#include <algorithm>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "engine/physics/physics.h"
#include "level/navigation/town_streets.h"

namespace Drav::Gameplay::Navigation {

using engine::Vec3;
using Nodes::NaighborNodeData;

DESCRIBE(NaighborNodeData) { FIELDS(Node, Distance); }
DESCRIBE(NavigationNode) { FIELDS(Naighbors); }
DESCRIBE(NavigationManager) { FIELDS(Nodes, MaxDistanceToNode); }

Vec3 ClosestOnLine(const Vec3& a, const Vec3& b, const Vec3& p) {
  Vec3 way = b - a;
  float square = LengthSquared(way);
  return square > 0 ? a + way * engine::Clamp01(Dot(p - a, way) / square) : a;
}

static void ConnectBothWays(NavigationNode& a, NavigationNode& b) {
  a.Connect(b);
  b.Connect(a);
}

static bool IsOpenGround(const engine::Town& town, const Vec3& from, const Vec3& to) {
  for (float share = 0; share < 1; share += 0.05f)
    if (town.SurfaceAt(Lerp(from, to, share)) == engine::recipes::Surface::Water) return false;
  return std::ranges::none_of(town.Layout().Houses, [&](const engine::recipes::House& house) {
    Vec3 middle{house.At.x, from.y, house.At.y};
    return Distance(middle, ClosestOnLine(from, to, middle)) < std::max(house.Width, house.Depth) / 2 + 2;
  });
}

// In a yard, where what lies lower than a metre is in no car's way.
constexpr float HalfCar = 1.3f;
constexpr Vec3 CarMiddle{0, HalfCar + 1, 0};
static bool IsFree(const Vec3& place) {
  engine::Collider* found = nullptr;
  return !engine::physics.OverlapSphere(place + CarMiddle, HalfCar, {&found, 1});
}
static bool IsFreeBetween(const Vec3& from, const Vec3& to) {
  engine::RayHit hit;
  return !engine::physics.SphereCast(from + CarMiddle, HalfCar, to - from, Distance(from, to), hit);
}

void NavigationManager::OnStart() {
  if (Nodes.empty()) TakeStreets();
}

void NavigationManager::TakeStreets() {
  TownStreets* streets = TownStreets::Find();
  if (!streets) return;
  const std::vector<NavigationNode*> junctions = TakeRoads(*streets);
  TakeTrails(*streets);
  TakeAreas(*streets, junctions);
}

NavigationNode& NavigationManager::AddNode(const Vec3& place) {
  engine::SceneObject& object = engine::world.Create("node", &Object());
  object.SetPosition(place);
  NavigationNode& node = object.Add<NavigationNode>();
  Nodes.push_back(node);
  return node;
}

// A node at each junction, and as many between as a road's bends need. They stand close on straight roads too: the way
// between two places with the same closest node is a straight line, which mustn't lead round a corner through houses.
std::vector<NavigationNode*> NavigationManager::TakeRoads(TownStreets& streets) {
  const RoadNetwork& net = streets.Roads();
  constexpr float apart = 20;  // metres
  std::vector<NavigationNode*> junctions(net.Junctions().size());
  auto at = [&](int junction, float height) -> NavigationNode& {
    NavigationNode*& node = junctions[size_t(junction)];
    const engine::Vec2& place = net.Junctions()[size_t(junction)].At;
    if (!node) node = &AddNode({place.x, height, place.y});
    return *node;
  };
  for (const Road& road : net.Roads()) {
    NavigationNode* before = &at(road.From, road.Line.front().y);
    auto join = [&](NavigationNode& next) {
      before->Connect(next);
      if (!road.OneWay) next.Connect(*before);
      before = &next;
    };
    size_t last = 0;
    for (size_t i = 1; i + 1 < road.Line.size(); ++i) {
      float strays = 0;
      for (size_t k = last + 1; k <= i; ++k)
        strays =
            std::max(strays, Distance(road.Line[k], ClosestOnLine(road.Line[last], road.Line[i + 1], road.Line[k])));
      if (strays < 0.6f && Distance(road.Line[last], road.Line[i + 1]) < apart) continue;
      join(AddNode(road.Line[i]));
      last = i;
    }
    join(at(road.To, road.Line.back().y));
  }
  return junctions;
}

// A trail hangs on the streets by one open way, so that no route takes it as a short cut.
void NavigationManager::TakeTrails(TownStreets& streets) {
  const engine::Town& town = streets.Town();
  const std::vector<engine::Ref<NavigationNode>> onStreets = Nodes;
  for (const engine::recipes::Street& trail : town.Plan().Streets) {
    if (trail.Surface != "gravel") continue;
    std::vector<NavigationNode*> stops;
    for (size_t i = 0; i < trail.Line.size(); i += 4)
      stops.push_back(&AddNode({trail.Line[i].x, trail.Elevations[i], trail.Line[i].y}));
    for (size_t i = 1; i < stops.size(); ++i) ConnectBothWays(*stops[i - 1], *stops[i]);
    if (Distance(trail.Line.front(), trail.Line.back()) < 1) ConnectBothWays(*stops.front(), *stops.back());
    std::pair<NavigationNode*, NavigationNode*> gate;
    float shortest = 150;
    for (NavigationNode* stop : stops)
      for (const auto& node : onStreets) {
        float length = Distance(stop->Position(), node->Position());
        if (length >= shortest || !IsOpenGround(town, stop->Position(), node->Position())) continue;
        shortest = length;
        gate = {stop, node.get()};
      }
    if (gate.first) ConnectBothWays(*gate.first, *gate.second);
  }
}

// A yard or a field is entered through its gates.
void NavigationManager::TakeAreas(TownStreets& streets, const std::vector<NavigationNode*>& junctions) {
  const engine::Town& town = streets.Town();
  for (const engine::recipes::Area& area : town.Plan().Areas) {
    if (area.Kind != "parking" && area.Kind != "yard") continue;
    auto onGround = [&](float x, float z) { return Vec3{x, town.Height({x, 0, z}), z}; };
    std::vector<NavigationNode*> gates, stops;
    for (NavigationNode* junction : junctions) {
      if (!junction) continue;
      const Vec3 place = junction->Position();
      if (engine::recipes::EdgeDistance(area.Outline, {place.x, place.z}) > -8) gates.push_back(junction);
    }
    for (const engine::recipes::Place& place : town.Plan().Places)
      if (place.Kind != "ramp" && engine::recipes::Inside(area.Outline, place.At))
        stops.push_back(&AddNode(onGround(place.At.x, place.At.y)));
    // The way leads from one free point to the next: across an open field, and past a yard's stacks and sheds.
    const float step = area.Kind == "yard" ? 10 : 20, reach = step * 2.5f;
    const engine::Vec2 low = area.Around().Min(), high = area.Around().Max();
    for (float x = low.x + step / 2; x < high.x; x += step)
      for (float y = low.y + step / 2; y < high.y; y += step)
        if (engine::recipes::Inside(area.Outline, {x, y}) && IsFree(onGround(x, y)))
          stops.push_back(&AddNode(onGround(x, y)));
    stops.insert(stops.end(), gates.begin(), gates.end());
    for (size_t i = 0; i < stops.size(); ++i)
      for (size_t k = 0; k < i; ++k) {
        const Vec3 a = stops[i]->Position(), b = stops[k]->Position();
        if (Distance(a, b) < reach && IsFreeBetween(a, b)) ConnectBothWays(*stops[i], *stops[k]);
      }
  }
}

NavigationNode* NavigationManager::FindClosestPointOnEdge(const Vec3& position) const {
  float best = MaxDistanceToNode * MaxDistanceToNode;
  NavigationNode* found = nullptr;
  for (const auto& node : Nodes) {
    if (!node) continue;
    Vec3 a = node->Position();
    for (const NaighborNodeData& edge : node->Naighbors) {
      if (!edge.Node) continue;
      Vec3 b = edge.Node->Position(), closest = ClosestOnLine(a, b, position);
      float distance = LengthSquared(position - closest);
      if (distance > best || (found && distance == best)) continue;
      best = distance;
      found = LengthSquared(closest - a) <= LengthSquared(closest - b) ? node.get() : edge.Node.get();
    }
  }
  return found;
}

NavigationNode* NavigationManager::FindClosestNode(const Vec3& position) const {
  NavigationNode* found = nullptr;
  for (const auto& node : Nodes)
    if (node && (!found || LengthSquared(node->Position() - position) < LengthSquared(found->Position() - position)))
      found = node.get();
  return found;
}

namespace {

struct Known {  // the best way to a node so far
  NavigationNode* From = nullptr;
  float Cost = 0, Estimate = 0;
};
using Reached = std::unordered_map<NavigationNode*, Known>;

float Heuristic(const NavigationNode& a, const NavigationNode& b) { return Distance(a.Position(), b.Position()); }

std::vector<NavigationNode*> ReconstructPath(const Reached& cameFrom, NavigationNode* current) {
  std::vector<NavigationNode*> path;
  for (; current; current = cameFrom.at(current).From) path.push_back(current);
  std::ranges::reverse(path);
  return path;
}

}  // namespace

std::vector<NavigationNode*> NavigationManager::AStarPathfinding(NavigationNode& startNode,
                                                                 NavigationNode& targetNode) const {
  Reached known{{&startNode, {}}};
  std::unordered_set<NavigationNode*> closed;
  std::vector<NavigationNode*> open{&startNode};  // in the order in which they were found
  while (!open.empty()) {
    auto next = std::ranges::min_element(open, {}, [&](NavigationNode* node) { return known[node].Estimate; });
    NavigationNode* current = *next;
    if (current == &targetNode) return ReconstructPath(known, current);
    open.erase(next);
    closed.insert(current);
    for (const NaighborNodeData& edge : current->Naighbors) {
      NavigationNode* node = edge.Node.get();
      if (!node || closed.contains(node)) continue;
      float cost = known[current].Cost + edge.Distance;
      auto [entry, isNew] = known.try_emplace(node);
      if (!isNew && cost >= entry->second.Cost) continue;
      if (isNew) open.push_back(node);
      entry->second = {current, cost, cost + Heuristic(*node, targetNode)};
    }
  }
  return {};
}

NavigationManager::Path NavigationManager::FindPath(const Vec3& start, const Vec3& target, bool addStart,
                                                    bool addTarget) {
  NavigationNode *startNode = FindClosestPointOnEdge(start), *targetNode = FindClosestPointOnEdge(target);
  if (!startNode || !targetNode) {
    startNode = FindClosestNode(start);
    targetNode = FindClosestNode(target);
  }
  if (!startNode || !targetNode) {
    engine::LogWarning("Не удалось найти навигационные ноды рядом с начальной или конечной точкой");
    return {};
  }
  if (startNode == targetNode) return {start, target};
  std::vector<NavigationNode*> nodes = AStarPathfinding(*startNode, *targetNode);
  if (nodes.size() == 2 && LengthSquared(start - target) < LengthSquared(startNode->Position() - target))
    return {start, target};
  Path path;
  if (addStart) path.push_back(start);
  for (NavigationNode* node : nodes) path.push_back(node->Position());
  if (nodes.empty())
    engine::LogWarning("Не удалось найти путь между нодами");
  else if (addTarget && LengthSquared(nodes.back()->Position() - target) >= 1e-10f)
    path.push_back(target);
  return path;
}

}  // namespace Drav::Gameplay::Navigation
