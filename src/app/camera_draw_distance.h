#pragma once
// Lets a camera see as far as the quality setting says.
#include "app/settings.h"
#include "engine/scene/scene.h"

namespace engine {

class Camera;

}  // namespace engine

namespace Drav::GameSettings {

// How far a camera sees at each quality level.
class CameraDrawDistanceController : public engine::Component {
  CLASS(CameraDrawDistanceController, engine::Component)
 public:
  void UpdateDrawDistance() { UpdateDrawDistance(Settings::GetQualityLevel()); }
  void UpdateDrawDistance(int qualityLevel);

 protected:
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  engine::Ref<engine::Camera> _camera;
  std::vector<int> _distancesByQuality;
  engine::Connections _whileEnabled;
};

}  // namespace Drav::GameSettings
