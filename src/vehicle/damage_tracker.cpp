/*
 * Keeps a running sum of a car's damage points. It subscribes to the vehicle found among its
 * parents; each hit becomes points, passes the cooldown and is then announced.
 */
#include "vehicle/damage_tracker.h"

#include "vehicle/gameplay_events.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::VehicleManagment {

static constexpr float DAMAGE_TRACKER_MULTIPLIER = 1;

DESCRIBE(VehicleDamageTracker) {}

void VehicleDamageTracker::OnStart() {
  m_Vehicle = Object().GetInParents<Drav::VehicleManagment::Vehicle>();
  m_Vehicle->DamageController->OnDamageAction.Add(this, &VehicleDamageTracker::OnDamage);
}

void VehicleDamageTracker::OnDamage(const Kiv::DamageData& hit) {
  int points = Drav::VehicleManagment::HitPoints(*m_Vehicle->DamageController, hit, DAMAGE_TRACKER_MULTIPLIER);
  // A hit that counts for 0 here changes no total and raises no event.
  int damage = m_Cooldown.Count(hit.Time, points);
  if (damage == 0) return;
  TotalDamage += damage;
  OnDamageChanged(TotalDamage);
  Events::GameplayEvents::VehicleDamageChanged(*m_Vehicle, TotalDamage);
  // An obstacle that is no collider arrives as null, so listeners must allow for it.
  Events::GameplayEvents::VehicleDamage(*m_Vehicle, damage, dynamic_cast<engine::Collider*>(hit.Obstacle.get()));
}

}  // namespace Drav::Gameplay::VehicleManagment
