/*
 * Gives a car its feelers for close drifts. On creation it hangs a switched-off trigger box and a
 * row of four points on each side, all sized from the controller's Bounds, so the vehicle must be
 * linked and its Bounds known by then.
 */
#include "vehicle/close_drift.h"

#include "vehicle/vehicle.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::VehicleManagment::Drift::CloseDrift {

DESCRIBE(CloseDriftConfiguration) {
  FIELDS(OffsetPositionTextY, OffsetPositionTextX, ScoreMultiplier, DriftWaitTime, MinSpeedCar, VehacleDriftAngle);
  FIELDS(SpeedRayMovement, RayLenght, MaxRayLenght, LayerMask, AddRayAngle);
}
DESCRIBE(VehicleCloseDriftHolder) { FIELD(Config); }

void VehicleCloseDriftHolder::OnCreate() {
  const engine::Bounds& car = Vehicle->CarController->Bounds;
  constexpr float reach = 1.3f;  // metres beside the car
  constexpr int points = 4;
  engine::Vec3 middle = car.Center(), half = car.Size() / 2;
  for (float side : {1.f, -1.f}) {
    engine::SceneObject& object = engine::world.Create("close drift", &Object());
    // The centre lies half the reach out from the body: 1.55 m from the middle for a half width of
    // 0.9.
    object.SetLocalPosition({side * (half.x + reach / 2), 0, middle.z});
    auto& feeler = side > 0 ? m_TriggerR : m_TriggerL;
    auto& chain = side > 0 ? m_LocalPointsR : m_LocalPointsL;
    feeler = object.Add<PhysicBoxTrigger>([&](PhysicBoxTrigger& trigger) {
      trigger.Volume = {reach / 2, 0.25f, half.z};
      trigger.VolumeHeight = 0.8f;
    });
    object.SetActive(false);  // until somebody drifts
    for (int i = 0; i < points; ++i) {
      engine::SceneObject& point = engine::world.Create("point", &Object());
      // Spreads the points over the middle 80 percent of the length, tail first: -0.8, -0.27, 0.27
      // and 0.8 of the half length.
      point.SetLocalPosition({side * half.x, 0.6f, middle.z + half.z * (float(i) / (points - 1) * 1.6f - 0.8f)});
      chain.push_back(&point);
    }
  }
}

}  // namespace Drav::VehicleManagment::Drift::CloseDrift
