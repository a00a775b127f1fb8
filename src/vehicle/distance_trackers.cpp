/*
 * Adds up the metres that one car drives and, separately, keeps a table of how far registered cars
 * are from the main camera. The first part compares positions between physics steps and needs Init
 * for its car and starting point. The second measures a car when it registers and then the whole
 * table on a timer; the static queries only read what is stored, and answer far for a car that
 * isn't in it.
 */
#include "vehicle/distance_trackers.h"

#include "engine/render/camera.h"

namespace Drav::VehicleManagment::Telemetry {

DESCRIBE(VehicleDistanceTracker) { FIELD(MultiplayerDistance); }

void VehicleDistanceTracker::Init(VehicleManagment::Vehicle* vehicle) {
  Vehicle = vehicle;
  IsInitialized = vehicle;
  // Starts from where the new car stands, so the gap between two cars adds nothing; the total goes
  // on.
  if (vehicle) m_LastPosition = vehicle->Object().Position();
}

void VehicleDistanceTracker::OnPhysicsStep() {
  if (!Vehicle) return;
  engine::Vec3 position = Vehicle->Object().Position();
  float step = Distance(position, m_LastPosition);
  // The old position stays, so a very slow creep adds up until it is large enough to count.
  if (step <= 0.00001f) return;
  // Moves on before the check for jumps, or every step after a jump would be measured from the old
  // place and dropped too.
  m_LastPosition = position;
  if (step > 10) return;  // faster than any car: it was put there
  DistanceTravelled += step * MultiplayerDistance;
  // With 4.6 reported last, a total of 5.4 stays silent and 5.7 is reported.
  if (DistanceTravelled - m_PreviousDistance < 1) return;
  m_PreviousDistance = DistanceTravelled;
  OnDistanceChanged(DistanceTravelled);
}

}  // namespace Drav::VehicleManagment::Telemetry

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
  // A car that is registered twice keeps its first entry.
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
  return Instance() ? Instance()->m_MaxDistance : INFINITY;
}
bool VehiclesDistanceTracker::IsCameraNear(const Vehicle* vehicle) {
  const DistanceTeckerInfo* info = Find(vehicle);
  return info && info->IsCameraNear;
}
bool VehiclesDistanceTracker::IsCameraNear(const Vehicle* vehicle, float maxDistance) {
  const DistanceTeckerInfo* info = Find(vehicle);
  return info && info->distanceFromMainCamera < maxDistance;
}

void VehiclesDistanceTracker::OnUpdate() {
  m_Timer += engine::loop.Time.Delta;
  if (m_Timer < m_UpdateRate) return;
  m_Timer = 0;
  // Without a camera the last measurements stay.
  if (!CameraMain()) return;
  // Has to come first, because the loop below dereferences every key.
  std::erase_if(m_Players, [](const auto& entry) { return !entry.first; });
  for (auto& [vehicle, info] : m_Players) info = Measure(*vehicle);
}

}  // namespace Drav::Gameplay
