/*
 * Gives area markers their colour: meshes get it through a property block on chosen material
 * slots, particle systems through their start colour.
 */
#include "level/world/area_effects.h"

#include "records/shader_names.h"

namespace Drav::Gameplay::Environment {

DESCRIBE(AreaEffect) { FIELDS(m_MaterialData); }
DESCRIBE(AutoAreaEffect) { FIELDS(m_Color); }
DESCRIBE(AreaEffectParticleSystem) { FIELDS(m_Particles); }

// An empty list is filled on the first call with all slots of the object's own mesh, so 3 slots
// give indexes 0, 1 and 2. The object then needs a MeshRenderer.
void AreaEffect::SetColor(const engine::Color& color) {
  if (m_MaterialData.empty()) {
    Drav::VehicleManagment::MaterialData whole;
    whole.MeshRenderer = Get<engine::MeshRenderer>();
    for (int i = 0; i < whole.MeshRenderer->SlotCount(); ++i) whole.MaterialsIndexes.push_back(i);
    m_MaterialData.push_back(whole);
  }
  engine::PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, color);
  for (const auto& part : m_MaterialData)
    for (int index : part.MaterialsIndexes) part.MeshRenderer->SetPropertyBlock(block, index);
}

void AreaEffectParticleSystem::SetColor(const engine::Color& color) {
  for (auto& particles : m_Particles) {
    particles->StartColor = color;
    // Particles already in the air keep their old colour, so a playing system is emptied and
    // started again. One at rest isn't started.
    if (!particles->IsPlaying()) continue;
    particles->Stop();
    particles->Clear();
    particles->Play();
  }
}

}  // namespace Drav::Gameplay::Environment
