#pragma once
// A script for a vehicle on a path: drive here, wait there, and so on, perhaps for ever. In a room it runs by the
// server's clock, so that all players see the same.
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
  int RoundInRoom = 0;  // seconds from one start of the script to the next, a bit more than it runs. 0: no clock
  std::vector<Instruction> Instructions;
  engine::Ref<RigibodySplineVehicle> Context;  // on the same object
  int CurrentIndexInstruction = -1;
  void Initialize();
  void MoveNext();

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;

 private:
  void Step();
  void FollowClock();
  bool m_Initialized = false;
  double m_Now = 0;  // in a room, the server's time that the script has reached
};

}  // namespace Drav::Gameplay::Environment::SplineTraffic::Ai
