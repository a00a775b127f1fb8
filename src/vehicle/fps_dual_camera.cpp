/*
 * Keeps a child camera that draws from very close up to the main camera's near plane, where the
 * main picture begins. Initialize creates it, OnUpdate follows changes of the main camera's near
 * plane and angle, and Release destroys it.
 */
#include "vehicle/fps_dual_camera.h"

namespace Drav::VehicleManagment::Cameras {

DESCRIBE(FPSDualCamera) { FIELDS(m_CloseClearFlags, m_CloseDepth, m_CloseNear); }

void FPSDualCamera::Initialize(engine::Camera* mainCamera) {
  // Removes the close camera of an earlier call, or two would draw at once.
  Release();
  if (!mainCamera) return;
  m_MainCamera = mainCamera;
  m_PrevMainFov = mainCamera->FieldOfView;
  engine::SceneObject& object = engine::world.Create("CloseCamera", &mainCamera->Object());
  m_CloseCamera = object.Add<engine::Camera>([&](engine::Camera& close) {
    close.Clear = m_CloseClearFlags;
    close.Depth = m_CloseDepth;
    close.CullingMask = mainCamera->CullingMask;
    close.Near = m_CloseNear;
    close.Far = mainCamera->Near;
    // Reads close.Far, so that has to be set before.
    close.FieldOfView = CalculateFov(close, *mainCamera);
  });
}

float FPSDualCamera::CalculateFov(const engine::Camera& closeCamera, const engine::Camera& mainCamera) {
  // The full height of the main picture at its near plane, despite the name. At 60 degrees and 0.3
  // it is about 0.346, and a close camera with Far at 0.3 gets 60 degrees again.
  float half = 2 * mainCamera.Near * std::tan(mainCamera.FieldOfView * 0.5f * engine::DegToRad);
  return 2 * std::atan(half / (2 * closeCamera.Far)) * engine::RadToDeg;
}

void FPSDualCamera::OnUpdate() {
  if (!m_MainCamera || !m_CloseCamera) return;
  constexpr float same = 0.00001f;
  // Compared before Far is overwritten below, or a change would never show.
  bool moved = std::abs(m_CloseCamera->Far - m_MainCamera->Near) > same;
  m_CloseCamera->Near = m_CloseNear;
  m_CloseCamera->Far = m_MainCamera->Near;
  if (!moved && std::abs(m_MainCamera->FieldOfView - m_PrevMainFov) <= same) return;
  m_PrevMainFov = m_MainCamera->FieldOfView;
  m_CloseCamera->FieldOfView = CalculateFov(*m_CloseCamera, *m_MainCamera);
}

void FPSDualCamera::Release() {
  m_MainCamera = nullptr;
  m_PrevMainFov = -1;
  if (m_CloseCamera) engine::world.Destroy(&m_CloseCamera->Object());
}

}  // namespace Drav::VehicleManagment::Cameras
