#pragma once
// Liveries are painted from recipes (content/recipes/liveries.json) into the picture that car paint shows.
//
// A livery is a ground colour and layers, from the first to the last. Places on the flanks and the top run along the
// car from its nose (0) to its tail (1); on the flanks the second number is the height from the ground (0) to the roof
// (1), on the top it goes across the car from -1 to 1.
//   {"ground": "#fff", "layers": [
//     {"band": [0.3, 0.4], "color": "#c00"},                          the whole length, between two heights
//     {"shape": [[0, 0.2], [0.4, 0.5], [0, 0.5]], "color": "#c00"},
//     {"checks": [0.4, 0.5, 24], "color": "#000"},                     two rows of squares
//     {"slashes": [0.2, 0.8, 9, 0.1], "band": [0, 0.5], "color": ""},  from, to, how many, how far they lean
//     {"wave": [0.4, 0.05, 3], "color": ""},                           everything below a line that swings
//     {"flames": [0.1, 0.7, 6], "color": "", "to": ""},                lick back from the nose, between two heights
//     {"spots": [40, 0.04], "color": "", "seed": 1},                   how many, radius in metres
//     {"disc": [0.5, 0.45, 0.3], "color": ""},                         the radius in metres
//     {"words": "TAXI", "at": [0.5, 0.45], "height": 0.2, "color": ""}
//   ]}
// "on" says where: "sides" when left out, or "top", "nose", "tail". "use" takes another livery's layers first.
#include "engine/loop/task.h"
#include "engine/render/device.h"
#include "recipes/recipe.h"

namespace Drav::VehicleManagment {

// Where the car recipes unwrap a body in its picture, in shares from the top left corner.
struct LiveryLayout {
  static constexpr engine::Rect RightFlank{0, 0, 1, 0.25f}, LeftFlank{0, 0.25f, 1, 0.25f}, Top{0, 0.5f, 1, 0.3f};
  static constexpr engine::Rect Nose{0, 0.8f, 0.5f, 0.2f}, Tail{0.5f, 0.8f, 0.5f, 0.2f};
};

constexpr int LiverySize = 1024;  // pixels on a side; half of it does for the cars of other players

// Painted over a few frames, and shared while somebody wears it. None for an unknown one.
engine::Task<engine::Shared<engine::Texture>> LoadLivery(std::string name, int size = LiverySize);
engine::Image PaintLiveryFlank(const std::string& name, int width);  // the right one alone; throws recipes::Fault

}  // namespace Drav::VehicleManagment
