#pragma once
// Makes an object see-through by leaving out pixels: swaps the materials of all its renderers, and back.
#include "engine/render/mesh_renderer.h"

namespace Nox::Effects::Dither {

class Dither : public engine::Component {
  CLASS(Dither, engine::Component)
 public:
  struct DitheringRendererData {
    engine::Ref<engine::MeshRenderer> Renderer;
    std::vector<engine::Shared<engine::Material>> DefaultMaterials, DitherMaterials;  // none to swap: empty
  };
  bool IsDithering = false;
  std::vector<DitheringRendererData> DataRenderers;

  virtual engine::Task<void> InitializeDitheringAsync();
  virtual engine::Task<void> Dithering(bool force);
  virtual void Undithering();
};

}  // namespace Nox::Effects::Dither
