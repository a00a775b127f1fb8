#pragma once
// The layers of scene objects, and which of them pass through each other. Cameras and rays choose by the same numbers.
#include <utility>

namespace Drav::GameConstants {
inline constexpr int LAYER_WORLD = 6;
inline constexpr int LAYER_ONLY_WORLD_COLLISION = 7;
inline constexpr int LAYER_CAR_DETECTION_TRIGGER = 8;
}  // namespace Drav::GameConstants

namespace Drav::Layers {

enum : int {
  Default = 0,                                                // ground, houses, props, and the triggers of all zones
  World = GameConstants::LAYER_WORLD,                         // also the world, but it breaks no props that it hits
  PassiveCar = GameConstants::LAYER_ONLY_WORLD_COLLISION,     // stands in nobody's way
  CarDetection = GameConstants::LAYER_CAR_DETECTION_TRIGGER,  // a car's own trigger, also of a passive car
  Hitch = 10,                                                 // where a trailer can be taken along
  Car = 9,                                                    // whatever drives: players, traffic, trains
  Studio = 30,                                                // what is photographed out of sight
};

// All other pairs meet. So a passive car stands on the ground, stops at walls, and is noticed by zones.
constexpr std::pair<int, int> PassThrough[] = {{PassiveCar, Car}, {PassiveCar, PassiveCar}};

}  // namespace Drav::Layers
