#include "app/session.h"
#include "engine/input/input.h"
#include "foundation/game_settings.h"
#include "level/ui/testing.h"
#include "level/world/props.h"
#include "level/world/traffic_manager.h"
#include "vehicle_sim/car_controller.h"

TEST_CASE("a car of the traffic that is hit slides away, can be pushed aside, and drives on by itself") {
  using namespace engine;
  using namespace Drav::Gameplay::Environment;
  Kiv::GameSettings::SetMobilePlatform(false);
  Drav::Town town;
  Drav::Session::GameplayStart();
  auto* manager = Drav::EntryPoint::Get<TrafficManager>();
  REQUIRE((manager && manager->GetTraffic()));
  Drav::Play(1);
  // One that drives on a straight, level stretch.
  TrafficCarBody* target = nullptr;
  for (auto* car : world.FindAll<TrafficCarBody>()) {
    Vec3 place = car->Object().Position(), forward = car->Object().Forward();
    if (std::abs(forward.y) < 0.01f && std::abs(place.z - 586) < 25 && place.x > 200 && place.x < 700) target = car;
  }
  REQUIRE(target);
  auto& player = *town.Level->SelectedVehicle;
  Vec3 forward = target->Object().Forward();
  player.ResetVehicleTo(target->Object().Position() + forward * 25.f + Vec3{0, 0.2f, 0}, Quat::Look(-forward));
  player.CarController->RB->SetVelocity(-forward * 14.f);
  float slowest = 100;
  for (int i = 0; i < 100 && !target->Loose(); ++i) Drav::Play(0.02f);
  REQUIRE(target->Loose());
  Vec3 hitAt = target->Object().Position();
  Drav::Play(0.3f);
  slowest = Length(player.CarController->RB->Velocity());
  CHECK(slowest > 1);  // it was no wall
  // Where no lane leads away it can be pushed, also by who stands bumper to bumper behind it and has no run-up.
  const Pose lane{hitAt, target->Object().Rotation()};
  auto standBehind = [&](const Pose& there) {
    target->Object().SetPose(there);
    target->Body().SetVelocity({});
    player.ResetVehicleTo(there.Position - there.Rotation * Vec3{0, -0.1f, 4.5f}, there.Rotation);
  };
  const Vec3 field{125, 0.3f, 244};
  standBehind({field, Quat::Euler(0, 90, 0)});
  Drav::Play(5);
  for (auto [what, seconds] : {std::pair{InputEvent::Kind::KeyDown, 6.f}, {InputEvent::Kind::KeyUp, 1.f}}) {
    input.Feed({.What = what, .Key = Key::W});
    for (float passed = 0; passed < seconds; passed += 0.02f) {
      input.BeginFrame(0.02f);
      world.Frame(0.02);
    }
  }
  CHECK(target->Loose());
  CHECK(Distance(field, target->Object().Position()) > 4);
  // On its lane the car drives on, though the player who has hit it stays where he is.
  standBehind(lane);
  Drav::Play(16);
  CHECK(!target->Loose());
  // It is no wall either when the game hitches just before the blow.
  forward = target->Object().Forward();
  player.ResetVehicleTo(target->Object().Position() - forward * 8.f + Vec3{0, 0.2f, 0}, Quat::Look(forward));
  player.CarController->RB->SetVelocity(forward * 25.f);
  world.Frame(0.3);
  CHECK(Length(player.CarController->RB->Velocity()) > 5);
  Kiv::GameSettings::SetMobilePlatform(true);
}

TEST_CASE("the traffic's engines change gear without a jump in pitch") {
  using namespace engine;
  Drav::Town town;
  Drav::Session::GameplayStart();
  town.Level->SelectedVehicle->ResetVehicleTo({300, 0.2f, 588}, Quat::Euler(0, 90, 0));
  std::map<const AudioSource*, float> pitches;
  float highest = 0, jump = 0;
  for (int frame = 0; frame < 1000; ++frame) {
    Drav::Play(0.02f);
    for (auto* car : world.FindAll<Drav::Gameplay::Environment::TrafficCarBody>())
      if (auto* engine = car->Get<AudioSource>(); engine && engine->Loop) {
        float& before = pitches.try_emplace(engine, engine->Pitch).first->second;
        jump = std::max(jump, std::abs(engine->Pitch - before));
        highest = std::max(highest, before = engine->Pitch);
      }
  }
  CHECK(highest > 1.8f);
  CHECK(jump < 0.3f);
}

TEST_CASE("the player is told of what he knocks over") {
  using namespace engine;
  using namespace Drav::Gameplay::Environment;
  Drav::Town town;
  int told = 0;
  engine::Connections listeners;
  listeners += EnvironmentEvents::OnPropCollisionEnter.Add([&](BaseProp& prop, const Collision&) {
    ++told;
    CHECK(prop.PropType == "Cone");
  });
  auto& player = *town.Level->SelectedVehicle;
  player.ResetVehicleTo({104, 0.2f, 262}, Quat::Euler(0, 90, 0));
  Drav::Play(0.5f);
  player.CarController->RB->SetVelocity({9, 0, 0});
  Drav::Play(2);
  CHECK(told >= 1);  // the first may knock over the others
}
