#include "vehicle/livery_target.h"

#include <algorithm>

#include "data/player_data.h"
#include "recipes/car_model.h"
#include "vehicle/number_plate.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(LiveryComponent) { FIELD(Slots); }
DESCRIBE(LiveryComponentEmpty) {}
DESCRIBE(LiveryTarget) { FIELD(_liveryComponents); }
DESCRIBE(VehicleLiveryTarget) { d.Needs<Drav::VehicleManagment::VehicleTuning>(); }

void LiveryComponent::Init(LiveryTarget& liveryTarget) {
  _liveryTarget = liveryTarget;
  _meshRenderer = Get<MeshRenderer>();
}

bool LiveryComponent::TryGetWorldBounds(Bounds& bounds) const {
  bounds = _meshRenderer->Bounds();
  return !bounds.Empty();
}

void LiveryTarget::Init() {
  for (auto& component : _liveryComponents) component->Init(*this);
}

void LiveryTarget::RestoreDecals() { RestoreDecalsAsync(_request.Restart()).Detach(); }

void LiveryTarget::SetDecals(const std::vector<DecalData>& decals, bool needSave) {
  if (decals.empty())
    Clear();
  else
    SetDecalsAsync(decals, _request.Restart()).Detach();
  if (needSave) SaveDecals(decals);
}

Task<void> LiveryTarget::SetDecalsAsync(std::vector<DecalData> decals, CancelToken token) {
  auto* painter = world.FindFirst<ILiveryTextures>();
  if (!painter) co_return;  // this scene shows no decals
  Shared<Texture> texture = co_await painter->CreateTexture(std::move(decals), PaintedSize(), token, !IsSeenClosely());
  if (!token.Cancelled()) SetTexture(texture);
}

void LiveryTarget::SetTexture(const Shared<Texture>& texture) {
  _request.Cancel();
  for (auto& component : _liveryComponents) component->ApplyTexture(texture);
}

std::vector<MeshRenderer*> LiveryTarget::Surfaces() const { return Object().GetAllInChildren<MeshRenderer>(); }

const Bounds& LiveryTarget::WorldBounds() {
  if (!_bounds) RecalculateBounds();
  return *_bounds;
}

void LiveryTarget::RecalculateBounds() {
  Bounds all, part;
  for (auto& component : _liveryComponents)
    if (component->TryGetWorldBounds(part)) all.Add(part);
  _bounds = all.Empty() ? Bounds::Around({}, {}) : all;
}

Bounds LiveryTarget::LocalBounds() const {
  Bounds all;
  for (auto& component : _liveryComponents) {
    auto [low, high] = component->Mesh()->Bounds();
    for (int corner = 0; corner < 8; ++corner)
      all.Add(WorldToLocalPoint(component->Object().ToWorld(
          {corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z})));
  }
  return all.Empty() ? Bounds::Around({}, {}) : all;
}

void VehicleLiveryTarget::Init() {
  _vehicleTuning = Get<Drav::VehicleManagment::VehicleTuning>();
  _liveryComponents.clear();
  for (const auto& paint : _vehicleTuning->PaintingService.BodyColorMaterials) {
    auto& component = paint.MeshRenderer->Object().GetOrAdd<LiveryComponentEmpty>();
    component.Slots.insert(component.Slots.end(), paint.MaterialsIndexes.begin(), paint.MaterialsIndexes.end());
    if (std::ranges::none_of(_liveryComponents, [&](auto& known) { return known.get() == &component; }))
      _liveryComponents.push_back(&component);
  }
  LiveryTarget::Init();
  RestoreDecals();
}

bool VehicleLiveryTarget::IsSeenClosely() const {
  const auto& view = _vehicleTuning->Vehicle->MpView;
  return !view || view->IsMine();
}

const std::vector<DecalData>& VehicleLiveryTarget::GetDecals() const { return _vehicleTuning->Data.Decals; }

void VehicleLiveryTarget::SaveDecals(const std::vector<DecalData>& decals) {
  Drav::Data::PlayerData::SetDecals(_vehicleTuning->Vehicle->Id(), decals);
  _vehicleTuning->OverrideDecals(decals);
}

Task<void> VehicleLiveryTarget::RestoreDecalsAsync(CancelToken token) {
  co_await Until([this] { return _vehicleTuning->IsInitialized; }, token);
  SetDecals(GetDecals(), false);
}

void VehicleLiveryTarget::SetTexture(const Shared<Texture>& texture) {
  _request.Cancel();
  _vehicleTuning->PaintingService.SetOverlayTexture(texture);
}

// Not the stand-ins for distance and shadow, which would lie over the panels.
std::vector<MeshRenderer*> VehicleLiveryTarget::Surfaces() const {
  const Ref model = Object().GetInChildren<CarModel>();
  std::vector<MeshRenderer*> surfaces = model->Panels();
  auto add = [&](const SceneObject* part) {
    if (auto* renderer = part ? part->GetInChildren<MeshRenderer>() : nullptr) surfaces.push_back(renderer);
  };
  for (int wheel = 0; wheel < 4; ++wheel) add(model->Wheel(wheel));
  add(model->FrontPlate());
  add(model->RearPlate());
  if (auto& spoiler = _vehicleTuning->BodyKitsService.Spoiler) add(&spoiler->Object());
  return surfaces;
}

// The size of the model, not of this car: dents and lost panels don't move its decals.
Vec3 VehicleLiveryTarget::PaintedSize() const { return Ref(Object().GetInChildren<CarModel>())->Shape().PaintedSize; }

}  // namespace Kelto::LiveryCreatorSystem
