#pragma once
// A sprung wheel with a tyre. It casts one ray a step and gives its rigid body the forces of spring and tyre. The
// object's position (plus `Center`) is the wheel's centre with the spring fully compressed.
#include "engine/physics/rigid_body.h"

namespace engine {

struct WheelSpring {
  CLASS(WheelSpring, void)
 public:
  float Spring = 35000, Damper = 4000;  // N/m, N s/m
  float TargetPosition = 0.5f;          // where the standing car rests: 0 fully out, 1 fully compressed
};

// Grip over slip: rises to the extremum, then fades to the asymptote.
struct WheelFriction {
  CLASS(WheelFriction, void)
 public:
  float ExtremumSlip = 0.15f, ExtremumValue = 1.1f, AsymptoteSlip = 0.6f, AsymptoteValue = 0.85f;
  float Stiffness = 1;  // multiplies the grip
  float At(float slip) const {
    if (slip < ExtremumSlip) {
      float part = slip / ExtremumSlip;
      return ExtremumValue * part * (2 - part);
    }
    if (slip >= AsymptoteSlip) return AsymptoteValue;
    float part = (slip - ExtremumSlip) / (AsymptoteSlip - ExtremumSlip);
    return ExtremumValue + (AsymptoteValue - ExtremumValue) * part * part * (3 - 2 * part);
  }
};

struct WheelHit {
  Vec3 Point, Normal, ForwardDirection, SidewaysDirection;
  float Force = 0;         // of the ground against the wheel, newtons
  float ForwardSlip = 0;   // -1 to 1: positive when the wheel spins faster than the car goes, negative when it brakes
  float SidewaysSlip = 0;  // -1 to 1: positive when the wheel slides to its right
  engine::Ref<engine::Collider> Collider;
};

struct WheelForces {  // newtons from the ground: upward, along and across the wheel
  float Load = 0, Drive = 0, Side = 0;
};

class WheelCollider : public Component {
  CLASS(WheelCollider, Component)
 public:
  Vec3 Center;
  float Radius = 0.33f, SuspensionDistance = 0.2f, Mass = 20;
  WheelSpring Suspension;
  WheelFriction ForwardFriction, SidewaysFriction;

  float MotorTorque = 0, BrakeTorque = 0;  // newton metres
  float SteerAngle = 0;                    // degrees, right positive

  float Rpm() const { return m_Spin * 30 / Pi; }
  void SetRpm(float rpm) { m_Spin = rpm * Pi / 30; }
  bool IsGrounded() const { return m_Grounded; }
  const WheelHit& Hit() const { return m_Hit; }  // of the last step on the ground
  // Where the wheel's middle is now, and how it is steered and turned, in the body's space.
  engine::Pose LocalPose() const;
  engine::Pose WorldPose() const;
  float Compression() const { return m_Compression; }  // 0 fully out, 1 fully compressed
  RigidBody* Body() const { return m_Body; }

 private:
  friend struct PhysicsScene;
  friend class RigidBody;
  void OnCreate() override { Join(); }
  void OnEnable() override { Join(); }
  void OnDestroy() override { Leave(); }
  void OnParentChanged() override { Join(); }
  void Join();
  void Leave();

  RigidBody* m_Body = nullptr;
  Vec3 m_Place;  // Center in the body's space
  float m_Spin = 0, m_Angle = 0, m_Compression = 0, m_StaticLoad = 0;
  float m_LastSteerAngle = 0, m_LastBrakeTorque = 0;
  WheelForces m_Forces;
  bool m_Grounded = false;
  WheelHit m_Hit;
};

}  // namespace engine
