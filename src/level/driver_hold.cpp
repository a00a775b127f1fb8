/*
 * Counts a hold on the level's parts up when a grip is made and down when it ends.
 */
#include "level/driver_hold.h"

#include <utility>

#include "level/level_manager.h"

namespace Drav::Gameplay::VehicleManagment {

struct DriverHold::Grip {
  Grip(LevelManager& level, unsigned parts) : Level(level), Parts(parts) { level.CountHolds(parts, 1); }
  ~Grip() { LetGo(); }
  void LetGo() {
    // Emptying Level first makes the count go down once, though the destructor calls LetGo again
    // after an early release.
    if (auto level = std::exchange(Level, nullptr)) level->CountHolds(Parts, -1);
  }
  engine::Ref<LevelManager> Level;
  unsigned Parts;
};

DriverHold::DriverHold(LevelManager& level, unsigned parts) : m_Grip(std::make_shared<Grip>(level, parts)) {}

void DriverHold::LetGo() {
  if (m_Grip) m_Grip->LetGo();
}

}  // namespace Drav::Gameplay::VehicleManagment
