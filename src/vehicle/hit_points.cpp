/*
 * Scales the capped force along the surface normal to whole points, and remembers recent crashes
 * so that hits close in time add only what exceeds the hardest.
 */
#include "vehicle/hit_points.h"

#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::VehicleManagment {

int HitPoints(const Kiv::DamageSettings& settings, const Kiv::DamageData& hit, float multiplier) {
  // The cap comes before the factors, so the points can exceed it.
  float force = std::min(std::abs(Dot(hit.DamageForce, hit.SurfaceNormal)), settings.MaxCollisionMagnitude);
  return int(force * settings.DamageFactor * hit.MassFactor * hit.DamageMultiplier * multiplier);
}

int HitCooldown::Count(double time, int points) {
  constexpr double Remembered = 10;  // seconds; every hit is reported sooner
  std::erase_if(m_Recent, [&](const Crash& crash) { return crash.Time < time - Remembered; });
  for (Crash& crash : m_Recent) {
    if (std::abs(time - crash.Time) > Seconds) continue;
    // After 30 points, a hit of 50 adds 20 and a later one of 40 adds nothing.
    int more = std::max(points - crash.Points, 0);
    crash.Points += more;
    return more;
  }
  if (points > 0) m_Recent.push_back({time, points});
  return points;
}

}  // namespace Drav::VehicleManagment
