#pragma once
// A vehicle that a car can tow. It pulls its hitch to the car's, and brakes with the car. Alone it stands on a leg.
#include "engine/physics/joint.h"
#include "vehicle_sim/vehicle_controller.h"

namespace Kiv {

class CarController;
class CarLighting;

struct ConfigurableJointConfig {
  CLASS(ConfigurableJointConfig, void)
 public:
  engine::Vec3 Axis{1, 0, 0};
  engine::JointMotion XMotion = engine::JointMotion::Limited, YMotion = engine::JointMotion::Limited,
                      ZMotion = engine::JointMotion::Limited;
  engine::JointMotion AngularXMotion = engine::JointMotion::Limited, AngularYMotion = engine::JointMotion::Limited,
                      AngularZMotion = engine::JointMotion::Limited;
  float HighAngularXLimit = 20, LowAngularXLimit = -20, AngularYLimit = 80, AngularZLimit = 20;
  // A crash tears the hitch apart. A trailer that brushes a wall or a tree stays on it.
  float BrakeForce = 150000, BreakTorque = INFINITY;
};

class TrailerController : public VehicleController {
  CLASS(TrailerController, VehicleController)
 public:
  engine::Ref<engine::SceneObject> TrailerConnectorPosition, TrailerSupportObject;
  engine::Vec3 ConnectedSupportPosition, DisconnectedSupportPosition;
  float ConnectSpeed = 3;
  ConfigurableJointConfig JointConfig;
  engine::Ref<Kiv::CarLighting> CarLighting;
  engine::Ref<CarController> ConnectedToCar;
  engine::Ref<engine::ConfigurableJoint> ConfigurableJoint;

  void ConnectVehicle(CarController* car);  // nullptr lets go
  void CreateJoint();

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;

 private:
  float HitchDistance() const;
  void PullIn(float step);
  engine::Vec3 SupportTargetPos;
  bool AfterJointCreate = false;  // the hitch is being pulled in
};

}  // namespace Kiv
