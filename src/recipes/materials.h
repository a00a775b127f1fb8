#pragma once
// Fills the libraries of materials, textures and meshes from content/recipes.
#include <string>

namespace engine::recipes {

// Reads materials.json, and lets the recipes answer for names of textures and meshes. Logs what is wrong and goes on. A
// second call does nothing. Painted textures are kept in the cache folder, if one is given.
void LoadLooks(const std::string& cacheFolder = {});

}  // namespace engine::recipes
