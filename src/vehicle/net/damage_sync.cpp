#include "vehicle/net/damage_sync.h"

#include <algorithm>

#include "foundation/extensions.h"
#include "vehicle/fuel.h"
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/vehicle_damage_controller.h"
#include "vehicle_sim/wheel.h"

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
  _pendingDamageData.push_back(damageData);
  BatchSend();
}

void VehicleDamageBatching::BatchSend() {
  if (_sendAt < 0) _sendAt = engine::loop.Time.Game + _sendDelay;
}

void VehicleDamageBatching::Update(double now) {
  if (_sendAt < 0 || now < _sendAt) return;
  _sendAt = -1;
  auto batch = std::exchange(_pendingDamageData, {});
  std::ranges::stable_sort(batch, std::greater(), [](const DamageData& hit) { return LengthSquared(hit.DamageForce); });
  batch.resize(std::min(batch.size(), _damageBatchThreshold));
  if (OnBatchedDamage) OnBatchedDamage(std::move(batch));
}

void VehicleDamageBatching::Clear() {
  _pendingDamageData.clear();
  _sendAt = -1;
}

void WriteDamage(const Vehicle* vehicle, Drav::Multiplayer::Hashtables::PropertyMap& properties) {
  std::vector<int32_t> loose, lost, dead;
  std::vector<DamageData> hits;
  if (vehicle) {
    const Kiv::VehicleDamageController* controller = vehicle->DamageController.get();
    hits = controller->HardestHits();
    const auto& panels = controller->DetachableObjects();
    for (size_t i = 0; i < panels.size(); ++i)
      if (panels[i] && panels[i]->IsLoose()) (panels[i]->IsDetached() ? lost : loose).push_back(int32_t(i));
    const auto& parts = controller->DamageableObjects();
    for (size_t i = 0; i < parts.size(); ++i)
      if (parts[i].DamageableObject && parts[i].DamageableObject->IsDead()) dead.push_back(int32_t(i));
  }
  properties[Keys::TRANSFER_DATA_VEHICLE_HITS] = hits;
  properties[Keys::TRANSFER_DATA_VEHICLE_LOOSE_PANELS] = loose;
  properties[Keys::TRANSFER_DATA_VEHICLE_LOST_PANELS] = lost;
  properties[Keys::TRANSFER_DATA_VEHICLE_DEAD_PARTS] = dead;
}

static constexpr double s_Patience = 3;  // seconds: all his properties travel each time

void MultiplayerVehicleDamageSync::DamageChanged() {
  if (m_WriteAt < 0) m_WriteAt = engine::loop.Time.Game + s_Patience;
}

void MultiplayerVehicleDamageSync::OnUpdate() {
  m_DamageBatching.Update(engine::loop.Time.Game);
  if (m_WriteAt >= 0 && engine::loop.Time.Game >= m_WriteAt) TellLaterCopies(Vehicle.get());
}

void MultiplayerVehicleDamageSync::TellLaterCopies(const Gameplay::Vehicle* car) {
  m_WriteAt = -1;
  Drav::Multiplayer::Hashtables::PropertyMap properties;
  WriteDamage(car, properties);
  OwnerProperties().SetProperties(properties);
}

void MultiplayerVehicleDamageSync::InitAsPlayer() {
  m_DamageBatching.Clear();
  m_DamageBatching.OnBatchedDamage = [this](std::vector<DamageData> datas) {
    CallOthers("RPCSendDamageDatas", {std::move(datas)});
    DamageChanged();
  };
  const engine::Ref<Kiv::VehicleDamageController> controller = Vehicle->DamageController;
  m_CarListeners += controller->OnDamageAction.Add(this, [this](const DamageData& data) {
    const engine::Quat toCar = Inverse(Vehicle->Object().Rotation());
    DamageData local = data;
    local.DamagePoint = Vehicle->Object().ToLocal(data.DamagePoint);
    local.DamageForce = toCar * data.DamageForce;
    local.SurfaceNormal = toCar * data.SurfaceNormal;
    m_DamageBatching.QueueDamageForBatch(local);
  });
  m_CarListeners += controller->OnRestore.Add(this, [this](bool smooth, bool move, bool engineFuel, bool nitroFuel) {
    m_DamageBatching.Clear();
    TellLaterCopies(nullptr);  // before the car has come to look so, which takes a moment
    CallOthers("SyncRestoreDamage", {smooth, move, engineFuel, nitroFuel});
  });
  auto tell = [this](engine::Event<>& event, const char* call, int32_t place) {
    m_CarListeners += event.Add(this, [this, call, place] {
      CallOthers(call, {place});
      DamageChanged();
    });
  };
  int32_t place = 0;
  for (const auto& panel : controller->DetachableObjects()) {
    const int32_t i = place++;
    if (!panel) continue;
    tell(panel->OnLoseAction, "RPCSendLoseObject", i);
    tell(panel->OnDetachAction, "RPCSendDetachObject", i);
  }
  place = 0;
  for (const auto& part : controller->DamageableObjects()) {
    const int32_t i = place++;
    if (part.DamageableObject) tell(part.DamageableObject->OnDeathAction, "RPCSendDeathObject", i);
  }
}

