/*
 * Sorts the collisions of one car into struck and been struck. Init subscribes to the car's damage
 * controller; CollisionEnter drops repeats and the car's own colliders, then judges by speed, by
 * the kind of obstacle and at last by momentum.
 */
#include "vehicle/collision_tracker.h"

#include "engine/physics/rigid_body.h"
#include "foundation/utility.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleCollisionTracker) {}

void VehicleCollisionTracker::Init(Vehicle* vehicle) {
  if (!vehicle) return;  // the player has none yet
  m_Vehicle = vehicle;
  // Dropped first, so a change of car ends the old subscription and a repeated Init doesn't report
  // twice.
  m_Listener.Clear();
  m_Listener += vehicle->DamageController->OnCollisionEnterEvent.Add(this, &VehicleCollisionTracker::CollisionEnter);
}

void VehicleCollisionTracker::CollisionEnter(const engine::Collision& collision) {
  if (!Utility::IsCooldownPassed(fmt::format("OnCollisionEnter_{}", engine::Ref<Vehicle>(m_Vehicle).Hash()), 0.5f))
    return;
  engine::Collider* other = collision.Other;
  if (m_Vehicle->IsMyColliderBase(other)) return;

  constexpr float standing = 5;  // km/h
  const Kiv::CarController& car = *m_Vehicle->CarController;
  float speed = car.SpeedInHour();
  if (speed < standing) return OnCollisionReceived(other);
  engine::RigidBody* body = collision.OtherBody;
  // Something without a moving body can't have struck the car.
  if (!body || body->Kinematic()) {
    if (speed > standing) OnCollisionInitiated(other);
    return;
  }
  // The car that brought more momentum along the normal struck the other one. The normal points toward this car.
  engine::Vec3 normal = collision.Contacts.empty() ? engine::Vec3{} : collision.Contacts[0].Normal;
  engine::Vec3 own = car.RB->Velocity(), others = body->Velocity();
  // Only motion toward the other counts: 1500 kg at 10 m/s gives 15000 and beats 2000 kg at 6 m/s.
  // Equal pushes, as with no contacts, leave it to the higher speed.
  float ownPush = car.RB->Mass() * std::max(-Dot(normal, own), 0.f);
  float othersPush = body->Mass() * std::max(Dot(normal, others), 0.f);
  bool initiated = ownPush != othersPush ? ownPush > othersPush : Length(own) > Length(others);
  if (initiated)
    OnCollisionInitiated(other);
  else
    OnCollisionReceived(other);
}

}  // namespace Drav::VehicleManagment
