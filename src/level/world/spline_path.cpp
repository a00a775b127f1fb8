#include "level/world/spline_path.h"

#include <algorithm>
#include <stdexcept>

namespace Drav::Gameplay::Environment::SplineTraffic {

using engine::Quat;
using engine::Vec3;

DESCRIBE(SplineContainer) { FIELDS(Points, Closed); }
DESCRIBE(SplinePath) {
  d.Order(60);  // after the components that make curves
  FIELDS(m_CachePrecision);
  FIELD(splineContainer).Optional();
}
DESCRIBE(SplineTools) { FIELDS(m_Container, m_ContainerTo, m_Points); }

engine::Spline SplineContainer::InWorld() const {
  std::vector<Vec3> points;
  for (const Vec3& point : Points) points.push_back(Object().ToWorld(point));
  return engine::Spline(std::move(points), Closed);
}

SplinePathCache::SplinePathCache(const SplineContainer* container, float cachePrecision) {
  if (!container) throw std::invalid_argument("container is missing");
  engine::Spline curve = container->InWorld();
  if (curve.Empty()) throw std::invalid_argument("container: the curve of " + container->Object().Name + " is missing");
  m_CachePrecision = std::clamp(cachePrecision, 0.0001f, 1.f);
  m_InversePrecision = 1 / m_CachePrecision;
  m_Length = curve.Length();
  Vec3 direction;
  size_t size = size_t(std::ceil(m_InversePrecision - 1e-4f)) + 1;
  for (size_t i = 0; i < size; ++i) {
    float t = std::min(m_CachePrecision * float(i), 1.f);
    Vec3 tangent = curve.Tangent(t);
    if (LengthSquared(tangent) >= 0.0001f) direction = Normalized(tangent);
    m_PositionCache.push_back({curve.Position(t), Quat::Look(direction)});
  }
}

float SplinePathCache::Scaled(float t) const {
  if (!(t <= 1)) t = 1;  // also for NaN
  return std::min(std::max(t, 0.f) * m_InversePrecision, float(m_PositionCache.size() - 1));
}
const engine::Pose& SplinePathCache::EvaluatePose(float t) const {
  return m_PositionCache[size_t(std::nearbyint(Scaled(t)))];  // a half goes to the even sample
}
Vec3 SplinePathCache::EvaluatePositionInterpolated(float t) const {
  float s = Scaled(t);
  size_t from = size_t(s), to = std::min(from + 1, m_PositionCache.size() - 1);
  return Lerp(m_PositionCache[from].Position, m_PositionCache[to].Position, s - float(from));
}
Quat SplinePathCache::EvaluateRotationInterpolated(float t) const {
  float s = Scaled(t);
  size_t from = size_t(s), to = std::min(from + 1, m_PositionCache.size() - 1);
  return Slerp(m_PositionCache[from].Rotation, m_PositionCache[to].Rotation, s - float(from));
}

void SplinePath::OnCreate() {
  if (!splineContainer) splineContainer = Get<SplineContainer>();
  m_SplinePathCache = std::make_unique<SplinePathCache>(splineContainer.get(), m_CachePrecision);
}
Vec3 SplinePath::EvaluatePosition(float t) const {
  return m_SplinePathCache ? m_SplinePathCache->EvaluatePositionInterpolated(t) : Object().Position();
}
Vec3 SplinePath::EvaluateTangent(float t) const {
  return m_SplinePathCache ? m_SplinePathCache->EvaluateRotation(t) * Vec3::Forward : Vec3{};
}

void SplineTools::MovePointsToSpline() {
  m_Container->Points.clear();
  for (auto& point : m_Points)
    if (point) m_Container->Points.push_back(m_Container->Object().ToLocal(point->Position()));
}
void SplineTools::MovePointsToContainer() {
  for (const Vec3& point : m_Container->Points) m_ContainerTo->Points.push_back(point);
}
void SplineTools::ReverseFlow(int indexStart, int) {
  std::vector<Vec3> places;
  for (size_t i = size_t(std::max(0, indexStart)); i < m_Points.size(); ++i) places.push_back(m_Points[i]->Position());
  for (size_t i = size_t(std::max(0, indexStart)); i < m_Points.size(); ++i) {
    m_Points[i]->SetPosition(places.back());
    places.pop_back();
  }
}

}  // namespace Drav::Gameplay::Environment::SplineTraffic
