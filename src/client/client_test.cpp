#include "client/client.h"

#include <doctest/doctest.h>

#include "app/testing.h"
#include "client/connect.h"
#include "data/network_save_system.h"
#include "engine/core/log.h"
#include "garage/garage_events.h"

namespace Drav {

TEST_CASE("every hook is filled; an empty one stops the start, and is named when it is called") {
  Client client;
  CHECK(engine::EmptyHooks() == std::vector<std::string>{});
  {
    engine::Replaced forgotten(services.VehicleIds, nullptr);
    engine::LogCapture log;
    CHECK(services.VehicleIds().empty());
    CHECK(log.Contains("AppServices::VehicleIds"));
    CHECK(client.Start() == "This build is broken: client/connect_*.cpp must fill AppServices::VehicleIds.");
  }
  CHECK(engine::EmptyHooks().empty());
}

TEST_CASE("when another device changed the save, the game restarts, also when the player agrees while a level loads") {
  FillHooks();
  Testing::Client client;
  engine::content.AddFile("scenes.json", R"({
    "scenes/boot": { "scene": 0, "children": [] },
    "scenes/garage": { "scene": 1, "children": [] },
    "scenes/town": { "scene": 2, "children": [] },
    "levels/town": { "LevelData": null, "useCatalogued": true, "address": "scenes/town" } })");
  engine::Connections listening;
  ListenInApp(listening);
  engine::content.LoadScene("scenes/garage");
  client.Run(1);
  Network::Client::Data::NetworkSaveSystem::OnOvertaken(false);  // while this device was off
  CHECK(!client.HasDialog());
  GarageEvents::InvokeUserVehicleInitialized();
  REQUIRE(client.HasDialog());
  client.PressButton();
  GarageEvents::InvokeUserVehicleInitialized();
  CHECK(!client.HasDialog());

  Network::Client::Data::NetworkSaveSystem::OnOvertaken(true);
  REQUIRE(client.HasDialog());

  Loader::LoadScene(*engine::content.Find<LevelData>("levels/town"), "", SceneMode::Garage, false, false);
  REQUIRE(engine::content.ActiveScene() == "scenes/garage");
  client.PressButton();
  client.RunUntil([] { return engine::content.ActiveScene() == "scenes/boot"; });
  client.Run(5);
  CHECK(engine::content.ActiveScene() == "scenes/boot");
}

}  // namespace Drav
