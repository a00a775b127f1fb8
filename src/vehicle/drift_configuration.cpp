/*
 * Lists the fields of the drift settings for the engine; there is no logic here.
 */
#include "vehicle/drift_configuration.h"

namespace Drav::Gameplay::Drift {

DESCRIBE(DriftConfiguration) {
  FIELDS(WaitDriftTime, WaitEndDriftTime, MinAngle, MaxAngle, MinSpeed, ScorePerMeter, MinMultiplier, MaxMultiplier);
  FIELD(CurveTargetScoreMultiplier);
}

}  // namespace Drav::Gameplay::Drift
