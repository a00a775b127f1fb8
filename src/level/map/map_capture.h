#pragma once
// Pictures of a level from above, for maps that are made before the game runs.
#include "engine/render/device.h"
#include "engine/types/type.h"

namespace engine {
class Camera;
}

namespace Drav::Gameplay::Minimap {

struct Vector3Model {
  CLASS(Vector3Model, void)
 public:
  float X = 0, Y = 0, Z = 0;
  engine::Vec3 ToVector3() const { return {X, Y, Z}; }
  static Vector3Model FromVector3(const engine::Vec3& v) { return {v.x, v.y, v.z}; }
};

struct MinimapWindowDataModel {  // the settings of one capture
  CLASS(MinimapWindowDataModel, void)
 public:
  Vector3Model StartPosition, EndPosition;  // opposite corners
  int SubdivideCount = 1;                   // tiles on a side
  float CameraHeight = 100;
  engine::Color BackgroundColor{0, 0, 0, 1};
};

struct CameraTextureUtils {
  static constexpr float FAR_PLANE_TRESHOLD = 3;
  // Nothing for an empty rectangle.
  static engine::Shared<engine::Texture> CreateScreen(const engine::Color& backgroundColor, float cameraHeight,
                                                      const engine::Rect& rect);
  static engine::Shared<engine::Texture> CreateTextureFromCamera(engine::Camera& camera, const engine::Rect& pixelRect);
};

}  // namespace Drav::Gameplay::Minimap
