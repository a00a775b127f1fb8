#include "vehicle/tuning_painting.h"

#include "engine/physics/physics.h"
#include "engine/render/effects.h"
#include "foundation/object_pool_system.h"
#include "recipes/car_model.h"
#include "records/shader_names.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_vfx.h"

namespace Drav::VehicleManagment {

using namespace engine;

std::vector<MaterialData> SlotsOf(const CarModel& model, std::string_view material) {
  std::vector<MaterialData> found;
  for (const MaterialSlots& slots : model.Slots(material)) {
    MaterialData data;
    data.MeshRenderer = slots.Renderer;
    data.MaterialsIndexes = slots.Slots;
    found.push_back(std::move(data));
  }
  return found;
}

void Assign(const std::vector<MaterialData>& materials, const PropertyBlock& block) {
  for (const MaterialData& data : materials)
    for (int slot : data.MaterialsIndexes) data.MeshRenderer->SetPropertyBlock(block, slot);
}

DESCRIBE(BodyColorElement) { FIELD(BodyColorMaterials); }

void BodyColorElement::SetMaterialPropertyBlock(const PropertyBlock& block) { Assign(BodyColorMaterials, block); }
void BodyColorElement::SetColorBody(const Color& color) {
  PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, color);
  SetMaterialPropertyBlock(block);
}

void VehicleTuningPaintingService::Initialize(Vehicle& vehicle) {
  m_Vehicle = vehicle;
  const Ref model = vehicle.Object().GetInChildren<CarModel>();
  BodyColorMaterials = SlotsOf(*model, "paint");
  for (const char* color : {"second", "third"})
    for (const MaterialData& slots : SlotsOf(*model, color))
      m_OtherColors.emplace_back(slots, slots.MeshRenderer->GetPropertyBlock(slots.MaterialsIndexes.at(0)));
  WindowColorMaterials = SlotsOf(*model, "glass");
  m_BodyColor = model->Shape().Paint;
}

void VehicleTuningPaintingService::SetColorBody(const Color& color) {
  m_BodyColor = color;
  PaintBody();
}
void VehicleTuningPaintingService::SetLivery(Shared<Texture> texture, float gloss) {
  m_LiveryTexture = std::move(texture);
  m_LiveryGloss = gloss;
  PaintBody();
}
void VehicleTuningPaintingService::SetOverlayTexture(Shared<Texture> texture) {
  m_OverlayTexture = std::move(texture);
  PaintBody();
}

void VehicleTuningPaintingService::PaintBody() {
  constexpr float plainGloss = 0.9f;
  const Color white{1, 1, 1, 1};
  PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, m_LiveryTexture ? white : m_BodyColor);
  block.Set("_GlossOut", m_LiveryTexture ? m_LiveryGloss : plainGloss);
  block.Set("_OverlayTint", m_OverlayTexture ? white : Color{0, 0, 0, 0});
  if (m_LiveryTexture) {
    block.Set("_MainTex", m_LiveryTexture);
    block.Set("_ColOut", white);
  }
  if (m_OverlayTexture) block.Set("_OverlayTex", m_OverlayTexture);
  m_LastBodyMaterialBlock = block;
  Assign(BodyColorMaterials, block);
  // A livery covers the whole car.
  for (const auto& [slots, own] : m_OtherColors) Assign({slots}, m_LiveryTexture ? block : own);
}

void VehicleTuningPaintingService::SetColorBodyElements(const std::vector<BodyColorElement*>& elements) {
  if (m_LastBodyMaterialBlock.Empty()) return;
  for (BodyColorElement* element : elements) element->SetMaterialPropertyBlock(m_LastBodyMaterialBlock);
}

void VehicleTuningPaintingService::SetColorWindow(const Color& color, float saturation) {
  PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, color);
  block.Set("_Alpha", 1 - std::exp(-1.16f * std::max(saturation, 0.f)));  // each layer of foil lets a share through
  Assign(WindowColorMaterials, block);
}

DESCRIBE(NeonGround) {}
void NeonGround::OnLateUpdate() {
  const SceneObject& car = Car->Object();
  const RigidBody* body = Car->CarController->RB.get();
  RayHit ground;
  if (!physics.Raycast(car.ToWorld({0, 0.5f, 0}), -Vec3::Up, 10, ground, {.Ignored = body})) return;
  Object().SetPose(ground.Point, Quat::Look(ProjectOnPlane(car.Forward(), ground.Normal), ground.Normal));
}

void VehicleTuningPaintingService::SetColorNeon(const Color& color) {
  if (!NeonProjector) {
    Vec3 size = m_Vehicle->Object().GetInChildren<CarModel>()->Shape().Size;
    NeonProjector = world.Create("neon", &m_Vehicle->Object()).Add<LightProjector>([&](LightProjector& projector) {
      projector.Size = {size.x + 2.2f, size.z + 2};
    });
    NeonProjector->Object().Add<NeonGround>([&](NeonGround& ground) { ground.Car = m_Vehicle; });
  }
  Shared<Material> own = NeonProjector->Material()->Copy();
  own->Set(GameConstants::SHADER_PROPERTIES_COLOR, color);
  NeonProjector->SetMaterial(std::move(own));
  NeonProjector->SetEnabled(true);
}
void VehicleTuningPaintingService::DisableNeon() {
  if (NeonProjector) NeonProjector->SetEnabled(false);
}

void VehicleTuningPaintingService::SetColorSmoke(Vehicle& vehicle, const Color& color) {
  vehicle.VFX->SetColorSlip(color);
}

MaterialData SlotsOf(MeshRenderer& renderer, std::string_view material) {
  MaterialData data;
  data.MeshRenderer = renderer;
  for (int i = 0; i < renderer.SlotCount(); ++i)
    if (renderer.Mesh()->Slots()[size_t(i)].Material == material) data.MaterialsIndexes.push_back(i);
  return data;
}

}  // namespace Drav::VehicleManagment
