#pragma once
// Fills the libraries of materials, textures and meshes from content/recipes.
namespace engine::recipes {

// Reads materials.json, and lets the recipes answer for names of textures and meshes. Logs what is wrong and goes on. A
// second call does nothing.
void LoadLooks();

}  // namespace engine::recipes
