#pragma once
// Pictures of surfaces from recipes: layers that are painted over each other. All places are shares of the picture,
// from its upper left corner; everything repeats without a seam.
//
//   {"size": 256, "layers": [
//     {"fill": "#8a8a88"},
//     {"noise": 8, "octaves": 4, "amount": 0.2},            brighter and darker spots, `noise` of them across
//     {"grain": 0.06},                                       each pixel a little different
//     {"bricks": [8, 16], "joint": 0.06, "color": "#777", "shift": 0.5, "vary": 0.1, "bevel": 0.1},
//     {"rect": [0.2, 0.2, 0.8, 0.8], "color": "#fff", "to": "#ccc", "alpha": 0.5, "soft": 0.01, "clear": 1},
//     {"dots": 40, "radius": 0.02, "color": "#555", "vary": 0.5, "leaf": 1}
//   ]}
// "clear" says how clear the layer makes the picture: windows in a facade, holes between leaves.
#include "engine/render/image.h"
#include "recipes/recipe.h"

namespace engine::recipes {

int TextureSize(const Recipe& recipe);            // pixels on a side; throws Fault
ImagePainter PaintTexture(const Recipe& recipe);  // a step with each call; throws Fault

}  // namespace engine::recipes
