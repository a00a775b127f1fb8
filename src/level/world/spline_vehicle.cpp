#include "level/world/spline_vehicle.h"

#include <stdexcept>

#include "foundation/layers.h"

namespace Drav::Gameplay::Environment::SplineTraffic {

using engine::Vec3;

DESCRIBE(SplineVehicleData) { FIELDS(Lenght, WheelBaseLength, BodyCenterOffset); }
DESCRIBE(RigibodySplineVehicle) {
  FIELDS(Data, TargetAcceleration, MaxSpeed, StartedOFfsetProgress, EasingMode, LoopMode);
}
DESCRIBE(RigibodySplineTrailers) { FIELDS(m_Vehicle, m_Trailer, m_D); }
DESCRIBE_AS(RigibodySplineVehicleWheelsAnimator::WheelsContainer, "WheelsContainer") {
  FIELDS(directionRotation, diameterWheel, wheels);
}
DESCRIBE(RigibodySplineVehicleWheelsAnimator) {
  FIELDS(_rigibodySplineVehicle, _wheels, _enabled, _reverse);
  METHOD(Enable);
  METHOD(Disable);
  METHOD(EnableReverse);
  METHOD(DisableReverse);
}

engine::Pose SplineVehicleData::GetPose(const SplinePath& container, float progress, float length, bool culled) const {
  if (culled) return {container.EvaluatePosition(progress), {}};
  float half = length > 0 ? WheelBaseLength / 2 / length : 0;
  Vec3 front = container.EvaluatePosition(progress + half), rear = container.EvaluatePosition(progress - half);
  Vec3 direction = front - rear;
  if (LengthSquared(direction) < 0.0001f) direction = container.EvaluateTangent(progress);
  return {Lerp(front, rear, BodyCenterOffset), engine::Quat::Look(direction)};
}

// ---- Driving

float DrivingState::CalculateDuration(float maxSpeed, float length, EasingMode easingMode) {
  if (!(length >= 0)) return 0;
  if (easingMode == EasingMode::None) return length / maxSpeed;
  if (easingMode < EasingMode::None || easingMode > EasingMode::EaseInOut) throw std::out_of_range("easingMode");
  return 2 * length / maxSpeed;
}
float DrivingState::CalculateMaxSpeed(float duration, float maxSpeed, float length, EasingMode easingMode) {
  if (!(length >= 0)) return maxSpeed;
  return (easingMode == EasingMode::None ? 1.f : 2.f) * length / duration;
}

// The share of the time after which an eased animation reaches this progress.
static float WithoutEasing(EasingMode mode, float progress) {
  switch (mode) {
    case EasingMode::EaseInOut: return progress <= 0.5f ? std::sqrt(progress / 2) : 1 - std::sqrt((1 - progress) / 2);
    case EasingMode::EaseOut: return 1 - std::sqrt(1 - progress);
    case EasingMode::EaseIn: return std::sqrt(progress);
    default: return progress;
  }
}

void DrivingState::Enter() {
  PathProgress = Context->PathProgress;
  m_Duration = CalculateDuration(Context->MaxSpeed, Context->PathLength, Context->EasingMode);
  m_Time = PathProgress;
  m_Playing = true;
  const float before = PathProgress >= 1 ? 1 : engine::Clamp01(PathProgress - Context->StartedOFfsetProgress);
  m_Elapsed = m_Duration * WithoutEasing(Context->EasingMode, before);
}

static float Eased(EasingMode mode, float a) {
  switch (mode) {
    case EasingMode::EaseInOut: return a <= 0.5f ? 2 * a * a : 4 * a - 2 * a * a - 1;
    case EasingMode::EaseOut: return a * (2 - a);
    case EasingMode::EaseIn: return a * a;
    default: return a;
  }
}

void DrivingState::Advance(float seconds) {
  float t = m_Elapsed + seconds, duration = std::max(m_Duration, 1e-4f), a = 0;
  if (Context->LoopMode == LoopMode::Once) {
    t = std::clamp(t, 0.f, duration);
    m_Elapsed = t;
    m_Previous = m_Time;
    m_Time = engine::Clamp01(Eased(Context->EasingMode, t / duration));
    return;
  }
  m_Elapsed = t;
  float whole = std::floor(m_Time);
  bool easesIn = Context->EasingMode == EasingMode::EaseIn || Context->EasingMode == EasingMode::EaseInOut;
  switch (Context->LoopMode) {
    case LoopMode::Loop: a = std::fmod(t, duration) / duration; break;
    case LoopMode::PingPong:
      a = (duration - std::abs(t - 2 * duration * std::floor(t / (2 * duration)) - duration)) / duration;
      break;
    case LoopMode::LoopEaseInOnce: {  // eased in the first round only
      if (easesIn && t >= duration) duration /= 2;
      float b = std::fmod(t, duration) / duration;
      if (easesIn && t < duration) b *= b;
      m_Time = b == 0 ? 0 : b + whole;
      return;
    }
    default: engine::LogError("{} animation loop mode is not supported!", int(Context->LoopMode));
  }
  a = Eased(Context->EasingMode, a);
  m_Time = a == 0 ? 0 : a + whole;
}

void DrivingState::UpdateState() {
  float acceleration = Context->TargetAcceleration;
  bool once = Context->LoopMode == LoopMode::Once;
  if (!m_Playing) {
    if (!once || !((m_Elapsed < 1 && acceleration > 0) || (PathProgress >= 1 && acceleration < 0))) return;
    m_Playing = true;
  }
  Advance(engine::loop.Time.FixedStep * acceleration);
  if (once && ((PathProgress >= 1 && acceleration > 0) || m_Elapsed < 0 || (m_Time < 1e-5f && m_Time < m_Previous)))
    m_Playing = false;
  float x = m_Time + Context->StartedOFfsetProgress;
  PathProgress = engine::Clamp01(x == std::floor(x) ? x : std::fmod(x, 1.f));
  if (Context->CurrentPath) Context->SetProgress(*Context->CurrentPath, PathProgress);
}

// ---- The vehicle

void RigibodySplineVehicle::Initialize() {
  if (std::exchange(m_Initialized, true)) return;
  DefaultMaxSpeed = MaxSpeed;
  m_IdleState.Context = m_DrivingState.Context = this;
  Object().Layer = Layers::Car;
  m_Body = Object().GetOrAdd<engine::RigidBody>();
  m_Body->SetKinematic(true);
  IsCulled = true;
  m_CullingObject = Get<CullingObject>();
  if (!m_CullingObject) return;
  IsCulled = m_CullingObject->IsCulled;
  m_CullingObject->OnCulling.Add(this, &RigibodySplineVehicle::OnCull);
  m_CullingObject->OnUnCulling.Add(this, &RigibodySplineVehicle::OnUnCull);
}

void RigibodySplineVehicle::SetPath(SplinePath& container, float startedProgress, float maxSpeed) {
  Initialize();
  CurrentPath = container;
  MaxSpeed = maxSpeed > 0 ? maxSpeed : DefaultMaxSpeed;
  PathLength = container.CalculateLength();
  SetProgress(container, startedProgress);
  OnPathChanged(container, startedProgress);
}

void RigibodySplineVehicle::SetProgress(SplinePath& container, float progress) {
  Initialize();
  PathProgress = progress;
  engine::Pose pose = Data.GetPose(container, progress, PathLength, IsCulled);
  if (IsCulled)
    Object().SetPosition(pose.Position);
  else
    Object().SetPose(pose);
  OnProgressChanged(progress);
}

void RigibodySplineVehicle::StandHere() {
  m_Body->SetEnabled(false);
  m_Body->SetEnabled(true);
}

void RigibodySplineVehicle::OnPhysicsStep() {
  if (!IsLed) Advance();
}

// ---- Trailers and wheels

void RigibodySplineTrailers::OnEnable() {
  m_FromVehicle += m_Vehicle->OnPathChanged.Add(this, [this](SplinePath& path, float startedProgress) {
    float behind = m_Vehicle->Data.Lenght * m_D;
    for (size_t i = 0; i < m_Trailer.size(); ++i) {
      RigibodySplineVehicle& trailer = *m_Trailer[i];
      trailer.SetStartOffset(behind * float(i + 1) / std::max(1e-3f, m_Vehicle->PathLength));
      trailer.SetPath(path, startedProgress - trailer.StartedOFfsetProgress, 0);
      behind = trailer.Data.Lenght;
    }
  });
  m_FromVehicle += m_Vehicle->OnProgressChanged.Add(this, [this](float progress) {
    for (auto& trailer : m_Trailer)
      if (m_Vehicle->CurrentPath)
        trailer->SetProgress(*m_Vehicle->CurrentPath, progress - trailer->StartedOFfsetProgress);
  });
}

void RigibodySplineVehicleWheelsAnimator::OnUpdate() {
  if (!_enabled || _wheels.empty() || _rigibodySplineVehicle->IsCulled) return;
  _currentSpeed = Length(engine::Ref(_rigibodySplineVehicle->Get<engine::RigidBody>())->Velocity());
  if (_currentSpeed <= 0) return;
  for (const WheelsContainer& group : _wheels) {
    float angle = engine::loop.Time.Delta * _currentSpeed / (std::max(0.01f, group.diameterWheel) * engine::Pi) * 360;
    Vec3 turn = group.directionRotation * (_reverse ? angle : -angle);
    for (const auto& wheel : group.wheels)
      wheel->SetLocalRotation(wheel->LocalRotation() * engine::Quat::Euler(turn.x, turn.y, turn.z));
  }
}

}  // namespace Drav::Gameplay::Environment::SplineTraffic
