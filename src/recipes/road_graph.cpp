#include "recipes/road_graph.h"

#include <queue>

namespace engine::recipes {

RoadGraph::RoadGraph(const TownPlan& plan) {
  constexpr size_t step = 3;  // points of a street's line from one node to the next
  for (size_t number = 0; number < plan.Streets.size(); ++number) {
    const Street& street = plan.Streets[number];
    if (street.Surface == "gravel") continue;
    size_t last = street.Line.size() - 1;
    for (size_t i = 0;; i = std::min(i + step, last)) {
      m_Nodes.push_back({street.Line[i], street.Elevations[i], number, {}});
      m_Halves.push_back(street.Halves[i]);
      if (i > 0) Link(int(m_Nodes.size()) - 2, int(m_Nodes.size()) - 1);
      if (i == last) break;
    }
  }
  // Streets meet where one ends on another, or where they cross.
  for (int a = 0; a < int(m_Nodes.size()); ++a) {
    bool end = m_Nodes[size_t(a)].Neighbours.size() < 2;
    int closest = -1;
    float nearest = end ? 4 : 7;
    for (int b = 0; b < int(m_Nodes.size()); ++b) {
      if (m_Nodes[size_t(b)].Street == m_Nodes[size_t(a)].Street) continue;
      if (std::abs(m_Nodes[size_t(b)].Height - m_Nodes[size_t(a)].Height) > 3) continue;
      float apart = Distance(m_Nodes[size_t(a)].At, m_Nodes[size_t(b)].At) - (end ? m_Halves[size_t(b)] : 0);
      if (apart < nearest) nearest = apart, closest = b;
    }
    if (closest >= 0) Link(a, closest);
  }
}

void RoadGraph::Link(int a, int b) {
  auto& from = m_Nodes[size_t(a)].Neighbours;
  if (std::find(from.begin(), from.end(), b) != from.end()) return;
  from.push_back(b);
  m_Nodes[size_t(b)].Neighbours.push_back(a);
}

int RoadGraph::Closest(const Vec2& place) const {
  int closest = -1;
  float nearest = INFINITY;
  for (size_t i = 0; i < m_Nodes.size(); ++i)
    if (float distance = Distance(m_Nodes[i].At, place); distance < nearest) nearest = distance, closest = int(i);
  return closest;
}

std::vector<int> RoadGraph::Route(int from, int to) const {
  if (from < 0 || to < 0) return {};
  std::vector<float> ways(m_Nodes.size(), INFINITY);
  std::vector<int> before(m_Nodes.size(), -1);
  std::priority_queue<std::pair<float, int>, std::vector<std::pair<float, int>>, std::greater<>> open;
  auto rest = [&](int node) { return Distance(m_Nodes[size_t(node)].At, m_Nodes[size_t(to)].At); };
  ways[size_t(from)] = 0;
  open.push({rest(from), from});
  while (!open.empty()) {
    int node = open.top().second;
    open.pop();
    if (node == to) break;
    for (int next : m_Nodes[size_t(node)].Neighbours) {
      float way = ways[size_t(node)] + Distance(m_Nodes[size_t(node)].At, m_Nodes[size_t(next)].At);
      if (way >= ways[size_t(next)]) continue;
      ways[size_t(next)] = way;
      before[size_t(next)] = node;
      open.push({way + rest(next), next});
    }
  }
  if (std::isinf(ways[size_t(to)])) return {};
  std::vector<int> route;
  for (int node = to; node >= 0; node = before[size_t(node)]) route.push_back(node);
  return {route.rbegin(), route.rend()};
}

std::vector<Vec3> RoadGraph::Drive(const std::vector<Vec2>& through, float aside) const {
  std::vector<int> nodes;
  for (size_t i = 0; i + 1 < through.size(); ++i) {
    std::vector<int> part = Route(Closest(through[i]), Closest(through[i + 1]));
    if (part.empty()) return {};
    nodes.insert(nodes.end(), part.begin() + (nodes.empty() ? 0 : 1), part.end());
  }
  if (nodes.size() < 2) return {};
  bool closed = nodes.front() == nodes.back();
  size_t count = nodes.size() - (closed ? 1 : 0);
  auto at = [&](size_t i, int shift) -> const Node& {
    int k = int(i) + shift;
    k = closed ? (k + int(count)) % int(count) : std::clamp(k, 0, int(count) - 1);
    return m_Nodes[size_t(nodes[size_t(k)])];
  };
  std::vector<Vec3> line;
  for (size_t i = 0; i < count; ++i) {
    Vec2 along = Normalized(at(i, 1).At - at(i, -1).At);
    Vec2 p = at(i, 0).At + Vec2{along.y, -along.x} * aside;
    line.push_back({p.x, at(i, 0).Height, p.y});
  }
  // Corners of junctions become curves that a car can follow.
  for (int turn = 0; turn < 2; ++turn) {
    std::vector<Vec3> smooth = line;
    for (size_t i = closed ? 0 : 1; i < count - (closed ? 0 : 1); ++i)
      smooth[i] = (line[(i + count - 1) % count] + line[i] * 2 + line[(i + 1) % count]) * 0.25f;
    line = smooth;
  }
  if (closed) line.push_back(line.front());
  return line;
}

}  // namespace engine::recipes