engine::Task<void> MultiplayerVehicleDamageSync::ShowDamage(engine::Ref<Gameplay::Vehicle> copy) {
  co_await engine::NextFrame(LifeToken());  // then its panels can hang
  if (!copy || Vehicle != copy) co_return;
  for (const auto& hit : OwnerProperties().GetPropertyOr<std::vector<DamageData>>(Keys::TRANSFER_DATA_VEHICLE_HITS))
    Show(hit);
  ShowLostParts();
  co_await engine::Delay(s_Patience + 1, engine::Clock::Game, LifeToken());
  if (copy && Vehicle == copy) ShowLostParts();  // also what fell off just before somebody came
}

// What fell off before this copy was made lies wherever that was.
void MultiplayerVehicleDamageSync::ShowLostParts() {
  using Drav::ScenodeExtension;
  auto places = [this](std::string_view key) { return OwnerProperties().GetPropertyOr<std::vector<int32_t>>(key); };
  for (int32_t place : places(Keys::TRANSFER_DATA_VEHICLE_LOOSE_PANELS)) RPCSendLoseObject(place);
  for (int32_t place : places(Keys::TRANSFER_DATA_VEHICLE_LOST_PANELS))
    if (auto* panel = PanelOfCopy(place); panel && !panel->IsDetached()) {
      panel->OnJointBreak();
      ScenodeExtension::Disable(&panel->Object());
    }
  for (int32_t place : places(Keys::TRANSFER_DATA_VEHICLE_DEAD_PARTS))
    if (auto* part = PartOfCopy(place); part && !part->IsDead()) {
      part->Kill(false);
      if (auto* wheel = dynamic_cast<Kiv::Wheel*>(part)) ScenodeExtension::Disable(wheel->WheelView.get());
    }
}

Kiv::VehicleDamageController* MultiplayerVehicleDamageSync::CopyToDamage() const {
  auto* controller = Vehicle && !IsMine ? Vehicle->DamageController.get() : nullptr;
  return controller && controller->IsInited() ? controller : nullptr;
}

void MultiplayerVehicleDamageSync::RPCSendDamageDatas(std::vector<DamageData> datas) {
  datas.resize(std::min<size_t>(datas.size(), 5));
  for (const DamageData& data : datas) Show(data);
}

void MultiplayerVehicleDamageSync::Show(const DamageData& data) {
  using Drav::Multiplayer::Common::NetworkValidator;
  Kiv::VehicleDamageController* controller = CopyToDamage();
  if (!controller || !m_HitsToShow.Take(1, engine::loop.Time.Real)) return;
  const engine::SceneObject& car = Vehicle->Object();
  DamageData hit;
  hit.DamagePoint = car.ToWorld(NetworkValidator::Within(data.DamagePoint, 100));
  hit.DamageForce = car.Rotation() * NetworkValidator::Within(data.DamageForce, 1e6f);
  hit.SurfaceNormal = car.Rotation() * NetworkValidator::Within(data.SurfaceNormal, 1);
  hit.MassFactor = engine::Clamp01(NetworkValidator::SanitizeFloat(data.MassFactor));
  hit.DamageMultiplier = engine::Clamp01(NetworkValidator::SanitizeFloat(data.DamageMultiplier));
  controller->DoSetDamage(hit).Detach();
}

Kiv::DetachableObject* MultiplayerVehicleDamageSync::PanelOfCopy(int32_t place) const {
  auto* controller = CopyToDamage();
  return controller ? Kiv::TransformExtensions::GetSafe(controller->DetachableObjects(), place).get() : nullptr;
}
Kiv::DamageableObject* MultiplayerVehicleDamageSync::PartOfCopy(int32_t place) const {
  auto* controller = CopyToDamage();
  return controller ? Kiv::TransformExtensions::GetSafe(controller->DamageableObjects(), place).DamageableObject.get()
                    : nullptr;
}
void MultiplayerVehicleDamageSync::RPCSendLoseObject(int32_t index) {
  if (auto* panel = PanelOfCopy(index)) panel->SetAsLoose();
}
void MultiplayerVehicleDamageSync::RPCSendDetachObject(int32_t index) {
  if (auto* panel = PanelOfCopy(index)) panel->OnJointBreak();
}
void MultiplayerVehicleDamageSync::RPCSendDeathObject(int32_t index) {
  if (auto* part = PartOfCopy(index)) part->Kill();
}

void MultiplayerVehicleDamageSync::SyncRestoreDamage(bool smoothMeshRestore, bool moveCarWhileRestoring,
                                                     bool restoreEngineFuel, bool restoreNitroFuel) {
  Kiv::VehicleDamageController* controller = CopyToDamage();
  if (!controller) return;
  controller->RestoreCar(smoothMeshRestore, moveCarWhileRestoring, restoreEngineFuel, restoreNitroFuel, {});
  if (restoreEngineFuel) Vehicle->EngineFuel->Full();
  if (restoreNitroFuel) Vehicle->NitroFuel->Full();
}

}  // namespace Multiplayer::Gameplay
