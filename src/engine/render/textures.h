#pragma once
// The library of named textures. Content and recipes add to it; what small effects need is always there: "white",
// "smoke", "glow", "spark", "ring", "dither".
#include <functional>
#include <string>

#include "engine/render/device.h"

namespace engine {

Shared<Texture> FindTexture(const std::string& name);  // white, with one warning, when there is none
// Asked for names that are not there yet; returns nothing for names that it doesn't know.
void AddTextureMaker(std::function<Shared<Texture>(const std::string& name)> maker);

float SmoothNoise(float x, float y, int period, uint32_t seed = 0);  // 0 to 1, repeats after `period` units

}  // namespace engine
