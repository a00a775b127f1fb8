// The tuning shop as a player meets it.
#include "garage/tuning/tuning_manager.h"

#include <doctest/doctest.h>

#include "economy/reward_views.h"
#include "garage/testing.h"
#include "garage/tuning/decal_panels.h"
#include "garage/tuning/number_plate_panels.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Garage {

using namespace engine;
using Drav::VehicleManagment::Tuning::TuningManager;
using Drav::VehicleManagment::Tuning::TuningType;
using Drav::VehicleManagment::Tuning::TuningUnlockType;
using Drav::VehicleManagment::Tuning::UI::ButtonData;
using Drav::VehicleManagment::Tuning::UI::TuningPanel;
using UI::ButtonKey;

static void Look(GarageStage& stage, const std::string& name) {
  for (auto& fault : stage.Picture(name)) MESSAGE(name, " ", fault);
}

TEST_CASE("tuning shop: pictures") {
  for (auto [screen, language] : {std::pair(ui::TestScreen::Desktop(), "en"), {ui::TestScreen::SmallPhone(), "ru"}}) {
    GarageStage stage(screen, language);
    std::string tail = std::string(screen.Name) + "-" + language;
    stage.Garage().Click(ButtonKey::Tuning);
    stage.Wait(1);
    Look(stage, "tuning" + tail);
    auto& shop = *EntryPoint::Get<TuningManager>();
    for (TuningType type :
         {TuningType::BodyColor, TuningType::Liveries, TuningType::Tinting, TuningType::Neon, TuningType::Disks,
          TuningType::Spoiler, TuningType::Suspension, TuningType::SmokeColor, TuningType::Beep}) {
      shop.SelectedMenuType(type);
      shop.SelectSetButton(2);
      stage.Wait(1);
      Look(stage, "tuning-" + std::string(EnumText(type)) + tail);
    }
  }
}

TEST_CASE("an element is tried, bought, fitted and there after a restart") {
  GarageStage stage;
  auto& garage = stage.Garage();
  auto* shop = EntryPoint::Get<TuningManager>();
  REQUIRE(shop);
  stage.Click(*garage.PanelMain->ButtonTuning);
  stage.Wait(0.5f);
  auto* panel = garage.PanelTuning->Get<TuningPanel>();
  REQUIRE(panel->IsOpen());
  auto worn = [&] { return stage.Cars().CurrentVehicle->Tuning->Data; };
  int before = worn().ColorBodyIndex, money = PlayerData::Money().Get();

  shop->SelectedMenuType(TuningType::BodyColor);
  CHECK(shop->Shown()[0].index == before);  // what is fitted comes first
  shop->SelectSetButton(3);
  int wanted = shop->Shown()[3].index;
  CHECK(worn().ColorBodyIndex == wanted);
  garage.Click(ButtonKey::Back);  // only tried on
  CHECK(worn().ColorBodyIndex == before);
  CHECK(PlayerData::Money().Get() == money);

  shop->SelectedMenuType(TuningType::BodyColor);
  shop->SelectSetButton(3);
  TuningType bought{};
  shop->OnBuyAnyTuning.Add(shop, [&](TuningType type) { bought = type; });
  PlayerData::Money().Set(10);
  stage.Click(*panel->ButtonApply);
  CHECK(bought == TuningType::None);
  PlayerData::Money().Set(shop->Shown()[3].Price);  // just enough
  stage.Click(*panel->ButtonApply);
  CHECK(bought == TuningType::BodyColor);
  CHECK(PlayerData::Money().Get() == 0);
  garage.Click(ButtonKey::Back);
  garage.Click(ButtonKey::Back);
  CHECK(garage.OpenedOnlyMainPanel());
  CHECK(worn().ColorBodyIndex == wanted);
  world.Quit();
  stage.Enter();
  CHECK(stage.Cars().CurrentVehicle->Tuning->Data.ColorBodyIndex == wanted);
}

TEST_CASE("plates: one from the case is tried, fitted, and taken off again") {
  using Kelto::NumberPlateSystem::NumberPlateCaseUI;
  using Kelto::NumberPlateSystem::NumberPlateTuningUI;
  GarageStage stage;
  auto& garage = stage.Garage();
  garage.Click(ButtonKey::Tuning);
  EntryPoint::Get<TuningManager>()->SelectedMenuType(TuningType::Plate);
  auto* plates = garage.NumberPlateTuningUI->Get<NumberPlateTuningUI>();
  auto* box = garage.NumberPlateCaseUI->Get<NumberPlateCaseUI>();
  CHECK(!garage.PanelTuning->IsOpen());
  auto worn = [&] { return stage.Cars().CurrentVehicle->Tuning->Data; };
  std::string before = worn().PlateNumber;

  plates->OpenCase();
  const Data::PlayerCurrency* missing = nullptr;
  TuningManager::ShowNoMoney = [&](auto& currency) { missing = &currency; };
  box->TryOpenCase();  // without cards
  TuningManager::ShowNoMoney = nullptr;
  CHECK(missing == &PlayerData::Cards());
  CHECK(!box->IsAnimating());
  PlayerData::Cards().Set(12);
  box->TryOpenCase();
  CHECK(PlayerData::Cards().Get() == 2);
  stage.Wait(0.6f);
  Look(stage, "plate-case-rolls");
  stage.Wait(0.9f);
  Look(stage, "plate-case");
  box->Close();
  CHECK(box->IsOpen());
  stage.Wait(2.5f);
  REQUIRE(UniversalReward::Panel());
  Look(stage, "plate-won");
  UniversalReward::Panel()->Use();
  stage.Wait(0.5f);
  box->Close();

  plates->Select(1);
  stage.Wait(1.5f);
  Look(stage, "plates");
  std::string fresh = worn().PlateNumber;
  CHECK(fresh != before);
  plates->Close();  // only tried
  CHECK(garage.PanelTuning->IsOpen());
  CHECK(worn().PlateNumber == before);
  EntryPoint::Get<TuningManager>()->SelectedMenuType(TuningType::Plate);
  plates->Select(1);
  plates->Perform();
  PlayerData::Crystals().Set(30);
  plates->Perform();
  plates->Perform();  // fits it again
  CHECK(PlayerData::Crystals().Get() == 5);
  plates->Perform();  // too few crystals to take it off
  plates->Close();
  CHECK(worn().PlateNumber == fresh);
}

