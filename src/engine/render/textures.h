#pragma once
// The library of named textures. Content and recipes add to it; what small effects need is always there: "white",
// "smoke", "glow", "spark", "ring", "shade", "pool", "dither".
#include <functional>
#include <string>

#include "engine/render/device.h"

namespace engine {

Shared<Texture> FindTexture(const std::string& name);  // white, with one warning, when there is none
// The maker is asked for names that aren't in the library yet, and returns nothing for those it doesn't know.
void AddTextureMaker(std::function<Shared<Texture>(const std::string& name)> maker);

float SmoothNoise(float x, float y, int period, uint32_t seed = 0);  // 0 to 1, repeats after `period` units

}  // namespace engine
