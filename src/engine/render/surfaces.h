#pragma once
// The materials on the slots of a mesh with their overrides, and the few draws that they come to. Slots that differ
// only in numbers (colour, gloss, the layer of a stack of textures) are one draw: each vertex knows its slot, and the
// shader looks the numbers up.
#include "engine/render/material.h"
#include "engine/render/mesh.h"

namespace engine {

struct SurfaceLook {  // as the shader reads it
  Vec4 Color, Params, TexturePlace, Extra;
};

struct DrawStyle {  // what can't change within a draw
  ShaderKind Shader = ShaderKind::Lit;
  Shared<Texture> First, Second;
  bool Stacked = false;  // the first texture is a stack of layers
  bool Transparent = false;
  int Order = 0;
  DrawState State;
  friend bool operator==(const DrawStyle&, const DrawStyle&) = default;
};
struct DrawGroup : Counted, DrawStyle {  // one for each style in use
  uint32_t Id = 0;
};
void ForgetUnusedDrawGroups();  // they hold textures

class Surfaces {
 public:
  struct Slot {
    Shared<engine::Material> Material;
    PropertyBlock Block;
    uint32_t Version = 0;  // of the material, when the parts were worked out
  };
  std::vector<Slot> Slots;
  PropertyBlock Common;              // a slot's own block holds over it
  void Changed() { m_ForMesh = 0; }  // after a change of either

  struct Part {               // slots that follow each other in the mesh's order of drawing
    Shared<DrawGroup> Group;  // none: a plain shadow
    int First, Count;
  };
  void Refresh(Mesh& mesh);  // before the following are read
  const std::vector<Part>& SeenParts() const { return m_Seen; }
  const std::vector<Part>& ShadowParts() const { return m_Shadows; }
  const SurfaceLook* LooksOf(const Part& part) const { return &m_Looks[size_t(part.First)]; }

 private:
  std::vector<Part> m_Seen, m_Shadows;
  std::vector<SurfaceLook> m_Looks;
  uint32_t m_ForMesh = 0;
};

Vec4 ToLinear(const Color& color, float strength = 1);

}  // namespace engine
