/*
 * Turns two places into a list of points along the graph. FindPath picks a node for either place,
 * lets A* search the edges between them in their own direction, and adds the places themselves if
 * asked. A place belongs to the nearer end of its closest edge; if either one is too far from the
 * edges, both fall back to their closest node.
 */
#include "level/navigation/navigation.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "level/navigation/town_nodes.h"

namespace Drav::Gameplay::Navigation {

using engine::Vec3;
using Nodes::NaighborNodeData;

DESCRIBE(NaighborNodeData) { FIELDS(Node, Distance); }
DESCRIBE(NavigationNode) { FIELDS(Naighbors); }
DESCRIBE(NavigationManager) { FIELDS(Nodes, MaxDistanceToNode); }

// The share along the way is clamped, so a p beyond an end gives that end. With a at 0, b at 100
// and p at (10, 0, 5) it is 1000 / 10000 = 0.1. When a and b coincide there is no length to divide
// by, and a is the answer.
Vec3 ClosestOnLine(const Vec3& a, const Vec3& b, const Vec3& p) {
  Vec3 way = b - a;
  float square = LengthSquared(way);
  return square > 0 ? a + way * engine::Clamp01(Dot(p - a, way) / square) : a;
}

void NavigationManager::OnStart() {
  if (Nodes.empty()) Nodes = MakeTownNodes(Object());
}

NavigationNode* NavigationManager::FindClosestPointOnEdge(const Vec3& position) const {
  float best = MaxDistanceToNode * MaxDistanceToNode;
  NavigationNode* found = nullptr;
  for (const auto& node : Nodes) {
    Vec3 a = node->Position();
    for (const NaighborNodeData& edge : node->Naighbors) {
      Vec3 b = edge.Node->Position(), closest = ClosestOnLine(a, b, position);
      float distance = LengthSquared(position - closest);
      // The limit itself still counts for the first edge; after that a tie keeps the edge found
      // first.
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
    if (!found || LengthSquared(node->Position() - position) < LengthSquared(found->Position() - position))
      found = node.get();
  return found;
}

namespace {

struct Known {  // the best way to a node so far
  NavigationNode* From = nullptr;
  float Cost = 0, Estimate = 0;
};
using Reached = std::unordered_map<NavigationNode*, Known>;

// The straight line never exceeds the cost that remains, as long as no edge's Distance is set
// below its real length. The first arrival at the target is then the cheapest.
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
      if (closed.contains(node)) continue;
      float cost = known[current].Cost + edge.Distance;
      auto [entry, isNew] = known.try_emplace(node);
      // A cheaper way to a node that is still open replaces its entry; the node is not listed
      // twice.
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
  // The first node would be a detour: with nodes at 0 and 100, going from 40 to 60 is 20 metres,
  // but 60 from the first node.
  if (nodes.size() == 2 && LengthSquared(start - target) < LengthSquared(startNode->Position() - target))
    return {start, target};
  Path path;
  if (addStart) path.push_back(start);
  for (NavigationNode* node : nodes) path.push_back(node->Position());
  // Without a way the target is not added, so the result is the start alone or nothing.
  if (nodes.empty())
    engine::LogWarning("Не удалось найти путь между нодами");
  else if (addTarget && LengthSquared(nodes.back()->Position() - target) >= 1e-10f)
    path.push_back(target);
  return path;
}

}  // namespace Drav::Gameplay::Navigation
