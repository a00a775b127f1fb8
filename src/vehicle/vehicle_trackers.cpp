/*
 * Turns raw vehicle signals into figures and events that gameplay code can listen to. Collision
 * and damage callbacks from the damage controller become "struck or was struck" events and a
 * running damage total, while physics steps become distance travelled. Camera distance works the
 * other way round: a single shared tracker measures registered vehicles at intervals, and the
 * static queries read its cached results. The per-vehicle trackers need their Init or OnStart to
 * run before they report anything.
 */
#include "vehicle/vehicle_trackers.h"

#include "data/constants.h"
#include "engine/physics/rigid_body.h"
#include "engine/render/camera.h"
#include "foundation/utility.h"
#include "vehicle/gameplay_events.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleCollisionTracker) {}

// A null vehicle leaves the earlier vehicle and subscription in place. Clearing the listener first
// keeps a repeated Init from stacking handlers.
void VehicleCollisionTracker::Init(Vehicle* vehicle) {
  if (!vehicle) return;
  m_Vehicle = vehicle;
  m_Listener.Clear();
  m_Listener += vehicle->DamageController->OnCollisionEnterEvent.Add(this, &VehicleCollisionTracker::CollisionEnter);
}

void VehicleCollisionTracker::CollisionEnter(const engine::Collision& collision) {
  if (!m_Vehicle) return;
  // The key carries the vehicle's hash, so one car's cooldown doesn't silence another's
  // collisions.
  if (!Utility::IsCooldownPassed(fmt::format("OnCollisionEnter_{}", engine::Ref<Vehicle>(m_Vehicle).Hash()), 0.5f))
    return;
  engine::Collider* other = collision.Other;
  if (m_Vehicle->IsMyColliderBase(other)) return;

  constexpr float standing = 5;  // km/h
  const Kiv::CarController& car = *m_Vehicle->CarController;
  float speed = car.SpeedInHour();
  // A car that is practically standing counts as struck, whatever the other side was doing, so
  // momentum is not compared.
  if (speed < standing) return OnCollisionReceived(other);
  engine::RigidBody* body = collision.OtherBody;
  // Scenery without a body, or with a kinematic one, has no useful momentum to compare, so the
  // moving car is the one that struck.
  if (!body || body->Kinematic()) {
    if (speed > standing) OnCollisionInitiated(other);
    return;
  }
  // Whoever brought more momentum along the normal struck the other one. The normal points toward this car.
  engine::Vec3 normal = collision.Contacts.empty() ? engine::Vec3{} : collision.Contacts[0].Normal;
  engine::Vec3 own = car.RB->Velocity(), others = body->Velocity();
  // Driving into the other body means moving against the normal, hence the minus sign; moving away
  // counts as 0. With mass 1000 closing at 10 against mass 2000 closing at 4, it is 10000 to 8000
  // and this car initiated.
  float ownPush = car.RB->Mass() * std::max(-Dot(normal, own), 0.f);
  float othersPush = body->Mass() * std::max(Dot(normal, others), 0.f);
  // Equal pushes, including the 0 to 0 of a collision without contacts, are settled by the higher
  // speed.
  bool initiated = ownPush != othersPush ? ownPush > othersPush : Length(own) > Length(others);
  (initiated ? OnCollisionInitiated : OnCollisionReceived)(other);
}

namespace Telemetry {

DESCRIBE(VehicleDistanceTracker) { FIELD(MultiplayerDistance); }

void VehicleDistanceTracker::Init(VehicleManagment::Vehicle* vehicle) {
  Vehicle = vehicle;
  IsInitialized = vehicle;
  if (vehicle) m_LastPosition = vehicle->Object().Position();
}

void VehicleDistanceTracker::OnPhysicsStep() {
  if (!Vehicle) return;
  engine::Vec3 position = Vehicle->Object().Position();
  float step = Distance(position, m_LastPosition);
  // Returning before the stored position changes lets very slow creep add up until it is large
  // enough to count.
  if (step <= 0.00001f) return;
  // Stored before the jump check, so that after a teleport the next step is measured from the new
  // place.
  m_LastPosition = position;
  if (step > 10) return;  // faster than any car: it was put there
  DistanceTravelled += step * MultiplayerDistance;
  // Listeners hear only after at least 1 more unit: last reported at 10.0, 10.6 stays silent and
  // 11.1 is reported and becomes the new base.
  if (DistanceTravelled - m_PreviousDistance < 1) return;
  m_PreviousDistance = DistanceTravelled;
  OnDistanceChanged(DistanceTravelled);
}

}  // namespace Telemetry
}  // namespace Drav::VehicleManagment

