#include "vehicle/engine_damageable_object.h"

#include "foundation/utility.h"
#include "vehicle/vehicle.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::VehicleManagment::Health {

DESCRIBE(EngineDamageableObject) { FIELD(m_DamageMultiplier); }

void EngineDamageableObject::SetInitHealth(float health) {
  InitHealth = Health = health;
  HealthPercent = 1;
}

void EngineDamageableObject::InitDamageObject() {
  // The template's health holds until upgrades set another: copies of other players' cars never get any.
  if (!IsInited) SetInitHealth(Health);
  IsInited = true;
}

void EngineDamageableObject::OnStart() {
  m_Vehicle = Object().GetInParents<Vehicle>();
  if (m_Vehicle && m_Vehicle->DamageController)
    m_Vehicle->DamageController->OnDamageAction.Add(this, &EngineDamageableObject::SetVehicleDamage);
}

void EngineDamageableObject::SetVehicleDamage(const Kiv::DamageData& hit) {
  if (!Utility::IsCooldownPassed("SetVehicleDamage_OnDamage" + m_Vehicle->Id(), 0.2f)) return;
  const Kiv::VehicleDamageController& controller = *m_Vehicle->DamageController;
  float force = std::min(Length(hit.DamageForce), controller.MaxCollisionMagnitude);
  float damage =
      std::floor(force * controller.DamageFactor * hit.MassFactor * hit.DamageMultiplier * m_DamageMultiplier);
  DamageableObject::SetDamage(damage);
}

}  // namespace Drav::VehicleManagment::Health
