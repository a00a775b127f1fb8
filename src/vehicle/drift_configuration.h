#pragma once
// When a model's slide counts as a drift, and what it earns.
#include "engine/math/curve.h"
#include "engine/scene/content.h"

namespace Drav::Gameplay::Drift {

class DriftConfiguration : public engine::Asset {
  CLASS(DriftConfiguration, engine::Asset)
 public:
  float WaitDriftTime = 0;        // seconds before a slide counts
  float WaitEndDriftTime = 2.5f;  // seconds in which a broken slide may go on
  float MinAngle = 15, MaxAngle = 90;
  float MinSpeed = 20;  // km/h
  float ScorePerMeter = 3;
  int MinMultiplier = 1, MaxMultiplier = 5;
  engine::Curve CurveTargetScoreMultiplier;  // the score that leads from each multiplier to the next
};

}  // namespace Drav::Gameplay::Drift