namespace Drav::Gameplay {

DESCRIBE(VehiclesDistanceTracker) { FIELDS(m_UpdateRate, m_MaxDistance); }

engine::Camera* VehiclesDistanceTracker::CameraMain() { return engine::Camera::Main(); }

DistanceTeckerInfo VehiclesDistanceTracker::Measure(const engine::Component& vehicle) const {
  engine::Camera* camera = CameraMain();
  if (!camera) return {m_MaxDistance, false};
  float distance = Distance(camera->Object().Position(), vehicle.Object().Position());
  return {distance, distance < m_MaxDistance};
}

void VehiclesDistanceTracker::Registry(Vehicle& vehicle) {
  // Registering a vehicle twice keeps its existing entry; the first measurement makes queries
  // usable before the next update.
  if (auto* tracker = Instance()) tracker->m_Players.try_emplace(&vehicle, tracker->Measure(vehicle));
}
void VehiclesDistanceTracker::Unregistry(Vehicle& vehicle) {
  if (auto* tracker = Instance()) tracker->m_Players.erase(&vehicle);
}

const DistanceTeckerInfo* VehiclesDistanceTracker::Find(const Vehicle* vehicle) {
  auto* tracker = Instance();
  if (!tracker || !vehicle) return nullptr;
  auto found = tracker->m_Players.find(const_cast<Vehicle*>(vehicle));
  return found == tracker->m_Players.end() ? nullptr : &found->second;
}

float VehiclesDistanceTracker::GetDistanceFromMainCamera(const Vehicle* vehicle) {
  const DistanceTeckerInfo* info = Find(vehicle);
  if (info) return info->distanceFromMainCamera;
  // An unregistered vehicle reads as being at the maximum distance, or infinitely far when there
  // is no tracker at all.
  return Instance() ? Instance()->m_MaxDistance : INFINITY;
}
bool VehiclesDistanceTracker::IsCameraNear(const Vehicle* vehicle) {
  const DistanceTeckerInfo* info = Find(vehicle);
  return info && info->IsCameraNear;
}
// Compares against the cached distance, which can lag behind the real one by about one update
// interval.
bool VehiclesDistanceTracker::IsCameraNear(const Vehicle* vehicle, float maxDistance) {
  const DistanceTeckerInfo* info = Find(vehicle);
  return info && info->distanceFromMainCamera < maxDistance;
}

void VehiclesDistanceTracker::OnUpdate() {
  m_Timer += engine::loop.Time.Delta;
  if (m_Timer < m_UpdateRate) return;
  m_Timer = 0;
  // Without a main camera the last measurements stay as they are.
  if (!CameraMain()) return;
  // Must come before the loop below, which dereferences every key.
  std::erase_if(m_Players, [](const auto& entry) { return !entry.first; });
  for (auto& [vehicle, info] : m_Players) info = Measure(*vehicle);
}

namespace VehicleManagment {

DESCRIBE(VehicleDamageTracker) {}

void VehicleDamageTracker::OnStart() {
  m_Vehicle = Object().GetInParents<Drav::VehicleManagment::Vehicle>();
  if (m_Vehicle) m_Vehicle->DamageController->OnDamageAction.Add(this, &VehicleDamageTracker::OnDamage);
}

void VehicleDamageTracker::OnDamage(const Kiv::DamageData& hit) {
  if (!Utility::IsCooldownPassed("VehicleDamageTracker_OnDamage" + m_Vehicle->Id(), 0.2f)) return;
  const Kiv::VehicleDamageController& controller = *m_Vehicle->DamageController;
  float force = std::min(Length(hit.DamageForce), controller.MaxCollisionMagnitude);
  // Rounded down per hit, so fractions never carry over: a capped force of 20 with factors
  // multiplying to 0.37 gives 7.4 and adds 7.
  int damage = int(std::floor(force * controller.DamageFactor * hit.MassFactor * hit.DamageMultiplier *
                              Constants::GameConstants::DAMAGE_TRACKER_MULTIPLIER));
  TotalDamage += damage;
  OnDamageChanged(TotalDamage);
  Events::GameplayEvents::VehicleDamageChanged(*m_Vehicle, TotalDamage);
  // An obstacle that is not a collider reaches listeners as null.
  Events::GameplayEvents::VehicleDamage(*m_Vehicle, damage, dynamic_cast<engine::Collider*>(hit.Obstacle.get()));
}

}  // namespace VehicleManagment
}  // namespace Drav::Gameplay
