#pragma once
// The car's side of the close-drift bonus: where on its sides obstacles are felt, and how the bonus counts.
#include "engine/scene/content.h"
#include "foundation/world/physic_trigger.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::VehicleManagment::Drift::CloseDrift {

class CloseDriftConfiguration : public engine::Asset {
  CLASS(CloseDriftConfiguration, engine::Asset)
 public:
  float OffsetPositionTextY = 0.5f, OffsetPositionTextX = 0.5f;  // of the floating score, metres
  int ScoreMultiplier = 100;                                     // points a second
  float DriftWaitTime = 1;       // a pause in the drift of this many seconds doesn't end it
  float MinSpeedCar = 20;        // km/h
  float VehacleDriftAngle = 30;  // degrees of slide at which the ray starts from an end of the car's side
  float SpeedRayMovement = 2;    // how quickly the ray's start follows the slide, 1 / seconds
  float RayLenght = 5, MaxRayLenght = 5;
  uint32_t LayerMask = 0;
  float AddRayAngle = 90;  // degrees from the direction of travel to the ray
};

class VehicleCloseDriftHolder : public engine::Component {
  CLASS(VehicleCloseDriftHolder, engine::Component)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  engine::Ref<CloseDriftConfiguration> Config;
  engine::Ref<PhysicBoxTrigger> m_TriggerR, m_TriggerL;                          // feel obstacles beside the car
  std::vector<engine::Ref<engine::SceneObject>> m_LocalPointsR, m_LocalPointsL;  // along the sides, from the tail

 protected:
  void OnCreate() override;  // makes triggers and points along the body
};

}  // namespace Drav::VehicleManagment::Drift::CloseDrift
