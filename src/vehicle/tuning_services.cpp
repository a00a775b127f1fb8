#include "vehicle/tuning_services.h"

#include "data/constants.h"
#include "engine/render/effects.h"
#include "foundation/object_pool_system.h"
#include "recipes/car_model.h"
#include "vehicle/livery_object.h"
#include "vehicle/number_plate.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"
#include "vehicle_sim/vehicle_vfx.h"
#include "vehicle_sim/wheel.h"

namespace Drav::VehicleManagment {

using namespace engine;
using Constants::GameConstants;

// ---- Paint ----

static std::vector<MaterialData> SlotsOf(const CarModel& model, std::string_view material) {
  std::vector<MaterialData> found;
  for (const MaterialSlots& slots : model.Slots(material)) {
    MaterialData data;
    data.MeshRenderer = slots.Renderer;
    data.MaterialsIndexes = slots.Slots;
    found.push_back(std::move(data));
  }
  return found;
}

static void Assign(const std::vector<MaterialData>& materials, const PropertyBlock& block) {
  for (const MaterialData& data : materials)
    for (int slot : data.MaterialsIndexes)
      if (data.MeshRenderer) data.MeshRenderer->SetPropertyBlock(block, slot);
}

DESCRIBE(BodyColorElement) { FIELD(BodyColorMaterials); }

void BodyColorElement::SetMaterialPropertyBlock(const PropertyBlock& block) { Assign(BodyColorMaterials, block); }
void BodyColorElement::SetColorBody(const Color& color) {
  PropertyBlock block;
  block.Set("_Color", color);
  SetMaterialPropertyBlock(block);
}

void VehicleTuningPaintingService::Initialize(Vehicle& vehicle) {
  m_Vehicle = vehicle;
  auto* model = vehicle.Object().GetInChildren<CarModel>();
  if (!model) return;
  BodyColorMaterials = SlotsOf(*model, "paint");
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
  block.Set("_Color", m_LiveryTexture ? white : m_BodyColor);
  block.Set("_GlossOut", m_LiveryTexture ? m_LiveryGloss : plainGloss);
  block.Set("_OverlayTint", m_OverlayTexture ? white : Color{0, 0, 0, 0});
  if (m_LiveryTexture) {
    block.Set("_MainTex", m_LiveryTexture);
    block.Set("_ColOut", white);
  }
  if (m_OverlayTexture) block.Set("_OverlayTex", m_OverlayTexture);
  m_LastBodyMaterialBlock = block;
  Assign(BodyColorMaterials, block);
}

void VehicleTuningPaintingService::SetColorBodyElements(const std::vector<BodyColorElement*>& elements) {
  if (m_LastBodyMaterialBlock.Empty()) return;
  for (BodyColorElement* element : elements) element->SetMaterialPropertyBlock(m_LastBodyMaterialBlock);
}

void VehicleTuningPaintingService::SetColorWindow(const Color& color, float saturation) {
  PropertyBlock block;
  block.Set("_Color", color);
  block.Set("_Alpha", 1 - std::exp(-1.16f * std::max(saturation, 0.f)));  // each layer of foil lets a share through
  Assign(WindowColorMaterials, block);
}

void VehicleTuningPaintingService::SetColorNeon(const Color& color) {
  if (!NeonProjector && m_Vehicle) {
    Vec3 size = m_Vehicle->Object().GetInChildren<CarModel>()->Shape().Size;
    NeonProjector = world.Create("neon", &m_Vehicle->Object()).Add<LightProjector>([&](LightProjector& projector) {
      projector.Size = {size.x + 2.2f, size.z + 2};
    });
  }
  if (!NeonProjector) return;
  Shared<Material> own = NeonProjector->Material()->Copy();
  own->Set("_Color", color);
  NeonProjector->SetMaterial(std::move(own));
  NeonProjector->SetEnabled(true);
}
void VehicleTuningPaintingService::DisableNeon() {
  if (NeonProjector) NeonProjector->SetEnabled(false);
}

void VehicleTuningPaintingService::SetColorSmoke(Vehicle& vehicle, const Color& color) {
  if (vehicle.VFX) vehicle.VFX->SetColorSlip(color);
}

// ---- Plates and spoiler ----

DESCRIBE(SpoilerElement) { FIELD(Stoplights); }

void SpoilerElement::Glow(float force) {
  PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, force);
  Assign(Stoplights, block);
}

