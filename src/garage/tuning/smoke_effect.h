#pragma once
// Smoke from a spinning wheel, for the player who chooses its colour.
#include "engine/render/effects.h"

namespace Drav::VehicleManagment::Tuning {

class SmokeEffect : public engine::Component {
  CLASS(SmokeEffect, engine::Component)
 public:
  void ShowEffect(engine::SceneObject& wheel, const engine::Color& color, float offset);
  void HideEffect();

 protected:
  void OnCreate() override { HideEffect(); }

 private:
  engine::Routine Smoke(engine::Color color);
  engine::Routine SpinWheel(engine::Ref<engine::SceneObject> wheel);

  engine::Ref<engine::ParticleSystem> m_ParticleSystem;
  float m_SpeedRotateWheel = 50;  // degrees a second
  float m_MaxLifetime = 7;        // seconds; a puff that lived so long would be a metre wide
  float m_YOffset = 0;
  engine::Vec3 m_Velocity{0, 0, -1};  // along the axes of the car
  bool m_IsShowing = false;
  engine::RoutineHandle m_SteprunSmoke, m_SteprunWheels;
};

}  // namespace Drav::VehicleManagment::Tuning
