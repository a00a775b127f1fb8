#include <doctest/doctest.h>

#include "engine/physics/joint.h"
#include "engine/physics/wheel_collider.h"

using namespace engine;

namespace {

SceneObject& MakeBox(const char* name, const Vec3& position, const Vec3& size) {
  SceneObject& object = world.Create(name);
  object.SetPosition(position);
  object.Add<BoxCollider>([&](BoxCollider& box) { box.Size = size; });
  return object;
}
RigidBody& MakeBody(const char* name, const Vec3& position, const Vec3& size, float mass = 10) {
  SceneObject& object = world.Create(name);
  object.SetPosition(position);
  RigidBody& body = object.Add<RigidBody>([&](RigidBody& b) { b.SetMass(mass); });
  object.Add<BoxCollider>([&](BoxCollider& box) { box.Size = size; });
  return body;
}
void StepWorld(float seconds) {
  for (int i = 0; i < int(seconds / 0.02f + 0.5f); ++i) world.Frame(0.02);
}

}  // namespace

TEST_CASE("a box falls on the ground, tells its contact and sleeps") {
  MakeBox("ground", {0, -0.5f, 0}, {20, 1, 20});
  RigidBody& crate = MakeBody("crate", {0, 3, 0}, Vec3::One);
  int entered = 0;
  Vec3 normal, speed;
  float impulse = 0;
  crate.OnCollisionEnter.Add([&](const Collision& collision) {
    ++entered;
    normal = collision.Contacts[0].Normal;
    speed = collision.RelativeVelocity;
    impulse = collision.Impulse.y;
    CHECK(collision.Other->Object().Name == "ground");
    CHECK(collision.OtherBody == nullptr);
  });
  StepWorld(4);
  CHECK(entered == 1);
  CHECK(normal.y == doctest::Approx(1));
  CHECK(speed.y == doctest::Approx(7).epsilon(0.05));  // the ground comes toward the box
  CHECK(impulse == doctest::Approx(70).epsilon(0.1));
  CHECK(crate.Object().Position().y == doctest::Approx(0.5).epsilon(0.02));
  CHECK(crate.Sleeping());
  crate.AddForce({NAN, 0, 0});  // refused
  crate.AddForce({0, 1e12f, 0});
  StepWorld(0.1f);
  CHECK(crate.Object().Position().y < 0.6f);
  world.Quit();
}

TEST_CASE("rays, sweeps and overlaps find what is there, on the layers asked for") {
  MakeBox("near", {0, 0, 5}, Vec3::One).Layer = 3;
  MakeBox("far", {0, 0, 9}, Vec3::One);
  RigidBody& body = MakeBody("body", {0, 0, 7}, Vec3::One);
  SceneObject& zone = MakeBox("zone", {0, 0, 3}, Vec3::One);
  zone.Get<Collider>()->SetTrigger(true);
  RayHit hit;
  REQUIRE(physics.Raycast({}, Vec3::Forward, 100, hit));
  CHECK(hit.Collider->Object().Name == "near");
  CHECK(hit.Distance == doctest::Approx(4.5));
  CHECK(hit.Normal.z == doctest::Approx(-1));
  REQUIRE(physics.Raycast({}, Vec3::Forward, 100, hit, {.Layers = ~LayerBit(3)}));
  CHECK(hit.Body == &body);
  RayHit hits[4];
  CHECK(physics.RaycastAll({}, Vec3::Forward, 100, hits, {.Triggers = true, .Ignored = &body}) == 3);
  CHECK(hits[0].Collider->Object().Name == "zone");
  CHECK(hits[2].Collider->Object().Name == "far");
  CHECK(physics.SphereCast({1, 0, 0}, 0.7f, Vec3::Forward, 100, hit));
  CHECK(hit.Collider->Object().Name == "near");
  Collider* found[4];
  CHECK(physics.OverlapSphere({0, 0, 8}, 0.7f, found) == 2);
  CHECK(physics.OverlapBox({{0, 0, 6}}, {1, 1, 1.5f}, found) == 2);
  zone.SetPosition({0, 50, 0});
  MakeBox("new", {0, 50, 3}, Vec3::One);
  CHECK(physics.Raycast({0, 50, 1}, Vec3::Forward, 100, hit));  // at once, without a step
  CHECK_FALSE(physics.Raycast({}, {NAN, 0, 0}, 100, hit));
  world.Quit();
}

