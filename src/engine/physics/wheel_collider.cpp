#include "engine/physics/wheel_collider.h"

#include "engine/physics/physics_scene.h"

namespace engine {

DESCRIBE(WheelSpring) { FIELDS(Spring, Damper, TargetPosition); }
DESCRIBE(WheelFriction) { FIELDS(ExtremumSlip, ExtremumValue, AsymptoteSlip, AsymptoteValue, Stiffness); }
DESCRIBE(WheelCollider) {
  FIELDS(Center, Radius, SuspensionDistance, Mass, Suspension, ForwardFriction, SidewaysFriction);
}

void WheelCollider::Join() {
  RigidBody* body = Object().GetInParents<RigidBody>();
  if (body == m_Body) return;
  Leave();
  m_Body = body;
  if (!body) return LogWarning("'{}': a wheel needs a rigid body above it", Object().Name);
  body->m_Wheels.push_back(this);
  body->m_WheelsChanged = true;
}

void WheelCollider::Leave() {
  if (m_Body) {
    std::erase(m_Body->m_Wheels, this);
    m_Body->m_WheelsChanged = true;
  }
  m_Body = nullptr;
}

Pose WheelCollider::LocalPose() const {
  Vec3 place = m_Place - Vec3::Up * (SuspensionDistance * (1 - m_Compression));
  return {place, Quat::AngleAxis(SteerAngle, Vec3::Up) * Quat::AngleAxis(m_Angle, Vec3::Right)};
}
Pose WheelCollider::WorldPose() const { return m_Body ? m_Body->Object().Pose() * LocalPose() : Object().Pose(); }

}  // namespace engine
