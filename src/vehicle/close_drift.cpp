#include "vehicle/close_drift.h"

#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment::Drift::CloseDrift {

DESCRIBE(CloseDriftConfiguration) {
  FIELDS(OffsetPositionTextY, OffsetPositionTextX, ScoreMultiplier, DriftWaitTime, MinSpeedCar, VehacleDriftAngle);
  FIELDS(SpeedRayMovement, RayLenght, MaxRayLenght, LayerMask, AddRayAngle);
}
DESCRIBE(VehicleCloseDriftHolder) { FIELDS(Config, m_TriggerR, m_TriggerL, m_LocalPointsR, m_LocalPointsL); }

}  // namespace Drav::VehicleManagment::Drift::CloseDrift
