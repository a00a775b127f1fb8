#include "driver/lod_compensator.h"

#include "engine/render/device.h"
#include "engine/render/renderer.h"
#include "foundation/game_events.h"
#include "foundation/math_e.h"

namespace Drav::UtilityScripts {

using engine::LevelsOfDetail;

DESCRIBE(LODCompensator) { FIELDS(m_FovThreshold, m_Multiplier, m_MaxLodBias); }

void LODCompensator::Activate(engine::Camera* camera, float normalFov) {
  if (IsCompensated || !camera) return;
  IsCompensated = true;
  m_ActiveCamera = camera;
  m_NormalFov = normalFov;
  m_OriginalLodBias = m_OriginalLodBiasInSettings = LevelsOfDetail::Bias;
  SetMinLodBias(LevelsOfDetail::Bias);
  m_FromGame += Events::GameEvents::OnChangeQualityLevel.Add(this, &LODCompensator::OnChangeQualityLevel);
}

void LODCompensator::SetMinLodBias(float min) {
  m_MinLodBias = min;
  m_MaxLodBias = std::max(m_MaxLodBias, min + 1);
}

void LODCompensator::OnChangeQualityLevel(int level) {
  m_OriginalLodBiasInSettings = engine::RenderQuality::Level(level, engine::device.IsSoftware()).DetailBias;
}

void LODCompensator::OnUpdate() {
  if (!IsCompensated) return;
  if (!m_ActiveCamera) return Deactivate();
  float fov = m_ActiveCamera->FieldOfView;
  if (std::abs(fov - m_NormalFov) <= m_FovThreshold) return Restore();
  if (!MathE::CheckIfProvidedFloatsAreEqual(m_OriginalLodBias, m_OriginalLodBiasInSettings)) {
    m_OriginalLodBias = m_OriginalLodBiasInSettings;
    SetMinLodBias(m_OriginalLodBiasInSettings);
  }
  LevelsOfDetail::Bias = std::clamp(m_OriginalLodBias * (fov / m_NormalFov * m_Multiplier), m_MinLodBias, m_MaxLodBias);
}

void LODCompensator::Restore() {
  if (!MathE::CheckIfProvidedFloatsAreEqual(LevelsOfDetail::Bias, m_OriginalLodBiasInSettings))
    LevelsOfDetail::Bias = m_OriginalLodBiasInSettings;
}

void LODCompensator::Deactivate() {
  if (!IsCompensated) return;
  IsCompensated = false;
  m_FromGame.Clear();
  Restore();
}

}  // namespace Drav::UtilityScripts
