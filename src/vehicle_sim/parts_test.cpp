#include <doctest/doctest.h>

#include "vehicle_sim/ai_drivers.h"
#include "vehicle_sim/body_helpers.h"
#include "vehicle_sim/car_lighting.h"
#include "vehicle_sim/look_at_transform.h"
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/testing.h"
#include "vehicle_sim/trailer_controller.h"

using namespace engine;
using namespace Kiv;

TEST_CASE("the package's helpers") {
  CHECK(MathExtentions::ToInt(2.5f) == 2);
  CHECK(MathExtentions::ToInt(3.5f) == 4);
  CHECK(MathExtentions::Repeat(7, 0, 4) == 2);
  CHECK(MathExtentions::Repeat(-1, 0, 4) == 4);
  std::vector<int> numbers{4, 5};
  CHECK(TransformExtensions::GetSafe(numbers, 2) == 0);
  CHECK(TransformExtensions::GetSafe(numbers, -1) == 0);
  SceneObject &above = world.Create("above"), &below = world.Create("below", &above);
  CHECK(TransformExtensions::CheckParent(below, &above));
  CHECK_FALSE(TransformExtensions::CheckParent(above, &above));
  world.Quit();
}

TEST_CASE("routes: a closed square, and an open way that ends") {
  for (bool looped : {true, false}) {
    AIPath& path = world.Create("route").Add<AIPath>([&](AIPath& route) {
      route.LoopedPath = looped;
      for (Vec3 place : {Vec3{0, 0, 0}, Vec3{0, 0, 10}, Vec3{10, 0, 10}, Vec3{10, 0, 0}})
        route.Waypoints.emplace_back().Place = place;
    });
    CHECK(path.Length() == (looped ? 40 : 30));
    float left, right, limit;
    auto at = [&](float distance) { return path.GetRoutePosition(distance, left, right, limit); };
    if (looped) {
      CHECK(Distance(at(45), at(5)) < 1e-4f);
      CHECK(Distance(at(-5), at(35)) < 1e-4f);
    } else {
      CHECK(Distance(at(99), {10, 0, 0}) < 1e-4f);
    }
    world.Quit();
  }
  StuckWatch watch;
  BaseAIConfig config;
  double now = 100;
  int reversed = 0, reset = 0;
  for (int i = 0; i < 1000; ++i, now += 0.02) {
    if (watch.Reversing() && watch.StillReversing(config, now, 0.02f)) continue;
    StuckWatch::Advice advice = watch.Watch(config, true, 0, now, 0.02f);
    reversed += advice == StuckWatch::Advice::Reverse;
    reset += advice == StuckWatch::Advice::Reset;
  }
  CHECK(reversed >= 1);
  CHECK(reset >= 1);
}

TEST_CASE("ground kinds: unknown places count as the default, and a wheel feels grass") {
  MakeTestGround();
  SceneObject& grass = world.Create("grass");
  grass.SetPosition({0, -0.45f, 0});
  grass.Add<BoxCollider>([](BoxCollider& box) { box.Size = {30, 1, 30}; });
  grass.Add<ObjectGroundEntity>([](ObjectGroundEntity& ground) { ground.GroundType = GroundType::Ground; });
  TestCar car = MakeTestCar("saloon", "saloon", {{0, 0.1f, 0}, {}});
  Pass(0.5f);
  REQUIRE(car.Car->Wheels[0]->CurrentGroundConfig);
  CHECK(car.Car->Wheels[0]->CurrentGroundConfig->GroundType == GroundType::Ground);
  car.Object.SetPosition({60, 0.1f, 0});
  Pass(0.5f);
  CHECK(car.Car->Wheels[0]->CurrentGroundConfig->GroundType == GroundType::Asphalt);
  world.Quit();
}

TEST_CASE("a car that is switched on again has forgotten ground that was removed meanwhile") {
  MakeTestGround();
  SceneObject& below = world.Create("another car");
  below.SetPosition({0, 0.5f, 0});
  below.Add<BoxCollider>([](BoxCollider& box) { box.Size = {6, 1, 8}; });
  TestCar car = MakeTestCar("saloon", "saloon", {{0, 1.3f, 0}, {}});
  Pass(2);
  const Collider* ground = car.Car->Wheels[0]->GetHit().Collider.get();
  REQUIRE(ground);
  CHECK(&ground->Object() == &below);
  car.Object.SetActive(false);
  Pass(0.1f);
  world.Destroy(&below);
  Pass(0.1f);
  car.Object.SetActive(true);
  CHECK_FALSE(car.Car->Wheels[0]->GetHit().Collider);
  Pass(0.1f);
  world.Quit();
}

