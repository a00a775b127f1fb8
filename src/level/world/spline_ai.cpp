#include "level/world/spline_ai.h"

#include "app/data_transfer.h"
#include "foundation/clock.h"

namespace Drav::Gameplay::Environment::SplineTraffic::Ai {

DESCRIBE(ProgressEvent) { FIELDS(Progress, Event); }
DESCRIBE(Instruction) {
  FIELDS(IsWaitable, Duration, Container, MaxSpeed, AccelerationOnPath, AccelerationReverse, StartedProgress,
         TargetProgress, MinDistanceToTarget, m_ProgressEvents);
}
DESCRIBE(BaseAi) { FIELDS(PlayOnStart, Loop, RoundInRoom, Instructions); }

void ProgressEvent::TryPerform(float progress) {
  if (Performed || Progress > progress) return;
  Performed = true;
  Event();
}

void Instruction::Enter() {
  PassedTime = 0;
  IsComplete = false;
  IsRunning = true;
  RigibodySplineVehicle& vehicle = *Context->Context;
  vehicle.SetPath(*Container, StartedProgress, MaxSpeed);
  ResetPerformedProgressEvents();
  if (IsWaitable)
    vehicle.Idle();
  else
    vehicle.Drive();
}

void Instruction::UpdateState() {
  if (IsComplete) return;
  if (IsWaitable) {
    PassedTime += engine::loop.Time.FixedStep;
    if (PassedTime <= Duration) return;
    IsComplete = true;
    TryPerformProgressEvents(1);
    PassedTime = 0;
    return;
  }
  RigibodySplineVehicle& vehicle = *Context->Context;
  float acceleration = AccelerationOnPath(vehicle.PathProgress);
  vehicle.TargetAcceleration = AccelerationReverse ? -acceleration : acceleration;
  if (std::abs(TargetProgress - vehicle.PathProgress) <= MinDistanceToTarget) {
    IsComplete = true;
    TryPerformProgressEvents(1);
  } else {
    m_EventsProgress = AccelerationReverse ? 1 - vehicle.PathProgress : vehicle.PathProgress;
    TryPerformProgressEvents(m_EventsProgress);
  }
}

void Instruction::Exit() {
  Context->Context->Idle();
  PassedTime = 0;
  IsRunning = false;
}

void Instruction::ResetPerformedProgressEvents() {
  for (ProgressEvent& mark : m_ProgressEvents) mark.Performed = false;
}
void Instruction::TryPerformProgressEvents(float progress) {
  for (ProgressEvent& mark : m_ProgressEvents) mark.TryPerform(progress);
}

void BaseAi::OnStart() {
  if (PlayOnStart) Initialize();
}
void BaseAi::Initialize() {
  if (m_Initialized) return;
  Context = Get<RigibodySplineVehicle>();
  Context->Initialize();
  Context->IsLed = true;
  for (Instruction& instruction : Instructions) instruction.SetContext(*this);
  MoveNext();
  m_Initialized = true;
}

void BaseAi::MoveNext() {
  int next = CurrentIndexInstruction + 1;
  if (next >= int(Instructions.size())) {
    if (!Loop || Instructions.empty()) {
      CurrentIndexInstruction = -1;
      IsComplete = true;
      return;
    }
    next = 0;
  }
  CurrentIndexInstruction = next;
  ChangeState(Instructions[size_t(next)]);
}

void BaseAi::OnPhysicsStep() {
  if (!m_Initialized) return;
  if (RoundInRoom > 0 && DataTransfer::CurrentMode() == SceneMode::Multiplayer)
    FollowClock();
  else
    Step();
}

void BaseAi::Step() {
  Context->Advance();
  if (CurrentIndexInstruction < 0) return;
  CurrentState->UpdateState();
  if (Instructions[size_t(CurrentIndexInstruction)].IsComplete) MoveNext();
}

// The server's clock tells whole seconds, which reach each client a bit earlier or later. So each client counts the
// time by itself, and hurries or waits when it is a second off.
void BaseAi::FollowClock() {
  constexpr double most = 5;  // seconds; if it is further off, it begins the script anew
  const double clock = double(ServerClock::Timestamp()) + 0.5, step = engine::loop.Time.FixedStep;
  auto startOf = [this](double time) { return std::floor(time / RoundInRoom) * RoundInRoom; };
  const bool jumps = std::abs(clock - m_Now) > most;
  if (jumps) m_Now = startOf(clock) - step;  // so the next step begins the script
  const double until = jumps ? clock : m_Now + (m_Now < clock - 1 ? 2 : m_Now > clock + 1 ? 0 : 1) * step;
  while (m_Now < until - step / 2) {
    const double before = std::exchange(m_Now, m_Now + step);
    if (startOf(before) != startOf(m_Now)) {
      CurrentIndexInstruction = -1;
      MoveNext();
    }
    Step();
  }
  if (!jumps) return;
  for (auto* vehicle : engine::world.FindAll<RigibodySplineVehicle>())
    if (vehicle->CurrentPath == Context->CurrentPath) vehicle->StandHere();
}

}  // namespace Drav::Gameplay::Environment::SplineTraffic::Ai
