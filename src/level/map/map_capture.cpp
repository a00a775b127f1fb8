#include "level/map/map_capture.h"

#include "engine/render/camera.h"
#include "engine/render/renderer.h"

namespace Drav::Gameplay::Minimap {

DESCRIBE(Vector3Model) { FIELDS(X, Y, Z); }
DESCRIBE(MinimapWindowDataModel) { FIELDS(StartPosition, EndPosition, SubdivideCount, CameraHeight, BackgroundColor); }

engine::Shared<engine::Texture> CameraTextureUtils::CreateScreen(const engine::Color& backgroundColor,
                                                                 float cameraHeight, const engine::Rect& rect) {
  if (rect == engine::Rect{}) return {};
  engine::SceneObject& object = engine::world.Create("Screenshot camera");
  object.SetPose({rect.Center().x, cameraHeight, rect.Center().y}, engine::Quat::Euler(90, 0, 0));
  auto& camera = object.Add<engine::Camera>([&](engine::Camera& c) {
    c.Orthographic = true;
    c.Clear = engine::ClearMode::Color;
    c.Background = backgroundColor;
    c.Far = cameraHeight + FAR_PLANE_TRESHOLD;
    c.OrthographicSize = std::max(rect.width, rect.height) / 2;
  });
  engine::Vec3 low = camera.WorldToScreen({rect.x, 0, rect.y});
  engine::Vec3 high = camera.WorldToScreen({rect.x + rect.width, 0, rect.y + rect.height});
  auto texture = CreateTextureFromCamera(camera, {low.x, low.y, high.x - low.x, high.y - low.y});
  engine::world.Destroy(&object);
  return texture;
}

engine::Shared<engine::Texture> CameraTextureUtils::CreateTextureFromCamera(engine::Camera& camera,
                                                                            const engine::Rect& pixelRect) {
  int width = int(std::ceil(pixelRect.width)), height = int(std::ceil(pixelRect.height));
  if (width <= 0 || height <= 0) return {};
  auto target = engine::RenderTarget::Create(width, height, {.Depth = true});
  engine::renderer.Draw(camera, *target);
  return engine::Texture::Create(target->Read(), {.Srgb = true, .Mipmaps = true});
}

}  // namespace Drav::Gameplay::Minimap
