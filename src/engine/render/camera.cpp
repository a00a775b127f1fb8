#include "engine/render/camera.h"

#include "engine/input/display.h"

namespace engine {

DESCRIBE(Camera) {
  FIELDS(FieldOfView, Near, Far, Orthographic, OrthographicSize, Depth, Clear, Background, CullingMask, Shadows);
}
DESCRIBE(Light) { FIELDS(Kind, Color, Intensity, Range, Angle, ByDay, Halo); }
DESCRIBE(Environment) {
  FIELDS(SunYaw, SunHeight, SunColor, SunStrength, Zenith, Horizon, Ground, SkyStrength, Clouds, Fog, Exposure,
         ShadowDistance, NightLights, Studio);
}

float Light::ShareIn(const Environment& environment) const { return Lerp(ByDay, 1.f, environment.NightLights); }

Camera* Camera::Main() {
  Camera* first = nullptr;
  for (Camera* camera : world.FindAll<Camera>()) {
    if (!camera->Enabled()) continue;
    if (camera->Object().Tag == "MainCamera") return camera;
    if (!first && !camera->Target) first = camera;
  }
  return first;
}

Vec2 Camera::Size() const {
  if (Target) return {float(Target->Width()), float(Target->Height())};
  return {float(display.Width), float(display.Height)};
}

float Camera::Aspect() const {
  Vec2 size = Size();
  return size.x / std::max(1.f, size.y);
}

Mat4 Camera::Projection() const {
  if (Orthographic) return Mat4::Orthographic(OrthographicSize * 2 * Aspect(), OrthographicSize * 2, Near, Far);
  return Mat4::Perspective(FieldOfView, Aspect(), Near, Far);
}

Mat4 Camera::View() const { return Mat4::View(Object().Position(), Object().Rotation()); }

Vec3 Camera::WorldToScreen(const Vec3& point) const {
  Vec3 local = Inverse(Object().Rotation()) * (point - Object().Position());
  Vec4 clip = Projection() * Vec4{local.x, local.y, local.z, 1};
  float w = std::abs(clip.w) > 1e-6f ? clip.w : 1e-6f;  // negative behind the camera, which mirrors the place
  Vec2 size = Size();
  return {(clip.x / w + 1) * size.x / 2, (clip.y / w + 1) * size.y / 2, local.z};
}

Ray Camera::ScreenRay(const Vec2& pixel) const {
  Vec2 size = Size(), place = pixel / size * 2 - Vec2{1, 1};
  const Quat& turn = Object().Rotation();
  if (Orthographic) {
    Vec3 side = turn * Vec3{place.x * OrthographicSize * Aspect(), place.y * OrthographicSize, 0};
    return {Object().Position() + side, turn * Vec3::Forward};
  }
  float height = std::tan(FieldOfView * DegToRad / 2);
  return {Object().Position(), turn * Normalized(Vec3{place.x * height * Aspect(), place.y * height, 1})};
}

Vec3 Environment::SunDirection() const { return Quat::Euler(-SunHeight, SunYaw, 0) * Vec3::Forward; }

const Environment& Environment::Current() {
  static const auto* mild = new Environment;  // never destroyed: scenes may end after static objects do
  std::vector<Environment*> all = world.FindAll<Environment>();
  std::erase_if(all, [](Environment* environment) { return !environment->Enabled(); });
  return all.empty() ? *mild : *all.back();
}

}  // namespace engine
