/*
 * Ties rigid bodies together with Bullet constraints. Tie works out where the joint sits on both
 * bodies, lets the subclass build the constraint and lists the joint with the physics scene;
 * Release undoes the constraint but keeps the frame for the next Tie. BeforeStep applies the
 * spring of a hinge, and AfterStep compares the load that Bullet reported with the limits and
 * breaks the joint if it is too high. Both do nothing while there is no constraint.
 */
#include "engine/physics/joint.h"

#include "engine/physics/physics_scene.h"

namespace engine {

DESCRIBE(Joint) {
  d.Needs<RigidBody>();
  FIELDS(Connected, Anchor, Axis, ConnectedAnchor, BreakForce, BreakTorque);
}
DESCRIBE(JointSpring) { FIELDS(Force, Damper, Target); }
DESCRIBE(HingeJoint) { FIELDS(UseLimits, UseSpring, MinLimit, MaxLimit, Bounciness, Spring); }
DESCRIBE(ConfigurableJoint) {
  FIELDS(XMotion, YMotion, ZMotion, AngularXMotion, AngularYMotion, AngularZMotion);
  FIELDS(LowAngularXLimit, HighAngularXLimit, AngularYLimit, AngularZLimit, LinearLimit);
}

Joint::Joint() : m_Load(std::make_unique<btJointFeedback>()) {}
Joint::~Joint() = default;

// Forgetting the frame makes Tie take the present placement. OnEnable calls Tie alone and so
// returns to the earlier one.
void Joint::Apply() {
  m_Frame.reset();
  Tie();
}

void Joint::Tie() {
  Release();
  if (!Running()) return;
  RigidBody* own = Get<RigidBody>();
  RigidBody* other = Connected.get();
  // No other body means the world and is fine; a body that is switched off, or tied to itself, is
  // not. The joint then stays untied until the next Apply or OnEnable.
  if (!own || !own->Running() || other == own || (other && !other->Running())) {
    LogWarning("'{}': a joint needs two bodies that are switched on", Object().Name);
    return;
  }
  PhysicsScene& scene = PhysicsScene::Get();
  // Pending collider changes are worked in before the bodies and their centres are read below.
  scene.Flush();
  Pose ownPose = own->Object().Pose(), otherPose = other ? other->Object().Pose() : Pose{};
  Vec3 anchor = ownPose * Anchor;
  Quat turn = ownPose.Rotation * Quat::FromTo(Vec3::Right, Normalized(Axis));
  // Between two bodies the first frame is kept. If the anchor lay at (2, 0, 0) in the other body's
  // space and the own body has moved on while the joint was off, the constraint still pulls it
  // back to (2, 0, 0). A joint to the world takes a new frame each time; there ConnectedAnchor is
  // a world position, as the other pose is the identity.
  if (!m_Frame || !other)
    m_Frame = Inverse(otherPose) * Pose{ConnectedAnchor ? otherPose * *ConnectedAnchor : anchor, turn};
  // Bullet measures from the centre of mass: an anchor at height 1 on a body whose centre is at
  // 0.4 becomes 0.6. The world has no such offset.
  auto toCenter = [](const RigidBody* body, Pose frame) {
    if (body) frame.Position = frame.Position - body->m_Center;
    return frame;
  };
  m_Own = own;
  m_Other = other;
  btRigidBody& otherBody = other ? *other->m_Body : btTypedConstraint::getFixedBody();
  m_Constraint =
      Build(*own->m_Body, otherBody, toCenter(own, Inverse(ownPose) * Pose{anchor, turn}), toCenter(other, *m_Frame));
  m_Constraint->setJointFeedback(m_Load.get());
  // The flag switches off collisions between the two bodies.
  scene.World.addConstraint(m_Constraint.get(), true);
  // Release leaves the joint in the list, so an old entry has to go before the new one is added.
  std::erase_if(scene.Joints, [this](auto& joint) { return joint == this; });
  scene.Joints.push_back(this);
  own->Wake();
  if (other) other->Wake();
}

// The world holds a bare pointer, so the constraint is removed there before it is deleted. Bullet
// also touches both bodies in doing so; they must still exist.
void Joint::Release() {
  if (!m_Constraint) return;
  PhysicsScene::Get().World.removeConstraint(m_Constraint.get());
  m_Constraint.reset();
  m_Own = m_Other = nullptr;
}

bool Joint::Overloaded() const {
  // The hinge passes the own body second, the configurable joint passes it first, so the side has
  // to be looked up.
  bool ownFirst = &m_Constraint->getRigidBodyA() == m_Own->m_Body.get();
  Vec3 force = FromBullet(ownFirst ? m_Load->m_appliedForceBodyA : m_Load->m_appliedForceBodyB);
  Vec3 torque = FromBullet(ownFirst ? m_Load->m_appliedTorqueBodyA : m_Load->m_appliedTorqueBodyB);
  // Bullet's torque is about the centre of mass and includes the leverage of the force. Taking
  // that off leaves the torque at the anchor: 100 N at right angles to an arm of 2 m accounts for
  // 200 N m, which don't count towards BreakTorque.
  Vec3 arm = Object().Pose() * Anchor - m_Own->WorldCenterOfMass();
  return Length(force) > BreakForce || Length(torque - Cross(arm, force)) > BreakTorque;
}

void Joint::AfterStep() {
  // The order matters: without a constraint m_Own is null, and Overloaded needs both.
  if (!m_Constraint || m_Own->Sleeping() || !Overloaded()) return;
  // Released first, so that handlers of OnBreak find the bodies untied. A handler may destroy the
  // joint itself, hence the test for Alive.
  Release();
  OnBreak();
  if (Alive()) world.Destroy(this);
}

std::unique_ptr<btTypedConstraint> HingeJoint::Build(btRigidBody& own, btRigidBody& other, const Pose& ownFrame,
                                                     const Pose& otherFrame) {
  Quat xToZ = Quat::FromTo(Vec3::Forward, Vec3::Right);  // Bullet's hinges turn about z
  auto hinge =
      std::make_unique<btHingeConstraint>(other, own, ToBullet(Pose{otherFrame.Position, otherFrame.Rotation * xToZ}),
                                          ToBullet(Pose{ownFrame.Position, ownFrame.Rotation * xToZ}), true);
  if (UseLimits) hinge->setLimit(MinLimit * DegToRad, MaxLimit * DegToRad, 0.9f, 0.3f, Bounciness);
  return hinge;
}

float HingeJoint::HingeAngle() const {
  auto* hinge = static_cast<btHingeConstraint*>(Constraint());
  return hinge ? hinge->getHingeAngle() * RadToDeg : 0;
}

void HingeJoint::BeforeStep(float seconds) {
  if (!UseSpring || !Constraint()) return;
  Vec3 axis = Normalized(Own()->Object().Rotation() * Axis);
  // The own body is B because Build passes it second. The product below is the spin that one unit
  // of torque about the axis adds per second.
  btRigidBody& own = static_cast<btHingeConstraint*>(Constraint())->getRigidBodyB();
  float inverseInertia = ToBullet(axis).dot(own.getInvInertiaTensorWorld() * ToBullet(axis));
  Vec3 otherSpin = Other() ? Other()->AngularVelocity() : Vec3{};
  float spin = Dot(Own()->AngularVelocity() - otherSpin, axis);
  // In radians, as Spring.Force is per radian. Take Force 100, no damper, a distance of 0.1, steps
  // of 0.02 s and an inverse inertia of 1000: a plain spring would give 10 N m and turn the panel
  // by 4 radians in one step. The divisor is 1 + 2 * 0.02 * 1000 = 41, so the torque is 0.244 and
  // the panel turns by 0.098, just short of the target.
  float distance = (Spring.Target - HingeAngle()) * DegToRad;
  // Solved for the end of the step, so that a stiff spring on a light panel doesn't swing itself up.
  float torque = (Spring.Force * (distance - spin * seconds) - Spring.Damper * spin) /
                 (1 + (Spring.Force * seconds + Spring.Damper) * seconds * inverseInertia);
  if (std::abs(torque) < 1e-4f) return;
  Own()->AddTorque(axis * torque);
  if (Other()) Other()->AddTorque(axis * -torque);
}

void ConfigurableJoint::SetLinearLimit(float limit) {
  LinearLimit = limit;
  auto* joint = static_cast<btGeneric6DofSpring2Constraint*>(Constraint());
  // Without a constraint the stored field is enough, as Build reads it. Otherwise just the limited
  // axes are changed, so that locked and free ones stay as they are.
  if (!joint) return;
  JointMotion motions[] = {XMotion, YMotion, ZMotion};
  for (int i = 0; i < 3; ++i)
    if (motions[i] == JointMotion::Limited) joint->setLimit(i, -limit, limit);
}

std::unique_ptr<btTypedConstraint> ConfigurableJoint::Build(btRigidBody& own, btRigidBody& other, const Pose& ownFrame,
                                                            const Pose& otherFrame) {
  auto joint = std::make_unique<btGeneric6DofSpring2Constraint>(own, other, ToBullet(ownFrame), ToBullet(otherFrame));
  JointMotion motions[] = {XMotion, YMotion, ZMotion, AngularXMotion, AngularYMotion, AngularZMotion};
  float low[] = {-LinearLimit, -LinearLimit, -LinearLimit, LowAngularXLimit, -AngularYLimit, -AngularZLimit};
  float high[] = {LinearLimit, LinearLimit, LinearLimit, HighAngularXLimit, AngularYLimit, AngularZLimit};
  // Bullet counts the three shifts first, in metres, then the three turns, in radians. A lower
  // limit above the upper one means free, and equal limits mean locked.
  for (int i = 0; i < 6; ++i) {
    float unit = i < 3 ? 1 : DegToRad;
    if (motions[i] == JointMotion::Free)
      joint->setLimit(i, 1, -1);
    else if (motions[i] == JointMotion::Locked)
      joint->setLimit(i, 0, 0);
    else
      joint->setLimit(i, low[i] * unit, high[i] * unit);
  }
  return joint;
}

}  // namespace engine
