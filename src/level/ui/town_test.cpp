#include <doctest/doctest.h>

#include "engine/physics/collider.h"
#include "level/close_drift_tracker.h"
#include "level/drift_tracker.h"
#include "level/interaction.h"
#include "level/level_manager.h"
#include "level/level_places.h"
#include "level/ui/testing.h"
#include "vehicle/fuel.h"
#include "vehicle_sim/car_controller.h"

using namespace engine;
using namespace Drav;

TEST_CASE("a level gives the player his car, repairs it at a station, and takes it back to the start") {
  Town town;
  LevelManager& level = *town.Level;
  REQUIRE(level.SelectedVehicle);
  Drav::VehicleManagment::Vehicle& car = *level.SelectedVehicle;
  CHECK(car.CarController->EngineIsOn);
  CHECK(car.CarController->VehicleIsGrounded);
  Vec3 start = car.Object().Position();

  SceneObject* station = Drav::Gameplay::LevelPlaces::Find("repair");
  REQUIRE(station);
  Drav::PlayerData::Money().Set(600);
  car.MarkAsDead();
  level.VehicleMoveTo(station->Position() + Vec3{0, 0.3f, 0}, station->Rotation());
  Play(1);
  auto* prompt = Drav::EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
  REQUIRE(prompt);
  REQUIRE(prompt->IsInteractionActive());
  prompt->Interact(true);
  CHECK(!prompt->IsInteractionActive());
  Play(4);
  CHECK(!car.IsDead);
  CHECK(Drav::PlayerData::Money().Get() == 100);

  level.Respawn();
  Play(1);
  CHECK(Distance(car.Object().Position(), start) < 1);
}

TEST_CASE("a slide close along a wall earns a bonus, shown beside the wall") {
  Town town;
  Drav::VehicleManagment::Vehicle& car = *town.Level->SelectedVehicle;
  auto& drift = town.Level->GetOrAddDriftTracker();
  auto* close = town.Level->Get<Gameplay::Drift::CloseDrift::VehicleCloseDriftTracker>();
  REQUIRE(close);
  REQUIRE(car.VehicleHolderCloseDrift->m_TriggerR);
  Vec3 right = car.Object().Right(), ahead = car.Object().Forward();
  SceneObject& wall = world.Create("wall");
  wall.SetPosition(car.Object().Position() + right * 2.2f + ahead * 10.f);
  wall.SetRotation(car.Object().Rotation());
  wall.Add<BoxCollider>([](BoxCollider& box) { box.Size = {0.4f, 3, 60}; });
  int earned = 0, shown = 0;
  close->OnEndingCloseDrift.Add([&](int score) { earned += score; });
  close->OnTracking.Add([&](const Vec3&, int score) { shown = score; });
  auto slide = [&](float seconds, bool drifting) {
    for (float passed = 0; passed < seconds; passed += 0.02f) {
      drift.IsDrifting = drifting;
      car.CarController->RB->SetVelocity(ahead * 9.f);
      world.Frame(0.02);
    }
  };
  drift.SetEnabled(false);  // the test says when the car slides
  slide(0.5f, false);
  CHECK(shown == 0);
  slide(1, true);
  CHECK(shown > 80);
  CHECK(shown <= 100);
  CHECK(Drav::UI::Panels::Get<Gameplay::Drift::CloseDrift::UI::CloseDriftPanel>().IsOpen());
  slide(1.2f, false);  // a second is forgiven, and counts
  CHECK(earned > 170);
  Play(1);
  CHECK(!Drav::UI::Panels::Get<Gameplay::Drift::CloseDrift::UI::CloseDriftPanel>().IsOpen());
}
