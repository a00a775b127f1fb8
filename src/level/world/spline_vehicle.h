#pragma once
// Trains and other vehicles that move along a path without a driver. Their progress from 0 to 1 advances like an
// animation, with loops and easing. Content or a script (spline_ai.h) sets their speed and direction.
#include "engine/physics/rigid_body.h"
#include "foundation/state_machine.h"
#include "level/culling.h"
#include "level/world/spline_path.h"

namespace Drav::Gameplay::Environment::SplineTraffic {

class RigibodySplineVehicle;

enum class EasingMode : int32_t { None, EaseIn, EaseOut, EaseInOut };
ENUM(EasingMode, None, EaseIn, EaseOut, EaseInOut)
enum class LoopMode : int32_t { Once, Loop, LoopEaseInOnce, PingPong };
ENUM(LoopMode, Once, Loop, LoopEaseInOnce, PingPong)

struct SplineVehicleData {
  CLASS(SplineVehicleData, void)
 public:
  float Lenght = 8, WheelBaseLength = 5;  // metres
  float BodyCenterOffset = 0.5f;          // 0 at the front wheels, 1 at the rear ones
  engine::Pose GetPose(const SplinePath& container, float progress, float length, bool culled) const;
};

struct IdleState : Nox::StateMachine::IState<RigibodySplineVehicle> {};

struct DrivingState : Nox::StateMachine::IState<RigibodySplineVehicle> {
  float PathProgress = 0;
  void Enter() override;
  void UpdateState() override;
  static float CalculateDuration(float maxSpeed, float length, EasingMode easingMode);  // throws std::out_of_range
  static float CalculateMaxSpeed(float duration, float maxSpeed, float length, EasingMode easingMode);

 private:
  void Advance(float seconds);
  float m_Duration = 0, m_Elapsed = 0, m_Previous = 0, m_Time = 0;
  bool m_Playing = false;
};

class RigibodySplineVehicle : public engine::Component, public Nox::StateMachine::IStateMachine<RigibodySplineVehicle> {
  CLASS(RigibodySplineVehicle, engine::Component)
 public:
  SplineVehicleData Data;
  engine::Ref<SplinePath> CurrentPath;
  float PathLength = 0, PathProgress = 0;
  bool IsCulled = false;
  bool IsLed = false;            // a script leads it, and calls Advance itself
  float TargetAcceleration = 0;  // share of the speed; negative: backwards
  float MaxSpeed = 10;           // metres a second
  float StartedOFfsetProgress = 0;
  SplineTraffic::EasingMode EasingMode = SplineTraffic::EasingMode::None;
  SplineTraffic::LoopMode LoopMode = SplineTraffic::LoopMode::Once;
  float DefaultMaxSpeed = 10;
  engine::Event<SplinePath&, float> OnPathChanged;
  engine::Event<float> OnProgressChanged;

  void Initialize();
  void SetPath(SplinePath& container, float startedProgress, float maxSpeed);  // 0: its own speed
  void StandHere();  // call it after a jump, or the vehicle would push cars as if it had driven there
  void SetStartOffset(float offset) { StartedOFfsetProgress = engine::Clamp01(offset); }
  void SetProgress(SplinePath& container, float progress);
  void Move(float targetProgress) { TargetAcceleration = targetProgress; }
  void Advance() {  // by one physics step
    if (CurrentState) CurrentState->UpdateState();
  }
  void Drive() { ChangeState(m_DrivingState); }
  void Idle() { ChangeState(m_IdleState); }
  void OnCull() { IsCulled = true; }
  void OnUnCull() { IsCulled = false; }

 protected:
  void OnPhysicsStep() override;

 private:
  IdleState m_IdleState;
  DrivingState m_DrivingState;
  engine::Ref<CullingObject> m_CullingObject;
  engine::Ref<engine::RigidBody> m_Body;
  bool m_Initialized = false;
};

class RigibodySplineTrailers : public engine::Component {
  CLASS(RigibodySplineTrailers, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { m_FromVehicle.Clear(); }

 private:
  engine::Ref<RigibodySplineVehicle> m_Vehicle;
  std::vector<engine::Ref<RigibodySplineVehicle>> m_Trailer;
  float m_D = 1;  // the distance to the first trailer, as a share of the head's length
  engine::Connections m_FromVehicle;
};

class RigibodySplineVehicleWheelsAnimator : public engine::Component {
  CLASS(RigibodySplineVehicleWheelsAnimator, engine::Component)
 public:
  struct WheelsContainer {
    CLASS(WheelsContainer, void)
    engine::Vec3 directionRotation{1, 0, 0};
    float diameterWheel = 0.5f;
    std::vector<engine::Ref<engine::SceneObject>> wheels;
  };
  void Enable() { _enabled = true, _currentSpeed = 0; }
  void Disable() { _enabled = false, _currentSpeed = 0; }
  void EnableReverse() { _reverse = true; }
  void DisableReverse() { _reverse = false; }

 protected:
  void OnUpdate() override;

 private:
  engine::Ref<RigibodySplineVehicle> _rigibodySplineVehicle;
  std::vector<WheelsContainer> _wheels;
  bool _enabled = true, _reverse = false;
  float _currentSpeed = 0;
};

}  // namespace Drav::Gameplay::Environment::SplineTraffic
