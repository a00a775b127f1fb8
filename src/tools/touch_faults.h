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

// Texts over which a later part of their panel lies.
std::vector<std::string> FindHiddenTexts(Canvas& canvas);

struct HudParts {
  std::vector<SceneObject*> Passing;  // there for moments: these may stand on the road
  std::vector<SceneObject*> OverCar;  // opened by the player, or seen while his car can't drive: these may hide it
  std::vector<SceneObject*> Movable;  // what the editor of the layout moves, for fingers
  std::vector<Box> Blocked;           // where that editor keeps them off
};
// Finds the faults of all that is seen together while driving: road and car must be free. Where fingers play, nothing
// may lie on anything either, and each control must be large enough by itself.
std::vector<std::string> FindHudFaults(Canvas& canvas, const HudParts& parts);

}  // namespace engine::ui