TEST_CASE("a trigger reports each collider of a body, as it comes and as it goes") {
  SceneObject& zone = MakeBox("zone", {0, 0, 5}, {4, 4, 4});
  zone.Get<Collider>()->SetTrigger(true);
  RigidBody& body = MakeBody("body", {0, 0, 0}, Vec3::One);
  body.SetGravity(false);
  SceneObject& part = world.Create("part", &body.Object());
  part.SetLocalPosition({0, 1, 0});
  part.Add<SphereCollider>();
  SceneObject& sensor = world.Create("sensor", &body.Object());  // its own trigger doesn't feel the body
  sensor.Add<BoxCollider>([](BoxCollider& box) {
    box.Size = {3, 3, 3};
    box.SetTrigger(true);
  });
  std::string told;
  zone.Get<Collider>()->OnTriggerEnter.Add([&](Collider& other) { told += "+" + other.Object().Name; });
  zone.Get<Collider>()->OnTriggerExit.Add([&](Collider& other) { told += "-" + other.Object().Name; });
  sensor.Get<Collider>()->OnTriggerEnter.Add([&](Collider&) { told += "?"; });
  body.SetVelocity({0, 0, 5});
  StepWorld(1);
  CHECK(told == "+body+part");
  RayHit hit;
  CHECK(physics.Raycast(body.Object().Position() + Vec3{1.2f, 5, 0}, -Vec3::Up, 20, hit, {.Triggers = true}));
  StepWorld(1.5f);
  CHECK(told == "+body+part-body-part");
  zone.SetPosition(body.Object().Position());  // a moved zone finds who stands in it
  StepWorld(0.1f);
  CHECK(told == "+body+part-body-part+body+part");
  world.Quit();
}

TEST_CASE("layers decide which bodies meet") {
  physics.SetLayersCollide(7, 0, false);
  MakeBox("ground", {0, -0.5f, 0}, {20, 1, 20}).Layer = 6;
  RigidBody& standing = MakeBody("standing", {0, 0.5f, 0}, Vec3::One);
  RigidBody& ghost = MakeBody("ghost", {0, 3, 0}, Vec3::One);
  ghost.Object().Layer = 7;
  StepWorld(2);
  CHECK(ghost.Object().Position().y == doctest::Approx(0.5).epsilon(0.02));
  ghost.Object().Layer = 0;  // solid again: the two part
  StepWorld(2);
  CHECK(Distance(ghost.Object().Position(), standing.Object().Position()) > 0.9f);
  physics.SetLayersCollide(7, 0, true);
  world.Quit();
}

TEST_CASE("a parked body costs nothing until it can be pushed, and still stops others and is told to triggers") {
  MakeBox("ground", {0, -0.5f, 0}, {20, 1, 20});
  RigidBody& parked = MakeBody("parked", {0, 0.49f, 0}, Vec3::One);
  parked.SetKinematic(true);
  MakeBody("beside it", {0.9f, 0.49f, 0}, Vec3::One).SetKinematic(true);
  StepWorld(0.1f);
  CHECK(physics.NearPairs() == 0);

  Collider& zone = *MakeBox("zone", {-0.5f, 0.5f, 0}, {0.2f, 0.2f, 0.2f}).Get<Collider>();
  zone.SetTrigger(true);
  int entered = 0;
  zone.OnTriggerEnter.Add([&](Collider&) { ++entered; });
  RigidBody& crate = MakeBody("crate", {0, 2, 0}, {0.5f, 0.5f, 0.5f});
  StepWorld(2);
  CHECK(entered == 1);
  CHECK(crate.Object().Position().y == doctest::Approx(1.24).epsilon(0.02));

  parked.SetKinematic(false);
  StepWorld(2);
  CHECK(parked.Object().Position().y == doctest::Approx(0.5).epsilon(0.03));  // the ground holds it
  world.Quit();
}

