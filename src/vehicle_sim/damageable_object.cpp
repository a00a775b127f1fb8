#include "vehicle_sim/damageable_object.h"

#include "vehicle_sim/vehicle_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(DamageableObject) { FIELDS(Health, MaxDamage, OnChangeHealth, OnDeath, OnRestore); }
DESCRIBE(GlassDO) {
  FIELDS(m_BrokenGlass, GlassMaterialIndex, SoundShardsType);
  FIELD(ShardsParticles);
}
DESCRIBE(MoveableDO) {}

void DamageableObject::OnCreate() {
  InitDamageObject();
  CalculateLocalCenterPoint();
}

Vec3 DamageableObject::CalculateLocalCenterPoint() {
  if (m_CenterIsKnown) return m_LocalCenterPoint;
  m_CenterIsKnown = true;
  MeshRenderer* renderer = Get<MeshRenderer>();
  if (!renderer || !renderer->Mesh() || renderer->Mesh()->Vertices().empty()) return m_LocalCenterPoint;
  Vec3 sum;
  for (uint32_t corner : renderer->Mesh()->Indices()) sum += renderer->Mesh()->Vertices()[corner].Position;
  return m_LocalCenterPoint = sum / float(renderer->Mesh()->Indices().size());
}

void DamageableObject::InitDamageObject() {
  if (IsInited) return;
  InitHealth = Health;
  HealthPercent = 1;
  IsInited = true;
}

void DamageableObject::ChangeHealth(float health, float percent) {
  float change = health - Health;
  Health = health;
  HealthPercent = percent;
  OnChangeHealthAction(change);
  OnChangeHealth(JsonValue(double(Health)));
}

void DamageableObject::SetDamage(float damage) {
  damage = GetClampedDamage(damage);
  if (IsDead() || std::isnan(damage)) return;
  float health = Health - damage;
  ChangeHealth(health, InitHealth > 0 ? Clamp01(health / InitHealth) : 0);
  if (IsDead()) Die();
}

void DamageableObject::Kill() {
  if (IsDead()) return;
  ChangeHealth(0, 0);
  Die();
}

void DamageableObject::Die() {
  OnDeathAction();
  OnDeath();
  DoDeath();
}

void DamageableObject::RestoreObject() {
  if (InitHealth == Health) return;
  ChangeHealth(InitHealth, 1);
  OnRestore();
}

void GlassDO::InitDamageObject() {
  if (IsInited) return;
  DamageableObject::InitDamageObject();
  if (ShardsParticles) ShardsParticles->Object().SetActive(false);
  if (!Renderer) Renderer = Get<MeshRenderer>();
  if (!BrokenGlassMaterial && !m_BrokenGlass.empty()) BrokenGlassMaterial = FindMaterial(m_BrokenGlass);
  if (Renderer && GlassMaterialIndex < Renderer->SlotCount())
    DefaultGlassMaterial = Renderer->Material(GlassMaterialIndex);
}

void GlassDO::SetGlassMaterial(const Shared<Material>& material) {
  if (Renderer && material && GlassMaterialIndex < Renderer->SlotCount())
    Renderer->SetMaterial(GlassMaterialIndex, material);
}

void GlassDO::DoDeath() {
  if (BrokenGlassMaterial && Renderer) {
    m_Tint = Renderer->GetPropertyBlock(GlassMaterialIndex);
    Renderer->SetPropertyBlock({}, GlassMaterialIndex);  // the tint would make the pane look whole
    SetGlassMaterial(BrokenGlassMaterial);
  } else if (Renderer) {
    Renderer->SetEnabled(false);
  }
  if (ShardsParticles) {
    ShardsParticles->Object().SetActive(true);
    ShardsParticles->Object().SetPosition(CenterPoint());  // all panes of a car may share these particles
    ShardsParticles->Stop();
    ShardsParticles->Play();
  }
  auto* vehicle = Object().GetInParents<VehicleController>();
  if (vehicle && vehicle->VehicleSFX) vehicle->VehicleSFX->PlayGlassShards(SoundShardsType, Object().Position());
}

void GlassDO::RestoreObject() {
  DamageableObject::RestoreObject();
  if (BrokenGlassMaterial && Renderer) {
    SetGlassMaterial(DefaultGlassMaterial);
    // The player may have tinted the windows, or switched the lamps, since it broke.
    if (Renderer->GetPropertyBlock(GlassMaterialIndex).Empty()) Renderer->SetPropertyBlock(m_Tint, GlassMaterialIndex);
  } else if (Renderer) {
    Renderer->SetEnabled(true);
  }
  if (ShardsParticles) ShardsParticles->Object().SetActive(false);
}

void MoveableDO::OnCreate() {
  DamageableObject::OnCreate();
  InitialPos = Object().LocalPosition();
}
void MoveableDO::MoveObject(const Vec3& damageVelocity) {
  Object().SetLocalPosition(Object().LocalPosition() + Object().LocalRotation() * damageVelocity);
}
void MoveableDO::RestoreObject() {
  DamageableObject::RestoreObject();
  Object().SetLocalPosition(InitialPos);
  Behind.clear();
}

}  // namespace Kiv
