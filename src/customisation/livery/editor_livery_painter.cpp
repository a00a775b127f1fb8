#include "customisation/livery/editor_livery_painter.h"

#include "customisation/decal_data_utility.h"
#include "data/player_data.h"
#include "engine/render/device.h"
#include "vehicle/vehicle_tuning.h"

namespace Kelto::LiveryCreatorSystem {

using Drav::Data::PlayerData;
using Drav::VehicleManagment::Vehicle;
using engine::Vec3;

DESCRIBE(EditorLiveryPainter) {}

bool DecalInstallation::HasMoney() const {
  return PlayerData::Money().EnoughValue(CostSoft) && PlayerData::Crystals().EnoughValue(CostHard);
}

// ---- The car ----

void EditorLiveryPainter::SetTarget(Vehicle* vehicle) {
  if (vehicle == m_Target.get()) return;
  if (m_Target) {
    DropPending();
    Save();
  }
  m_Target = vehicle;
  m_Decals = vehicle ? vehicle->Tuning->Data.Decals : std::vector<DecalData>();
  m_Selected = -1;
  OnChanged();
}

void EditorLiveryPainter::DropPending() {
  m_Decals.resize(m_Decals.size() - size_t(m_Pending));
  m_Pending = 0;
}
void EditorLiveryPainter::Save() {
  PlayerData::SetDecals(m_Target->Id(), m_Decals);
  m_Target->Tuning->OverrideDecals(m_Decals);
}
void EditorLiveryPainter::Show() {
  if (!m_Target) return;
  m_Target->Tuning->PaintingService.SetOverlayTexture(
      engine::Texture::Create(PaintDecals(m_Decals, PaintedSize(*m_Target)), {.Mipmaps = true}));
  OnChanged();
}

// ---- The selected one ----

const DecalData* EditorLiveryPainter::SelectedDecal() const {
  return m_Selected >= 0 && size_t(m_Selected) < m_Decals.size() ? &m_Decals[size_t(m_Selected)] : nullptr;
}
void EditorLiveryPainter::SetSelectedDecalIndex(int index) {
  if (index < 0 || size_t(index) >= m_Decals.size()) index = -1;
  if (index == std::exchange(m_Selected, index)) return;
  if (m_Target && m_Pending == 0) PlayerData::SetDecals(m_Target->Id(), m_Decals);  // where the last one was left
  OnChanged();
}

static void Place(DecalData& decal, const PaintPoint& at) {
  decal.uvPosX = at.Uv.x;
  decal.uvPosY = at.Uv.y;
  DecalDataUtility::SetLocalHitPoint(decal, at.Point);
  DecalDataUtility::SetLocalHitPointNormal(decal, at.Normal);
}

void EditorLiveryPainter::ChangeSelectedDecal(const std::function<void(DecalData&)>& change) {
  if (!SelectedDecal()) return;
  DecalData& decal = m_Decals[size_t(m_Selected)];
  change(decal);
  DecalDataUtility::ClampRotation(decal);
  DecalDataUtility::ClampScale(decal);
  Show();
}
void EditorLiveryPainter::SetSelectedDecalPosition(const engine::Ray& ray) {
  if (!m_Target || !SelectedDecal()) return;
  if (auto at = PickPaint(*m_Target, ray)) ChangeSelectedDecal([&](DecalData& decal) { Place(decal, *at); });
}

// ---- More and fewer ----

void EditorLiveryPainter::Add(const DecalData& decal) {
  m_Decals.push_back(decal);
  ++m_Pending;
  m_Selected = int(m_Decals.size()) - 1;
  Show();
}

bool EditorLiveryPainter::TryDecal(const LiveryDecalConfig& config, const engine::Ray& ray) {
  if (!m_Target || FirstPending() >= MaxDecalsCount) return false;
  DecalData decal;
  decal.decalID = config.Id;
  decal.scale = 1;
  decal.r = decal.g = decal.b = decal.a = 255;
  if (m_Pending == 1 && m_Selected == FirstPending()) {  // another picture at the same place
    DecalData tried = m_Decals.back();
    m_Decals.pop_back(), --m_Pending;
    tried.decalID = config.Id;
    if (!config.IsRecolorable) tried.r = tried.g = tried.b = 255;
    Add(tried);
    return true;
  }
  auto at = PickPaint(*m_Target, ray);
  if (!at) return false;
  Place(decal, *at);
  DropPending();
  Add(decal);
  return true;
}

// Looks for the paint beside the original, in a fan around the way along the body.
bool EditorLiveryPainter::TryDuplicateSelectedDecal() {
  if (!m_Target || !SelectedDecal() || int(m_Decals.size()) >= MaxDecalsCount) return false;
  DecalData copy = *SelectedDecal();
  const engine::SceneObject& car = m_Target->Object();
  Vec3 point = car.ToWorld(DecalDataUtility::GetLocalHitPoint(copy));
  Vec3 normal = car.Rotation() * DecalDataUtility::GetLocalHitPointNormal(copy);
  Vec3 along = Cross(normal, Vec3::Up);
  along = Normalized(LengthSquared(along) > 1e-9f ? along : Cross(normal, Vec3{0, 0, 1}));
  Vec3 across = Normalized(Cross(normal, along));
  for (int degrees = -20; degrees <= 20; degrees += 5) {
    float turn = float(degrees) * engine::DegToRad;
    Vec3 from = point + normal + (along * std::cos(turn) + across * std::sin(turn)) * DuplicateDistance;
    auto at = PickPaint(*m_Target, {from, -normal});
    if (!at) continue;
    Place(copy, *at);
    Add(copy);
    return true;
  }
  return false;
}

void EditorLiveryPainter::RemoveDecal(int index) {
  if (index < 0 || size_t(index) >= m_Decals.size()) return;
  if (IsPending(index)) --m_Pending;
  m_Decals.erase(m_Decals.begin() + index);
  m_Selected = std::min(m_Selected, int(m_Decals.size()) - 1);
  Show();
}

// ---- Paying ----

DecalInstallation EditorLiveryPainter::GetInstallation() const {
  DecalInstallation needs;
  needs.Pending = m_Pending;
  auto* manager = Drav::EntryPoint::Get<LiveryPainterManager>();
  for (size_t i = size_t(FirstPending()); i < m_Decals.size(); ++i) {
    const LiveryDecalConfig* config = ListLiveryDecalConfigs::All().Find(m_Decals[i].decalID);
    if (!config || (manager && manager->IsDecalAvailable(*config))) continue;
    switch (config->PurchaseType) {
      case DecalPurchaseType::CurrencySoft: needs.CostSoft += config->Price; break;
      case DecalPurchaseType::CurrencyHard: needs.CostHard += config->Price; break;
      default: needs.Locked = config;
    }
  }
  return needs;
}

bool EditorLiveryPainter::TryInstall() {
  DecalInstallation needs = GetInstallation();
  if (!m_Target || !needs.CanInstall()) return false;
  if (needs.CostSoft > 0) PlayerData::Money().TrySpend(needs.CostSoft);
  if (needs.CostHard > 0) PlayerData::Crystals().TrySpend(needs.CostHard);
  m_Pending = 0;
  m_Selected = -1;
  Save();
  OnChanged();
  return true;
}

}  // namespace Kelto::LiveryCreatorSystem
