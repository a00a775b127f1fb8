#include <doctest/doctest.h>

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
