#include <doctest/doctest.h>

#include "engine/debug/testing.h"
#include "engine/ui/testing.h"
#include "foundation/game_events.h"
#include "vehicle_sim/ai_drivers.h"
#include "vehicle_sim/body_helpers.h"
#include "vehicle_sim/camera_controller.h"
#include "vehicle_sim/car_lighting.h"
#include "vehicle_sim/car_state_ui.h"
#include "vehicle_sim/debug_windows.h"
#include "vehicle_sim/disappearing_text.h"
#include "vehicle_sim/game_controller.h"
#include "vehicle_sim/lod_compensator.h"
#include "vehicle_sim/look_at_transform.h"
#include "vehicle_sim/mobile_controls.h"
#include "vehicle_sim/overturned_prompt.h"
#include "vehicle_sim/player_controller.h"
#include "vehicle_sim/target_frame_switch.h"
#include "vehicle_sim/testing.h"
#include "vehicle_sim/trailer_controller.h"

using namespace engine;
using namespace Kiv;

namespace {
void Pass(float seconds) {
  for (float time = 0; time < seconds; time += 0.02f) world.Frame(0.02);
}
}  // namespace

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

TEST_CASE("a camera stands farther behind long cars, widens with speed and boost, and follows drifts in part") {
  CameraPreset view;
  view.MinCameraLocalPosition = {0, 2, -5};
  view.MaxCameraLocalPosition = {0, 6, -25};
  CHECK(view.GetLocalPosition(3) == Vec3{0, 2, -5});
  CHECK(view.GetLocalPosition(22.5f).z == doctest::Approx(-15));
  CHECK(view.GetLocalPosition(90).z == doctest::Approx(-25));
  CHECK(view.GetFieldOfView(50, 0.5f) == doctest::Approx(82.5f));
}

TEST_CASE("the dashboard's figures") {
  CHECK(RpmStateOf(5400, 7000) == RpmState::Low);
  CHECK(RpmStateOf(5600, 7000) == RpmState::Medium);
  CHECK(RpmStateOf(6800, 7000) == RpmState::High);
}

