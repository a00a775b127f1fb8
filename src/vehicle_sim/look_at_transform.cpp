#include "vehicle_sim/look_at_transform.h"

namespace Kiv {

using namespace engine;
DESCRIBE(LookAtTransform) { FIELDS(TargetTransform, LocalPositionOffset, RotationOffset); }

void LookAtTransform::OnLateUpdate() {
  if (!TargetTransform) return;
  Vec3 direction = TargetTransform->Position() - Object().Position();
  if (SceneObject* parent = Object().Parent()) direction = Inverse(parent->Rotation()) * direction;
  Object().SetLocalRotation(Quat::Look(direction + LocalPositionOffset) * Quat::Euler(RotationOffset));
}

}  // namespace Kiv
