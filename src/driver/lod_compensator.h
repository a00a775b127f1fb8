#pragma once
// Shows detailed models from farther away while a camera widens its view. The game's own camera has none: the engine
// chooses models by their distance, whatever the view, so they stay the same anyway, and with nitro this would cost an
// eighth more draws.
#include "engine/render/camera.h"
#include "engine/render/mesh_renderer.h"

namespace Drav::UtilityScripts {

class LODCompensator : public engine::Component {
  CLASS(LODCompensator, engine::Component)
 public:
  bool IsCompensated = false;
  void Activate(engine::Camera* camera, float normalFov);
  void Deactivate();
  void SetMinLodBias(float min);
  void OnChangeQualityLevel(int qualityLevel);

 protected:
  void OnUpdate() override;
  void OnDestroy() override { Deactivate(); }

 private:
  void Restore();
  float m_FovThreshold = 10, m_Multiplier = 1.2f, m_MaxLodBias = 4;
  engine::Ref<engine::Camera> m_ActiveCamera;
  engine::Connections m_FromGame;
  float m_OriginalLodBias = 0, m_OriginalLodBiasInSettings = 0, m_MinLodBias = 0, m_NormalFov = 0;
};

}  // namespace Drav::UtilityScripts