TEST_CASE("lamps: the same turn signal again stops it, the other side takes over, a trailer repeats them") {
  SceneObject &car = world.Create("car"), &trailer = world.Create("trailer");
  auto lamp = [](SceneObject& parent, CarLightType type) -> LightObject& {
    SceneObject& object = world.Create("lamp", &parent);
    return object.Add<LightObject>([&](LightObject& light) { light.CarLightType = type; });
  };
  LightObject &left = lamp(car, CarLightType::TurnLeft), &right = lamp(car, CarLightType::TurnRight);
  LightObject& brake = lamp(trailer, CarLightType::Brake);
  auto &lights = car.Add<CarLighting>(), &behind = trailer.Add<CarLighting>();
  Pass(0.1f);
  lights.AdditionalLighting = behind;
  std::vector<std::pair<CarLightType, bool>> told;
  lights.OnSetActiveLight.Add([&](CarLightType type, bool on) { told.push_back({type, on}); });
  lights.TurnsEnable(TurnsStates::Left);
  CHECK(left.LightIsOn);
  Pass(0.6f);
  CHECK_FALSE(left.LightIsOn);
  lights.TurnsEnable(TurnsStates::Right);
  CHECK(right.LightIsOn);
  lights.TurnsEnable(TurnsStates::Right);
  CHECK_FALSE(right.LightIsOn);
  CHECK(told == std::vector<std::pair<CarLightType, bool>>{
                    {CarLightType::TurnLeft, true}, {CarLightType::TurnRight, true}, {CarLightType::TurnRight, false}});
  lights.SetActiveBrake(true);
  CHECK(brake.LightIsOn);
  world.Quit();
}

TEST_CASE("a trailer is pulled in, towed, and let go") {
  MakeTestGround();
  TestCar car = MakeTestCar("pickup", "saloon");
  SceneObject& hitch = world.Create("hitch", &car.Object);
  hitch.SetLocalPosition({0, 0.45f, -2.9f});
  car.Car->TrailerConnectorPosition = hitch;
  SceneObject& object = world.Create("trailer");
  object.SetPosition({0, 0.1f, -6.2f});
  object.Add<RigidBody>([](RigidBody& body) { body.SetMass(500), body.SetInterpolated(true); });
  object.Add<BoxCollider>([](BoxCollider& box) { box.Center = {0, 0.8f, 0}, box.Size = {1.6f, 0.5f, 3}; });
  SceneObject& tongue = world.Create("tongue", &object);
  tongue.SetLocalPosition({0, 0.45f, 2.6f});
  auto& trailer = object.Add<TrailerController>([&](TrailerController& t) { t.TrailerConnectorPosition = tongue; });
  for (float side : {-0.9f, 0.9f}) {
    SceneObject& wheel = world.Create("wheel", &object);
    wheel.SetLocalPosition({side, 0.4f, -0.1f});
    wheel.Add<WheelCollider>();
    trailer.Wheels.push_back(wheel.Add<Wheel>());
  }
  Pass(0.5f);
  car.Car->NearestTrailer = trailer;
  car.Car->TryConnectDisconnectTrailer();
  Pass(3);
  CHECK(Distance(hitch.Position(), tongue.Position()) < 0.15f);
  car.Keys->Up = true;
  Pass(5);
  CHECK(car.Car->CurrentSpeed > 8);
  CHECK(Distance(hitch.Position(), tongue.Position()) < 0.2f);
  car.Car->TryConnectDisconnectTrailer();
  Pass(3);
  CHECK(Distance(hitch.Position(), tongue.Position()) > 5);
  world.Quit();
}