static MaterialData SlotsOf(MeshRenderer& renderer, std::string_view material) {
  MaterialData data;
  data.MeshRenderer = renderer;
  for (int i = 0; i < renderer.SlotCount(); ++i)
    if (renderer.Mesh()->Slots()[size_t(i)].Material == material) data.MaterialsIndexes.push_back(i);
  return data;
}

void VehicleTuningBodyKitsService::Initialize(Vehicle& vehicle) {
  m_Vehicle = vehicle;
  m_Model = vehicle.Object().GetInChildren<CarModel>();
}

void VehicleTuningBodyKitsService::SetPlates(const SceneObject& protoform) {
  if (!m_Model || (m_PlateProtoform.get() == &protoform && (PlateF || PlateR))) return;
  m_PlateProtoform = &protoform;
  MountPlate(protoform, PlateF, m_Model->FrontPlate());
  MountPlate(protoform, PlateR, m_Model->RearPlate());
}

void VehicleTuningBodyKitsService::MountPlate(const SceneObject& protoform, Ref<BasePlate>& plate,
                                              SceneObject* container) {
  if (plate) world.Destroy(&plate->Object());
  if (!container) return;  // racing cars have none
  SceneObject& copy = world.Instantiate(protoform, container);
  plate = copy.Get<BasePlate>();
  if (!plate) return;
  // It goes with the bumper or lid in front of which it hangs.
  Kiv::DetachableObject* carrier = nullptr;
  float nearest = 0.35f;
  for (MeshRenderer* panel : m_Model->Panels()) {
    auto* part = panel->Get<Kiv::DetachableObject>();
    if (!part) continue;
    Bounds bounds = panel->Mesh()->Bounds();
    Vec3 place = container->LocalPosition(), inside;
    for (int axis = 0; axis < 3; ++axis)
      (&inside.x)[axis] = std::clamp((&place.x)[axis], (&bounds.Min.x)[axis], (&bounds.Max.x)[axis]);
    if (float away = Distance(place, inside); away < nearest) nearest = away, carrier = part;
  }
  plate->InitWith(carrier);
  plate->SetTheme(m_PlateTheme.get());
}

void VehicleTuningBodyKitsService::SetPlateText(const std::string& number, const std::string& area) {
  for (auto& plate : {PlateF, PlateR})
    if (plate) plate->SetData(number, area);
}
void VehicleTuningBodyKitsService::SetPlateTheme(const Data::PlateTheme* theme) {
  m_PlateTheme = theme;
  for (auto& plate : {PlateF, PlateR})
    if (plate) plate->SetTheme(theme);
}

void VehicleTuningBodyKitsService::RemoveNumberPlates() {
  for (auto& plate : {PlateF, PlateR})
    if (plate) world.Destroy(&plate->Object());
}

void VehicleTuningBodyKitsService::ShowBuiltInSpoiler(bool shown) {
  if (MeshRenderer* builtIn = m_Model ? m_Model->Panel("spoiler") : nullptr) builtIn->Object().SetActive(shown);
}

void VehicleTuningBodyKitsService::SetSpoiler(const std::string& mesh, const Data::TransformData& place) {
  RemoveSpoiler();
  if (!m_Model) return;
  const recipes::CarShape& shape = m_Model->Shape();
  SceneObject& object = world.Create("spoiler", &m_Model->Object());
  object.SetLocalPosition(shape.Deck + place.Position);
  object.SetLocalRotation(Quat::Euler(place.Rotation));
  constexpr float usualWidth = 1.84f;
  object.SetLocalScale(place.Scale * Vec3{shape.Size.x / usualWidth, 1, 1});
  auto& wing = object.Add<MeshRenderer>([&](MeshRenderer& renderer) { renderer.SetMesh(FindMesh(mesh)); });
  Spoiler = object.Add<SpoilerElement>();
  Spoiler->BodyColorMaterials = {SlotsOf(wing, "paint")};
  Spoiler->Stoplights = {SlotsOf(wing, "red")};
  if (m_Vehicle->Lights) m_Vehicle->Lights->StopLightObject.RegAddiLightObject(Spoiler.get());
  ShowBuiltInSpoiler(false);
}

void VehicleTuningBodyKitsService::RemoveSpoiler() {
  ShowBuiltInSpoiler(true);
  if (!Spoiler) return;
  if (m_Vehicle && m_Vehicle->Lights) m_Vehicle->Lights->StopLightObject.UnregAddiLightObject(Spoiler.get(), true);
  world.Destroy(&Spoiler->Object());
}

