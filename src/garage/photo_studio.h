#pragma once
// Takes pictures of things for the interface. They stay on the graphics card, as reading one back would stall the
// frame, and end with their scene.
#include "engine/render/device.h"
#include "engine/scene/scene.h"

namespace Drav::Garage {

class PhotoStudio : public engine::Component {
  CLASS(PhotoStudio, engine::Component)
 public:
  struct Shot {
    engine::Vec2 Size;  // in units of the interface; the picture has twice as many pixels
    engine::Vec3 Eye, Aim;
    float FieldOfView;
  };
  static PhotoStudio& OfScene();

  engine::SceneObject& NewSubject(float yaw);  // far from all that is seen; Take ends it
  engine::Shared<engine::Texture> Take(engine::SceneObject& subject, const Shot& shot);

 private:
  void OnDestroy() override;

  engine::Shared<engine::RenderTarget> m_Film;  // with depth and samples, which the pictures don't keep
};

}  // namespace Drav::Garage
