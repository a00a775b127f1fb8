#include "vehicle_sim/ai_path.h"

#include "vehicle_sim/ai_drivers.h"

namespace Kiv {

using namespace engine;

DESCRIBE(WaypointData) {
  FIELDS(Place, OvertakeZoneLeft, OvertakeZoneRight, SpeedLimit);
  FIELD(Point).Optional();
}
DESCRIBE(AIPath) {
  FIELDS(LoopedPath, MaxSpeedLimit, Waypoints);
  FIELD(AIConfigAsset).Optional();
}
DESCRIBE(AITrigger) { FIELD(BoostProbability); }

void AIPath::OnCreate() {
  std::erase_if(AIPaths, [](auto& path) { return !path; });
  if (AIPaths.empty()) FirstPath = this;
  AIPaths.push_back(this);
  CacheGeometry();
}

void AIPath::CacheGeometry() {
  Points.clear();
  Distances.clear();
  m_Length = 0;
  if (Waypoints.size() < 2) return;
  for (WaypointData& waypoint : Waypoints) {
    waypoint.SpeedLimit = std::clamp(waypoint.SpeedLimit, 0.f, MaxSpeedLimit);
    Points.push_back(waypoint.Point ? waypoint.Point->Position() : Object().ToWorld(waypoint.Place));
  }
  float length = 0;
  for (size_t i = 0; i < Points.size(); ++i) {
    Distances.push_back(length);
    length += Distance(Points[i], Points[(i + 1) % Points.size()]);
  }
  if (LoopedPath) {
    Distances.push_back(length);
    Points.push_back(Points.front());
  }
  m_Length = Distances.back();
}

Vec3 AIPath::CatmullRom(const Vec3& p0, const Vec3& p1, const Vec3& p2, const Vec3& p3, float i) {
  return (p1 * 2 + (p2 - p0) * i + (p0 * 2 - p1 * 5 + p2 * 4 - p3) * (i * i) +
          (-p0 + p1 * 3 - p2 * 3 + p3) * (i * i * i)) *
         0.5f;
}

Vec3 AIPath::GetRoutePosition(float dist, float& left, float& right, float& speedLimit) const {
  left = right = speedLimit = 0;
  if (m_Length <= 0) return Points.empty() ? Object().Position() : Points.front();
  int count = int(Waypoints.size());
  dist = LoopedPath ? dist - m_Length * std::floor(dist / m_Length) : std::clamp(dist, 0.f, m_Length);
  int next = int(std::upper_bound(Distances.begin(), Distances.end(), dist) - Distances.begin());
  next = std::clamp(next, 1, int(Distances.size()) - 1);
  auto wrap = [&](int index) { return size_t(((index % count) + count) % count); };
  auto point = [&](int index) {
    return LoopedPath ? Points[wrap(index)] : Points[size_t(std::clamp(index, 0, count - 1))];
  };
  float from = Distances[size_t(next) - 1], to = Distances[size_t(next)];
  float part = InverseLerp(from, to, dist);
  const WaypointData &a = Waypoints[wrap(next - 1)], &b = Waypoints[wrap(next)];
  left = Lerp(a.OvertakeZoneLeft, b.OvertakeZoneLeft, part);
  right = Lerp(a.OvertakeZoneRight, b.OvertakeZoneRight, part);
  speedLimit = Lerp(a.SpeedLimit, b.SpeedLimit, part);
  return CatmullRom(point(next - 2), point(next - 1), point(next), point(next + 1), part);
}

RoutePoint AIPath::GetRoutePoint(float dist) const {
  RoutePoint point;
  point.Position = GetRoutePosition(dist, point.OvertakeZoneLeft, point.OvertakeZoneRight, point.SpeedLimit);
  float left, right, limit;
  point.Direction = Normalized(GetRoutePosition(dist + 0.1f, left, right, limit) - point.Position);
  return point;
}

}  // namespace Kiv
