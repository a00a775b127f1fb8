#pragma once
// The health of a car's engine. Only hits on the car wear it down; when it is gone, the car is dead.
#include "vehicle/hit_points.h"
#include "vehicle_sim/damageable_object.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::VehicleManagment::Health {

class EngineDamageableObject : public Kiv::DamageableObject {
  CLASS(EngineDamageableObject, Kiv::DamageableObject)
 public:
  void SetInitHealth(float health);
  void InitDamageObject() override;
  void SetDamage(float) override {}  // the engine takes every hit through the next function, wherever it strikes
  void SetVehicleDamage(const Kiv::DamageData& damageData);

 protected:
  void OnStart() override;

 private:
  engine::Ref<Vehicle> m_Vehicle;
  float m_DamageMultiplier = 1;
  HitCooldown m_Cooldown;
};

}  // namespace Drav::VehicleManagment::Health
