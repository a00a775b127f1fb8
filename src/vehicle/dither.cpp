/*
 * Swaps the materials of an object's renderers for dithered copies and puts the old ones back
 * later. The first Dithering collects, for each renderer, its current materials and a second list
 * with the copies. Undithering restores from these lists and empties them, so the next Dithering
 * collects afresh and picks up materials that changed in between.
 */
#include "vehicle/dither.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/text/unicode.h"

namespace Nox::Effects::Dither {

static constexpr const char* DITHER_SHADER_NAME = "Mobile/Dither";
// Materials that stay as they are on a car that turns see-through: those whose name contains one of these.
static constexpr const char* DITHER_IGNORE_MATERIALS_LIST[] = {"Glass", "Window", "Roboto", "Glyk"};

DESCRIBE(Dither) {}

engine::Task<void> Dither::InitializeDitheringAsync() {
  std::map<std::string, engine::Shared<engine::Material>> copies;  // one for each name, so that instancing stays intact
  for (engine::MeshRenderer* renderer : Object().GetAllInChildren<engine::MeshRenderer>(false)) {
    DitheringRendererData data{renderer, renderer->Materials(), {}};
    auto materials = data.DefaultMaterials;
    bool swapped = false;
    for (auto& material : materials) {
      if (!material || material->Transparent) continue;  // see-through already
      // Both sides are lowered, so a material called "CARGLASS_01" matches "Glass".
      std::string name = engine::ToLower(material->Name());
      if (std::ranges::any_of(DITHER_IGNORE_MATERIALS_LIST,
                              [&](const char* word) { return name.find(engine::ToLower(word)) != name.npos; }))
        continue;
      // Renderers that share a material name get the same copy, made from the first material met
      // under that name.
      auto& copy = copies[material->Name()];
      if (!copy) {
        copy = material->Copy();
        copy->SetShader(engine::FindShader(DITHER_SHADER_NAME));
        copy->Set("_Alpha", 0.5f);  // leaves out every second pixel
      }
      material = copy;
      swapped = true;
    }
    // Stays empty if no slot changed, which makes both directions skip this renderer.
    if (swapped) data.DitherMaterials = std::move(materials);
    DataRenderers.push_back(std::move(data));
  }
  co_return;
}

engine::Task<void> Dither::Dithering(bool force) {
  // Force sets the copies again on an object that is dithered already, for instance after a
  // renderer was given other materials.
  if (IsDithering && !force) co_return;
  if (DataRenderers.empty()) co_await InitializeDitheringAsync();
  for (DitheringRendererData& data : DataRenderers)
    if (data.Renderer && !data.DitherMaterials.empty()) data.Renderer->SetMaterials(data.DitherMaterials);
  IsDithering = true;
}

void Dither::Undithering() {
  if (!IsDithering || DataRenderers.empty()) return;
  // Takes the lists out of the member, so it is empty once this loop begins.
  for (DitheringRendererData& data : std::exchange(DataRenderers, {})) {
    if (!data.Renderer || data.DitherMaterials.empty()) continue;
    for (int slot = 0; slot < data.Renderer->SlotCount(); ++slot)  // a lamp that broke meanwhile stays broken
      if (size_t(slot) < data.DitherMaterials.size() &&
          data.Renderer->Material(slot) == data.DitherMaterials[size_t(slot)])
        data.Renderer->SetMaterial(slot, data.DefaultMaterials[size_t(slot)]);
  }
  IsDithering = false;
}

}  // namespace Nox::Effects::Dither
