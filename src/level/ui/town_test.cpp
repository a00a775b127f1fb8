#include <doctest/doctest.h>

#include "economy/shop/no_money_panel.h"
#include "engine/physics/collider.h"
#include "foundation/ui/toast.h"
#include "foundation/world/physic_trigger.h"
#include "level/close_drift_tracker.h"
#include "level/culling.h"
#include "level/drift_tracker.h"
#include "level/interaction.h"
#include "level/level_manager.h"
#include "level/level_places.h"
#include "level/stations.h"
#include "level/ui/testing.h"
#include "vehicle/fuel.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/wheel.h"

using namespace engine;
using namespace Drav;

using Kelto::ShopSystem::NoMoneyPanel;

TEST_CASE("a level gives the player his car, repairs it at a station, and takes it back to the start") {
  Drav::Town town;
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
  prompt->Interact(false);  // declined
  CHECK(Drav::PlayerData::Money().Get() == 600);
  prompt->Interact(true);
  CHECK(!prompt->IsInteractionActive());
  Play(4);
  CHECK(!car.IsDead);
  CHECK(Drav::PlayerData::Money().Get() == 100);

  level.Respawn();
  Play(1);
  CHECK(Distance(car.Object().Position(), start) < 1);

  using Gameplay::VehicleManagment::RepairStations::RepairStation;
  CHECK_FALSE(world.FindFirst<RepairStation>()->PrepareInteraction(*car.VehicleBaseColliders[0]));
  auto told = [] { return TextOf(Toast::Instance().View()->Object(), "titleText"); };
  for (int i = 0; i < 100 && told() == "Your car is repaired"; ++i) Play(0.1f);
  CHECK(told().find("You can't afford that") != std::string::npos);  // and not that nothing is broken
}

TEST_CASE("in the tunnel, the wheels feel asphalt and not the grass of the hill above") {
  Drav::Town town;
  town.Level->VehicleMoveTo({737, 0.3f, 745}, {});
  Play(1);
  const auto& wheels = town.Level->SelectedVehicle->CarController->Wheels;
  REQUIRE(wheels[0]->CurrentGroundConfig);
  CHECK(wheels[0]->IsGrounded());
  CHECK(wheels[0]->CurrentGroundConfig->GroundType == Kiv::GroundType::Asphalt);
}

TEST_CASE("a place to begin at is free until a car stands on it") {
  Drav::Town town;
  const SceneObject& car = town.Level->SelectedVehicle->Object();
  int free = 0, taken = 0;
  for (PhysicBoxTrigger* place : world.FindAll<PhysicBoxTrigger>()) {
    if (place->Object().Tag != "spawn") continue;
    if (Distance(place->Object().Position(), car.Position()) < 2)
      taken += !place->CheckAvailable();
    else
      free += place->CheckAvailable();
  }
  CHECK(taken == 1);
  CHECK(free >= 9);  // or each player waits for one
}

TEST_CASE("pumps fill the tanks that suit them, for those who can pay") {
  using namespace Gameplay::VehicleManagment::FuelStations;
  Drav::Town town;
  auto& car = *town.Level->SelectedVehicle;
  Collider& body = *car.VehicleBaseColliders[0];
  auto& fuel = *world.FindFirst<GasolineStation>();
  auto& nitro = *world.FindFirst<NitroStation>();
  auto& charger = *world.FindFirst<ElectroStation>();
  CHECK(fuel.GetOptionalInteractionViewData().titleArgs[0] == "Filling station (fuel)");
  CHECK(fuel.GetOptionalInteractionViewData().overrideDescription.empty());
  CHECK(!charger.GetOptionalInteractionViewData().overrideDescription.empty());
  CHECK(!charger.PrepareInteraction(body));

  town.Level->VehicleMoveTo(fuel.Object().Position() + Vec3{0, 0.3f, -11}, {});
  Play(1);
  PlayerData::Money().Set(150);
  car.NitroFuel->Full();
  CHECK(!nitro.PrepareInteraction(body));
  car.NitroFuel->RemoveFuel(0.01f);
  car.EngineFuel->Empty();
  CHECK(nitro.PrepareInteraction(body));
  CHECK(!nitro.Interact(body, false).endInteraction);
  CHECK(nitro.Interact(body, true).successInteract);
  CHECK(car.NitroFuel->FuelPercent() == 1);
  CHECK(PlayerData::Money().Get() == 50);

  for (int attempt = 0; attempt < 2; ++attempt) {
    auto result = fuel.Interact(body, true);
    CHECK((!result.successInteract && result.endInteraction));
    Play(2.5f);
    CHECK(NoMoneyPanel::Displayed() == NoMoneyPanel::TypePanel::Soft);
  }
  CHECK(car.EngineFuel->IsEmpty);

  // A player who gets the money there can fill up at once: his dry car couldn't drive out and in again.
  auto& prompt = *EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
  fuel.Get<Kelto::InteractionSystem::InteractionTrigger>()->Enter(body);
  PlayerData::Money().Add(40, true);
  CHECK_FALSE(prompt.IsInteractionActive());
  PlayerData::Money().Add(10, true);
  prompt.Interact(true);
  CHECK_FALSE(car.EngineFuel->IsEmpty);
}

TEST_CASE("far things are switched off, by cells and then by distance, some at a time") {
  using Gameplay::Environment::CullingObject;
  Drav::Town town;
  Vec3 start = town.Level->SelectedVehicle->Object().Position();
  auto add = [](Vec3 place, bool useGrid) -> CullingObject& {
    SceneObject& object = world.Create("thing");
    object.SetPosition(place);
    return object.Add<CullingObject>(
        [=](CullingObject& thing) { thing.UseGrid = useGrid, thing.DistanceCulling = 2000; });
  };
  CullingObject &near = add(start, true), &elsewhere = add({900, 0, 100}, true),
                &everywhere = add({900, 0, 100}, false);
  CHECK(elsewhere.IsCulled);
  std::vector<CullingObject*> crowd;
  for (int i = 0; i < 200; ++i) crowd.push_back(&add({5000, 0, 0}, false));
  auto culled = [&] { return std::ranges::count_if(crowd, &CullingObject::IsCulled); };
  Play(1);
  CHECK(culled() == 0);  // the car stands

  town.Level->VehicleMoveTo(start + Vec3{5, 0, 0}, {});
  Play(0.1f);
  CHECK(culled() <= 50);
  Play(1);
  CHECK(culled() == 200);
  CHECK(!near.IsCulled);
  CHECK(!everywhere.IsCulled);
  CHECK(elsewhere.IsCulled);

  town.Level->VehicleMoveTo({900, 1, 178}, {});
  Play(1);
  CHECK(near.IsCulled);
  CHECK(!elsewhere.IsCulled);
}

TEST_CASE("a slide close along a wall earns a bonus, shown beside the wall") {
  Drav::Town town;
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
  slide(1.2f, false);  // a break of a second doesn't end the slide, and counts
  CHECK(earned > 170);
  CHECK(drift.CurrentScore == 0);  // no drift was under way that it could be added to
  Play(1);
  CHECK(!Drav::UI::Panels::Get<Gameplay::Drift::CloseDrift::UI::CloseDriftPanel>().IsOpen());
}
