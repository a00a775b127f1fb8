/*
 * Keeps one table that tells, for each kind of tuning with a list, where a car stores the chosen
 * index, how the elements are shown and from where the camera sees them. Of finds the entry for a
 * type; the table is static, so the reference stays valid after the call.
 */
#include "garage/tuning/tuning_kinds.h"

#include <stdexcept>

namespace Drav::VehicleManagment::Tuning {

const TuningKind& TuningKind::Of(TuningType type) {
  using Car = VehicleTuningData;
  using Paths = TuningConstants;
  constexpr View front{-130, 11}, side{-78, 4}, low{-60, 6}, rear{-35, 10};
  // Member pointers let one entry serve whichever car or lists the caller holds. Suspension has no
  // Fitted and Beep no SeenFrom, so callers must check both before use. Icon mostly works in two
  // steps: the index finds the element, and its Value finds the path.
  static const TuningKind kinds[] = {
      {.Type = TuningType::BodyColor, .Fitted = &Car::ColorBodyIndex, .Colors = &Lists::BodyColors, .SeenFrom = front},
      {.Type = TuningType::Tinting,
       .Fitted = &Car::ColorWindowIndex,
       .Colors = &Lists::WindowColors,
       .CanHaveNone = true,
       .SeenFrom = front},
      {.Type = TuningType::Neon,
       .Fitted = &Car::ColorNeonIndex,
       .Colors = &Lists::NeonColors,
       .CanHaveNone = true,
       .SeenFrom = low},
      {.Type = TuningType::SmokeColor,
       .Fitted = &Car::SmokeColorIndex,
       .Colors = &Lists::SmokeColors,
       .SeenFrom = rear},
      {.Type = TuningType::Liveries,
       .Fitted = &Car::LiveryIndex,
       .Icon = [](const Lists& all, size_t i) { return Paths::LiveryIconPaths.at(all.Liveries[i].Value); },
       .CanHaveNone = true,
       .SeenFrom = front},
      {.Type = TuningType::Disks,
       .Fitted = &Car::WheelIndex,
       .Icon = [](const Lists& all, size_t i) { return Paths::WheelsIconPaths.at(all.Wheels[i].Value); },
       .SeenFrom = side},
      {.Type = TuningType::Spoiler,
       .Fitted = &Car::SpoilerIndex,
       .Icon = [](const Lists& all, size_t i) { return Paths::SpoilerIconsPaths.at(all.Spoilers[i].Value); },
       .CanHaveNone = true,
       .SeenFrom = rear},
      {.Type = TuningType::Beep,
       .Fitted = &Car::BeepIndex,
       .Icon = [](const Lists&, size_t) { return std::string(Paths::BEEP_ICON_PATH); }},
      {.Type = TuningType::Suspension,
       .Icon = [](const Lists& all, size_t i) { return Paths::SuspensionIconsPaths.at(all.Suspension[i].Value); },
       .SeenFrom = side}};
  for (const TuningKind& kind : kinds)
    if (kind.Type == type) return kind;
  // Reached by types without an entry, such as None, so callers must not pass the type of a button
  // that stands for no element.
  throw std::out_of_range("Unknown type: " + NameOf(type));
}

}  // namespace Drav::VehicleManagment::Tuning
