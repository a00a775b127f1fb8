#pragma once
// Finds the place on the livery that the player points at. A car's colliders are too rough for that, so the ray
// meets the triangles of each visible mesh. These are the ghost of their part, and move with it.
#include "engine/render/camera.h"
#include "vehicle/livery_target.h"

namespace Kelto::LiveryCreatorSystem {

enum class HitUVStatus : int32_t {
  Hit,
  Miss,
  InsideClosedSpace,
  NoMeshCollider,  // the part has lost its mesh since its ghost was made
  InvalidTextureCoordinates,
  NoLiveryComponent,  // glass, a lamp or a wheel is in front
  NoTarget
};
ENUM(HitUVStatus, Hit, Miss, InsideClosedSpace, NoMeshCollider, InvalidTextureCoordinates, NoLiveryComponent, NoTarget)

struct HitUV {
  HitUVStatus Status = HitUVStatus::Miss;
  engine::Vec2 UvPosition;                     // v up, as decals keep it
  engine::Vec3 HitLocalPoint, HitLocalNormal;  // in the space of the target
  explicit operator bool() const { return Status == HitUVStatus::Hit; }
};

class GhostColliders : public engine::Component {
  CLASS(GhostColliders, engine::Component)
 public:
  void CreateGhost(LiveryTarget* liveryTarget);
  void DeleteGhost();
  bool IsCreated() const { return !_parts.empty(); }

  HitUV HitUVPosition(engine::Vec2 screenPosition) const;
  HitUV HitUVPosition(const engine::Ray& ray) const;
  bool IsInsideClosedSpace(const engine::Vec3& point, float checkDistance) const;

 private:
  struct Patch {  // some neighbouring triangles of one material: most rays miss the box around them
    engine::Bounds Box;
    int First, Count;  // of the mesh's indices
    bool isGhost;      // they carry the livery
  };
  struct PartContainer {
    engine::Ref<engine::MeshRenderer> original;
    engine::Shared<engine::Mesh> ghost;
    std::vector<Patch> patches;
  };
  struct Met {
    const PartContainer* Part = nullptr;  // none: the ray met nothing
    bool IsGhostPart = false;
    float Distance = 0;
    engine::Vec2 Uv;
    engine::Vec3 Normal;
  };

  void OnUpdate() override;
  Met Raycast(const engine::Ray& ray, float distance) const;

  bool _needCheckRaycastInside = true;
  int _checkRaycastInsideCount = 3;         // a point is outside when so many of six directions are open
  float _checkRaycastNormalOffset = 0.05f;  // how far off the surface the six rays start
  engine::Ref<LiveryTarget> _liveryTarget;
  std::vector<PartContainer> _parts;
};

}  // namespace Kelto::LiveryCreatorSystem
