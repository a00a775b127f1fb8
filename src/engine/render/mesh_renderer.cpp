#include "engine/render/mesh_renderer.h"

#include "engine/render/renderer.h"

namespace engine {

DESCRIBE(MeshRenderer) {
  d.Member("Mesh", &Self::m_MeshName);
  d.Member("Materials", &Self::m_MaterialNames);
  FIELD(Shadows);
}
DESCRIBE_AS(LevelsOfDetail::Level, "LevelOfDetail") { FIELDS(Distance, Renderers); }
DESCRIBE(LevelsOfDetail) { FIELDS(m_Levels); }

float LevelsOfDetail::Bias = 1;

void MeshRenderer::OnCreate() {
  if (!m_Mesh && !m_MeshName.empty()) SetMesh(FindMesh(m_MeshName));
}

void MeshRenderer::OnEnable() { renderer.Enlist(*this); }
void MeshRenderer::OnDisable() { renderer.Unlist(*this); }

void MeshRenderer::SetMesh(Shared<engine::Mesh> mesh) {
  m_Mesh = std::move(mesh);
  m_OwnsMesh = false;
  m_PoseVersion = 0;
  size_t had = m_Slots.size(), wanted = m_Mesh ? m_Mesh->Slots().size() : 0;
  m_Slots.resize(wanted);
  for (size_t i = had; i < wanted; ++i) {
    const std::string& name = i < m_MaterialNames.size() ? m_MaterialNames[i] : m_Mesh->Slots()[i].Material;
    m_Slots[i].Material = FindMaterial(name);
  }
}

engine::Mesh& MeshRenderer::OwnMesh() {
  if (!m_OwnsMesh) m_Mesh = m_Mesh->Copy();
  m_OwnsMesh = true;
  return *m_Mesh;
}

std::vector<Shared<Material>> MeshRenderer::Materials() const {
  std::vector<Shared<engine::Material>> materials;
  for (const SurfaceSlot& slot : m_Slots) materials.push_back(slot.Material);
  return materials;
}

void MeshRenderer::SetMaterial(int slot, Shared<engine::Material> material) {
  if (slot < 0 || slot >= SlotCount() || !material) return;
  m_Slots[size_t(slot)].Material = std::move(material);
  m_Slots[size_t(slot)].MaterialVersion = 0;
}

void MeshRenderer::SetMaterials(const std::vector<Shared<engine::Material>>& materials) {
  for (size_t i = 0; i < materials.size(); ++i) SetMaterial(int(i), materials[i]);
}

void MeshRenderer::SetPropertyBlock(const PropertyBlock& block, int slot) {
  if (slot >= SlotCount()) return;
  if (slot >= 0) {
    m_Slots[size_t(slot)].Block = block;
    m_Slots[size_t(slot)].MaterialVersion = 0;
    return;
  }
  m_Block = block;
  for (SurfaceSlot& each : m_Slots) each.MaterialVersion = 0;
}

PropertyBlock MeshRenderer::GetPropertyBlock(int slot) const {
  return slot < 0 ? m_Block : slot < SlotCount() ? m_Slots[size_t(slot)].Block : PropertyBlock{};
}

Placement Placement::Of(const Mesh& mesh, const Vec3& position, const Quat& rotation, const Vec3& scale) {
  const Bounds& bounds = mesh.Bounds();
  return {Mat4::Transform(position, rotation, scale), position + rotation * (scale * bounds.Center()),
          Length(bounds.Size() * scale) / 2};
}

void MeshRenderer::Place() {
  const SceneObject& object = Object();
  m_Placement = Placement::Of(*m_Mesh, object.Position(), object.Rotation(), object.Scale());
  m_PoseVersion = object.PoseVersion();
}

Bounds MeshRenderer::Bounds() const {
  engine::Bounds world;
  if (!m_Mesh || m_Mesh->Bounds().Empty()) return world;
  const engine::Bounds& own = m_Mesh->Bounds();
  for (int i = 0; i < 8; ++i)
    world.Add(Object().ToWorld(
        {i & 1 ? own.Max.x : own.Min.x, i & 2 ? own.Max.y : own.Min.y, i & 4 ? own.Max.z : own.Min.z}));
  return world;
}

bool MeshRenderer::Visible() const { return m_SeenIn + 1 >= renderer.Frame() && m_SeenIn != 0; }

void LevelsOfDetail::SetLevels(std::vector<Level> levels) {
  OnDisable();
  m_Levels = std::move(levels);
  for (size_t i = 0; i < m_Levels.size(); ++i)
    for (const Ref<MeshRenderer>& shown : m_Levels[i].Renderers)
      if (shown) shown->m_Levels = this, shown->m_Level = uint8_t(i);
}

void LevelsOfDetail::OnDisable() {
  for (Level& level : m_Levels)
    for (const Ref<MeshRenderer>& shown : level.Renderers)
      if (shown && shown->m_Levels == this) shown->m_Levels = nullptr;
}

int LevelsOfDetail::LevelFor(const Vec3& eye, uint64_t view) {
  if (m_ForView == view) return m_Shown;
  m_ForView = view;
  float distance = Distance(Object().Position(), eye);
  m_Shown = 0;
  while (m_Shown < int(m_Levels.size()) && distance >= m_Levels[size_t(m_Shown)].Distance * Bias) ++m_Shown;
  return m_Shown;
}

}  // namespace engine