TEST_CASE("decals are placed, paid for and kept") {
  using namespace Kelto::LiveryCreatorSystem;
  for (auto [screen, language] : {std::pair(ui::TestScreen::Desktop(), "en"), {ui::TestScreen::SmallPhone(), "ru"}}) {
    GarageStage stage(screen, language, 1000);
    std::string tail = std::string(screen.Name) + "-" + language;
    stage.Garage().Click(ButtonKey::Tuning);
    EntryPoint::Get<TuningManager>()->SelectedMenuType(TuningType::Decals);
    auto* editor = world.FindFirst<EditorLiveryPainterUI>();
    REQUIRE(editor);
    REQUIRE(editor->IsOpen());
    EditorLiveryPainter& painter = editor->EditorPainter();
    auto saved = [&] { return PlayerData::GetDecals(stage.Cars().CurrentVehicle->Id()).size(); };
    stage.Wait(1.5f);
    editor->Pick(30);
    REQUIRE(painter.Decals().size() == 1);
    editor->Pick(3);  // instead of it
    REQUIRE(painter.Decals().size() == 1);
    painter.ChangeSelectedDecal([](DecalData& decal) { decal.scale = 1.6f, decal.rotation = -12, decal.b = 40; });
    CHECK(painter.SelectedDecal()->rotation == doctest::Approx(348));
    stage.Wait(0.3f);
    Look(stage, "decals" + tail);
    CHECK(saved() == 0);
    int price = painter.GetInstallation().CostSoft, money = PlayerData::Money().Get();
    CHECK(price > 0);
    editor->InstallOrUnlock();
    CHECK(PlayerData::Money().Get() == money - price);
    CHECK(saved() == 1);

    painter.SetSelectedDecalIndex(0);
    float scale = painter.SelectedDecal()->scale;
    auto finger = [](int id, TouchPhase phase, Vec2 at) {
      input.Feed({.What = InputEvent::Kind::Touch, .Button = id, .Phase = phase, .Position = at});
    };
    finger(0, TouchPhase::Began, {100, 300});
    finger(1, TouchPhase::Began, {200, 300});
    input.BeginFrame(0.016f);
    finger(1, TouchPhase::Moved, {100, 450});  // a quarter round, and half as far again
    input.BeginFrame(0.016f);
    world.Frame(0.016f);
    CHECK(painter.SelectedDecal()->rotation == doctest::Approx(348 + 90 - 360));
    CHECK(painter.SelectedDecal()->scale == doctest::Approx(scale * 1.5f));
    for (int id : {0, 1}) finger(id, TouchPhase::Ended, {100, 450});
    for (int frame = 0; frame < 2; ++frame) input.BeginFrame(0.016f);
    editor->Duplicate();
    REQUIRE(painter.Decals().size() == 2);
    CHECK(painter.GetInstallation().CostSoft == price);
    editor->Object().GetInChildren<ui::Tabs>()->Select(2);
    stage.Wait(0.3f);
    Look(stage, "decals-tools" + tail);
    editor->Close();  // what isn't paid for goes
    CHECK(saved() == 1);
    CHECK(stage.Cars().CurrentVehicle->Tuning->Data.Decals.size() == 1);
    CHECK(stage.Garage().PanelTuning->IsOpen());
  }
}

TEST_CASE("the order of elements: fitted, won, free, then money with some crystals between, gangs last") {
  std::vector<ButtonData> datas;
  auto add = [&](TuningUnlockType type, int price, int level = 0) {
    ButtonData data;
    data.index = int(datas.size());
    data.UnlockType = type;
    data.Price = price;
    data.ClanLevelRequirement = level;
    datas.push_back(data);
  };
  for (int price : {300, 100, 200, 500, 400}) add(TuningUnlockType::BuyByMoney, price);
  for (int price : {60, 50}) add(TuningUnlockType::BuyByCrystal, price);
  add(TuningUnlockType::ClanLevel, 0, 5);
  add(TuningUnlockType::ClanLevel, 0, 2);
  add(TuningUnlockType::Free, 0);
  add(TuningUnlockType::InRewardChain, 0);
  auto order = [&](int fitted) {
    std::string text;
    for (const ButtonData& data : TuningManager::SortDatas(datas, fitted)) text += std::to_string(data.index) + " ";
    return text;
  };
  CHECK(order(-1) == "10 9 1 2 0 6 4 3 5 8 7 ");
  CHECK(order(5) == "5 10 9 1 2 0 6 4 3 8 7 ");
}

}  // namespace Drav::Garage
