#pragma once
// Finds the way along the streets between two places. The graph has nodes and one-way edges. It is made
// from the town's streets, unless a scene brings its own.
#include <vector>

#include "engine/scene/scene.h"

namespace Drav::Gameplay::Navigation {

// The point between a and b that lies closest to p.
engine::Vec3 ClosestOnLine(const engine::Vec3& a, const engine::Vec3& b, const engine::Vec3& p);

namespace Nodes {

class NavigationNode;

struct NaighborNodeData {
  CLASS(NaighborNodeData, void)
 public:
  engine::Ref<NavigationNode> Node;
  float Distance = 0;  // metres; more than the real length makes routes avoid this edge
  void SetDistance(float distance) { Distance = distance; }
};

class NavigationNode : public engine::Component {
  CLASS(NavigationNode, engine::Component)
 public:
  std::vector<NaighborNodeData> Naighbors;
  engine::Vec3 Position() const { return Object().Position(); }
  void Connect(NavigationNode& to) { Naighbors.push_back({to, engine::Distance(Position(), to.Position())}); }
};

}  // namespace Nodes

using Nodes::NavigationNode;

class NavigationManager : public engine::Component {
  CLASS(NavigationManager, engine::Component)
 public:
  using Path = std::vector<engine::Vec3>;
  std::vector<engine::Ref<NavigationNode>> Nodes;  // by default the town's streets
  float MaxDistanceToNode = 50;                    // from a place to the street that leads there

  // Empty, or only the start, when there is no way.
  Path FindPath(const engine::Vec3& startPosition, const engine::Vec3& targetPosition, bool addStartPosition,
                bool addTargetPosition);

 protected:
  void OnStart() override;

 private:
  NavigationNode* FindClosestPointOnEdge(const engine::Vec3& position) const;
  NavigationNode* FindClosestNode(const engine::Vec3& position) const;
  std::vector<NavigationNode*> AStarPathfinding(NavigationNode& startNode, NavigationNode& targetNode) const;
};

}  // namespace Drav::Gameplay::Navigation
