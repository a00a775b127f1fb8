#pragma once
// The streets of a plan as a graph, for tests that measure ways. The game finds its own in level/navigation.
#include "recipes/town_plan.h"

namespace engine::recipes {

class RoadGraph {
 public:
  struct Node {
    Vec2 At;
    float Height = 0;
    size_t Street = 0;            // of the plan
    std::vector<int> Neighbours;  // both ways
  };

  explicit RoadGraph(const TownPlan& plan);
  const std::vector<Node>& Nodes() const { return m_Nodes; }
  int Closest(const Vec2& place) const;            // -1 in a plan without streets
  std::vector<int> Route(int from, int to) const;  // both included; empty when there is no way

  // A line along the streets through these places, `aside` metres right of the middle, every few metres a point. It
  // ends where it begins if the first and last place are the same.
  std::vector<Vec3> Drive(const std::vector<Vec2>& through, float aside) const;

 private:
  void Link(int a, int b);
  std::vector<Node> m_Nodes;
  std::vector<float> m_Halves;  // half the street's width at each node
};

}  // namespace engine::recipes
