#include "vehicle_sim/body_helpers.h"

#include "vehicle_sim/vehicle_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(AerodynamicForce) {
  d.Order(-80);
  FIELDS(MaxForvardForce, MaxUpForce, MaxSpeed);
}
DESCRIBE(SetCOMRB) { FIELD(ComPos); }
DESCRIBE(MoveRB) {
  d.Needs<RigidBody>();
  FIELDS(StartPosition, EndPosition, Speed, UseRBMovePosition);
}

void AerodynamicForce::OnStart() {
  Vehicle = Object().GetInParents<VehicleController>();
  if (Vehicle) return;
  LogError("VehicleController not found");
  world.Destroy(this);
}

void AerodynamicForce::OnPhysicsStep() {
  if (!Vehicle || Vehicle->RB->Sleeping()) return;
  Vec3 force = Object().Rotation() * Vec3{0, MaxUpForce, MaxForvardForce} * Clamp01(Vehicle->CurrentSpeed / MaxSpeed);
  if (!(force == Vec3{})) Vehicle->RB->AddForceAt(force, Object().Position());
}

void SetCOMRB::OnStart() {
  if (RigidBody* body = Get<RigidBody>()) return body->SetCenterOfMass(ComPos);
  LogError("[{}.SetCOMRB] Without Physbody", Object().Name);
  world.Destroy(this);
}

void MoveRB::OnEnable() {
  SceneObject* parent = Object().Parent();
  GlobalStartPosition = parent ? parent->ToWorld(StartPosition) : StartPosition;
  GlobalEndPosition = parent ? parent->ToWorld(EndPosition) : EndPosition;
  Object().SetPosition(GlobalStartPosition);
  TargetPosition = GlobalEndPosition;
  m_ToEnd = true;
  if (UseRBMovePosition) Get<RigidBody>()->SetKinematic(true);  // a kinematic body pushes what is in its way
}

void MoveRB::OnPhysicsStep() {
  Vec3 position = Object().Position();
  if (LengthSquared(TargetPosition - position) < 1e-10f) {
    m_ToEnd = !m_ToEnd;
    TargetPosition = m_ToEnd ? GlobalEndPosition : GlobalStartPosition;
  }
  Object().SetPosition(MoveTowards(position, TargetPosition, Speed * loop.Time.FixedStep));
}

}  // namespace Kiv

namespace Drav {

DESCRIBE(CenterOfMass) {
  FIELD(RuntimeChange);
  FIELD(m_CenterOfMass).Optional();
  FIELD(m_Physbody).Optional();
}

void CenterOfMass::CalculateCOM() {
  if (!m_Physbody) m_Physbody = Object().GetInParents<engine::RigidBody>();
  if (!m_CenterOfMass || !m_Physbody) return;
  engine::Vec3 place = m_Physbody->Object().ToLocal(m_CenterOfMass->Position());
  if (LengthSquared(place - m_Physbody->CenterOfMass()) >= 1e-10f) m_Physbody->SetCenterOfMass(place);
}

}  // namespace Drav
