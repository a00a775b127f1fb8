#pragma once
// The points of a car's damage, for missions and quests.

#include "vehicle/hit_points.h"
#include "vehicle/vehicle.h"

namespace Drav::Gameplay::VehicleManagment {

class VehicleDamageTracker : public engine::Component {
  CLASS(VehicleDamageTracker, engine::Component)
 public:
  int TotalDamage = 0;  // points
  engine::Event<int> OnDamageChanged;
  void OnDamage(const Kiv::DamageData& damageData);
  void ResetScore() { TotalDamage = 0; }

 protected:
  void OnStart() override;

 private:
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  Drav::VehicleManagment::HitCooldown m_Cooldown;
};

}  // namespace Drav::Gameplay::VehicleManagment
