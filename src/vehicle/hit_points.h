#pragma once
// Turns hits into points of damage, for the engine's health and for everything that counts damage.
#include <vector>

#include "records/damage_data.h"

namespace Kiv {
struct DamageSettings;
}

namespace Drav::VehicleManagment {

// Whole points. Only the speed into the obstacle counts, so that brushing a wall is not hitting it.
int HitPoints(const Kiv::DamageSettings& settings, const Kiv::DamageData& hit, float multiplier);

// Hits that struck within a fifth of a second count once, as the hardest of them. They are reported in any order: a
// hard one takes a frame for each part that it reaches, and is overtaken by the weak ones after it.
class HitCooldown {
 public:
  static constexpr double Seconds = 0.2;
  int Count(double time, int points);  // what this hit adds to those that were counted

 private:
  struct Crash {
    double Time;
    int Points;
  };
  std::vector<Crash> m_Recent;
};

}  // namespace Drav::VehicleManagment
