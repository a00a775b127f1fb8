#include "vehicle/engine_damageable_object.h"

#include "vehicle/vehicle.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::VehicleManagment::Health {

DESCRIBE(EngineDamageableObject) { FIELD(m_DamageMultiplier); }

void EngineDamageableObject::SetInitHealth(float health) {
  InitHealth = Health = health;
  HealthPercent = 1;
}

void EngineDamageableObject::InitDamageObject() {
  // The model's health holds until upgrades set another: copies of other players' cars never get any.
  m_Vehicle = Object().GetInParents<Vehicle>();
  if (!IsInited) SetInitHealth(m_Vehicle->Cofiguraton->UpdateConfig->GetDefaultValue(UpgradeType::Health));
  IsInited = true;
}

void EngineDamageableObject::OnStart() {
  m_Vehicle->DamageController->OnDamageAction.Add(this, &EngineDamageableObject::SetVehicleDamage);
}

void EngineDamageableObject::SetVehicleDamage(const Kiv::DamageData& hit) {
  int points = HitPoints(*m_Vehicle->DamageController, hit, m_DamageMultiplier);
  float damage = float(m_Cooldown.Count(hit.Time, int(GetClampedDamage(float(points)))));
  // A copy of another player's car doesn't know his upgrades, so it never dies by itself. Its owner's client reports
  // when it is a wreck.
  if (!m_Vehicle->CarController->IsLocalVehicle) damage = std::min(damage, Health - 1);
  if (damage > 0) DamageableObject::SetDamage(damage);
}

}  // namespace Drav::VehicleManagment::Health
