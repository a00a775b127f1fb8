#pragma once
// Things that always face the camera.
#include "foundation/singletons.h"

namespace Drav::Bullboards {

class BillboardObject : public engine::Component {
  CLASS(BillboardObject, engine::Component)
 public:
  engine::Vec3 AdditionalRotation;  // degrees, after it has turned to the camera
  bool OnlyRotateYAxis = false;
  float FullSizeDistance = 0;  // a camera that comes nearer than this doesn't see it grow
  float InFront = 0;  // so many meters nearer than its place, in the same spot of the picture: posts don't cut it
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
  void OnLateUpdate() override;  // the camera has moved by then

 private:
  std::vector<engine::Ref<BillboardObject>> m_Billboards;
  engine::Ref<engine::SceneObject> m_CameraTransform;
};

}  // namespace Drav::Bullboards
