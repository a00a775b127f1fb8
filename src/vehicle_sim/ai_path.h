#pragma once
// A route for AI drivers: a smooth line through waypoints, with speed limits and room to overtake.
#include "engine/scene/content.h"

namespace Kiv {

class BaseAIConfigAsset;

struct WaypointData {
  CLASS(WaypointData, void)
 public:
  engine::Ref<engine::SceneObject> Point;
  engine::Vec3 Place;  // used when Point is empty; in the route's space
  float OvertakeZoneLeft = 0, OvertakeZoneRight = 0, SpeedLimit = 150;
};

struct RoutePoint {
  engine::Vec3 Position, Direction;
  float OvertakeZoneLeft = 0, OvertakeZoneRight = 0, SpeedLimit = 0;
};

class AIPath : public engine::Component {
  CLASS(AIPath, engine::Component)
 public:
  bool LoopedPath = true;
  float MaxSpeedLimit = 150;
  engine::Ref<BaseAIConfigAsset> AIConfigAsset;
  std::vector<WaypointData> Waypoints;

  static inline std::vector<engine::Ref<AIPath>> AIPaths;
  static inline engine::Ref<AIPath> FirstPath;

  RoutePoint GetRoutePoint(float dist) const;
  engine::Vec3 GetRoutePosition(float dist, float& overtakeZoneLeft, float& overtakeZoneRight, float& speedLimit) const;
  static engine::Vec3 CatmullRom(const engine::Vec3& p0, const engine::Vec3& p1, const engine::Vec3& p2,
                                 const engine::Vec3& p3, float i);
  float Length() const { return m_Length; }
  engine::SceneObject* GetLastPoint() const { return Waypoints.empty() ? nullptr : Waypoints.back().Point.get(); }
  void CacheGeometry();

 protected:
  void OnCreate() override;

 private:
  std::vector<engine::Vec3> Points;
  std::vector<float> Distances;  // along the route to each point; a closed route ends with the way back to the first
  float m_Length = 0;
};

// Stands on a trigger, and lets AI drivers inside it use their boost.
class AITrigger : public engine::Component {
  CLASS(AITrigger, engine::Component)
 public:
  float BoostProbability = 0;
  bool Boost() const { return BoostProbability > 0; }
};

}  // namespace Kiv
