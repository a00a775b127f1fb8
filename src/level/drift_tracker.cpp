/*
 * Decides in each physics step whether the car drifts, and counts the points. OnPhysicsStep turns
 * the car's state into a reading for Step, which calls TryStart between drifts and Hold during
 * one, as IsDriftingTime tells. Both use m_Timer: before a drift it measures the slide, during one
 * the break in it. Finish books the score, raises the event and resets.
 */
#include "level/drift_tracker.h"

#include "foundation/game_events.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::Drift {

DESCRIBE(VehicleDriftTracker) { d.Order(50); }  // after the car has moved

const DriftConfiguration& VehicleDriftTracker::Rules() const {
  // Serves until Init has set a vehicle, and for cars whose configuration is of another type. It
  // is static because a reference to it is returned.
  static const DriftConfiguration usual;
  auto* own = m_Vehicle ? dynamic_cast<const DriftConfiguration*>(m_Vehicle->Cofiguraton->DriftConfig.get()) : nullptr;
  return own ? *own : usual;
}

void VehicleDriftTracker::OnCreate() {  // a drift also counts if the player leaves during it
  Drav::Events::GameEvents::OnLoadingStart.Add(this, [this] { Step(nullptr, Rules(), 0); });
}
void VehicleDriftTracker::Init(Drav::VehicleManagment::Vehicle* vehicle) {
  m_Vehicle = vehicle;
  CurrentMultiplier = Rules().MinMultiplier;
}

void VehicleDriftTracker::OnPhysicsStep() {
  if (!m_Vehicle) return;  // it is still being made
  const Kiv::CarController& car = *m_Vehicle->CarController;
  if (!car.Object().Active() || !car.IsUsedPhysicsDrift()) return Step(nullptr, Rules(), engine::loop.Time.FixedStep);
  engine::Vec3 velocity = car.RB->Velocity(), forward = m_Vehicle->Object().Forward();
  DriftReading reading{-SignedAngle(velocity, forward, engine::Vec3::Up), car.SpeedInHour(), car.VehicleIsGrounded};
  Step(&reading, Rules(), engine::loop.Time.FixedStep);
}

void VehicleDriftTracker::Step(const DriftReading* reading, const DriftConfiguration& rules, float seconds) {
  if (!reading) {
    if (!IsDriftingTime) return;
    // Cleared here because Finish and its reset leave this flag alone.
    IsDrifting = false;
    ShowWaiting(0);
    return Finish();
  }
  VelocityAngle = reading->VelocityAngle;
  VelocityAngleAbs = std::abs(VelocityAngle);
  if (IsDriftingTime)
    Hold(*reading, rules, seconds);
  else
    TryStart(*reading, rules, seconds);
}

void VehicleDriftTracker::ShowWaiting(float percent) {
  DriftTimePercent = percent;
  OnChangeDriftTimePercent(percent);
}

void VehicleDriftTracker::TryStart(const DriftReading& reading, const DriftConfiguration& rules, float seconds) {
  bool slides = reading.Grounded && reading.Speed > rules.MinSpeed && VelocityAngleAbs > rules.MinAngle;
  if (!slides) {
    m_Timer = 0;
    return ShowWaiting(0);
  }
  // The slide must last longer than WaitDriftTime without a break, as one failed step puts m_Timer
  // back to 0.
  if (m_Timer <= rules.WaitDriftTime) {
    m_Timer += seconds;
    return ShowWaiting(m_Timer / rules.WaitEndDriftTime);
  }
  // Set before the event, because DriftManager::Start refreshes the panel, which needs
  // IsDriftingTime.
  IsDrifting = IsDriftingTime = true;
  m_Timer = 0;
  DriftDirection = VelocityAngle < 0 ? -1 : 1;
  OnDriftStart();
}

void VehicleDriftTracker::Hold(const DriftReading& reading, const DriftConfiguration& rules, float seconds) {
  bool holds = reading.Grounded && reading.Speed > 0 && reading.Speed >= rules.MinSpeed &&
               VelocityAngleAbs >= rules.MinAngle && VelocityAngleAbs <= rules.MaxAngle;
  if (!holds) {
    // A broken slide keeps its score and multiplier until the break exceeds WaitEndDriftTime. If
    // that is 2 s, the bar stands at 0.75 after 0.5 s; one good step fills it again.
    if (m_Timer > rules.WaitEndDriftTime) return Finish();
    IsDrifting = false;
    m_Timer += seconds;
    return ShowWaiting(1 - m_Timer / rules.WaitEndDriftTime);
  }
  m_Timer = 0;
  IsDrifting = true;
  OnChangeAngle(VelocityAngleAbs);
  ShowWaiting(1);
  // An angle of 45 with a MaxAngle of 90, a speed of 50, a step of 0.02 s and a ScorePerMeter of
  // 10 give 0.5 * 1 * 10 = 5 points. They still earn the old multiplier, since it is raised
  // afterwards.
  AddCloseScore(VelocityAngleAbs / rules.MaxAngle * (reading.Speed * seconds) * rules.ScorePerMeter);
  RaiseMultiplier(rules);
  DriftDirection = VelocityAngle < 0 ? -1 : 1;
}

void VehicleDriftTracker::RaiseMultiplier(const DriftConfiguration& rules) {
  if (CurrentMultiplier >= rules.MaxMultiplier) return;
  float target = rules.CurveTargetScoreMultiplier(float(CurrentMultiplier));
  // Without a positive value on the curve, 100 is the limit: a score of 101 raises the multiplier,
  // by one level per step.
  if (CurrentScore <= (target > 0 ? target : 100)) return;
  ++CurrentMultiplier;
  OnChangeMultiplier(float(CurrentMultiplier));
}

void VehicleDriftTracker::AddCloseScore(float points) {
  float earned = points * float(CurrentMultiplier);
  CurrentScore += earned;
  OnAddScore(earned);
  OnChangeScore(CurrentScore);
}

void VehicleDriftTracker::Finish() {
  TotalScore += CurrentScore;
  BestScore = std::max(BestScore, CurrentScore);
  OnDriftEnd();
  ResetCurrentStatistics();
}

void VehicleDriftTracker::ResetCurrentStatistics() {
  m_Timer = CurrentScore = 0;
  DriftDirection = 0;
  IsDriftingTime = false;
  CurrentMultiplier = Rules().MinMultiplier;
  OnChangeMultiplier(float(CurrentMultiplier));
  ShowWaiting(0);
}

}  // namespace Drav::Gameplay::Drift
