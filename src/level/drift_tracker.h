#pragma once
// Drift points: when a slide counts, what it earns, and how its multiplier rises. Runs while the car drives with its
// drift handling.
#include "vehicle/drift_configuration.h"
#include "vehicle/vehicle.h"

namespace Drav::Gameplay::Drift {

struct DriftReading {       // of one physics step
  float VelocityAngle = 0;  // degrees from the heading to the way it goes, positive to the right
  float Speed = 0;          // km/h
  bool Grounded = false;
};

class VehicleDriftTracker : public engine::Component {
  CLASS(VehicleDriftTracker, engine::Component)
 public:
  bool IsDrifting = false;      // right now
  bool IsDriftingTime = false;  // also while a broken slide may still go on
  int DriftDirection = 0;       // 1 to the right, -1 to the left, 0 without a drift
  float VelocityAngle = 0, VelocityAngleAbs = 0;
  float DriftTimePercent = 0;  // the waiting bar
  float CurrentScore = 0, TotalScore = 0, BestScore = 0;
  int CurrentMultiplier = 1;

  engine::Event<> OnDriftStart;
  engine::Event<float> OnChangeDriftTimePercent, OnChangeScore, OnAddScore, OnChangeAngle, OnChangeMultiplier;
  engine::Event<> OnDriftEnd;  // the totals include the drift; its own values are reset afterwards

  void Init(Drav::VehicleManagment::Vehicle* vehicle);
  void AddCloseScore(float points);  // times the multiplier
  void ResetCurrentStatistics();
  // One physics step. `reading` is null while the car drives without drift handling.
  void Step(const DriftReading* reading, const DriftConfiguration& rules, float seconds);

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;

 private:
  void TryStart(const DriftReading& reading, const DriftConfiguration& rules, float seconds);
  void Hold(const DriftReading& reading, const DriftConfiguration& rules, float seconds);
  void RaiseMultiplier(const DriftConfiguration& rules);
  void ShowWaiting(float percent);
  void Finish();
  const DriftConfiguration& Rules() const;

  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  float m_Timer = 0;
};

}  // namespace Drav::Gameplay::Drift
