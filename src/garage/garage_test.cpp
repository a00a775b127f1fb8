// The garage as a player meets it: the whole scene, its buttons pressed where they are seen.
#include <doctest/doctest.h>

#include "data/game_data.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "engine/platform/files.h"
#include "engine/recipes/materials.h"
#include "engine/render/image.h"
#include "engine/render/renderer.h"
#include "engine/ui/testing.h"
#include "garage/button_start_buy.h"
#include "garage/modes.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "garage/vehicle_selection.h"
#include "vehicle/vehicle.h"

using namespace engine;
using namespace Drav;
using namespace Drav::Garage::UI;
using Garage::VehicleManagment::VehicleManager;

namespace {

struct GarageStage : ui::Stage {
  explicit GarageStage(const ui::TestScreen& screen = {}, const char* language = "en", int money = 20000)
      : Stage(screen, language) {
    StartOffscreen(screen.Width, screen.Height);  // before any material: its textures lie on the graphics card
    static bool loaded = false;
    if (!std::exchange(loaded, true)) {
      recipes::LoadLooks();
      for (auto& path : Content::ListFiles("content")) {
        std::string folder = path.parent_path().filename();
        if (folder == "ui" || folder == "level") continue;  // the stage has read one; the other needs levels
        std::string text;
        ReadFile(path.string(), text);
        content.AddFile(path.generic_string(), std::move(text));
      }
      for (const Problem& problem : content.Problems()) MESSAGE(problem.Text());
      renderer.OnOverlay.Add(&ui::DrawInterface);
    }
    GameData::UseForTests(std::make_shared<Data::MemorySaveProvider>());
    PlayerData::Money().Set(money);
    world.Destroy(&Root().Object());
    content.LoadScene("scenes/garage");
    for (int i = 0; i < 300 && !Ready(); ++i) world.Frame(0.016);
    REQUIRE(Ready());
    Wait(1);
  }
  ~GarageStage() { world.Quit(); }

  static bool Ready() {
    auto* manager = EntryPoint::Get<VehicleManager>();
    return manager && manager->IsInitialized();
  }
  static UiGarageController& Garage() { return *EntryPoint::Get<UiGarageController>(); }
  static VehicleManager& Cars() { return *EntryPoint::Get<VehicleManager>(); }

  void Save(const std::string& name) {
    renderer.DrawFrame();
    CHECK(SavePng("build/pictures/" + name + ".png", device.Screen().Read()));
    device.Present();
  }
  void Look(const std::string& name) {
    for (auto& fault : Garage().Get<ui::Canvas>()->FindFaults()) MESSAGE(name, " ", fault);
    Save(name);
  }
};

}  // namespace

TEST_CASE("garage") {
  SUBCASE("pictures") {
    for (const char* language : {"en", "ru"})
      for (auto& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone()}) {
        std::string tail = std::string(screen.Name) + "-" + language;
        GarageStage stage(screen, language);
        stage.Look("garage" + tail);
        stage.Click(*stage.Garage().PanelMain->ButtonNextVehicle);
        stage.Wait(1);
        stage.Look("garage-buy" + tail);
        stage.Click(*stage.Garage().PanelMain->ButtonVehicle);
        stage.Wait(1);
        stage.Look("cars" + tail);
        stage.Garage().Click(ButtonKey::Back);
        stage.Wait(1);
        stage.Click(*stage.Garage().PanelMain->ButtonPlay);
        stage.Wait(1);
        stage.Look("modes" + tail);
      }
  }

  SUBCASE("a car is looked at, bought and driven") {
    GarageStage stage;
    auto& garage = stage.Garage();
    auto& cars = stage.Cars();
    CHECK(garage.OpenedOnlyMainPanel());
    stage.Click(*garage.PanelMain->ButtonNextVehicle);
    stage.Wait(0.5f);
    CHECK(cars.CurrentVehicleIndex == 1);
    CHECK(cars.SelectedVehicleIndex == 0);  // not ours: only looked at
    CHECK(garage.PanelMain->ButtonStartBuy->IsBuyContent);

    PlayerData::Money().Set(100);
    stage.Click(*garage.PanelMain->ButtonPlay);  // too little: nothing happens but a word about it
    stage.Wait(0.2f);
    CHECK_FALSE(cars.CurrentConfig()->IsPurchased());
    CHECK(garage.PanelMain->IsOpen());
    PlayerData::Money().Set(1000);
    stage.Click(*garage.PanelMain->ButtonPlay);
    stage.Wait(0.2f);
    CHECK(cars.CurrentConfig()->IsPurchased());
    CHECK(PlayerData::Money().Get() == 600);
    CHECK(VehicleManager::GetSavedSelectedVehicleID() == cars.CurrentVehicle->Id());
    CHECK(garage.PanelMain->ButtonStartBuy->CanStart());
  }
  SUBCASE("the grid of cars previews, and closing it brings the player's car back") {
    GarageStage stage;
    auto& garage = stage.Garage();
    auto& cars = stage.Cars();
    stage.Click(*garage.PanelMain->ButtonVehicle);
    stage.Wait(1);
    auto& list = *garage.VehicleSelectionPanel->Content;
    REQUIRE(list.Count() == int(cars.VehicleIds.size()));
    stage.Click(*list.RowOf(2)->Get<ui::Button>());
    stage.Wait(0.3f);
    CHECK(cars.CurrentVehicleIndex == 2);
    CHECK(list.RowOf(2)->Get<VehicleSelectionButton>()->IsSelected);
    stage.Press(Key::Escape);
    stage.Wait(0.5f);
    CHECK(cars.CurrentVehicleIndex == 0);
    CHECK(garage.OpenedOnlyMainPanel());
  }
  SUBCASE("ways to play lead there and back") {
    GarageStage stage;
    auto& garage = stage.Garage();
    stage.Click(*garage.PanelMain->ButtonPlay);
    stage.Wait(0.3f);
    REQUIRE(garage.PanelMode->IsOpen());
    stage.Click(*garage.PanelMode->Content->FirstChild()->Get<ui::Button>());
    stage.Wait(0.3f);
    REQUIRE(garage.PanelLevels->IsOpen());
    CHECK(garage.PanelLevels->Content->Get<ui::Rows>()->All().size() == 2);
    stage.Save("levels");
    garage.Click(ButtonKey::Back);
    CHECK(garage.PanelMode->IsOpen());
    garage.Click(ButtonKey::Back);
    CHECK(garage.PanelMain->IsOpen());
    CHECK_FALSE(garage.CurrentPanel);
  }
}
