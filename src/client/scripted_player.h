#pragma once
// Plays instead of a player, for tests and pictures of the whole program. One step after another, with semicolons or
// on lines of their own:
//   until GarageEvents 20; click play; hold W+D 4; car; picture drive; quit
// "until" and "click" know the names of scenes, objects and component classes, and texts that can be read; "gone" waits
// until it isn't there any more; "car" says where the player's car is and how fast. A step that doesn't succeed in its
// time leaves a picture and ends the program with 1.
#include <string>

#include "engine/loop/task.h"

namespace Drav {

engine::Task<void> PlaySteps(std::string steps, std::string pictureFolder);
bool IsWatched();  // false while such a player needs no picture: then nothing has to be drawn

}  // namespace Drav
