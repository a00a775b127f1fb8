#include "vehicle/net/damage_sync.h"

#include <algorithm>

#include "vehicle/fuel.h"
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Multiplayer::Gameplay {

using Kiv::DamageData;

DESCRIBE(MultiplayerVehicleDamageSync) {}

static const Drav::Multiplayer::Client::NetworkRPC s_DamageCalls[] = {
    {"RPCSendDamageDatas", &MultiplayerVehicleDamageSync::RPCSendDamageDatas},
    {"RPCSendDamageData", &MultiplayerVehicleDamageSync::RPCSendDamageData},
    {"RPCSendLoseObject", &MultiplayerVehicleDamageSync::RPCSendLoseObject},
    {"RPCSendDetachObject", &MultiplayerVehicleDamageSync::RPCSendDetachObject},
    {"RPCSendDeathObject", &MultiplayerVehicleDamageSync::RPCSendDeathObject},
    {"SyncRestoreDamage", &MultiplayerVehicleDamageSync::SyncRestoreDamage}};

void VehicleDamageBatching::QueueDamageForBatch(const DamageData& damageData) {
  m_PendingDamageData.push_back(damageData);
  BatchSend();
}

void VehicleDamageBatching::BatchSend() {
  if (m_SendAt < 0) m_SendAt = engine::loop.Time.Game + m_SendDelay;
}

void VehicleDamageBatching::Update(double now) {
  if (m_SendAt < 0 || now < m_SendAt) return;
  m_SendAt = -1;
  auto batch = std::exchange(m_PendingDamageData, {});
  std::ranges::stable_sort(batch, std::greater(), [](const DamageData& hit) { return LengthSquared(hit.DamageForce); });
  batch.resize(std::min(batch.size(), m_DamageBatchSize));
  if (OnBatchedDamage) OnBatchedDamage(std::move(batch));
}

void VehicleDamageBatching::Clear() {
  m_PendingDamageData.clear();
  m_SendAt = -1;
}

void MultiplayerVehicleDamageSync::InitAsPlayer() {
  m_DamageBatching.Clear();
  m_DamageBatching.OnBatchedDamage = [this](std::vector<DamageData> datas) {
    CallOthers("RPCSendDamageDatas", {std::move(datas)});
  };
  Kiv::VehicleDamageController* controller = Vehicle->DamageController.get();
  if (!controller) return;
  m_CarListeners += controller->OnDamageAction.Add([this](const DamageData& data) {
    const engine::Quat toCar = Inverse(Vehicle->Object().Rotation());
    DamageData local = data;
    local.DamagePoint = Vehicle->Object().ToLocal(data.DamagePoint);
    local.DamageForce = toCar * data.DamageForce;
    local.SurfaceNormal = toCar * data.SurfaceNormal;
    m_DamageBatching.QueueDamageForBatch(local);
  });
  m_CarListeners += controller->OnRestore.Add([this](bool smooth, bool move, bool engineFuel, bool nitroFuel) {
    m_DamageBatching.Clear();
    CallOthers("SyncRestoreDamage", {smooth, move, engineFuel, nitroFuel});
  });
  int32_t place = 0;
  for (const auto& panel : controller->DetachableObjects()) {
    const int32_t i = place++;
    if (!panel) continue;
    m_CarListeners += panel->OnLoseAction.Add([this, i] { CallOthers("RPCSendLoseObject", {i}); });
    m_CarListeners += panel->OnDetachAction.Add([this, i] { CallOthers("RPCSendDetachObject", {i}); });
  }
  place = 0;
  for (const auto& part : controller->DamageableObjects()) {
    const int32_t i = place++;
    if (part.DamageableObject)
      m_CarListeners += part.DamageableObject->OnDeathAction.Add([this, i] { CallOthers("RPCSendDeathObject", {i}); });
  }
}

Kiv::VehicleDamageController* MultiplayerVehicleDamageSync::CopyToDamage() const {
  auto* controller = Vehicle && !IsMine ? Vehicle->DamageController.get() : nullptr;
  return controller && controller->IsInited() ? controller : nullptr;
}

void MultiplayerVehicleDamageSync::RPCSendDamageDatas(std::vector<DamageData> datas) {
  Kiv::VehicleDamageController* controller = CopyToDamage();
  if (!controller) return;
  using Drav::Multiplayer::Common::NetworkValidator;
  const engine::SceneObject& car = Vehicle->Object();
  datas.resize(std::min<size_t>(datas.size(), 5));
  for (const DamageData& data : datas) {
    if (!m_HitsToShow.Take(1, engine::loop.Time.Real)) return;
    DamageData hit;
    hit.DamagePoint = car.ToWorld(NetworkValidator::Within(data.DamagePoint, 100));
    hit.DamageForce = car.Rotation() * NetworkValidator::Within(data.DamageForce, 1e6f);
    hit.SurfaceNormal = car.Rotation() * NetworkValidator::Within(data.SurfaceNormal, 1);
    hit.MassFactor = engine::Clamp01(NetworkValidator::SanitizeFloat(data.MassFactor));
    hit.DamageMultiplier = engine::Clamp01(NetworkValidator::SanitizeFloat(data.DamageMultiplier));
    controller->DoSetDamage(hit).Detach();
  }
}

Kiv::DetachableObject* MultiplayerVehicleDamageSync::PanelOfCopy(int32_t place) const {
  auto* controller = CopyToDamage();
  return controller ? Kiv::TransformExtensions::GetSafe(controller->DetachableObjects(), place).get() : nullptr;
}
void MultiplayerVehicleDamageSync::RPCSendLoseObject(int32_t index) {
  if (auto* panel = PanelOfCopy(index)) panel->SetAsLoose();
}
void MultiplayerVehicleDamageSync::RPCSendDetachObject(int32_t index) {
  if (auto* panel = PanelOfCopy(index)) panel->OnJointBreak();
}
void MultiplayerVehicleDamageSync::RPCSendDeathObject(int32_t index) {
  auto* controller = CopyToDamage();
  if (!controller) return;
  if (auto part = Kiv::TransformExtensions::GetSafe(controller->DamageableObjects(), index).DamageableObject)
    part->Kill();
}

void MultiplayerVehicleDamageSync::SyncRestoreDamage(bool smoothMeshRestore, bool moveCarWhileRestoring,
                                                     bool restoreEngineFuel, bool restoreNitroFuel) {
  Kiv::VehicleDamageController* controller = CopyToDamage();
  if (!controller) return;
  controller->RestoreCar(smoothMeshRestore, moveCarWhileRestoring, restoreEngineFuel, restoreNitroFuel, {});
  if (restoreEngineFuel && Vehicle->EngineFuel) Vehicle->EngineFuel->Full();
  if (restoreNitroFuel && Vehicle->NitroFuel) Vehicle->NitroFuel->Full();
}

}  // namespace Multiplayer::Gameplay
