#include "app/camera_draw_distance.h"

#include "engine/render/camera.h"
#include "foundation/game_events.h"

namespace Drav::GameSettings {

using Events::GameEvents;
DESCRIBE(CameraDrawDistanceController) { FIELDS(_camera, _distancesByQuality); }

void CameraDrawDistanceController::OnEnable() {
  UpdateDrawDistance();
  _whileEnabled += GameEvents::OnChangeQualityLevel.Add(this, [this](int level) { UpdateDrawDistance(level); });
}
void CameraDrawDistanceController::UpdateDrawDistance(int qualityLevel) {
  if (!_camera)
    engine::LogError("Error Update Draw Distance!!! Camera is Null!!!");
  else if (qualityLevel < 0 || size_t(qualityLevel) >= _distancesByQuality.size())
    engine::LogError("Error Update Draw Distance!!! Distances By Quality is Null or Out Of Bounds!!!");
  else
    _camera->Far = float(_distancesByQuality[size_t(qualityLevel)]);
}

}  // namespace Drav::GameSettings
