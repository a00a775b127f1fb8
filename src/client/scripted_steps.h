#pragma once
// The building blocks for the steps of a scripted player.
#include <algorithm>
#include <optional>
#include <string>

#include "engine/loop/task.h"
#include "engine/ui/widgets.h"
#include "vehicle/vehicle.h"

namespace Drav::Scripted {

struct PlayerStep {
  std::string What, Name;
  float Seconds = 0;
};

// Measures how long the player has waited. On a machine that is too slow, his time runs slower, like the game's.
class Patience {
 public:
  double Used() const {
    return std::min(engine::loop.Time.Unscaled - m_Start, double(engine::loop.Time.Frame - m_FirstFrame) / 30);
  }

 private:
  double m_Start = engine::loop.Time.Unscaled;
  uint64_t m_FirstFrame = engine::loop.Time.Frame;
};

engine::Task<bool> Take(PlayerStep step, std::string pictureFolder);
engine::Task<bool> TakeHabit(PlayerStep step, std::string pictureFolder);  // false if the step fails or is unknown

engine::Vec2 MiddleOf(const engine::ui::Selectable& control);
bool CanClick(const engine::ui::Selectable* control);
engine::ui::Selectable* FindControl(const std::string& name);
VehicleManagment::Vehicle* OwnCar();  // none while a level loads

}  // namespace Drav::Scripted
