#pragma once
// Plays instead of a player, for tests and pictures of the whole program. One step after another, with semicolons or
// on lines of their own:
//   until scenes/garage 20; click buttonPlay; hold W+D 4; picture drive; quit
// "until" and "click" know the names of scenes, objects and component classes, and texts that can be read ("Level 1" in
// quotes, since a number at the end is a time); "gone" waits until it isn't there any more, "type" writes and presses
// Return. "cars" says from then on where cars are and how fast; "meet" waits for another player's, "part" until
// there is none, and "visit" stands beside it. "go 300 588 90" puts the car at a place of the map, heading east; "press
// 640 360 2" double-clicks a pixel, "scroll 640 360 5" turns the wheel there, downwards; "away" and "back" take the
// window's focus and return it. A step that doesn't succeed in its time leaves a picture and ends the program with 1.
// "approach key_smash" puts the car a short run before the nearest sign in the world that says so, "approach other"
// before another player's car. "touch gas 3" keeps a finger on the object of that name.
// "drag 640 360 700 300 20" takes 20 frames from one pixel to another.
#include <string>

#include "engine/loop/task.h"

namespace Drav {

engine::Task<void> PlaySteps(std::string steps, std::string pictureFolder);
bool IsWatched();  // false while such a player needs no picture: then nothing has to be drawn

}  // namespace Drav
