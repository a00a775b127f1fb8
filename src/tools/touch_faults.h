#pragma once
// Finds faults of a screen for fingers: controls that are too small or lie on each other, and in a level a HUD whose
// parts cover each other or the road.
#include <string>
#include <vector>

#include "engine/ui/canvas.h"

namespace engine::ui {

// Finds the faults of any panel. A small control counts with the free room around it, since a finger that just misses
// it still hits it.
std::vector<std::string> FindControlFaults(Canvas& canvas, bool forFingers);

// Finds texts that a later part of their panel covers.
std::vector<std::string> FindHiddenTexts(Canvas& canvas);

struct HudParts {
  std::vector<SceneObject*> Passing;  // shown for moments, so they may cover the road
  std::vector<SceneObject*> OverCar;  // opened by the player, or shown while his car can't drive, so they may cover it
  std::vector<SceneObject*> Movable;  // touch controls that the player can move
  std::vector<Box> Blocked;           // where he can't put them
};
// Finds the faults of all that the player sees while he drives: nothing may cover the road or his car. On a touch
// screen nothing may cover anything else either, and each control must be large enough by itself.
std::vector<std::string> FindHudFaults(Canvas& canvas, const HudParts& parts);

}  // namespace engine::ui
