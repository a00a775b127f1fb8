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

std::shared_ptr<CollisionMesh> MakeGrid(int cells, float size) {
  std::vector<Vec3> vertices;
  std::vector<uint32_t> indices;
  for (int i = 0; i <= cells; ++i)
    for (int j = 0; j <= cells; ++j)
      vertices.push_back({(float(i) / float(cells) - 0.5f) * size, 0, (float(j) / float(cells) - 0.5f) * size});
  for (int i = 0; i < cells; ++i)
    for (int j = 0; j < cells; ++j) {
      uint32_t a = uint32_t(i * (cells + 1) + j), b = a + 1, c = a + uint32_t(cells) + 1, d = c + 1;
      indices.insert(indices.end(), {a, b, c, b, d, c});
    }
  return std::make_shared<CollisionMesh>(vertices, indices);
}

void Print(std::string_view what, float value, const char* unit) {
  fmt::print("  {:<52}{:>9.3f} {}\n", what, value, unit);
}

// Distance from 100 km/h to standing still. `grip`: the brakes open while a wheel slips more than this.
float StoppingDistance(float grip) {
  MakeGround();
  TestCar car({});
  for (int i = 0; i < 50; ++i) world.Frame(0.02);
  Vec3 start = car.Object.Position();
  car.Launch(100 / 3.6f);
  for (int i = 0; i < 500 && car.Speed() > 0.1f; ++i) {
    for (auto* wheel : car.Wheels) {
      float wanted = -wheel->Hit().ForwardSlip > grip ? 0 : 3500;
      wheel->BrakeTorque += std::clamp(wanted - wheel->BrakeTorque, -1500.f, 400.f);
    }
    world.Frame(0.02);
  }
  float distance = Distance(start, car.Object.Position());
  world.Quit();
  return distance;
}

}  // namespace

TEST_CASE("a parked car stays where it is") {
  for (float heading : {0.f, 50.f, 90.f, 180.f}) {
    Quat slope = Quat::Euler(25, 0, 0);
    MakeGround(slope);
    TestCar car({slope * Vec3{0, 0.02f, 0}, slope * Quat::Euler(0, heading, 0)});
    car.Brake(2500);
    for (int i = 0; i < 100; ++i) world.Frame(0.02);
    Vec3 start = car.Object.Position();
    for (int i = 0; i < 3000; ++i) {
      car.Body->Wake();
      world.Frame(0.02);
    }
    float moved = Distance(start, car.Object.Position());
    Print(fmt::format("parked on 25 degrees, heading {:.0f}: moved in 60 s", heading), moved * 1000, "mm");
    CHECK(moved < 0.001f);
    if (heading == 180) {
      for (int i = 0; i < 300; ++i) world.Frame(0.02);
      CHECK(car.Body->Sleeping());
      car.Brake(0);
      for (int i = 0; i < 50; ++i) world.Frame(0.02);
      CHECK(car.Speed() > 2);  // the released brake woke it
    }
    world.Quit();
  }
}

TEST_CASE("a car speeds up and stops as cars do") {
  MakeGround();
  TestCar car({});
  float time = 0;
  for (; car.Speed() < 100 / 3.6f && time < 20; time += 0.02f) {
    car.Drive(1);
    world.Frame(0.02);
  }
  Print("0 to 100 km/h", time, "s");
  CHECK(time > 4);
  CHECK(time < 10);
  CHECK(car.Wheels[2]->Rpm() > 750);
  world.Quit();

  float locked = StoppingDistance(9), controlled = StoppingDistance(0.2f);
  Print("100 km/h to 0 with locked wheels", locked, "m");
  Print("100 km/h to 0 with controlled wheels", controlled, "m");
  CHECK(locked < 55);
  CHECK(controlled < locked - 2);
}

TEST_CASE("a car drifts and recovers") {
  MakeGround();
  TestCar car({});
  car.Launch(18);
  auto slide = [&] {
    Vec3 v = Inverse(car.Object.Rotation()) * car.Body->Velocity();
    return std::atan2(v.x, v.z) * RadToDeg;
  };
  float widest = 0;
  for (int i = 0; i < 250; ++i) {
    bool pulled = i < 30;
    car.Wheels[2]->BrakeTorque = car.Wheels[3]->BrakeTorque = pulled ? 3000 : 0;
    for (int rear : {2, 3}) car.Wheels[rear]->SidewaysFriction.Stiffness = pulled ? 0.5f : 1;
    float steer = pulled ? 20 : std::clamp(slide(), -40.f, 40.f);  // then the wheels point where it goes
    car.Wheels[0]->SteerAngle = car.Wheels[1]->SteerAngle = steer;
    world.Frame(0.02);
    widest = std::max(widest, std::abs(slide()));
  }
  Print("hand brake at 65 km/h: widest slide", widest, "degrees");
  Print("  and after 4.4 s of steering against it", std::abs(slide()), "degrees");
  CHECK(widest > 12);
  CHECK(std::abs(slide()) < 3);
  CHECK(car.Object.Up().y > 0.99f);
  world.Quit();
}

TEST_CASE("nothing throws a car through or out of the world") {
  auto grid = MakeGrid(40, 200);
  for (float speed : {20.f, 60.f}) {  // off a ramp
    MakeGround();
    SceneObject& ramp = world.Create("ramp");
    ramp.SetPose({0, 0, 40}, Quat::Euler(-12, 0, 0));
    ramp.Add<BoxCollider>([](BoxCollider& box) { box.Size = {8, 0.5f, 20}; });
    TestCar car({});
    car.Launch(speed);
    float highest = 0, fastest = 0;
    for (int i = 0; i < 400; ++i) {
      world.Frame(0.02);
      highest = std::max(highest, car.Object.Position().y);
      fastest = std::max(fastest, car.Speed());
    }
    Print(fmt::format("ramp of 12 degrees at {:.0f} m/s: height of the jump", speed), highest, "m");
    CHECK(fastest < speed * 1.1f);
    CHECK(car.Object.Position().y > -0.5f);
    CHECK(car.Object.Position().y < 3);
    world.Quit();
  }
  int lost = 0, falls = 0;
  for (float speed : {20.f, 40.f, 80.f})
    for (int i = 0; i < 12; ++i) {  // onto its roof, on triangles
      SceneObject& ground = world.Create("ground");
      ground.Add<MeshCollider>([&](MeshCollider& mesh) { mesh.SetMesh(grid); });
      TestCar car({{0.3f, 4 + 0.13f * float(i), 0.2f}, Quat::Euler(0, 0, 180)});
      car.Body->SetVelocity({0, -speed, 0});
      for (int step = 0; step < 100; ++step) world.Frame(0.02);
      lost += car.Object.Position().y < -1;
      ++falls;
      world.Quit();
    }
  Print(fmt::format("of {} falls on the roof at up to 80 m/s, fell through", falls), float(lost), "");
  CHECK(lost == 0);

  SceneObject& ground = world.Create("ground");
  ground.Add<MeshCollider>([&](MeshCollider& mesh) { mesh.SetMesh(grid); });
  TestCar car({{0, 1.4f, -60}, Quat::Euler(0, 0, 180)});  // slides on its roof over the inner edges
  for (int i = 0; i < 50; ++i) world.Frame(0.02);
  car.Body->SetVelocity({0, 0, 15});
  float highest = 0;
  for (int i = 0; i < 100; ++i) {
    world.Frame(0.02);
    highest = std::max(highest, car.Body->Velocity().y);
  }
  Print("sliding over triangles on its roof: highest jolt", highest, "m/s");
  CHECK(highest < 0.5f);
  world.Quit();
}
