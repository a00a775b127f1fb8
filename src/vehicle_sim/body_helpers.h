#pragma once
// Small components that act on a rigid body: down force, its centre of mass, movement to and fro.
#include "engine/physics/rigid_body.h"

namespace Kiv {

class VehicleController;

// Presses the car down or pushes it forwards, more strongly the faster it drives.
class AerodynamicForce : public engine::Component {
  CLASS(AerodynamicForce, engine::Component)
 public:
  float MaxForvardForce = 0, MaxUpForce = -1000, MaxSpeed = 100;  // newtons, reached at MaxSpeed (m/s)

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;

 private:
  engine::Ref<VehicleController> Vehicle;
};

// Ready, but no scene has it yet.
class SetCOMRB : public engine::Component {
  CLASS(SetCOMRB, engine::Component)
 public:
  engine::Vec3 ComPos;

 protected:
  void OnStart() override;
};

// A body that goes to and fro between two points, such as a lift.
// Ready, but no scene has it yet.
class MoveRB : public engine::Component {
  CLASS(MoveRB, engine::Component)
 public:
  engine::Vec3 StartPosition, EndPosition;  // in the parent's space
  float Speed = 10;
  bool UseRBMovePosition = false;

 protected:
  void OnEnable() override;
  void OnPhysicsStep() override;

 private:
  engine::Vec3 GlobalStartPosition, GlobalEndPosition, TargetPosition;
  bool m_ToEnd = true;
};

}  // namespace Kiv

namespace Drav {

// Puts the centre of mass of a body where a marker stands.
// Ready, but no scene has it yet.
class CenterOfMass : public engine::Component {
  CLASS(CenterOfMass, engine::Component)
 public:
  bool RuntimeChange = false;  // follow the marker
  void CalculateCOM();

 protected:
  void OnEnable() override { CalculateCOM(); }
  void OnPhysicsStep() override {
    if (RuntimeChange) CalculateCOM();
  }

 private:
  engine::Ref<engine::SceneObject> m_CenterOfMass;
  engine::Ref<engine::RigidBody> m_Physbody;
};

}  // namespace Drav
