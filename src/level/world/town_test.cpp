#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include "app/data_transfer.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "engine/recipes/materials.h"
#include "engine/scene/content.h"
#include "engine/ui/interface.h"
#include "level/interaction.h"
#include "level/level_manager.h"
#include "level/level_places.h"
#include "vehicle/fuel.h"
#include "vehicle_sim/car_controller.h"

using namespace engine;
using Drav::LevelManager;

namespace {

void Play(float seconds) {
  for (float passed = 0; passed < seconds; passed += 0.02f) world.Frame(0.02);
}

// The town with the first car of the catalogue, as after the garage.
struct TownLevel {
  LevelManager* Level = nullptr;
  TownLevel() {
    Drav::GameData::UseForTests(std::make_shared<Drav::Data::MemorySaveProvider>());
    recipes::LoadLooks();
    ui::StartInterface("content");
    for (const char* folder : {"world", "vehicles", "level", "scenes", "ui", "multiplayer"})
      for (auto& file : std::filesystem::directory_iterator(std::string("content/") + folder)) {
        std::ifstream stream(file.path());
        content.AddFile(file.path().string(), std::string(std::istreambuf_iterator<char>(stream), {}));
      }
    Drav::DataTransfer::SetSceneMode(Drav::SceneMode::Single);
    Drav::DataTransfer::SetSelectedVehicleId("8b08ad0bffb5493585a3e019ce2f62a7");
    Loading scene = content.LoadScene("scenes/town");
    for (int i = 0; i < 3000 && !scene.Done(); ++i) world.Frame(0.02);
    REQUIRE(scene.Status() == LoadStatus::Succeeded);
    Play(2);
    Level = Drav::EntryPoint::Get<LevelManager>();
    REQUIRE(Level);
  }
  ~TownLevel() {
    world.Quit();
    content.Clear();
    Drav::DataTransfer::Clear();
    Drav::GameData::UseForTests(nullptr);
  }
};

}  // namespace

TEST_CASE("a level gives the player his car, repairs it at a station, and takes it back to the start") {
  TownLevel town;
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
