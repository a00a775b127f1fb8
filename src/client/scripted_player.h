#pragma once
// Plays instead of a player, for tests and pictures of the whole program. One step after another, with semicolons:
//   until GarageEvents 20; click play; hold W 4; picture drive; quit
// "until" and "click" know the names of scenes, objects and component classes, and texts that can be read; "gone" waits
// until it isn't there any more. A step that doesn't succeed in its time leaves a picture and ends the program with 1.
#include <string>

#include "engine/loop/task.h"

namespace Drav {

engine::Task<void> PlaySteps(std::string steps, std::string pictureFolder);

}  // namespace Drav
