#pragma once
// Damage happens on the owner's car. His client tells the copies: the hardest hits in batches, and each part that hangs
// loose, falls off or dies. A player who joins later sees the car undamaged.
#include "records/damage_data.h"
#include "vehicle/net/multiplayer_vehicle_view.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/detachable_object.h"

namespace Multiplayer::Gameplay {

// Gathers hits for a moment, and hands on the hardest.
class VehicleDamageBatching {
 public:
  VehicleDamageBatching(int damageBatchThreshold, float sendDelay)
      : _damageBatchThreshold(size_t(damageBatchThreshold)), _sendDelay(sendDelay) {}
  std::function<void(std::vector<Kiv::DamageData>)> OnBatchedDamage;
  void QueueDamageForBatch(const Kiv::DamageData& damageData);
  void BatchSend();         // begins the wait: the hits of a crash come one after the other
  void Update(double now);  // game time; once a frame
  void Clear();             // drops the hits that wait, because the car was repaired

 private:
  size_t _damageBatchThreshold;
  float _sendDelay;
  std::vector<Kiv::DamageData> _pendingDamageData;
  double _sendAt = -1;  // below 0: nothing is on its way
};

class MultiplayerVehicleDamageSync : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleDamageSync, BaseVehicleMultiplayerComponent)
 public:
  // Parts are named by their places in the damage controller's lists, which are alike for all cars of a model, and keep
  // their places when something falls off.
  void RPCSendDamageDatas(std::vector<Kiv::DamageData> datas);  // in the car's own space
  void RPCSendDamageData(Kiv::DamageData data) { RPCSendDamageDatas({data}); }
  void RPCSendLoseObject(int32_t index);
  void RPCSendDetachObject(int32_t index);
  void RPCSendDeathObject(int32_t index);
  void SyncRestoreDamage(bool smoothMeshRestore, bool moveCarWhileRestoring, bool restoreEngineFuel,
                         bool restoreNitroFuel);

 protected:
  void InitAsPlayer() override;
  void OnUpdate() override;

 private:
  Kiv::VehicleDamageController* CopyToDamage() const;  // none on the owner's device
  Kiv::DetachableObject* PanelOfCopy(int32_t place) const;
  Kiv::DamageableObject* PartOfCopy(int32_t place) const;
  VehicleDamageBatching m_DamageBatching{5, 0.5f};
  Drav::Multiplayer::Common::Allowance m_HitsToShow{40, 20};  // bending a body is dear; an owner sends half of this
};

}  // namespace Multiplayer::Gameplay
