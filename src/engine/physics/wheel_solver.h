#pragma once
// The forces between a body's wheels and the ground during one physics step. The wheels are solved together in small
// sub-steps: a tyre gives what its grip allows or what stops the slip, whichever is less, so it neither explodes nor
// creeps.
#include "engine/physics/wheel_collider.h"

namespace engine {

struct WheelSolverBody {
  Vec3 Velocity, Spin;                  // at the start of the step
  Vec3 Acceleration, SpinAcceleration;  // by gravity and the forces of this step
  float InverseMass = 0;
  Vec3 InverseInertia[3];  // rows, in the world's axes
  Vec3 Turn(const Vec3& torque) const {
    return {Dot(InverseInertia[0], torque), Dot(InverseInertia[1], torque), Dot(InverseInertia[2], torque)};
  }
};

struct WheelContact {
  // Set by the caller.
  const WheelCollider* Wheel = nullptr;
  Vec3 Normal, Forward, Right;  // of the contact; Forward follows the steering
  Vec3 Arm, Up;                 // from the centre of mass to the contact; the body's up axis
  Vec3 GroundVelocity;
  float Upright = 1;      // cosine between Normal and Up
  float Compression = 0;  // metres; negative while the tyre hangs above the ground
  float StaticLoad = 0;   // newtons at rest
  float Spin = 0;         // radians per second; also a result
  WheelForces Now;        // at the end of the last step; also a result

  // Results, means over the step.
  float Load = 0, ForwardForce = 0, SideForce = 0, ForwardSlip = 0, SidewaysSlip = 0;
  Vec3 Impulse, TurnImpulse;  // of this wheel on the body
};

void SolveWheels(const WheelSolverBody& body, std::span<WheelContact> contacts, float seconds);

// A wheel in the air turns by its own torques.
float SpinFreely(const WheelCollider& wheel, float spin, float seconds);

// How much of the weight each place carries at rest, as shares of 1.
void ShareWeight(std::span<const Vec3> placesFromCenterOfMass, std::span<float> shares);

}  // namespace engine
