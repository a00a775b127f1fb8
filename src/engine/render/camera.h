#pragma once
// Cameras, lights, and the environment that a scene is seen in.
#include "engine/render/device.h"
#include "engine/scene/scene.h"

namespace engine {

enum class ClearMode : uint8_t { Sky, Color, Depth, Nothing };
ENUM(ClearMode, Sky, Color, Depth, Nothing)

struct Ray {
  Vec3 Origin, Direction;
};

class Camera : public Component {
  CLASS(Camera, Component)
 public:
  static Camera* Main();  // the enabled one tagged "MainCamera"; without a tag, the first that draws to the screen

  float FieldOfView = 60;  // vertical, degrees
  float Near = 0.15f, Far = 1500;
  bool Orthographic = false;
  float OrthographicSize = 5;  // half of the height
  float Depth = 0;             // cameras with a higher one draw later, over the others
  ClearMode Clear = ClearMode::Sky;
  Color Background{0, 0, 0, 0};
  int CullingMask = -1;  // a bit for each layer
  bool Shadows = true;
  Shared<RenderTarget> Target;  // none: the screen
  Vec3 FreeWay;                 // from here to what it follows, zero in the driver's view (LevelsOfDetail::MakesWay)

  float Aspect() const;
  Mat4 Projection() const;
  Mat4 View() const;
  // Pixels from the lower left corner; z is the distance in front of the camera, negative behind it.
  Vec3 WorldToScreen(const Vec3& point) const;
  Ray ScreenRay(const Vec2& pixel) const;

 private:
  Vec2 Size() const;
};

class Environment;

enum class LightKind : uint8_t { Point, Spot };
ENUM(LightKind, Point, Spot)

class Light : public Component {
  CLASS(Light, Component)
 public:
  LightKind Kind = LightKind::Point;
  engine::Color Color{1, 0.95f, 0.85f, 1};
  float Intensity = 4, Range = 12;
  float Angle = 60;  // of a spot's whole cone, along the object's forward axis
  float ByDay = 1;   // its share of that intensity while the environment's night lights are off; a street lamp has none
  float Halo = 0;    // metres of glow that is seen around it
  float ShareIn(const Environment& environment) const;
};

// The sun, the sky and the air. The scene's latest enabled one holds; without any, a mild day.
class Environment : public Component {
  CLASS(Environment, Component)
 public:
  float SunYaw = 230, SunHeight = 42;  // degrees; the yaw of an object that looks at the sun
  Color SunColor{1, 0.88f, 0.70f, 1};
  float SunStrength = 4.3f;
  Color Zenith{0.33f, 0.52f, 0.81f, 1}, Horizon{0.80f, 0.87f, 0.95f, 1}, Ground{0.64f, 0.58f, 0.51f, 1};
  float SkyStrength = 1;
  float Clouds = 0.5f;
  float Fog = 0.0009f;  // share of the view that is lost in each metre
  float Exposure = 0.8f;
  float ShadowDistance = 110;  // metres
  float NightLights = 0;       // lit windows and lamps, 0 to 1
  float Studio = 0;            // a garage's lamps, as cars mirror them, 0 to 1

  Vec3 SunDirection() const;                          // toward the sun
  bool IsDark() const { return NightLights > 0.3f; }  // cars drive with their lights on
  static const Environment& Current();
};

}  // namespace engine