TEST_CASE("touch: tilt, a turned wheel, and a hidden button lets go") {
  CHECK(SteerByTilt(4, 5, 45) == 0);
  CHECK(SteerByTilt(27.5f, 5, 45) == doctest::Approx(45));
  CHECK(SteerByTilt(-60, 5, 45) == doctest::Approx(-90));
  CHECK(TurnAround({1, 0}, {0, 1}) == doctest::Approx(90));
  CHECK(TurnAround({1, 0}, {0, -1}) == doctest::Approx(-90));
  CHECK(TurnAround({}, {0, 1}) == 0);

  SceneObject& object = world.Create("button");
  object.Add<ui::RectTransform>();
  auto& button = object.Add<ButtonCustom>();
  int ups = 0;
  button.OnPointerUpAction.Add([&] { ++ups; });
  ui::PointerEvent down;
  down.What = ui::PointerEvent::Kind::Down;
  button.OnPointer(down);
  CHECK(button.Pressed);
  object.SetActive(false);
  CHECK(ups == 1);
  CHECK_FALSE(button.Pressed);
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

TEST_CASE("put back on the road, a bus is seen from where its driver saw it before") {
  ui::LoadInterfaceContent();
  MakeTestGround();
  GameSettings::SetMobilePlatform(false);
  TestCar small = MakeTestCar("saloon", "saloon"), bus = MakeTestCar("bus", "albatross", {{30, 0, 0}, {}});
  auto* rig = content.New<PlayerController>("player/controller");
  rig->Initialize(small.Car);
  Pass(0.5f);
  rig->Initialize(bus.Car);
  auto seenFrom = [&] {
    Pass(3);
    return bus.Object.ToLocal(rig->Camera->MainCamera->Object().Position());
  };
  for (int view : {0, 1, 2}) {
    CAPTURE(view);
    const Vec3 before = seenFrom();
    bus.Car->ResetVehicle();
    CHECK(Distance(seenFrom(), before) < 0.1f);
    rig->Camera->SetNextCamera();
  }
  world.Quit();
}

TEST_CASE("the player's rig: bound to one car at a time, shows it, and lets it go") {
  ui::LoadInterfaceContent();
  OpenVehicleContent();
  MakeTestGround();
  GameSettings::SetMobilePlatform(false);
  TestCar first = MakeTestCar("saloon", "saloon"), second = MakeTestCar("hatch", "hatch", {{10, 0, 0}, {}});
  auto& game = world.Create("game").Add<GameController>();
  game.Init(first.Car);
  game.Init(second.Car);  // chosen while the rig is being made
  Pass(0.5f);
  PlayerController* rig = PlayerController::Instance();
  REQUIRE(rig);
  CHECK(rig->Car == second.Car);
  CHECK(second.Car->IsPlayerVehicle);
  CHECK(rig->Object().Name == "PlayerController_" + second.Object.Name);
  game.Init(first.Car);
  Pass(0.5f);
  CHECK(PlayerController::Instance() == rig);
  CHECK_FALSE(second.Car->IsPlayerVehicle);
  REQUIRE(rig->Camera);
  rig->Camera->SetNextCamera();
  rig->Camera->SetNextCamera();
  CHECK(rig->Camera->ActivePreset().IsFirstPerson);
  rig->Camera->SetNextCamera();
  CHECK_FALSE(rig->Camera->ActivePreset().IsFirstPerson);
  auto* dashboard = rig->Object().GetInChildren<CarStateUI>();
  REQUIRE(dashboard);
  first.Car->CarControl = first.Keys;
  first.Keys->Down = true;
  Pass(0.5f);
  REQUIRE(dashboard->CurrentGearText->Object().Active());
  CHECK(dashboard->CurrentGearText->Shown() == "R");

  auto shows = [](IDebugWindow& window, const char* pressed, const char* label) {
    return DebugGuiProbe::Press(window, pressed).find(label) != std::string::npos;
  };
  auto& controls = *rig->Get<CarControllerDebugWindow>();
  CHECK(shows(controls, "HandBrake", "HandBrake: false"));
  CHECK(shows(controls, "SetHandBrake", "HandBrake: true"));
  auto& sound = *rig->Object().GetInChildren<TesselAudioSourceDebug>();
  AudioClip hum("hum", {.Values = std::vector<int16_t>(4800)});
  sound.AudioSource->Clip = &hum;
  for (auto [pressed, label] : {std::pair{"Loop:", "Loop: true"},
                                {"Play", "IsPlaying: true"},
                                {"Pause", "IsPlaying: false"},
                                {"UnPause", "IsPlaying: true"},
                                {"GO disable", "IsPlaying: false"},
                                {"GO enable", "activeSelf: true"}})
    CHECK_MESSAGE(shows(sound, pressed, label), std::string(pressed));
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

TEST_CASE("a weak device's engine has one layer, which follows revs and throttle and stops with the engine") {
  MakeTestGround();
  audioClips.Open("content/sounds");
  TestCar car = MakeTestCar("saloon", "saloon");
  content.AddFile("test/plain engine", R"({ "test/plain engine": { "object": null,
    "Purrline_mobile": { "clip": "engine-calm/idle" }, "Tamix_to_Prl_Mob": {} } })");
  SceneObject& sound = *content.New("test/plain engine");
  sound.SetParent(&car.Object, false);
  Pass(2);
  auto& source = *sound.Get<Drav::TesselAudioSource>();
  const float pitch = source.pitch(), volume = source.volume();
  CHECK(source.isPlaying());
  car.Keys->Up = true;
  Pass(1.5f);
  CHECK(source.pitch() > pitch + 0.2f);
  CHECK(source.volume() > volume + 0.2f);
  car.Keys->Up = false;  // or it would start the engine again
  Pass(0.5f);
  car.Car->StopEngine();
  Pass(0.1f);
  CHECK_FALSE(source.isPlaying());
  world.Quit();
}

TEST_CASE("car, wheels and camera move evenly when frames and physics steps don't match") {
  ui::LoadInterfaceContent();
  MakeTestGround(20000);
  GameSettings::SetMobilePlatform(false);
  TestCar test = MakeTestCar("saloon", "saloon");
  auto* rig = content.New<PlayerController>("player/controller");
  rig->Initialize(test.Car);
  test.Car->CarControl = test.Keys;
  test.Keys->Up = true;
  Pass(10);
  const SceneObject* shown[] = {&test.Object, test.Car->Wheels[0]->WheelView.get(), &rig->Camera->MainCamera->Object()};
  Vec3 last[3];
  float way[3] = {};
  for (int frame = 0; frame < 100; ++frame) {
    world.Frame(1 / 75.);
    for (int i = 0; i < 3; ++i) {
      float moved = Distance(shown[i]->Position(), last[i]);
      if (frame > 1) CHECK(std::abs(moved - way[i]) < 0.003f);
      way[i] = moved;
      last[i] = shown[i]->Position();
    }
  }
  world.Quit();
}

