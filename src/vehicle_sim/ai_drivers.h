#pragma once
// Drivers without a player: a racer that follows a route and overtakes, a drifter that throws the car round bends, and
// a pursuer that chases a body once it has seen it.
#include "vehicle_sim/ai_path.h"
#include "vehicle_sim/car_controller.h"

namespace Kiv {

struct BaseAIConfig {
  CLASS(BaseAIConfig, void)
 public:
  float MaxSpeed = 80, MinSpeed = 6;  // m/s
  float SetSteerAngleMultiplayer = 2;
  float OffsetToTargetPoint = 5, SpeedFactorToTargetPoint = 0.5f;       // how far ahead the driver steers, in metres
  float OffsetTurnPrediction = 11, SpeedFactorToTurnPrediction = 0.6f;  // how far ahead he looks for bends
  float LookAngleSppedFactor = 30;
  float ReverseWaitTime = 2, ReverseTime = 2, BetweenReverseTimeForReset = 6;
};
struct RaceAIConfig {
  CLASS(RaceAIConfig, void)
 public:
  float Aggressiveness = 0.5f, ObstacleHitDistance = 15, HitPointHeight = 0.5f, ChangeHorizontalOffsetSpeed = 3;
  float OffsetForMainHitPoints = 0.7f, OffsetForMainHitDirections = 0.8f, OffsetForAdditionalHitPoints = 1.2f;
  float MainHitDellayTime = 0.4f, AdditionalHitDellayTime = 0.6f;
};
struct DriftAIConfig {
  CLASS(DriftAIConfig, void)
 public:
  float ObstacleHitDistance = 15, HitPointHeight = 0.5f, HitDellayTime = 0.5f;
};
struct PursuitAIConfig {
  CLASS(PursuitAIConfig, void)
 public:
  uint32_t ObstacleHitMask = 179457;
  float HitPointHeight = 0.5f, VisibilityArea = 150, VisibilityAreaIgnoreObstacle = 30, HitDellayTime = 5;
};

class BaseAIConfigAsset : public engine::Asset {
  CLASS(BaseAIConfigAsset, engine::Asset)
 public:
  BaseAIConfig AIConfig;
};
class RaceAIConfigAsset : public BaseAIConfigAsset {
  CLASS(RaceAIConfigAsset, BaseAIConfigAsset)
 public:
  Kiv::RaceAIConfig RaceAIConfig;
};
class DriftAIConfigAsset : public BaseAIConfigAsset {
  CLASS(DriftAIConfigAsset, BaseAIConfigAsset)
 public:
  Kiv::DriftAIConfig DriftAIConfig;
};
class PursuitAIConfigAsset : public BaseAIConfigAsset {
  CLASS(PursuitAIConfigAsset, BaseAIConfigAsset)
 public:
  Kiv::PursuitAIConfig PursuitAIConfig;
};

// The speed for a bend. The angle, in degrees, is how far the road ahead turns away from the car's heading.
float SpeedForTurn(const BaseAIConfig& config, float angle, float speedLimit);

// Notices when a car is stuck. It advises the driver to reverse first, and to put the car back on its wheels if that
// didn't help.
class StuckWatch {
 public:
  enum class Advice { Drive, Reverse, Reset };
  Advice Watch(const BaseAIConfig& config, bool wantsToDrive, float speed, double now, float step);
  bool Reversing() const { return m_Reverse; }
  void BackOut() { m_Reverse = true, ReverseTimer = 0; }
  bool StillReversing(const BaseAIConfig& config, double now, float step);  // false when it just ended

 private:
  bool m_Reverse = false;
  float ReverseTimer = 0;
  double LastReverseTime = -1000;
};

class BaseAIControl : public engine::Component, public ICarControl {
  CLASS(BaseAIControl, engine::Component)
 public:
  engine::Ref<BaseAIConfigAsset> AIConfigAsset;
  Kiv::BaseAIConfig BaseAIConfig;
  uint32_t AiDetectionMask = engine::AllLayers;
  engine::Ref<AITrigger> ActiveTrigger;

  float Acceleration() const override { return m_Acceleration; }
  float BrakeReverse() const override { return m_BrakeReverse; }
  float Horizontal() const override { return m_Horizontal; }
  bool HandBrake() const override { return m_HandBrake; }
  void SetHandBrake(bool handBrake) override { m_HandBrake = handBrake; }
  bool Boost() const override { return m_Boost; }
  void BackOut();  // reverses for a moment, then drives on
  float Vertical() const { return m_Acceleration + m_BrakeReverse; }
  void SetVertical(float value) { m_Acceleration = std::max(value, 0.f), m_BrakeReverse = std::max(-value, 0.f); }

 protected:
  void OnStart() override;
  void Stop(bool handBrake);
  void DriveAt(float speed);
  void SteerAt(const engine::Vec3& point);
  float AngleTo(const engine::Vec3& point) const;  // degrees from the car's heading, right positive
  bool HandleStuck();                              // true while the car reverses
  bool Probe(const engine::Vec3& localPoint, const engine::Vec3& localDirection, float length, engine::RayHit& hit);

  engine::Ref<CarController> Car;
  StuckWatch m_Stuck;
  float m_Acceleration = 0, m_BrakeReverse = 0, m_Horizontal = 0;
  bool m_HandBrake = false, m_Boost = false;

 private:
  void SetActiveTrigger(AITrigger* trigger);
};

class PositioningAIControl : public BaseAIControl {
  CLASS(PositioningAIControl, BaseAIControl)
 public:
  engine::Ref<Kiv::AIPath> AIPath;
  std::optional<float> StartsAt;  // metres along the route; none: starts at its nearest point
  float SpeedLimit = 0, ProgressDistance = 0;
  RoutePoint ProgressPoint;
  bool Finished() const { return AIPath && !AIPath->LoopedPath && ProgressDistance >= AIPath->Length(); }

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;
  RoutePoint Ahead(float offset, float perSpeed) const;
};

class RaceAIControl : public PositioningAIControl {
  CLASS(RaceAIControl, PositioningAIControl)
 public:
  Kiv::RaceAIConfig RaceAIConfig;

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;

 private:
  void ForwardMove(float step);
  float WantedOffset(const RoutePoint& target) const;
  void MainProbes();
  void AdditionalProbes();

  float CurrentHorizontalOffset = 0;  // to the right of the route
  engine::Ref<engine::RigidBody> AheadRB;
  bool m_IsAhead = false;
  float DistanceToAheadCollider = 0;
  float MainHits[3] = {};  // distances left, right, ahead; 0: nothing
  bool AdditionalHits[2] = {};
  double LastMainHitsTime = -10, LastAdditionalHitsTime = -10;
};

// Ready, but no scene has it yet.
class DriftAIControl : public PositioningAIControl {
  CLASS(DriftAIControl, PositioningAIControl)
 public:
  Kiv::DriftAIConfig DriftAIConfig;

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;

 private:
  void ForwardMove();
  void Look();
  engine::Ref<engine::RigidBody> AheadRB;
  float DistanceToAheadRB = 0, StartPointDistance = 0;
  double LastMainHitTime = -10;
};

class PursuitAIControl : public BaseAIControl {
  CLASS(PursuitAIControl, BaseAIControl)
 public:
  engine::Ref<engine::RigidBody> TargetRB;
  Kiv::PursuitAIConfig PursuitAIConfig;
  bool InPursuit = false;

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;

 private:
  bool Sees();
  float StartHitPointDistance = 0;
  double LastHitTime = -10;
};

}  // namespace Kiv
