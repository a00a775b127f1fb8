#pragma once
// A script for a vehicle on a path: drive here, wait there, and so on, perhaps for ever.
#include "engine/scene/wiring.h"
#include "level/world/spline_vehicle.h"

namespace Drav::Gameplay::Environment::SplineTraffic::Ai {

class BaseAi;

struct ProgressEvent {
  CLASS(ProgressEvent, void)
 public:
  float Progress = 1;
  engine::Wiring Event;  // calls bound in content
  bool Performed = false;
  void TryPerform(float progress);
};

struct Instruction : Nox::StateMachine::IState<BaseAi> {
  CLASS(Instruction, void)
 public:
  bool IsComplete = false, IsRunning = false;
  bool IsWaitable = false;  // waits, instead of driving
  float Duration = 1, PassedTime = 0;
  engine::Ref<SplinePath> Container;
  float MaxSpeed = 10;
  engine::Curve AccelerationOnPath{{0, 1}, {1, 1}};
  bool AccelerationReverse = false;
  float StartedProgress = 0, TargetProgress = 1, MinDistanceToTarget = 0.01f;

  void SetContext(BaseAi& context) { Context = &context; }
  void Enter() override;
  void UpdateState() override;
  void Exit() override;
  void ResetPerformedProgressEvents();
  void TryPerformProgressEvents(float progress);

 private:
  float m_EventsProgress = 0;
  std::vector<ProgressEvent> m_ProgressEvents;
};

class BaseAi : public engine::Component, public Nox::StateMachine::IStateMachine<BaseAi> {
  CLASS(BaseAi, engine::Component)
 public:
  bool PlayOnStart = true, Loop = false, IsComplete = false;
  std::vector<Instruction> Instructions;
  engine::Ref<RigibodySplineVehicle> Context;  // on the same object
  int CurrentIndexInstruction = -1;
  void Initialize();
  void MoveNext();

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;

 private:
  bool m_Initialized = false;
};

}  // namespace Drav::Gameplay::Environment::SplineTraffic::Ai
