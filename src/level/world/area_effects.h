#pragma once
// Colours for the meshes and particles that mark an area.
#include "engine/render/effects.h"
#include "vehicle/light_groups.h"

namespace Drav::Gameplay::Environment {

// Colours the meshes of a marked area.
class AreaEffect : public engine::Component {
  CLASS(AreaEffect, engine::Component)
 public:
  void SetColor(const engine::Color& color);

 private:
  std::vector<Drav::VehicleManagment::MaterialData> m_MaterialData;  // by default the object's own mesh
};
class AutoAreaEffect : public AreaEffect {
  CLASS(AutoAreaEffect, AreaEffect)
 protected:
  void OnStart() override { SetColor(m_Color); }

 private:
  engine::Color m_Color{1, 1, 1, 1};
};
class AreaEffectParticleSystem : public engine::Component {
  CLASS(AreaEffectParticleSystem, engine::Component)
 public:
  void SetColor(const engine::Color& color);

 private:
  std::vector<engine::Ref<engine::ParticleSystem>> m_Particles;
};

}  // namespace Drav::Gameplay::Environment