// ---- Wheels and the roof ----

void VehicleTuningSetupService::Initialize(Vehicle& vehicle) {
  m_Vehicle = vehicle;
  m_DefaultRadius.clear();
  for (auto& wheel : vehicle.CarController->Wheels) m_DefaultRadius.push_back(wheel ? wheel->Radius() : 0);
}

// Size and offset go to the meshes: the view above them is the simulation's, which sets it back in a repair.
static std::vector<MeshRenderer*> MeshesOf(const Kiv::Wheel& wheel) {
  return wheel.WheelView ? wheel.WheelView->GetAllInChildren<MeshRenderer>() : std::vector<MeshRenderer*>();
}
static float SideOf(const Kiv::Wheel& wheel) { return Sign(wheel.Object().LocalPosition().x); }

void VehicleTuningSetupService::SetWheels(const Data::WheelData& wheelData) {
  auto* model = m_Vehicle->Object().GetInChildren<CarModel>();
  if (!model) return;
  model->SetWheelLook(TuningConstants::WheelPaths.at(wheelData.Value));
  for (auto& wheel : m_Vehicle->CarController->Wheels) {
    if (!wheel) continue;
    const Vec3& offset = wheel->ForwardWheel ? wheelData.OffsetPositionForward : wheelData.OffsetPositionRear;
    for (MeshRenderer* mesh : MeshesOf(*wheel)) mesh->Object().SetLocalPosition(offset * Vec3{SideOf(*wheel), 1, 1});
  }
}

static bool Selects(TuningConstants::ESuspensionType type, const Kiv::Wheel& wheel) {
  using enum TuningConstants::ESuspensionType;
  switch (type) {
    case Reset:
    case All: return true;
    case Front: return wheel.ForwardWheel;
    case Rear: return !wheel.ForwardWheel;
  }
  throw std::out_of_range(fmt::format("type: {}", int(type)));
}

void VehicleTuningSetupService::SetWheelSize(float value, ESuspensionType type, const Vec3& offsetScale) {
  auto& wheels = m_Vehicle->CarController->Wheels;
  for (size_t i = 0; i < wheels.size() && i < m_DefaultRadius.size(); ++i) {
    if (!wheels[i] || !Selects(type, *wheels[i])) continue;
    if (wheels[i]->Rollcore) wheels[i]->Rollcore->Radius = m_DefaultRadius[i] * value;
    for (MeshRenderer* mesh : MeshesOf(*wheels[i])) mesh->Object().SetLocalScale(Vec3::One * value - offsetScale);
  }
}

void VehicleTuningSetupService::SetWheelAngle(float overall, float front, float rear) {
  for (auto& wheel : m_Vehicle->CarController->Wheels) {
    if (!wheel) continue;
    float angle = std::max(wheel->ForwardWheel ? front : rear, overall);
    wheel->Object().SetLocalRotation(Quat::AngleAxis(angle * SideOf(*wheel), Vec3::Forward));
  }
}

void VehicleTuningSetupService::SetVehicleHeight(float value, ESuspensionType type) {
  for (auto& wheel : m_Vehicle->CarController->Wheels) {
    if (!wheel || !Selects(type, *wheel)) continue;
    Vec3 center = wheel->Center();
    center.y = value;
    wheel->SetInitalCenter(center);
    wheel->ChangeWheelCenter(center);
  }
}

void VehicleTuningSetupService::SetLiveryObject(const LiveryObject& liveryObject) {
  auto* model = m_Vehicle->Object().GetInChildren<CarModel>();
  if (!model || m_LiveryObject.get() == &liveryObject) return;
  ReleaseLiveryObject();
  m_LiveryObject = &liveryObject;
  ContainerLiveryObjects = liveryObject.Mount(model->Object(), model->Shape().Roof);
  if (auto* damage = m_Vehicle->Get<Kiv::VehicleDamageController>(); damage && ContainerLiveryObjects)
    damage->AddDetachableObject(*ContainerLiveryObjects);
}

void VehicleTuningSetupService::ReleaseLiveryObject() {
  m_LiveryObject = nullptr;
  if (ContainerLiveryObjects) world.Destroy(&ContainerLiveryObjects->Object());
}

}  // namespace Drav::VehicleManagment
