#pragma once
// Small moving things: particles, trails, lines and pictures that stand or lie in the world.
#include <map>

#include "engine/core/random.h"
#include "engine/render/material.h"
#include "engine/scene/scene.h"

namespace engine {

class QuadBatch;
class Camera;

// Base of components that draw flat pieces. Keeps them known to the renderer while they run.
class QuadSource : public Component {
  CLASS(QuadSource, Component)
 public:
  virtual void Draw(const Camera& camera, QuadBatch& batch) {}

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  uint32_t m_At = 0;
};

enum class ParticleBlend : uint8_t { Soft, Glow };
ENUM(ParticleBlend, Soft, Glow)

// Particles live in the world unless Local is set. Emit works also while the system doesn't play by itself.
class ParticleSystem : public QuadSource {
  CLASS(ParticleSystem, QuadSource)
 public:
  struct Particle {
    Vec3 Position, Velocity;
    float Size = 1, Lifetime = 1;
    engine::Color Color;
    float Ground = -INFINITY;  // its picture stays above this height
  };

  float StartSize = 1, StartLifetime = 1, StartSpeed = 1;
  Color StartColor{1, 1, 1, 1};
  float Rate = 10;  // particles a second while it plays
  int Burst = 0;    // at once when it begins
  float Duration = 5;
  bool Loop = true, PlayOnStart = true, Local = false;
  float Cone = 20;      // degrees around the object's forward axis
  float Radius = 0;     // of the place of birth
  float SizeAtEnd = 2;  // times the start size
  float FadeIn = 0.1f;  // share of the life; it fades out over the rest
  float Gravity = 0, Drag = 0;
  bool VelocityOverLifetime = true;  // adds Wind to the speed
  Vec3 Wind;
  float Spin = 30;    // degrees a second, either way
  float Stretch = 0;  // seconds of movement that a particle is drawn along, for sparks
  ParticleBlend Blend = ParticleBlend::Soft;
  std::string Texture = "smoke";
  int Most = 200;

  void Play(bool withChildren = true);
  void Stop(bool withChildren = true);  // what lives goes on to its end
  void Clear(bool withChildren = true);
  void Emit(int count = 1);
  void Emit(const Particle& particle, int count = 1);
  bool IsPlaying() const { return m_Playing; }
  bool IsAlive() const { return m_Playing || !m_Particles.empty(); }
  int ParticleCount() const { return int(m_Particles.size()); }

  void Draw(const Camera& camera, QuadBatch& batch) override;

 private:
  void OnEnable() override;
  void OnUpdate() override;
  void EmitOne();

  struct Living : Particle {
    float Age = 0, Turn = 0, Turning = 0;
  };
  std::vector<Living> m_Particles;
  Random m_Random{7};
  float m_Time = 0, m_Owed = 0;
  bool m_Playing = false;
};

// A band that the object leaves behind: light trails turn to the camera, skid marks lie on the ground.
class TrailRenderer : public QuadSource {
  CLASS(TrailRenderer, QuadSource)
 public:
  float Time = 1;  // seconds until a point is gone
  float Width = 0.2f, WidthAtEnd = 0.2f;
  engine::Color Color{1, 1, 1, 1}, ColorAtEnd{1, 1, 1, 0};
  float PointDistance = 0.15f;
  bool Flat = false;  // lies across the object's up axis instead of turning to the camera
  ParticleBlend Blend = ParticleBlend::Soft;
  std::string Texture;
  bool Emitting = true;

  void Clear() { m_Points.clear(); }
  int PointCount() const { return int(m_Points.size()); }
  void Draw(const Camera& camera, QuadBatch& batch) override;

 private:
  void OnLateUpdate() override;
  void OnDisable() override;
  struct Point {
    Vec3 Position, Up;
    double Born;
    bool Begins;  // no band from the point before
  };
  std::vector<Point> m_Points;  // oldest first
  bool m_Broken = true;
};

class LineRenderer : public QuadSource {
  CLASS(LineRenderer, QuadSource)
 public:
  std::vector<Vec3> Points;  // in the object's space
  float Width = 0.1f;
  engine::Color Color{1, 1, 1, 1}, EndColor{1, 1, 1, 1};
  float Dash = 0;  // metres of a dash and its gap; 0: whole
  bool OnTop = false;
  void SetPosition(int index, const Vec3& point);
  void Draw(const Camera& camera, QuadBatch& batch) override;
};

// Throws soft light onto the ground below: neon under a car. The colour is its material's, which its owner may replace
// by a copy of its own.
class LightProjector : public QuadSource {
  CLASS(LightProjector, QuadSource)
 public:
  Vec2 Size{3, 5.5f};
  float Height = 0.03f;  // above the object's place; a tyre's foot is hidden up to here
  float Strength = 0.9f;
  const Shared<engine::Material>& Material() const { return m_Material; }
  void SetMaterial(Shared<engine::Material> material) { m_Material = std::move(material); }
  void Draw(const Camera& camera, QuadBatch& batch) override;

 private:
  void OnCreate() override;
  std::string m_MaterialName;
  Shared<engine::Material> m_Material;
};

// A picture, or a part of one, that stands in the object's plane, or turns to the camera.
class SpriteRenderer : public QuadSource {
  CLASS(SpriteRenderer, QuadSource)
 public:
  Shared<engine::Texture> Picture;  // instead of the named one
  std::string Texture;
  Rect Part{0, 0, 1, 1};  // of the picture, from its top left corner
  Vec2 Size{1, 1}, Pivot{0.5f, 0.5f};
  engine::Color Color{1, 1, 1, 1};
  bool FlipX = false, FlipY = false;
  int SortingOrder = 0;
  bool FaceCamera = false, OnTop = false, Premultiplied = false;
  engine::Bounds Bounds() const;
  void Draw(const Camera& camera, QuadBatch& batch) override;

 private:
  void Corners(Vec3 (&corners)[4], const Quat& turn) const;
};

}  // namespace engine
