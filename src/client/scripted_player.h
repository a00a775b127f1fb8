#pragma once
// Plays instead of a player, for tests and pictures of the whole program. One step after another, with semicolons or
// on lines of their own:
//   until scenes/garage 20; click buttonPlay; hold W+D 4; picture drive; quit
// A name is that of a scene, an object or a component class, or a text that can be read ("Room 7" in quotes, since a
// number at the end is a time); *WORDS is any text that contains them. A step that doesn't succeed in its time leaves a
// picture and ends the program with 1.
//
//   until NAME, gone NAME     waits until it is there, or isn't any more
//   click NAME, type WORDS    the words are followed by Return
//   hold W+D 4, touch gas 3   keys, or a finger on an object, for so many seconds
//   press 640 360 2           clicks a pixel twice; all pixels count from the lower left corner
//   scroll 640 360 5          turns the wheel there, downwards
//   drag 640 360 700 300 20   takes 20 frames from one pixel to another
//   away, back                takes the window's focus, and returns it
//   go 300 588 90             puts the car at a place of the map, heading east
//   enter NAME                puts it under the nearest sign in the world that says so
//   meet, near, part          waits until another player's car is there, is within 20 m, or has left
//   visit                     puts the car beside that one
//   cars                      says from now on where cars are and how fast
//   saved                     waits until the server has all progress of a signed-in player
//   car, money                says once where the own car is, its heading and its speed; or what the player has
//   where NAME                says the pixel in the middle of a control, once it can be clicked
//   draw on, draw off         shows all frames or none from now on, also after the last step; "draw once" shows one
//   wait 2, picture NAME, quit
//
// And those of scripted_habits.cpp:
//   pause NAME                says "Paused: NAME", and goes on once a file of that name lies among the pictures
//   try NAME                  clicks it if it can be clicked now
//   listen                    says from now on what the player is told, in toasts and in messages that stop the game
//   recover 30                waits while the game loads something, else presses Escape, until he can drive or use the
//                             garage's buttons; says which
//   take NAME 30              takes one reward after another until that is there
//   drive 60                  follows the line on the radar with pedals and wheel, in traffic, for so many seconds
//   drive 300 588 60          the same to a place of the map; both say how it went
//   serve                     waits for a file "do" among the pictures, takes the steps in it, says "Done", and waits
//                             for the next one (tools/play)
//   workshop                  puts the car at the garage's door, and enters
//   job                       does a job of the town, up to the card that says so
//   facts                     says his money, his car, and his distance in the tournament
//   room                      says the room's id, and who is there as this screen shows it: the host*, each one's car
//                             and stickers
//   drift 60                  slides until a drift has counted
//   monkey 7 120              clicks and presses at random, by this seed and for so many seconds; fails when for 30 s
//                             nothing can be clicked or driven, or for 15 s the car stands frozen
#include <string>

#include "engine/loop/task.h"

namespace Drav {

engine::Task<void> PlaySteps(std::string steps, std::string pictureFolder);
engine::Task<bool> TakeSteps(std::string steps, std::string pictureFolder);  // only tells whether all succeeded
bool IsWatched();  // false while such a player needs no picture: then nothing has to be drawn

}  // namespace Drav
