#include "engine/physics/wheel_solver.h"

namespace engine {
namespace {

constexpr int SubSteps = 10;           // 8 to 100 drive the same
constexpr float StandingSpeed = 0.5f;  // m/s below which a tyre holds with its full grip, whatever the slip
constexpr float ReportedSpeed = 4;     // m/s; slower slips are reported as shares of this
constexpr float RollingResistance = 0.02f;
constexpr float ForceHeight = 0.05f;  // tyre forces act this far above the ground: less roll

// With the drive line. A bare wheel would flip between grip and spin within a step.
float WheelInertia(const WheelCollider& wheel) { return 2 * wheel.Mass * wheel.Radius * wheel.Radius; }

// The effect of a contact on the body, along one direction.
struct Row {
  Vec3 Direction, Arm, Turn;  // Turn: the spin change by a unit impulse
  float Inverse = 0;          // speed change along the row by a unit impulse
  float Ground = 0;           // the ground's own speed
  Row() = default;
  Row(const WheelSolverBody& body, const Vec3& direction, const Vec3& arm, const Vec3& groundVelocity)
      : Direction(direction),
        Arm(Cross(arm, direction)),
        Turn(body.Turn(Arm)),
        Inverse(body.InverseMass + Dot(Arm, Turn)),
        Ground(Dot(groundVelocity, direction)) {}
  float Speed(const Vec3& velocity, const Vec3& spin) const {
    return Dot(Direction, velocity) + Dot(Arm, spin) - Ground;
  }
};

struct Tyre {
  Row Normal, Forward, Side;
  float NormalOnForward, NormalOnSide, ForwardOnSide;  // cross effects, so that speeds are read once a sub-step
};

}  // namespace

void SolveWheels(const WheelSolverBody& body, std::span<WheelContact> contacts, float seconds) {
  constexpr size_t MaxWheels = 16;
  Tyre tyres[MaxWheels];
  contacts = contacts.first(std::min(contacts.size(), MaxWheels));
  for (size_t i = 0; i < contacts.size(); ++i) {
    const WheelContact& c = contacts[i];
    Tyre& t = tyres[i];
    Vec3 raised = c.Arm + c.Up * ForceHeight;
    t.Normal = Row(body, c.Normal, c.Arm, c.GroundVelocity);
    t.Forward = Row(body, c.Forward, raised, c.GroundVelocity);
    t.Side = Row(body, c.Right, raised, c.GroundVelocity);
    t.NormalOnForward = Dot(t.Forward.Arm, t.Normal.Turn);
    t.NormalOnSide = Dot(t.Side.Arm, t.Normal.Turn);
    t.ForwardOnSide = Dot(t.Side.Arm, t.Forward.Turn);
  }

  const float h = seconds / SubSteps;
  Vec3 velocity = body.Velocity, spin = body.Spin;
  Vec3 push = body.Acceleration * h, turn = body.SpinAcceleration * h;  // by all forces now in force
  // Going on from the last step's forces is what keeps a parked car from creeping.
  for (size_t i = 0; i < contacts.size(); ++i) {
    const WheelForces& now = contacts[i].Now;
    const Tyre& t = tyres[i];
    push += (t.Normal.Direction * now.Load + t.Forward.Direction * now.Drive + t.Side.Direction * now.Side) *
            (h * body.InverseMass);
    turn += (t.Normal.Turn * now.Load + t.Forward.Turn * now.Drive + t.Side.Turn * now.Side) * h;
  }
  for (int step = 0; step < SubSteps; ++step) {
    velocity += push;
    spin += turn;
    for (size_t i = 0; i < contacts.size(); ++i) {
      WheelContact& c = contacts[i];
      const Tyre& t = tyres[i];
      WheelForces& now = c.Now;
      const WheelCollider& wheel = *c.Wheel;
      const float radius = wheel.Radius, inertia = WheelInertia(wheel), travel = wheel.SuspensionDistance;

      // The spring rests at its target under the static load, whatever its stiffness. Beyond its travel it is a stop.
      float sinking = t.Normal.Speed(velocity, spin);
      c.Compression -= sinking / c.Upright * h;
      float load = 0;
      if (c.Compression > 0) {
        load = c.StaticLoad + wheel.Suspension.Spring * (c.Compression - travel * wheel.Suspension.TargetPosition) -
               wheel.Suspension.Damper * sinking / c.Upright;
        load = std::max(0.f, load) / c.Upright;
        if (c.Compression > travel) load = std::max(load, now.Load - sinking / (t.Normal.Inverse * h));
      }
      float pressed = (load - now.Load) * h;

      float along = t.Forward.Speed(velocity, spin) + t.NormalOnForward * pressed;
      float across = t.Side.Speed(velocity, spin) + t.NormalOnSide * pressed;
      float rim = c.Spin * radius;
      float pace = std::max(std::abs(along), std::abs(rim));
      float moving = Clamp01(pace / StandingSpeed);
      const WheelFriction &forward = wheel.ForwardFriction, &sideways = wheel.SidewaysFriction;
      float grip = forward.At(std::abs(rim - along) / std::max(pace, 1e-4f));
      float sideGrip = sideways.At(std::abs(across) / std::max({pace, std::abs(across), 1e-4f}));
      grip = LerpUnclamped(forward.ExtremumValue, grip, moving) * forward.Stiffness * load;
      sideGrip = LerpUnclamped(sideways.ExtremumValue, sideGrip, moving) * sideways.Stiffness * load;

      // First as if the wheel were locked; if the brake can't hold it, it turns.
      float brake = wheel.BrakeTorque + RollingResistance * load * radius;
      float drive = std::clamp(now.Drive - along / (t.Forward.Inverse * h), -grip, grip);
      float needed = inertia * c.Spin / h + wheel.MotorTorque - radius * drive;
      if (std::abs(needed) <= brake) {
        c.Spin = 0;
      } else {
        float free = c.Spin + (wheel.MotorTorque - std::copysign(brake, needed)) * h / inertia;
        drive = (free * radius - along + now.Drive * h * t.Forward.Inverse) /
                (h * (t.Forward.Inverse + radius * radius / inertia));
        drive = std::clamp(drive, -grip, grip);
        c.Spin = free - radius * drive * h / inertia;
      }
      float pulled = (drive - now.Drive) * h;
      across += t.ForwardOnSide * pulled;
      float side = std::clamp(now.Side - across / (t.Side.Inverse * h), -sideGrip, sideGrip);
      float shoved = (side - now.Side) * h;

      Vec3 change =
          (t.Normal.Direction * pressed + t.Forward.Direction * pulled + t.Side.Direction * shoved) * body.InverseMass;
      Vec3 spinChange = t.Normal.Turn * pressed + t.Forward.Turn * pulled + t.Side.Turn * shoved;
      velocity += change;
      spin += spinChange;
      push += change;
      turn += spinChange;
      now = {load, drive, side};

      c.Load += load;
      c.ForwardForce += drive;
      c.SideForce += side;
      rim = c.Spin * radius;
      float scale = std::max({std::abs(along), std::abs(rim), ReportedSpeed});
      c.ForwardSlip += (rim - along) / scale;
      c.SidewaysSlip += across / std::max(scale, std::abs(across));
    }
  }

  for (size_t i = 0; i < contacts.size(); ++i) {
    WheelContact& c = contacts[i];
    const Tyre& t = tyres[i];
    c.Load /= SubSteps, c.ForwardForce /= SubSteps, c.SideForce /= SubSteps;
    c.ForwardSlip /= SubSteps, c.SidewaysSlip /= SubSteps;
    c.Impulse = (c.Normal * c.Load + c.Forward * c.ForwardForce + c.Right * c.SideForce) * seconds;
    c.TurnImpulse = (t.Normal.Arm * c.Load + t.Forward.Arm * c.ForwardForce + t.Side.Arm * c.SideForce) * seconds;
  }
}

float SpinFreely(const WheelCollider& wheel, float spin, float seconds) {
  float inertia = WheelInertia(wheel);
  return MoveTowards(spin + wheel.MotorTorque / inertia * seconds, 0, wheel.BrakeTorque / inertia * seconds);
}

void ShareWeight(std::span<const Vec3> places, std::span<float> shares) {
  // Finds the evenest of all loads that balance about the centre of mass: a plane a + b x + c z over the places.
  double m[3][4] = {};
  for (const Vec3& place : places) {
    double row[3] = {1, place.x, place.z};
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) m[i][j] += row[i] * row[j];
  }
  for (int i = 0; i < 3; ++i) m[i][i] += 1e-6;
  m[0][3] = 1;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      if (i == j) continue;
      double factor = m[j][i] / m[i][i];
      for (int k = 0; k < 4; ++k) m[j][k] -= factor * m[i][k];
    }
  float sum = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    double share = m[0][3] / m[0][0] + m[1][3] / m[1][1] * places[i].x + m[2][3] / m[2][2] * places[i].z;
    sum += shares[i] = std::max(0.f, float(share));
  }
  for (float& share : shares) share = sum > 0 ? share / sum : 0;
}

}  // namespace engine