TEST_CASE("a door hangs on its car, swings, comes along and breaks off") {
  RigidBody& car = MakeBody("car", {0, 5, 0}, {1.6f, 1, 4}, 1000);
  car.SetGravity(false);
  SceneObject& door = world.Create("door", &car.Object());
  door.SetLocalPosition({0.9f, 0, 0.5f});
  door.Add<BoxCollider>([](BoxCollider& box) { box.Size = {0.05f, 0.8f, 1}; });
  StepWorld(0.1f);
  CHECK(car.Colliders().size() == 2);

  RigidBody& panel = door.Add<RigidBody>([](RigidBody& body) { body.SetMass(5); });
  panel.SetGravity(false);
  CHECK(car.Colliders().size() == 1);
  HingeJoint& hinge = door.Add<HingeJoint>([&](HingeJoint& joint) {
    joint.Connected = car;
    joint.Anchor = {0, 0, 0.5f};
    joint.Axis = Vec3::Up;
    joint.UseLimits = true;
    joint.MinLimit = -70;
    joint.MaxLimit = 0;
    joint.BreakForce = 2000;
  });
  panel.AddForce({4, 0, 0}, ForceMode::VelocityChange);
  float widest = 0;
  for (int i = 0; i < 100; ++i) {
    world.Frame(0.02);
    widest = std::min(widest, hinge.HingeAngle());
    CHECK(Distance(door.ToWorld({0, 0, 0.5f}), car.Object().ToWorld({0.9f, 0, 1})) < 0.02f);
  }
  CHECK(widest < -40);
  CHECK(widest > -80);
  CHECK(door.LocalRotation().y == doctest::Approx(std::sin(hinge.HingeAngle() * DegToRad / 2)).epsilon(0.05));

  hinge.UseSpring = true;
  hinge.Spring = {200, 10, -30};
  StepWorld(3);
  CHECK(hinge.HingeAngle() == doctest::Approx(-30).epsilon(0.05));

  car.Object().SetPosition({100, 5, 0});  // panels come along
  StepWorld(0.2f);
  CHECK(Distance(door.ToWorld({0, 0, 0.5f}), car.Object().ToWorld({0.9f, 0, 1})) < 0.02f);

  car.Object().SetActive(false);  // put away for a while; what hangs open still knows where it is shut
  StepWorld(0.2f);
  car.Object().SetActive(true);
  StepWorld(0.5f);
  CHECK(hinge.HingeAngle() == doctest::Approx(-30).epsilon(0.05));
  CHECK(door.LocalRotation().y == doctest::Approx(std::sin(-15 * DegToRad)).epsilon(0.05));

  Ref<HingeJoint> joint = hinge;
  int broke = 0;
  hinge.OnBreak.Add([&] { ++broke; });
  panel.AddForce({0, -300, 0}, ForceMode::VelocityChange);
  StepWorld(0.1f);
  CHECK(broke == 1);
  CHECK(!joint);
  world.Destroy(&panel);  // mended: part of the car again
  CHECK(car.Colliders().size() == 2);
  world.Quit();
}

TEST_CASE("poses: kinematic pushers, interpolation, and what the game writes") {
  MakeBox("ground", {0, -0.5f, 0}, {50, 1, 50});
  RigidBody& crate = MakeBody("crate", {0, 0.5f, 0}, Vec3::One);
  RigidBody& pusher = MakeBody("pusher", {0, 0.5f, -3}, Vec3::One);
  pusher.SetKinematic(true);
  for (int i = 0; i < 100; ++i) {
    pusher.Object().SetPosition({0, 0.5f, -3 + 0.04f * float(i)});
    world.Frame(0.02);
  }
  CHECK(crate.Object().Position().z > 1.9f);

  RigidBody& comet = MakeBody("comet", {0, 100, 0}, Vec3::One);
  comet.SetGravity(false);
  comet.SetInterpolated(true);
  comet.SetDamping(0, 0);
  comet.SetVelocity({10, 0, 0});
  world.Frame(0.05);
  float last = comet.Object().Position().x;
  for (int i = 0; i < 50; ++i) {  // more frames than steps, and still an even way
    world.Frame(0.007);
    float x = comet.Object().Position().x;
    CHECK(x - last == doctest::Approx(0.07).epsilon(0.02));
    last = x;
  }
  comet.Object().SetPosition({0, 200, 0});
  world.Frame(0.02);
  CHECK(comet.Object().Position().y == 200);
  CHECK(comet.Velocity().x == doctest::Approx(10));
  world.Quit();
}
