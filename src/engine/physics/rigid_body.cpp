#include "engine/physics/rigid_body.h"

#include "engine/physics/physics_scene.h"

namespace engine {

DESCRIBE(RigidBody) {
  d.Order(-20000);  // colliders and joints look for it when they are switched on, and it restores poses for all others
  FIELDS(m_Mass, m_Drag, m_AngularDrag, m_Kinematic, m_UseGravity, m_Interpolate, m_CenterOfMass, m_InertiaBox);
}

RigidBody::RigidBody() : m_Compound(std::make_unique<btCompoundShape>()) {
  m_Body = std::make_unique<btRigidBody>(btRigidBody::btRigidBodyConstructionInfo(1, nullptr, m_Compound.get()));
  m_Body->setUserPointer(this);
  m_Body->setUserIndex(1);
  m_Body->setSleepingThresholds(0.05f, 0.05f);  // the default freezes a car that rolls at walking pace
}
RigidBody::~RigidBody() = default;

void RigidBody::OnCreate() { SetDamping(m_Drag, m_AngularDrag); }

void RigidBody::OnEnable() {
  PhysicsScene& scene = PhysicsScene::Get();
  m_Placed = false;
  scene.AddBody(*this);
  for (Collider* collider : Object().GetAllInChildren<Collider>(false))
    if (collider->Running()) collider->Refresh();
  SetKinematic(m_Kinematic);
}

void RigidBody::OnDisable() {
  PhysicsScene& scene = PhysicsScene::Get();
  auto colliders = m_Colliders;
  for (Collider* collider : colliders) {
    scene.Detach(*collider);
    collider->Refresh();
  }
  scene.RemoveBody(*this);
}

void RigidBody::OnDestroy() {
  for (WheelCollider* wheel : m_Wheels) wheel->m_Body = nullptr;
}

void RigidBody::OnParentChanged() {
  if (Running()) PhysicsScene::Get().BodiesUnsorted = true;
}

void RigidBody::OnPhysicsStep() { PhysicsScene::Get().RestorePoses(); }
void RigidBody::OnUpdate() { PhysicsScene::Get().Interpolate(); }

bool RigidBody::Refuses(const Vec3& value, float speedChange, const char* what) const {
  constexpr float Absurd = 1e5f;  // metres or radians per second
  if (Finite(value) && std::abs(speedChange) < Absurd) return false;
  LogError("'{}' was given an impossible {}: {} {} {}", Object().Name, what, value.x, value.y, value.z);
  return true;
}

void RigidBody::UpdateMass() {
  btVector3 inertia(0, 0, 0);
  float mass = m_Kinematic ? 0 : m_Mass;
  if (mass > 0 && m_InertiaBox.x > 0) {
    Vec3 s = m_InertiaBox * m_InertiaBox;
    inertia = btVector3(s.y + s.z, s.x + s.z, s.x + s.y) * (mass / 12);
  } else if (mass > 0 && m_Compound->getNumChildShapes() > 0) {
    m_Compound->calculateLocalInertia(mass, inertia);
  } else {
    inertia.setValue(mass, mass, mass);
  }
  m_Body->setMassProps(mass, inertia);
  m_Body->updateInertiaTensor();
  m_WheelsChanged = true;
}

void RigidBody::SetMass(float mass) {
  if (Refuses({mass, 0, 0}, 0, "mass") || mass <= 0) return;
  m_Mass = mass;
  UpdateMass();
  if (Running()) m_Body->setGravity(m_UseGravity ? ToBullet(physics.Gravity) : btVector3(0, 0, 0));
}

void RigidBody::SetDamping(float drag, float angularDrag) {
  m_Drag = drag;
  m_AngularDrag = angularDrag;
  // Bullet wants the share that is lost in a second; ours is the rate.
  m_Body->setDamping(1 - std::exp(-std::max(drag, 0.f)), 1 - std::exp(-std::max(angularDrag, 0.f)));
}

Vec3 RigidBody::CenterOfMass() const {
  PhysicsScene::Get().Flush();
  return m_CenterOfMass && m_ShapeChanged ? *m_CenterOfMass : m_Center;
}
void RigidBody::SetCenterOfMass(const Vec3& center) {
  if (m_CenterOfMass && *m_CenterOfMass == center) return;
  m_CenterOfMass = center;
  if (Running()) m_ShapeChanged = PhysicsScene::Get().ShapesChanged = true;
}
void RigidBody::SetInertiaBox(const Vec3& size) {
  m_InertiaBox = size;
  UpdateMass();
}

void RigidBody::EnterTriggersAgain() {
  for (PhysicsScene::Touch& touch : PhysicsScene::Get().Touching)
    if (touch.Trigger && touch.B && touch.B->m_Body == this) touch.Again = true;
}

void RigidBody::SetKinematic(bool kinematic) {
  m_Kinematic = kinematic;
  int flags = m_Body->getCollisionFlags() & ~btCollisionObject::CF_KINEMATIC_OBJECT;
  m_Body->setCollisionFlags(kinematic ? flags | btCollisionObject::CF_KINEMATIC_OBJECT : flags);
  m_Body->forceActivationState(kinematic ? DISABLE_DEACTIVATION : ACTIVE_TAG);
  UpdateMass();
  if (Running()) m_ShapeChanged = PhysicsScene::Get().ShapesChanged = true;  // its pairs must be found anew
}

void RigidBody::SetGravity(bool on) {
  m_UseGravity = on;
  m_Body->setGravity(on ? ToBullet(physics.Gravity) : btVector3(0, 0, 0));
  Wake();
}

void RigidBody::SetFrozen(bool x, bool y, bool z) {
  m_Body->setLinearFactor({x ? 0.f : 1.f, y ? 0.f : 1.f, z ? 0.f : 1.f});
}

Vec3 RigidBody::Velocity() const { return FromBullet(m_Body->getLinearVelocity()); }
Vec3 RigidBody::AngularVelocity() const { return FromBullet(m_Body->getAngularVelocity()); }
void RigidBody::SetVelocity(const Vec3& velocity) {
  if (Refuses(velocity, Length(velocity), "velocity")) return;
  if (Sleeping() && velocity == Vec3{}) return;
  m_Body->setLinearVelocity(ToBullet(velocity));
  Wake();
}
void RigidBody::SetAngularVelocity(const Vec3& velocity) {
  if (Refuses(velocity, Length(velocity), "angular velocity")) return;
  if (Sleeping() && velocity == Vec3{}) return;
  m_Body->setAngularVelocity(ToBullet(velocity));
  Wake();
}
Vec3 RigidBody::VelocityAt(const Vec3& worldPoint) const {
  return Velocity() + Cross(AngularVelocity(), worldPoint - WorldCenterOfMass());
}
Vec3 RigidBody::WorldCenterOfMass() const { return Object().Pose() * m_Center; }

void RigidBody::AddForce(const Vec3& force, ForceMode mode) { AddForceAt(force, WorldCenterOfMass(), mode); }

void RigidBody::AddForceAt(const Vec3& force, const Vec3& worldPoint, ForceMode mode) {
  bool atOnce = mode == ForceMode::Impulse || mode == ForceMode::VelocityChange;
  float mass = mode == ForceMode::Acceleration || mode == ForceMode::VelocityChange ? m_Mass : 1;
  float change = Length(force) * mass / m_Mass * (atOnce ? 1 : loop.Time.FixedStep);
  if (Refuses(force, change, "force") || Refuses(worldPoint, 0, "point of a force") || m_Kinematic) return;
  btVector3 arm = ToBullet(worldPoint - WorldCenterOfMass()), amount = ToBullet(force * mass);
  if (atOnce)
    m_Body->applyImpulse(amount, arm);
  else
    m_Body->applyForce(amount, arm);
  if (change > 0) Wake();
}

void RigidBody::AddTorque(const Vec3& torque, ForceMode mode) {
  bool atOnce = mode == ForceMode::Impulse || mode == ForceMode::VelocityChange;
  btMatrix3x3 inverse = m_Body->getInvInertiaTensorWorld();
  btVector3 amount = ToBullet(torque);
  if (mode == ForceMode::Acceleration || mode == ForceMode::VelocityChange) amount = inverse.inverse() * amount;
  float change = Length(FromBullet(inverse * amount)) * (atOnce ? 1 : loop.Time.FixedStep);
  if (Refuses(torque, change, "torque") || m_Kinematic) return;
  if (atOnce)
    m_Body->applyTorqueImpulse(amount);
  else
    m_Body->applyTorque(amount);
  if (change > 0) Wake();
}

bool RigidBody::Sleeping() const { return m_Body->getActivationState() == ISLAND_SLEEPING; }
void RigidBody::Wake() { m_Body->activate(); }
void RigidBody::Sleep() {
  if (m_Kinematic) return;
  m_Body->setLinearVelocity({0, 0, 0});
  m_Body->setAngularVelocity({0, 0, 0});
  m_Body->forceActivationState(ISLAND_SLEEPING);
}
const std::vector<Collider*>& RigidBody::Colliders() const {
  PhysicsScene::Get().Flush();
  return m_Colliders;
}

}  // namespace engine