TEST_CASE("small components: a lift, a body's balance, a pointer, ground painted with textures") {
  MakeTestGround();
  auto body = [](const char* name, const Vec3& place) -> SceneObject& {
    SceneObject& object = world.Create(name);
    object.SetPosition(place);
    object.Add<RigidBody>([](RigidBody& own) { own.SetKinematic(true); });
    return object;
  };
  SceneObject &still = body("lift", {3, 2, 0}), &lift = body("lift", {});
  still.Add<MoveRB>([](MoveRB& move) { move.StartPosition = move.EndPosition = {3, 2, 0}; });
  lift.Add<MoveRB>([](MoveRB& move) {
    move.EndPosition = {0, 5, 0};
    move.UseRBMovePosition = true;
  });
  float highest = 0;
  for (int i = 0; i < 40; ++i) {
    Pass(0.02f);
    highest = std::max(highest, lift.Position().y);
  }
  CHECK(still.Position() == Vec3{3, 2, 0});
  CHECK(highest == doctest::Approx(5));
  CHECK(lift.Position().y < 4);  // on its way back

  content.AddFile("test/boat", R"({ "test/boat": { "object": null, "RigidBody": {},
    "CenterOfMass": { "runtimeChange": true }, "children": [ { "object centerOfMass": [0, -2, 0] } ] } })");
  SceneObject &boat = *content.New("test/boat"), &stone = body("stone", {});
  CHECK(boat.Get<RigidBody>()->CenterOfMass() == Vec3{0, -2, 0});
  boat.FindChild("centerOfMass")->SetLocalPosition({1, -2, 0});
  stone.Add<SetCOMRB>([](SetCOMRB& balance) { balance.ComPos = {0, 1, 0}; });
  Pass(0.04f);
  CHECK(boat.Get<RigidBody>()->CenterOfMass() == Vec3{1, -2, 0});
  CHECK(stone.Get<RigidBody>()->CenterOfMass() == Vec3{0, 1, 0});

  SceneObject &turret = world.Create("turret", &stone), &target = world.Create("target");
  stone.SetPose({0, 1, 9}, Quat::Euler(0, 90, 0));
  turret.Add<LookAtTransform>([&](LookAtTransform& look) { look.TargetTransform = target; });
  for (Vec3 place : {Vec3{50, 1, 9}, Vec3{0, 1, -40}, Vec3{0, 30, 9.1f}}) {
    target.SetPosition(place);
    Pass(0.02f);
    CHECK(Dot(turret.Forward(), Normalized(place - turret.Position())) > 0.999f);
  }

  SceneObject& field = world.Create("field");
  field.SetPosition({-10, 0, -10});
  auto& ground = field.Add<TerrainGroundEntity>([](TerrainGroundEntity& painted) {
    painted.GroundConfigs.resize(1);
    painted.GroundConfigs[0].TextureIndex = 1;
    painted.GroundConfigs[0].GroundType = GroundType::Gravel;
    painted.DefaultType = GroundType::Asphalt;
  });
  // Two cells along x by three along z; the second texture is the stronger one in the last cell only.
  ground.CacheDominantTextures(2, 3, 2, {1, 0, 1, 0, 1, 0, 1, 0, 0.6f, 0.4f, 0.2f, 0.8f}, {20, 30});
  for (auto [place, type] : {std::pair{Vec3{5, 0, 15}, GroundType::Gravel},
                             {{-5, 0, 15}, GroundType::Asphalt},
                             {{5, 0, 5}, GroundType::Asphalt},
                             {{10, 0, 20}, GroundType::Gravel}})
    CHECK(ground.GetGroundConfig(place)->GroundType == type);
  world.Quit();
}

TEST_CASE(
    "skid marks lie flat, also those that a tumbling car has used before, and so does the shade of a leaning car") {
  MakeTestGround();
  TestCar car = MakeTestCar("saloon", "saloon");
  Pass(0.5f);
  int marks = 0;
  for (int slide = 0; slide < 2; ++slide) {
    car.Car->RB->SetVelocity({9, 0, 0});
    Pass(0.2f);
    CHECK(car.Object.Up().y < 0.9995f);
    CHECK(car.Object.FindChild("shade")->Get<MeshRenderer>()->Bounds().Min.y > 0);
    for (TrailRenderer* mark : car.Object.GetAllInChildren<TrailRenderer>(false)) {
      if (!mark->Flat) continue;
      ++marks;
      CHECK(mark->Object().Up().y > 0.999f);
    }
    car.Object.SetPose(car.Object.Position() + Vec3::Up * 3, Quat::Euler(0, 0, 90));
    Pass(0.1f);
    car.Car->ResetVehicle();
    Pass(13);  // until the marks are back in their pool
  }
  CHECK(marks == 8);
  world.Quit();
}

TEST_CASE("the shade below a car that is put down appears once, when its wheels touch the ground") {
  MakeTestGround();
  TestCar car = MakeTestCar("saloon", "saloon", {{0, 0.5f, 0}, {}});
  const SceneObject& shade = *car.Object.FindChild("shade");
  bool shown = false;
  int changes = 0;
  for (int frame = 0; frame < 60; ++frame) {
    changes += std::exchange(shown, shade.Active()) != shown;
    world.Frame(0.02);
  }
  CHECK(shown);
  CHECK(changes == 1);
  world.Quit();
}

TEST_CASE("the shade below a car lies on the ground, also with wheels on a kerb and across a slope") {
  const struct {
    Vec3 Place;  // of a slab under the car, or under its right or front wheels
    float Lean;  // of that slab
  } grounds[] = {{{5.1f, -0.38f, 0}, 0}, {{0, -0.38f, 5.1f}, 0}, {{0, 0.7f, 0}, 14}};
  for (auto& ground : grounds) {
    CAPTURE(ground.Place);
    MakeTestGround();
    SceneObject& slab = world.Create("slab");
    slab.SetPose(ground.Place, Quat::Euler(0, 0, ground.Lean));
    slab.Add<BoxCollider>([](BoxCollider& box) { box.Size = {10, 1, 10}; });
    TestCar car = MakeTestCar("saloon", "saloon", {{0, ground.Lean > 0 ? 1.4f : 0.2f, 0}, slab.Rotation()});
    Pass(1);
    const SceneObject& shade = *car.Object.FindChild("shade");
    if (ground.Lean > 0)
      CHECK(slab.ToLocal(shade.Position()).y == doctest::Approx(0.5).epsilon(0.02));
    else
      CHECK(shade.Get<MeshRenderer>()->Bounds().Min.y > -0.01f);
    world.Quit();
  }
}
