#pragma once
// The layers of scene objects, and which of them pass through each other. Cameras and rays choose by the same numbers.
#include <utility>

namespace Drav::Layers {

enum : int {
  Default = 0,       // ground, houses, props, and the triggers of all zones
  World = 6,         // of the world as well, but it breaks no prop
  PassiveCar = 7,    // stands in nobody's way
  CarDetection = 8,  // a car's own trigger, which stays here while the car is passive
  Car = 9,           // whatever drives: players, traffic, trains
  Studio = 30,       // what is photographed out of sight
};

// All other pairs meet. So a passive car stands on the ground, stops at walls, and is noticed by zones.
constexpr std::pair<int, int> PassThrough[] = {{PassiveCar, Car}, {PassiveCar, PassiveCar}};

}  // namespace Drav::Layers
