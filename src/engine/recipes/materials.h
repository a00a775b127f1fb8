#pragma once
// Fills the libraries of materials and textures from content/recipes.
namespace engine::recipes {

// Reads materials.json and lets textures.json answer for names of textures. Logs what is wrong and goes on.
void LoadLooks();

}  // namespace engine::recipes