TEST_CASE("skid marks lie flat, also those that a tumbling car has used before") {
  MakeTestGround();
  TestCar car = MakeTestCar("saloon", "saloon");
  Pass(0.5f);
  int marks = 0;
  for (int slide = 0; slide < 2; ++slide) {
    car.Car->RB->SetVelocity({9, 0, 0});
    Pass(0.2f);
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

TEST_CASE("backed against a wall, the camera rises and looks over the car") {
  ui::LoadInterfaceContent();
  MakeTestGround();
  GameSettings::SetMobilePlatform(false);
  TestCar test = MakeTestCar("saloon", "saloon");
  auto* rig = content.New<PlayerController>("player/controller");
  rig->Initialize(test.Car);
  world.Create("wall").Add<BoxCollider>([](BoxCollider& wall) {
    wall.Center = {0, 3, -3.5f};
    wall.Size = {20, 6, 2};
  });
  Pass(1);
  const SceneObject& camera = rig->Camera->MainCamera->Object();
  CHECK(camera.Position().z > -2.5f);
  CHECK(camera.Position().y > test.Car->Height + 1.5f);
  CHECK(Angle(camera.Forward(), Vec3{0, 0, 8} - camera.Position()) < 20);
  world.Quit();
}

TEST_CASE("a car on its side is offered its way back, for a key and for a finger") {
  for (bool touch : {false, true}) {
    CAPTURE(touch);
    ui::Stage stage(touch ? ui::TestScreen::SmallPhone() : ui::TestScreen::Desktop());
    MakeTestGround();
    GameSettings::SetMobilePlatform(touch);
    TestCar test = MakeTestCar("saloon", "saloon");
    auto* rig = content.New<PlayerController>(PlayerController::TemplateName());
    rig->Initialize(test.Car);
    auto& prompt = *rig->Object().GetInChildren<OverturnedPrompt>();
    Pass(2);
    CHECK_FALSE(prompt.IsShown());
    test.Object.SetPose({0, 1.6f, 0}, Quat::Euler(0, 0, 180));
    Pass(3);
    REQUIRE(prompt.IsShown());
    auto& button = *prompt.Object().GetInChildren<ui::Button>();
    CHECK(button.Object().FindChild("cap")->Active() == !touch);
    stage.Click(button);
    Pass(3);
    CHECK(test.Object.Up().y > 0.99f);
    CHECK_FALSE(prompt.IsShown());
    world.Quit();
  }
}

TEST_CASE("small displays: a text fades when a car drives through; a button halves the frame rate") {
  ui::Stage stage;
  MakeTestGround();
  TestCar car = MakeTestCar("saloon", "saloon");
  auto label = [&]() -> ui::Text& { return world.Create("label", &stage.Root().Object()).Add<ui::Text>(); };
  Ref<ui::Text> hint = label();
  SceneObject& zone = world.Create("zone");
  zone.SetPosition({0, 1, 10});
  zone.Add<BoxCollider>([](BoxCollider& box) { box.SetTrigger(true); });
  zone.Add<DisappearingText>([&](DisappearingText& text) { text.Text = hint; });
  Pass(4);
  CHECK(hint);
  car.Keys->Up = true;
  Pass(7);
  CHECK(!hint);

  GameSettings::SetMobilePlatform(false);
  auto& rate =
      world.Create("rate").Add<TargetFrameSwitch>([&](TargetFrameSwitch& own) { own.CurrentFpsText = label(); });
  Pass(0.1f);
  rate.Switch();
  CHECK(display.TargetFrameRate == 30);
  CHECK(rate.CurrentFpsText->Shown() == "Max FPS: 30");
  world.Quit();
}

TEST_CASE("a camera that widens with speed keeps the models of its normal view") {
  auto choose = [](int quality) {
    display.QualityLevel = quality;
    Drav::Events::GameEvents::InvokeChangeQualityLevel(quality);
    renderer.DrawFrame();
  };
  choose(1);
  const float bias = LevelsOfDetail::Bias;
  Camera& camera = world.Create("camera").Add<Camera>();
  auto& compensator = camera.Object().Add<Drav::UtilityScripts::LODCompensator>();
  compensator.Activate(&camera, 60);
  for (auto [view, factor] : {std::pair(68.f, 1.f), {90.f, 1.8f}, {60.f, 1.f}, {90.f, 1.8f}}) {
    camera.FieldOfView = view;
    Pass(0.04f);
    renderer.DrawFrame();
    CHECK(LevelsOfDetail::Bias == doctest::Approx(bias * factor));
  }
  choose(3);
  Pass(0.04f);
  CHECK(LevelsOfDetail::Bias > bias * 1.8f);
  world.Quit();
  CHECK(LevelsOfDetail::Bias == RenderQuality::Level(3).DetailBias);
  choose(Display().QualityLevel);
}
