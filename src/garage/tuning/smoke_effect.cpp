/*
 * Blows coloured smoke from a wheel and turns that wheel, in two routines that run side by side.
 * ShowEffect places the emitter and starts both, and HideEffect stops them.
 */
#include "garage/tuning/smoke_effect.h"

#include "engine/core/random.h"
#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment::Tuning {

using namespace engine;

DESCRIBE(SmokeEffect) { FIELDS(m_ParticleSystem, m_SpeedRotateWheel, m_MaxLifetime, m_YOffset, m_Velocity); }

static SceneObject& CarOf(SceneObject& wheel) { return Ref(wheel.GetInParents<Vehicle>())->Object(); }

void SmokeEffect::ShowEffect(SceneObject& wheel, const Color& color, float offset) {
  // Stops the routines of an earlier call before their handles are replaced.
  HideEffect();
  m_IsShowing = true;
  Vec3 place = wheel.Position();
  Object().SetPose({place.x, m_YOffset + offset, place.z}, Quat::Look(-CarOf(wheel).Forward()));
  m_SteprunSmoke = StartRoutine(Smoke(color));
  m_SteprunWheels = StartRoutine(SpinWheel(wheel));
}

void SmokeEffect::HideEffect() {
  m_IsShowing = false;
  m_ParticleSystem->Stop();
  m_SteprunSmoke.Stop();
  m_SteprunWheels.Stop();
}

Routine SmokeEffect::Smoke(Color color) {
  while (m_IsShowing) {
    ParticleSystem::Particle particle;
    particle.Lifetime = engine::random.Range(0.6f, 1.4f);
    // With the default maximum of 7, a lifetime of 1.4 and a factor of 1.4 give the largest size,
    // 0.28.
    particle.Size = particle.Lifetime / m_MaxLifetime * engine::random.Range(0.8f, 1.4f);
    particle.Color = WithAlpha(color, 0.45f);
    particle.Position = Object().Position();
    // The object faces against the car's heading, so x and z change sign to turn car axes into its
    // own.
    particle.Velocity = Object().Rotation() * Vec3{-m_Velocity.x, m_Velocity.y, -m_Velocity.z};
    m_ParticleSystem->Emit(particle);
    co_await NextFrame();
  }
}

Routine SmokeEffect::SpinWheel(Ref<SceneObject> wheel) {
  // A wheel at positive x turns with the opposite sign.
  float speed = CarOf(*wheel).ToLocal(wheel->Position()).x > 0 ? -m_SpeedRotateWheel : m_SpeedRotateWheel;
  while (m_IsShowing && wheel) {
    wheel->SetLocalRotation(wheel->LocalRotation() * Quat::AngleAxis(speed * loop.Time.FixedStep, Vec3::Right));
    co_await PhysicsStep();
  }
}

}  // namespace Drav::VehicleManagment::Tuning
