#pragma once
// Fills the libraries of materials, textures and meshes from content/recipes.
#include <string>
#include <vector>

#include "engine/render/device.h"

namespace engine::recipes {

// Reads materials.json, and lets the recipes answer for names of textures and meshes. Logs what is wrong and goes on. A
// second call does nothing. A texture is painted when it is first drawn, and kept in the cache folder if one is given.
void LoadLooks(const std::string& cacheFolder = {});

// The town prepares these behind its loading screen.
const std::vector<Shared<Texture>>& MaterialTextures();

}  // namespace engine::recipes
