#pragma once
// Keeps an object turned toward another one.

#include "engine/scene/scene.h"

namespace Kiv {

// Ready, but no scene has it yet.
class LookAtTransform : public engine::Component {
  CLASS(LookAtTransform, engine::Component)
 public:
  engine::Ref<engine::SceneObject> TargetTransform;
  engine::Vec3 LocalPositionOffset, RotationOffset;  // degrees

 protected:
  void OnLateUpdate() override;
};

}  // namespace Kiv
