#pragma once
// What the steps of a scripted player are made of.
#include <optional>
#include <string>

#include "engine/ui/widgets.h"
#include "vehicle/vehicle.h"

namespace Drav::Scripted {

struct PlayerStep {
  std::string What, Name;
  float Seconds = 0;
};

engine::Task<bool> Take(const PlayerStep& step, const std::string& pictureFolder);
engine::Task<bool> TakeHabit(PlayerStep step, std::string pictureFolder);  // false also for one that nobody knows

engine::Vec2 MiddleOf(const engine::ui::Selectable& control);
bool CanClick(const engine::ui::Selectable* control);
engine::ui::Selectable* FindControl(const std::string& name);
VehicleManagment::Vehicle* OwnCar();  // none while a level loads

}  // namespace Drav::Scripted
