/*
 * Turns registered objects to the main camera once a frame. A billboard enters the manager's list
 * when enabled and leaves it when disabled; OnLateUpdate then calls Rotate on each one, which sets
 * its place, size and rotation from the camera's position.
 */
#include "level/world/billboards.h"

#include "engine/render/camera.h"

namespace Drav::Bullboards {

DESCRIBE(BillboardObject) { FIELDS(AdditionalRotation, OnlyRotateYAxis, FullSizeDistance, InFront); }
DESCRIBE(BillboardManager) { d.Order(100); }

// Rotate works from these two values, so its changes don't add up from frame to frame.
void BillboardObject::OnCreate() {
  m_FullScale = Object().LocalScale();
  m_Place = Object().LocalPosition();
}
void BillboardObject::OnEnable() { BillboardManager::RegisterBillboard(*this); }
void BillboardObject::OnDisable() { BillboardManager::UnregisterBillboard(*this); }

void BillboardObject::Rotate(const engine::SceneObject& cameraTransform) {
  // Undoes the last shift before measuring; otherwise the object would creep closer to the camera
  // each frame.
  if (InFront > 0) Object().SetLocalPosition(m_Place);
  engine::Vec3 direction = cameraTransform.Position() - Object().Position();
  // With InFront 1 and a distance of 4, nearer is 0.25: the object moves to 3 metres and shrinks
  // to 0.75, which looks the same. The cap of 0.5 stops it halfway, and distance 0 avoids a
  // division by zero.
  const float distance = Length(direction), nearer = distance > 0 ? std::min(InFront / distance, 0.5f) : 0;
  float size = 1 - nearer;
  if (FullSizeDistance > 0) size *= std::clamp(distance / FullSizeDistance, 0.01f, 1.f);
  if (FullSizeDistance > 0 || InFront > 0) Object().SetLocalScale(m_FullScale * size);
  if (InFront > 0) Object().SetPosition(Object().Position() + direction * nearer);
  if (OnlyRotateYAxis) direction.y = 0;
  // A camera straight above leaves no length once y is 0, and that can't be normalized.
  direction = Length(direction) > 1e-5f ? Normalized(direction) : engine::Vec3{};
  Object().SetRotation(engine::Quat::Look(direction) * engine::Quat::Euler(AdditionalRotation));
}

void BillboardManager::RegisterBillboard(BillboardObject& billboard) {
  auto& all = Instance().m_Billboards;
  if (std::find(all.begin(), all.end(), &billboard) == all.end()) all.push_back(billboard);
}
void BillboardManager::UnregisterBillboard(BillboardObject& billboard) {
  // The manager may already be gone when a billboard is disabled, hence the lookup that can give
  // null.
  if (auto* manager = SingletoneNulleble<BillboardManager>::Instance()) std::erase(manager->m_Billboards, &billboard);
}

void BillboardManager::OnLateUpdate() {
  if (m_Billboards.empty()) return;
  if (!m_CameraTransform)
    if (auto* camera = engine::Camera::Main()) m_CameraTransform = camera->Object();
  for (size_t i = 0; m_CameraTransform && i < m_Billboards.size(); ++i) m_Billboards[i]->Rotate(*m_CameraTransform);
}

}  // namespace Drav::Bullboards
