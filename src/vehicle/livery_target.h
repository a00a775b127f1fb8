#pragma once
// Anything that wears decals. It knows its list, where that is kept, and how a picture of it gets onto its body.
#include "engine/render/mesh_renderer.h"
#include "records/decal_data.h"

namespace Drav::VehicleManagment {
class VehicleTuning;
}

namespace Kelto::LiveryCreatorSystem {

// The scene's painter of finished liveries. In a scene without one, targets show no decals.
struct ILiveryTextures {
  virtual ~ILiveryTextures() = default;
  virtual engine::Task<engine::Shared<engine::Texture>> CreateTexture(std::vector<DecalData> decals,
                                                                      engine::Vec3 paintedSize,
                                                                      engine::CancelToken token,
                                                                      bool halfSize = false) = 0;
};

class LiveryTarget;

class LiveryComponent : public engine::Component {  // on each mesh that carries the livery
  CLASS(LiveryComponent, engine::Component)
 public:
  std::vector<int> Slots;  // of the mesh that show it; its glass and lamps don't

  virtual void Init(LiveryTarget& liveryTarget);
  virtual void ApplyTexture(const engine::Shared<engine::Texture>& texture) = 0;
  virtual bool TryGetWorldBounds(engine::Bounds& bounds) const;
  LiveryTarget* Target() const { return _liveryTarget.get(); }
  const engine::Mesh* Mesh() const { return _meshRenderer->Mesh().get(); }

 private:
  engine::Ref<LiveryTarget> _liveryTarget;
  engine::Ref<engine::MeshRenderer> _meshRenderer;
};

class LiveryComponentEmpty : public LiveryComponent {  // of a target that paints all its meshes itself
  CLASS(LiveryComponentEmpty, LiveryComponent)
 public:
  void ApplyTexture(const engine::Shared<engine::Texture>&) override {}
};

// Whatever changes the picture ends the requests before it, so a late one never replaces a newer one.
class LiveryTarget : public engine::Component {
  CLASS(LiveryTarget, engine::Component)
 public:
  virtual int MaxDecalsCount() const = 0;
  virtual const std::vector<DecalData>& GetDecals() const = 0;
  virtual void SaveDecals(const std::vector<DecalData>& decals) = 0;

  void RestoreDecals();  // shows those that are kept
  void SetDecals(const std::vector<DecalData>& decals, bool needSave);
  virtual void SetTexture(const engine::Shared<engine::Texture>& texture);
  void Clear() { SetTexture({}); }

  const std::vector<engine::Ref<LiveryComponent>>& Components() const { return _liveryComponents; }
  virtual std::vector<engine::MeshRenderer*> Surfaces() const;  // all that a pointer may meet, painted or not
  virtual engine::Vec3 PaintedSize() const {
    return LocalBounds().Size();
  }  // metres that the picture is wrapped around

  const engine::Bounds& WorldBounds();  // as they were when first asked for, or recalculated
  void RecalculateBounds();
  engine::Bounds LocalBounds() const;  // along its own axes: tight however it is turned

  engine::Vec3 WorldToLocalPoint(const engine::Vec3& point) const { return Object().ToLocal(point); }
  engine::Vec3 LocalToWorldPoint(const engine::Vec3& point) const { return Object().ToWorld(point); }
  engine::Vec3 WorldToLocalDirection(const engine::Vec3& way) const { return Inverse(Object().Rotation()) * way; }
  engine::Vec3 LocalToWorldDirection(const engine::Vec3& way) const { return Object().Rotation() * way; }

 protected:
  void OnCreate() override { Init(); }
  void OnDestroy() override { _request.Cancel(); }
  virtual void Init();
  virtual bool IsSeenClosely() const { return true; }  // else a quarter of the pixels will do
  virtual engine::Task<void> RestoreDecalsAsync(engine::CancelToken token) = 0;

  std::vector<engine::Ref<LiveryComponent>> _liveryComponents;
  engine::CancelSource _request;

 private:
  engine::Task<void> SetDecalsAsync(std::vector<DecalData> decals, engine::CancelToken token);
  std::optional<engine::Bounds> _bounds;
};

class VehicleLiveryTarget : public LiveryTarget {  // beside a car's tuning; what takes the body's colour takes decals
  CLASS(VehicleLiveryTarget, LiveryTarget)
 public:
  static constexpr int MostDecals = 10;

  int MaxDecalsCount() const override { return MostDecals; }
  const std::vector<DecalData>& GetDecals() const override;
  void SaveDecals(const std::vector<DecalData>& decals) override;
  void SetTexture(const engine::Shared<engine::Texture>& texture) override;
  std::vector<engine::MeshRenderer*> Surfaces() const override;
  engine::Vec3 PaintedSize() const override;

 private:
  void Init() override;
  bool IsSeenClosely() const override;
  engine::Task<void> RestoreDecalsAsync(engine::CancelToken token) override;

  engine::Ref<Drav::VehicleManagment::VehicleTuning> _vehicleTuning;
};

}  // namespace Kelto::LiveryCreatorSystem
