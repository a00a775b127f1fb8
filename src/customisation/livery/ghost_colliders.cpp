#include "customisation/livery/ghost_colliders.h"

#include <algorithm>

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(GhostColliders) { FIELDS(_needCheckRaycastInside, _checkRaycastInsideCount, _checkRaycastNormalOffset); }

void GhostColliders::CreateGhost(LiveryTarget* liveryTarget) {
  DeleteGhost();
  if (!liveryTarget) return LogError("LiveryTarget is Null!!!");
  _liveryTarget = liveryTarget;
  constexpr int patchSize = 3 * 24;
  for (MeshRenderer* renderer : liveryTarget->Surfaces()) {
    if (!renderer->Object().Active() || !renderer->Mesh()) continue;
    PartContainer& part = _parts.emplace_back(renderer, renderer->Mesh());
    const auto* livery = renderer->Get<LiveryComponent>();
    const auto& slots = part.ghost->Slots();
    for (size_t slot = 0; slot < slots.size(); ++slot) {
      const bool painted = livery && livery->Target() == liveryTarget && std::ranges::count(livery->Slots, int(slot));
      const int end = slots[slot].First + slots[slot].Count;
      for (int first = slots[slot].First; first < end; first += patchSize) {
        Patch& patch = part.patches.emplace_back(Bounds(), first, std::min(patchSize, end - first), painted);
        for (int i = first; i < first + patch.Count; ++i)
          patch.Box.Add(part.ghost->Vertices()[part.ghost->Indices()[size_t(i)]].Position);
      }
    }
  }
}

void GhostColliders::DeleteGhost() {
  _parts.clear();
  _liveryTarget = nullptr;
}

void GhostColliders::OnUpdate() {
  if (std::ranges::all_of(_parts, [](const PartContainer& part) { return bool(part.original); })) return;
  LogWarning("Original part is Null!!! Deleting Ghost");
  DeleteGhost();
}

GhostColliders::Met GhostColliders::Raycast(const Ray& ray, float distance) const {
  Met met{.Distance = distance};
  for (const PartContainer& part : _parts) {
    if (!part.original) continue;
    const SceneObject& object = part.original->Object();
    const Vec3 from = object.ToLocal(ray.Origin), way = object.ToLocal(ray.Origin + ray.Direction) - from;
    const auto& vertices = part.ghost->Vertices();
    const auto& indices = part.ghost->Indices();
    for (const Patch& patch : part.patches) {
      if (!patch.Box.Meets(from, way, met.Distance, 1e-3f)) continue;  // a flat patch has a flat box
      for (size_t i = size_t(patch.First); i < size_t(patch.First + patch.Count); i += 3) {
        const Vertex &a = vertices[indices[i]], &b = vertices[indices[i + 1]], &c = vertices[indices[i + 2]];
        Vec3 ab = b.Position - a.Position, ac = c.Position - a.Position, normal = Cross(ab, ac);
        float toward = -Dot(way, normal);
        if (toward < 1e-9f) continue;  // the ray meets the back of the triangle
        Vec3 ap = from - a.Position, side = Cross(ap, way);
        float v = Dot(ac, side) / toward, w = -Dot(ab, side) / toward, along = Dot(ap, normal) / toward;
        if (v < 0 || w < 0 || v + w > 1 || along <= 0 || along >= met.Distance) continue;
        met = {&part, patch.isGhost, along, a.Uv * (1 - v - w) + b.Uv * v + c.Uv * w,
               object.Rotation() * (normal / Length(normal))};
      }
    }
  }
  return met;
}

HitUV GhostColliders::HitUVPosition(Vec2 screenPosition) const {
  Camera* camera = Camera::Main();
  return camera ? HitUVPosition(camera->ScreenRay(screenPosition)) : HitUV();
}

HitUV GhostColliders::HitUVPosition(const Ray& ray) const {
  constexpr float reach = 100, roomAround = 10;
  if (!_liveryTarget || !IsCreated()) {
    LogError("GhostColliders not created or LiveryTarget is Null!!!");
    return {HitUVStatus::NoTarget};
  }
  const Met met = Raycast(ray, reach);
  if (!met.Part) return {HitUVStatus::Miss};
  if (!met.Part->original->Mesh()) return {HitUVStatus::NoMeshCollider};
  if (LengthSquared(met.Uv) < 1e-10f) return {HitUVStatus::InvalidTextureCoordinates};
  const Vec3 point = ray.Origin + ray.Direction * met.Distance;
  const bool inside =
      _needCheckRaycastInside && IsInsideClosedSpace(point + met.Normal * _checkRaycastNormalOffset, roomAround);
  return {inside            ? HitUVStatus::InsideClosedSpace
          : met.IsGhostPart ? HitUVStatus::Hit
                            : HitUVStatus::NoLiveryComponent,
          {met.Uv.x, 1 - met.Uv.y},
          _liveryTarget->WorldToLocalPoint(point),
          _liveryTarget->WorldToLocalDirection(met.Normal)};
}

bool GhostColliders::IsInsideClosedSpace(const Vec3& point, float checkDistance) const {
  int open = 0;
  for (const Vec3& way : {Vec3::Up, -Vec3::Up, -Vec3::Right, Vec3::Right, Vec3::Forward, -Vec3::Forward})
    if (!Raycast({point, way}, checkDistance).Part && ++open >= _checkRaycastInsideCount) return false;
  return true;
}

}  // namespace Kelto::LiveryCreatorSystem
