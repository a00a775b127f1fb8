/*
 * Declares a component that the engine drives through OnCreate, OnUpdate and OnDestroy, and a
 * subclass that adds effects of its own to the same hooks. The base class handles its wheels one
 * at a time, with trail renderers held in a vector indexed by wheel, and looks up collision
 * particles by layer and strength. Both classes work on a vehicle they hold by reference, and one
 * effects holder is shared by all instances.
 */
#pragma once
// The visual effects of a car: dust, tyre smoke, skid marks, sparks; and for cars with an engine its exhaust, backfire,
// boost and the smoke of damage.
#include <map>

#include "engine/render/effects.h"
#include "vehicle_sim/vehicle_controller.h"

namespace engine::recipes {
struct CarShape;
}

namespace Kiv {

class CarController;

// The defaults are the widest possible: all 32 layer bits set and a magnitude range from 0 to
// infinity. An entry has to narrow them to be selective.
struct CollissionParticles {
  CLASS(CollissionParticles, void)
 public:
  engine::Ref<engine::ParticleSystem> Particles;
  uint32_t CollisionLayer = ~0u;
  float MinMagnitudeCollision = 0, MaxMagnitudeCollision = INFINITY;
};

class VehicleVFX : public engine::Component {
  CLASS(VehicleVFX, engine::Component)
 public:
  static constexpr float OffsetHitHeightForTrail = 0.05f;
  float MinTimeBetweenCollisions = 0.1f;
  engine::Ref<engine::ParticleSystem> DefaultCollisionParticles;
  std::vector<CollissionParticles> CollisionParticlesList;
  engine::Ref<engine::TrailRenderer> TrailRef;

  // Only stores the colour; this call itself touches no particle or trail.
  void SetColorSlip(const engine::Color& color) { m_ColorSlipParticle = color; }
  void ResetAllTrails();
  engine::ParticleSystem* GetParticlesForCollision(int layer, float collisionMagnitude) const;

 protected:
  void OnCreate() override;
  void OnUpdate() override;
  void OnDestroy() override;
  engine::Ref<VehicleController> Vehicle;

 private:
  void EmitGroundParticle(Wheel& wheel, bool slip, float chance);
  void UpdateTrail(Wheel& wheel, size_t index, bool hasSlip);
  engine::TrailRenderer* GetTrail(const engine::Vec3& startPos);
  // Takes the reference itself, not a copy, so it can change the caller's slot.
  void SetTrailAsFree(engine::Ref<engine::TrailRenderer>& trail);
  void PlayCollisionParticles(const engine::Collision& collision);
  void CollisionStay(const engine::Collision& collision);

  // Static, so every vehicle in the process shares this one holder; changing or clearing it
  // affects them all.
  static inline engine::Ref<engine::SceneObject> EffectsHolder;
  engine::Ref<engine::SceneObject> ParentForEffects;
  std::vector<engine::Ref<engine::TrailRenderer>> ActiveTrails;  // of each wheel
  engine::Color m_ColorSlipParticle;
  double LastCollisionTime = -1;
};

// OnDestroy is not overridden here, so the base version also serves cars.
class CarVFX : public VehicleVFX {
  CLASS(CarVFX, VehicleVFX)
 public:
  using Particles = std::vector<engine::Ref<engine::ParticleSystem>>;
  Particles ExhaustParticles, BackFireParticles, BoostParticles, WindParticles;
  std::vector<engine::Ref<engine::TrailRenderer>> LightParticles;
  engine::Ref<engine::ParticleSystem> EngineHealth75Particles, EngineHealth50Particles, EngineHealth25Particles;

  void FitTo(const engine::recipes::CarShape& shape);  // moves each effect to its place on this car

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void SetParticles();
  void OnChangeHealthEngine();
  engine::Routine ActivateWindEffect();
  engine::Routine OnStartEngineSteprun(float startEngineDellay);

  engine::Ref<CarController> Car;
  float m_NitroTime = 0, m_WindEffectTime = 0.3f;
  bool m_WindEffectActive = false;
};

}  // namespace Kiv
