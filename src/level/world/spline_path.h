#pragma once
// Curves that vehicles follow. A path samples its curve once, when it is created. Vehicles then read poses from that
// table by t, from 0 at the start to 1 at the end.
#include "engine/math/curve.h"
#include "engine/math/spline.h"
#include "engine/scene/scene.h"

namespace Drav::Gameplay::Environment::SplineTraffic {

// A curve through points in the space of its object.
class SplineContainer : public engine::Component {
  CLASS(SplineContainer, engine::Component)
 public:
  std::vector<engine::Vec3> Points;
  bool Closed = false;
  engine::Spline InWorld() const;
};

class SplinePathCache {
 public:
  SplinePathCache(const SplineContainer* container, float cachePrecision);  // throws std::invalid_argument
  engine::Vec3 EvaluatePosition(float t) const { return EvaluatePose(t).Position; }
  engine::Quat EvaluateRotation(float t) const { return EvaluatePose(t).Rotation; }
  const engine::Pose& EvaluatePose(float t) const;  // of the nearest sample
  engine::Vec3 EvaluatePositionInterpolated(float t) const;
  engine::Quat EvaluateRotationInterpolated(float t) const;
  float GetLength() const { return m_Length; }
  const std::vector<engine::Pose>& PositionCache() const { return m_PositionCache; }

 private:
  float Scaled(float t) const;
  std::vector<engine::Pose> m_PositionCache;
  float m_CachePrecision, m_InversePrecision, m_Length = 0;
};

class SplinePath : public engine::Component {
  CLASS(SplinePath, engine::Component)
 public:
  engine::Vec3 EvaluatePosition(float t) const;
  engine::Vec3 EvaluateTangent(float t) const;  // the direction of travel
  float CalculateLength() const { return m_SplinePathCache ? m_SplinePathCache->GetLength() : 0; }

 protected:
  void OnCreate() override;

 private:
  float m_CachePrecision = 0.005f;
  engine::Ref<SplineContainer> splineContainer;  // by default the object's own
  std::unique_ptr<SplinePathCache> m_SplinePathCache;
};

// Helps to draw curves with the objects of a scene.
// Ready, but no scene has it yet.
class SplineTools : public engine::Component {
  CLASS(SplineTools, engine::Component)
 public:
  void MovePointsToSpline();     // a curve through the points
  void MovePointsToContainer();  // joins the curve to the other one's end
  void ReverseFlow(int indexStart, int indexEnd);

 private:
  engine::Ref<SplineContainer> m_Container, m_ContainerTo;
  std::vector<engine::Ref<engine::SceneObject>> m_Points;
};

}  // namespace Drav::Gameplay::Environment::SplineTraffic
