#pragma once
// A second camera for the view from the driver's seat: it shows what is nearer than the main camera can see.
#include "driver/camera_controller.h"
#include "engine/render/camera.h"

namespace Drav::VehicleManagment::Cameras {

class FPSDualCamera : public engine::Component, public Kiv::ICloseCamera {
  CLASS(FPSDualCamera, engine::Component)
 public:
  void Initialize(engine::Camera* mainCamera) override;
  void Release() override;
  // The angle at which both pictures join without a step.
  static float CalculateFov(const engine::Camera& closeCamera, const engine::Camera& mainCamera);

 protected:
  void OnUpdate() override;
  void OnDestroy() override { Release(); }

 private:
  engine::ClearMode m_CloseClearFlags = engine::ClearMode::Depth;
  float m_CloseDepth = 1, m_CloseNear = 0.01f;
  engine::Ref<engine::Camera> m_MainCamera, m_CloseCamera;
  float m_PrevMainFov = 0;
};

}  // namespace Drav::VehicleManagment::Cameras
