// The garage as a player meets it: the whole scene, its buttons pressed where they are seen.
#include <doctest/doctest.h>

#include "garage/button_start_buy.h"
#include "garage/modes.h"
#include "garage/testing.h"
#include "garage/vehicle_selection.h"
#include "vehicle/vehicle.h"

namespace Drav::Garage {

using namespace engine;
using UI::ButtonKey;
using VehicleManagment::VehicleManager;

static void Look(GarageStage& stage, const std::string& name) {
  for (auto& fault : stage.Picture(name)) MESSAGE(name, " ", fault);
}

TEST_CASE("garage") {
  SUBCASE("pictures") {
    for (const char* language : {"en", "ru"})
      for (auto& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone()}) {
        std::string tail = std::string(screen.Name) + "-" + language;
        GarageStage stage(screen, language);
        Look(stage, "garage" + tail);
        stage.Click(*stage.Garage().PanelMain->ButtonNextVehicle);
        stage.Wait(1);
        Look(stage, "garage-buy" + tail);
        stage.Click(*stage.Garage().PanelMain->ButtonVehicle);
        stage.Wait(1);
        Look(stage, "cars" + tail);
        stage.Garage().Click(ButtonKey::Back);
        stage.Wait(1);
        stage.Click(*stage.Garage().PanelMain->ButtonPlay);
        stage.Wait(1);
        Look(stage, "modes" + tail);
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
    CHECK(list.RowOf(2)->Get<UI::VehicleSelectionButton>()->IsSelected);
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
    Look(stage, "levels");
    garage.Click(ButtonKey::Back);
    CHECK(garage.PanelMode->IsOpen());
    garage.Click(ButtonKey::Back);
    CHECK(garage.PanelMain->IsOpen());
    CHECK_FALSE(garage.CurrentPanel);
  }
}

}  // namespace Drav::Garage
