#pragma once
// Things that always face the camera.
#include "foundation/singletons.h"

namespace Drav::Bullboards {

class BillboardObject : public engine::Component {
  CLASS(BillboardObject, engine::Component)
 public:
  engine::Vec3 AdditionalRotation;  // degrees, after it has turned to the camera
  bool OnlyRotateYAxis = false;
  float FullSizeDistance = 0;  // metres; it looks no larger when the camera comes nearer than this
  // Metres that it is moved toward the camera, so that posts don't cover it. It looks as large as before.
  float InFront = 0;
  void Rotate(const engine::SceneObject& cameraTransform);

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Vec3 m_FullScale, m_Place;  // as it was made
};

class BillboardManager : public SingletoneBase<BillboardManager> {
  CLASS(BillboardManager, engine::Component)
 public:
  static void RegisterBillboard(BillboardObject& billboard);
  static void UnregisterBillboard(BillboardObject& billboard);

 protected:
  void OnLateUpdate() override;  // runs after the camera has moved

 private:
  std::vector<engine::Ref<BillboardObject>> m_Billboards;
  engine::Ref<engine::SceneObject> m_CameraTransform;
};

}  // namespace Drav::Bullboards
