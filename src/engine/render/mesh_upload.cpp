// A mesh's way to the graphics card.
#include <algorithm>
#include <tuple>

#include "engine/render/material.h"
#include "engine/render/mesh.h"

namespace engine {

// Slots of one rank can share a draw, unless a renderer gives them other materials. See-through ones keep their order.
static auto DrawRank(const std::string& name) {
  const Material* material = KnownMaterial(name);
  if (!material || material->Transparent) return std::tuple(material != nullptr, ShaderKind::Lit, 0, 0);
  const Shared<Texture>* texture = material->Properties().FindTexture(Property::MainTex);
  ShaderKind shader = material->Shader() == ShaderKind::Facade ? ShaderKind::Lit : material->Shader();
  return std::tuple(false, shader, material->TwoSided + material->Decal * 2, texture ? (*texture)->Width() : 0);
}

const std::vector<Mesh::DrawnSlot>& Mesh::DrawOrder() {
  if (!m_DrawOrder.empty()) return m_DrawOrder;
  std::vector<std::pair<decltype(DrawRank("")), int>> ranked;
  for (const MeshData::Slot& slot : m_Data.Slots) ranked.emplace_back(DrawRank(slot.Material), int(ranked.size()));
  std::ranges::sort(ranked);
  int first = 0;
  for (auto& [rank, slot] : ranked) {
    m_DrawOrder.push_back({slot, first, m_Data.Slots[size_t(slot)].Count});
    first += m_DrawOrder.back().Count;
  }
  return m_DrawOrder;
}

const Geometry* Mesh::Upload() {
  if (!m_Changed || !device.Ready()) return m_Geometry.get();
  m_Changed = false;
  struct SlotVertex {
    Vertex Of;
    float Slot;  // in the order of drawing
  };
  // A vertex that two slots share goes to the card twice.
  std::vector<SlotVertex> vertices;
  std::vector<uint32_t> indices, placeOf(m_Data.Vertices.size(), ~0u);
  vertices.reserve(m_Data.Vertices.size());
  indices.reserve(m_Data.Indices.size());
  float number = 0;
  for (const DrawnSlot& drawn : DrawOrder()) {
    const uint32_t firstOwn = uint32_t(vertices.size());
    for (uint32_t index :
         std::span(m_Data.Indices).subspan(size_t(m_Data.Slots[size_t(drawn.Slot)].First), size_t(drawn.Count))) {
      uint32_t& place = placeOf[index];
      if (place == ~0u || place < firstOwn) {
        place = uint32_t(vertices.size());
        vertices.push_back({m_Data.Vertices[index], number});
      }
      indices.push_back(place);
    }
    ++number;
  }
  if (!m_Geometry) {
    m_Geometry = Geometry::Create({{0, 3}, {1, 3}, {2, 2}, {3, 4, true}, {4, 1}}, m_Bends);
    m_Geometry->SetIndices(indices);
  }
  m_Geometry->SetVertices(vertices.data(), vertices.size() * sizeof(SlotVertex));
  if (m_OnlyToDraw) {
    m_Data.Vertices = std::vector<Vertex>();
    m_Data.Indices = std::vector<uint32_t>();
  }
  m_Data.Vertices.shrink_to_fit();
  m_Data.Indices.shrink_to_fit();
  return m_Geometry.get();
}

Shared<Mesh> Mesh::CreateToDraw(MeshData data, std::string name) {
  Shared<Mesh> mesh = Create(std::move(data), std::move(name));
  mesh->m_OnlyToDraw = true;
  mesh->Upload();
  return mesh;
}

}  // namespace engine
