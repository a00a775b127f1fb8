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
    impulse = collision.Impulse;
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
