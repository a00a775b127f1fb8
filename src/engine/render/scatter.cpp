#include "engine/render/scatter.h"

#include "engine/render/renderer.h"

namespace engine {

DESCRIBE(Scatter) {}

void Scatter::SetLevels(std::vector<Level> levels) {
  m_Levels.clear();
  for (Level& level : levels) {
    Shape shape{std::move(level), {}};
    for (const MeshData::Slot& slot : shape.Of.Mesh->Slots())
      shape.Looks.Slots.push_back({FindMaterial(slot.Material)});
    m_Levels.push_back(std::move(shape));
  }
}

void Scatter::SetMaterial(std::string_view slot, const Shared<Material>& material) {
  for (Shape& level : m_Levels)
    for (size_t i = 0; i < level.Looks.Slots.size(); ++i)
      if (level.Of.Mesh->Slots()[i].Material == slot) level.Looks.Slots[i] = {material};
}

void Scatter::Add(const Vec3& place, float yaw, float size) {
  if (m_Levels.empty()) return;
  m_Places.push_back(Placement::Of(*m_Levels[0].Of.Mesh, place, Quat::Euler(0, yaw, 0), Vec3::One * size));
  const Placement& added = m_Places.back();
  Vec3 reach = Vec3::One * added.Radius;
  m_Bounds.Add({added.Center - reach, added.Center + reach});
}

void Scatter::OnEnable() { renderer.m_Scatters.push_back(this); }
void Scatter::OnDisable() { std::erase(renderer.m_Scatters, this); }

}  // namespace engine
