#include <doctest/doctest.h>

#include "engine/physics/wheel_collider.h"

using namespace engine;

namespace {

// A bare car without gearbox or helpers: what is felt here is the wheels' own work.
struct TestCar {
  SceneObject& Object;
  RigidBody* Body;
  WheelCollider* Wheels[4];

  explicit TestCar(const Pose& pose) : Object(world.Create("car")) {
    Object.SetPose(pose);
    Body = &Object.Add<RigidBody>([](RigidBody& body) {
      body.SetMass(1300);
      body.SetDamping(0.05f, 0.05f);
      body.SetCenterOfMass({0, 0.45f, 0.05f});
      body.SetInertiaBox({1.7f, 1.2f, 4.2f});
    });
    Object.Add<BoxCollider>([](BoxCollider& box) {
      box.Center = {0, 0.55f, 0};
      box.Size = {1.7f, 0.5f, 4.2f};
      box.Friction = 0.3f;
    });
    Object.Add<BoxCollider>([](BoxCollider& box) {
      box.Center = {0, 1.05f, -0.2f};
      box.Size = {1.4f, 0.6f, 2};
      box.Friction = 0.3f;
    });
    for (int i = 0; i < 4; ++i) {
      SceneObject& object = world.Create("wheel", &Object);
      object.SetLocalPosition({i % 2 ? 0.78f : -0.78f, 0.43f, i < 2 ? 1.35f : -1.3f});
      Wheels[i] = &object.Add<WheelCollider>([&](WheelCollider& wheel) {
        wheel.ForwardFriction = {0.15f, 1.15f, 0.6f, 0.85f};
        wheel.SidewaysFriction = {0.16f, i < 2 ? 1.1f : 1.3f, 0.6f, i < 2 ? 0.85f : 1.f};
      });
    }
  }
  float Speed() const { return Length(Body->Velocity()); }
  void Launch(float speed) {
    Body->SetVelocity(Object.Forward() * speed);
    for (auto* wheel : Wheels) wheel->SetRpm(speed / wheel->Radius * 30 / Pi);
  }
  // Rear drive at constant power, up to the torque of a first gear.
  void Drive(float throttle) {
    float torque = std::min(1300.f, 70000 / std::max(Wheels[2]->Rpm() * Pi / 30, 1.f)) * throttle;
    Wheels[2]->MotorTorque = Wheels[3]->MotorTorque = torque;
  }
  void Brake(float torque) {
    for (auto* wheel : Wheels) wheel->BrakeTorque = torque;
  }
};

void MakeGround(const Quat& rotation = {}) {
  SceneObject& ground = world.Create("ground");
  ground.SetPose(rotation * Vec3{0, -0.5f, 0}, rotation);
  ground.Add<BoxCollider>([](BoxCollider& box) { box.Size = {4000, 1, 4000}; });
}

}  // namespace

TEST_CASE("figures of a bare car") {
  fmt::print("{:<44}{:>10}\n", "a bare car of 1300 kg", "");
  auto print = [](const char* what, float value, const char* unit) {
    fmt::print("  {:<42}{:>10.3f} {}\n", what, value, unit);
  };

  for (float heading : {0.f, 50.f, 90.f}) {
    Quat slope = Quat::Euler(25, 0, 0);
    MakeGround(slope);
    TestCar car({slope * Vec3{0, 0.02f, 0}, slope * Quat::Euler(0, heading, 0)});
    car.Wheels[2]->BrakeTorque = car.Wheels[3]->BrakeTorque = 2500;
    if (heading != 0) car.Brake(2500);
    for (int i = 0; i < 100; ++i) world.Frame(0.02);
    Vec3 start = car.Object.Position();
    for (int i = 0; i < 3000; ++i) {
      car.Body->Wake();
      world.Frame(0.02);
    }
    float moved = Distance(start, car.Object.Position());
    print(fmt::format("parked on 25 degrees, heading {:.0f}: moved in 60 s", heading).c_str(), moved, "m");
    CHECK(moved < 0.001f);
    world.Quit();
  }
  {
    MakeGround();
    TestCar car({});
    float time = 0;
    for (; car.Speed() < 100 / 3.6f && time < 20; time += 0.02f) {
      car.Drive(1);
      world.Frame(0.02);
    }
    print("0 to 100 km/h", time, "s");
    CHECK(time > 4);
    CHECK(time < 10);
    world.Quit();
  }
  world.Quit();
}
