// The tuning shop as a player meets it.
#include "garage/tuning/tuning_manager.h"

#include <doctest/doctest.h>

#include "app/data_transfer.h"
#include "data/vehicle_tuning_configuration.h"
#include "economy/reward_views.h"
#include "economy/shop/no_money_panel.h"
#include "engine/ui/pictures.h"
#include "foundation/ui/toast.h"
#include "garage/testing.h"
#include "garage/tuning/number_plate_panels.h"
#include "garage/tuning/tuning_kinds.h"
#include "garage/tuning/tuning_photos.h"
#include "vehicle/number_plate.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Garage {

using Kelto::ShopSystem::NoMoneyPanel;
using namespace engine;
using Drav::VehicleManagment::Tuning::TuningKind;
using Drav::VehicleManagment::Tuning::TuningManager;
using Drav::VehicleManagment::Tuning::TuningType;
using Drav::VehicleManagment::Tuning::TuningUnlockType;
using Drav::VehicleManagment::Tuning::UI::ButtonData;
using Drav::VehicleManagment::Tuning::UI::TuningPanel;
using UI::ButtonKey;

// Runs frames until no picture is left unmade, so that neither clicks nor screenshots meet a shop
// that is still loading.
static TuningManager& EnterShop(GarageStage& stage) {
  stage.Click(*stage.Garage().PanelMain->ButtonTuning);
  while (!Drav::VehicleManagment::Tuning::AreTuningPhotosMade()) world.Frame(0.016);
  stage.Wait(0.5f);
  return *EntryPoint::Get<TuningManager>();
}

TEST_CASE("tuning shop: pictures") {
  // The screen and the language change together, and both go into the names of the screenshots, so
  // the two rounds don't overwrite each other.
  for (auto [screen, language] : {std::pair(ui::TestScreen::Desktop(), "en"), {ui::TestScreen::SmallPhone(), "ru"}}) {
    GarageStage stage(screen, language);
    std::string tail = std::string(screen.Name) + "-" + language;
    TuningManager& shop = EnterShop(stage);
    stage.Look("tuning" + tail);
    for (TuningType type :
         {TuningType::BodyColor, TuningType::Liveries, TuningType::Tinting, TuningType::Neon, TuningType::Disks,
          TuningType::Spoiler, TuningType::Suspension, TuningType::SmokeColor, TuningType::Beep}) {
      shop.SelectedMenuType(type);
      // Buttons are addressed by their place in the sorted list, which is not the element's index.
      // That is why the check below compares with Index() and not with 2.
      shop.SetButtons()[2]->Click();
      stage.Wait(1);
      // Fitted is a pointer to the member of the tuning data that holds this kind's index. Where
      // it is null, there is no index to compare and the round just takes its picture.
      if (auto fitted = TuningKind::Of(type).Fitted)
        CHECK(stage.Cars().CurrentVehicle->Tuning->Data.*fitted == shop.SetButtons()[2]->Index());
      stage.Look("tuning-" + std::string(EnumText(type)) + tail);
    }
  }
}

TEST_CASE("an element is tried, bought, fitted and there after a restart") {
  GarageStage stage;
  auto& garage = stage.Garage();
  auto* shop = &EnterShop(stage);
  REQUIRE(garage.PanelTuning->IsOpen());
  auto* panel = garage.PanelTuning->Get<TuningPanel>()->SetPanel.get();
  // Returns a copy and looks up the current car on each call, so it also works after the car has
  // changed.
  auto worn = [&] { return stage.Cars().CurrentVehicle->Tuning->Data; };
  int before = worn().ColorBodyIndex, money = PlayerData::Money().Get();

  shop->SelectedMenuType(TuningType::BodyColor);
  CHECK(shop->SetButtons()[0]->Index() == before);  // what is fitted comes first
  shop->SetButtons()[3]->Click();
  int wanted = shop->SetButtons()[3]->Index();
  CHECK(worn().ColorBodyIndex == wanted);
  // The first click leaves the paints for the list of kinds. The second comes right after it and
  // must be ignored.
  for (int i = 0; i < 2; ++i) stage.Click(*garage.PanelTuning->Get<TuningPanel>()->BackButton);
  CHECK(garage.PanelTuning->IsOpen());     // a double click leads back to the kinds, not out of the shop
  CHECK(worn().ColorBodyIndex == before);  // the colour was only tried on
  CHECK(PlayerData::Money().Get() == money);

  shop->SelectedMenuType(TuningType::BodyColor);
  shop->SetButtons()[3]->Click();
  TuningType bought{};
  shop->OnBuyAnyTuning.Add(shop, [&](TuningType type) { bought = type; });
  // Too little for the paint, so the press has to open the window for missing money instead of
  // buying.
  PlayerData::Money().Set(10);
  stage.Wait(0.5f);  // until the player can have seen the price
  stage.Click(*panel->ButtonApply);
  // A purchase that went through would have left BodyColor here.
  CHECK(bought == TuningType::None);
  CHECK(NoMoneyPanel::Displayed() == NoMoneyPanel::TypePanel::Soft);
  engine::world.FindFirst<NoMoneyPanel>()->Close();
  stage.Wait(0.5f);
  // The exact price tests the border: having just as much must be enough, and the 0 that remains
  // shows that it was taken once.
  PlayerData::Money().Set(shop->SetButtons()[3]->Price());  // just enough
  stage.Click(*panel->ButtonApply);
  CHECK(bought == TuningType::BodyColor);
  CHECK(PlayerData::Money().Get() == 0);
  // The first Back leaves the paints, the second one the shop. The bought colour has to outlast
  // both, unlike the one that was tried on above.
  garage.Click(ButtonKey::Back);
  garage.Click(ButtonKey::Back);
  CHECK(garage.OpenedOnlyMainPanel());
  CHECK(worn().ColorBodyIndex == wanted);
  // Quitting and entering again makes the colour come from the save, not from the car that was
  // painted before.
  world.Quit();
  stage.Enter();
  CHECK(stage.Cars().CurrentVehicle->Tuning->Data.ColorBodyIndex == wanted);
}

// doctest runs the whole body once for each subcase, each time with a new stage. What differs
// between home and visit hangs on the flag below.
TEST_CASE("crystals pay for an element, a prize leads to where it is won, and an element can be taken off") {
  GarageStage stage;
  bool visit = false;
  SUBCASE("at home") {}
  SUBCASE("on a visit from the town, where no other window opens") {
    visit = true;
    DataTransfer::SetIsCarRepairShop(true);
    // The garage is entered again so that it starts as a visit. There the shop is open from the
    // beginning, and nobody has to click the main panel's button.
    stage.Enter();
    stage.Wait(1);
    CHECK(stage.Garage().PanelTuning->IsOpen());
  }
  auto& garage = stage.Garage();
  TuningManager& shop = visit ? *EntryPoint::Get<TuningManager>() : EnterShop(stage);
  shop.SelectedMenuType(TuningType::Neon);
  // Takes the first element in the list with this way of unlocking, selects it and presses for it.
  // The index is returned whether or not the press led to a purchase, so the callers check what is
  // fitted.
  auto buy = [&](TuningUnlockType type) {
    auto button = std::ranges::find(shop.SetButtons(), type, [](auto& element) { return element->UnlockType(); });
    REQUIRE(button != shop.SetButtons().end());
    (*button)->Click();
    shop.TryBuyTuning();
    return (*button)->Index();
  };
  // Reads the player's data and not the car on the stand, so an element that is merely tried on
  // doesn't count.
  auto fitted = [&] { return PlayerData::GetTuningData(*stage.Cars().CurrentConfig()).ColorNeonIndex; };

  PlayerData::Crystals().Set(200);
  int neon = buy(TuningUnlockType::BuyByCrystal);
  CHECK(fitted() == neon);
  // The first neon for crystals takes 160 of the 200. The 20000 in money must stay as they were.
  CHECK(std::pair(PlayerData::Money().Get(), PlayerData::Crystals().Get()) == std::pair(20000, 40));
  // Each of these locks has a window where the element can be won. At home the press opens it; on
  // a visit it stays closed and a toast says why. In both cases the neon bought before stays
  // fitted.
  for (auto [type, panel] : {std::pair{TuningUnlockType::InRewardChain, garage.CascadeOfferPanel},
                             {TuningUnlockType::WheelOfFortune, garage.WheelOfFortune},
                             {TuningUnlockType::ClanLevel, garage.ClanPanel}}) {
    CAPTURE(int(type));
    buy(type);
    CHECK(panel->IsOpen() == !visit);
    CHECK(fitted() == neon);
    panel->Close();
    if (!visit) continue;
    stage.Wait(0.1f);
    REQUIRE(Toast::Instance().View());
    CHECK(Toast::Instance().View()->Object().GetInChildren<engine::ui::Text>()->Shown() ==
          engine::Translate("tuning_not_on_visit"));
  }
  // Neon 8 is won through the reward window and counts once Use has taken it. The same kind of
  // press that led to the offers above now fits it.
  UniversalReward::ShowUnlockTuning(stage.Cars().CurrentConfig(), TuningType::Neon, 8);
  stage.Wait(0.2f);
  UniversalReward::Panel()->Use();
  stage.Wait(0.2f);
  CHECK(buy(TuningUnlockType::InRewardChain) == 8);
  CHECK(fitted() == 8);
  // The first button stands for no neon at all. Pressing for it stores -1, the index for an empty
  // place.
  shop.SetButtons()[0]->Click();
  shop.TryBuyTuning();
  CHECK(fitted() == -1);
  // The flag is static and would outlive this stage, turning the garages of later tests into
  // visits.
  DataTransfer::SetIsCarRepairShop(false);
}

TEST_CASE("plates are there after a restart, and a damaged list is mended") {
  using Drav::VehicleManagment::NumberPlateType;
  using Kelto::NumberPlateSystem::NumberPlateManager;
  GarageStage stage;
  // Three kinds of damage: the first plate of "car" has type 0, its second has no number, and a
  // plate under "uP" belongs to no car. The car "bare" has no list of plates at all, which must
  // not get it dropped.
  stage.Save->SetString(NumberPlateManager::SAVE_KEY, R"({"vD":[{"vID":"bare"},
      {"vID":"car","p":[{"n":"А 001 АА","a":"77","t":0},{"n":"","a":"77","t":1}]}],"uP":[{"n":"В 002 ВВ","a":"","t":2}]})");
  stage.Enter();
  auto* plates = EntryPoint::Get<NumberPlateManager>();
  // Read straight from the save, which shows that the mended list was written back and not just
  // kept in memory. Type 0 has become 1, and the plate without a number is gone.
  std::string mended = stage.Save->GetString(NumberPlateManager::SAVE_KEY, "");
  CHECK(mended.starts_with(R"({"vD":[{"vID":"bare"},{"vID":"car","p":[{"n":"А 001 АА","a":"77","t":1}]})"));
  CHECK(mended.find("В 002 ВВ") == std::string::npos);
  // The car that had no list gets its first plate. After entering again the manager is fetched
  // anew, and its list must hold exactly this plate.
  auto won = plates->GenerateAndAddPlateToVehicle("bare", NumberPlateType::Square);
  stage.Enter();
  CHECK(EntryPoint::Get<NumberPlateManager>()->GetAvailablePlates("bare") == std::vector{won});
}

TEST_CASE("the suspension: what is fitted comes first, a new wheel size is fitted anew, quests get type None") {
  GarageStage stage({}, "en", 200000);
  TuningManager& shop = EnterShop(stage);
  auto* back = stage.Garage().PanelTuning->Get<TuningPanel>();
  auto* panel = back->SetPanel.get();
  // The label begins with an icon, so only its end is compared. It names the garage from the list
  // of kinds, and a plain way back from within one kind.
  CHECK(back->BackButton->Label()->Shown().ends_with(Translate("key_garage")));
  shop.SelectedMenuType(TuningType::Suspension);
  CHECK(back->BackButton->Label()->Shown().ends_with(Translate("key_back")));
  CHECK(shop.GetTextDesc() == "1 of 4 are yours");
  std::vector<TuningType> bought;
  shop.OnBuyAnyTuning.Add(&shop, [&](TuningType type) { bought.push_back(type); });
  shop.SetButtons()[2]->Click();  // the front axle, only tried on
  shop.BackButtonActionToMenu();
  shop.SelectedMenuType(TuningType::Suspension);
  // Index 0 leads the list again, so the axle tried on before was given up on the way back.
  CHECK(shop.SetButtons()[0]->Index() == 0);
  shop.SetButtons()[2]->Click();
  // The slider is moved after the element is chosen and before the press, which takes over what it
  // shows.
  panel->Configurator->SetupSizeSlider->Set(1.2f);
  shop.TryBuyTuning();
  // Exactly one purchase is reported, and its kind is None although Suspension is open.
  CHECK(bought == std::vector{TuningType::None});
  // A reference this time, so the checks further down see each later change of this car.
  const auto& worn = stage.Cars().CurrentVehicle->Tuning->Data;
  // The element sets the front wheels. The rear ones keep their size of 1.
  CHECK(std::pair(worn.WheelSizeFront, worn.WheelSizeRear) == std::pair(1.2f, 1.f));

  shop.BackButtonActionToMenu();
  shop.SelectedMenuType(TuningType::Suspension);
  CHECK(shop.SetButtons()[0]->Index() == 2);
  CHECK(shop.GetDescButton(*shop.SetButtons()[0]) == Translate("key_used"));
  // A new angle alone leaves the element installed, yet the button stays usable. A new size, as
  // below, makes it count as not installed.
  panel->Configurator->SetupAngleSlider->Set(5);
  CHECK(shop.IsSelectedInstalled());
  CHECK(panel->ButtonApply->Interactable());
  panel->Configurator->SetupSizeSlider->Set(1.1f);
  CHECK(!shop.IsSelectedInstalled());
  CHECK(panel->ButtonApply->Label()->Shown() == Translate("key_change"));  // it is paid for
  // The element is owned already, so fitting another size must not cost anything.
  int money = PlayerData::Money().Get();
  shop.TryBuyTuning();
  CHECK(PlayerData::Money().Get() == money);
  // One press takes over all that the sliders show: the size of 1.1 and the angle of 5 that was
  // set earlier.
  CHECK(std::pair(worn.WheelSizeFront, worn.WheelAngleFront) == std::pair(1.1f, 5.f));

  // The car shows 1.3 while the slider is moved. Leaving without a press has to bring back the 1.1
  // that was fitted last.
  panel->Configurator->SetupSizeSlider->Set(1.3f);
  shop.BackButtonActionToMenu();  // without a press
  CHECK(worn.WheelSizeFront == 1.1f);
}

// The stage starts with enough money for all the purchases below, so none of them fails for its
// price.
TEST_CASE("every way out keeps what was fitted, whatever was tried on meanwhile") {
  GarageStage stage({}, "en", 1'000'000);
  TuningManager& shop = EnterShop(stage);
  auto& sliders = *stage.Garage().PanelTuning->Get<TuningPanel>()->SetPanel->Configurator;
  const auto& worn = stage.Cars().CurrentVehicle->Tuning->Data;
  // Looks for the index instead of a place, because the order in the list depends on prices and on
  // what is fitted. FAIL ends the test case if the index isn't there.
  auto choose = [&](int index) {
    for (auto& button : shop.SetButtons())
      if (button->Index() == index) return button->Click();
    FAIL("there is no element ", index);
  };
  auto buy = [&](std::initializer_list<int> elements) {  // the last one stays fitted
    for (int index : elements) {
      choose(index);
      shop.TryBuyTuning();
    }
  };

  shop.SelectedMenuType(TuningType::Tinting);
  // Both tints are owned now and 1 is fitted. Then 0 is tried with a moved slider, and Back is
  // pressed instead of the button.
  buy({0, 1});
  choose(0);
  sliders.TintingSlider->Set(0.3f);
  stage.Garage().Click(ButtonKey::Back);
  // The same pointer to a member reads the car on the stand and the player's data. Both must still
  // say 1, or the car would look different after the next load.
  const auto tint = TuningKind::Of(TuningType::Tinting).Fitted;
  CHECK(worn.*tint == 1);
  CHECK(PlayerData::GetTuningData(*stage.Cars().CurrentConfig()).*tint == 1);

  shop.SelectedMenuType(TuningType::Suspension);
  buy({1});
  choose(2);
  sliders.SetupSizeSlider->Set(1.2f);
  shop.TryBuyTuning();
  // Element 1 is owned as well, so choosing it and moving its slider could pass for a change. The
  // size of 0.9 must not replace the 1.2 that was fitted with element 2.
  choose(1);
  sliders.SetupSizeSlider->Set(0.9f);
  stage.Garage().Click(ButtonKey::Back);
  CHECK(std::pair(worn.WheelSizeFront, worn.WheelSizeRear) == std::pair(1.2f, 1.f));

  shop.SelectedMenuType(TuningType::Neon);
  const auto neon = TuningKind::Of(TuningType::Neon).Fitted;
  // Copied into an int, since worn follows the car. With no neon it is -1, and before + 1 is then
  // the first element, 0.
  const int before = worn.*neon;
  choose(before + 1);
  CHECK(worn.*neon == before + 1);
  // This leaves the shop without going back through its lists, and what was tried on must be taken
  // off here, too.
  stage.Garage().Click(ButtonKey::Play);  // as a task does that leads to the town
  CHECK(worn.*neon == before);
}

TEST_CASE("an element's button reports a click and shows its picture, and keeps neither when it is reused") {
  using namespace Drav::VehicleManagment::Tuning::UI;
  GarageStage stage;
  TuningManager& shop = EnterShop(stage);
  shop.SelectedMenuType(TuningType::Spoiler);
  // The first place belongs to the button for no spoiler, which is of another type. The first one
  // with a picture is therefore at 1.
  CHECK(shop.SetButtons()[0]->Get<TuningSetNoneButton>());
  auto& button = *shop.SetButtons()[1]->Get<TuningSetIconButton>();
  // Asks for the part's own flag, whatever the state of its parents. Exactly one of the two parts
  // should be on.
  auto shows = [&](const char* part) { return button.Object().FindChild("background")->FindChild(part)->ActiveSelf(); };
  int heard = 0;
  button.AddCallback([&](TuningSetButtonBase&) { ++heard; });
  // Clicks the real button under the element, so the path from the interface to the car is tested
  // along with the callback.
  stage.Click(*button.Get<ui::Button>());
  CHECK(stage.Cars().CurrentVehicle->Tuning->Data.SpoilerIndex == button.Index());
  CHECK(std::pair(shop.SetButtons()[0]->IsSelected, button.IsSelected) == std::pair(false, true));
  CHECK(std::pair(shows("icon"), shows("maskImage")) == std::pair(true, false));

  // The same button is set up for another element, now with a masked picture. The plain icon must
  // go off, and the callback added above must be forgotten.
  button.Init(shop, {.index = 0, .IconPath = "nowhere", .UseMaskImage = true});
  CHECK(std::pair(shows("icon"), shows("maskImage")) == std::pair(false, true));
  stage.Click(*button.Get<ui::Button>());
  // Still 1 after the second click: the old listener wasn't called again.
  CHECK(heard == 1);

  // A path that is missing among the pictures would give 0 here, and one that is there twice would
  // give 2.
  for (const auto& [type, path] : Drav::VehicleManagment::TuningConstants::PlateIconsPaths)
    CHECK(std::ranges::count(ui::PictureNames(), path) == 1);
}

TEST_CASE("tabs open their kind of tuning, one at a time; a plate without an area has no input for one") {
  using Drav::VehicleManagment::EPlateType;
  using Drav::VehicleManagment::Tuning::UI::TuningTypeButton;
  GarageStage stage;
  TuningManager& shop = EnterShop(stage);
  auto* panel = stage.Garage().PanelTuning->Get<TuningPanel>();
  // Two tabs made for this test. They share nothing but the shop, so it is the shop that has to
  // unselect one when the other opens.
  auto *neon = content.New<TuningTypeButton>(&panel->Object()), *rims = content.New<TuningTypeButton>(&panel->Object());
  neon->Init(shop, TuningType::Neon);
  rims->Init(shop, TuningType::Disks);
  // Both are pressed without a frame in between. The later one wins.
  neon->Get<ui::Button>()->Press();
  rims->Get<ui::Button>()->Press();
  CHECK(shop.SelectedType == TuningType::Disks);
  CHECK(std::pair(neon->IsSelected, rims->IsSelected) == std::pair(false, true));
  shop.SetButtons()[3]->Click();
  // Pressing the tab that is already open must not build the list again, or the element being
  // tried would lose its selection.
  rims->Click();  // what is being tried stays
  CHECK(shop.SetButtons()[3]->IsSelected);

  auto& inputs = *panel->SetPanel->Configurator;
  // Called directly on the configurator. Number-only plates hide the input for the area, and the
  // basic type opened next has to bring it back, filled with the car's own area.
  inputs.OpenPlate(EPlateType::OnlyNumber);
  CHECK(std::pair(inputs.NumberInput->Object().Active(), inputs.AreaInput->Object().Active()) ==
        std::pair(true, false));
  inputs.OpenPlate(EPlateType::Basic);
  CHECK(inputs.AreaInput->Object().Active());
  CHECK(inputs.AreaInput->Value() == stage.Cars().CurrentVehicle->Tuning->Data.PlateArea);
  // The lock lasts until the panel is closed. Otherwise the next plate would open with inputs that
  // can't be used.
  inputs.SetInteractive(false);
  CHECK(!inputs.NumberInput->Interactable());
  inputs.Close();
  CHECK(inputs.NumberInput->Interactable());
}

// A purchase is saved as the kind's number and the index. Paint 10 would give smoke 0, too: both are "110".
TEST_CASE("no element comes for nothing with another one") {
  GarageStage stage;
  TuningManager& shop = EnterShop(stage);
  // Maps what would be saved to the kind it belongs to. Paint 3, for instance, gives "13".
  std::map<std::string, TuningType> keys;
  for (TuningType type : TuningManager::TuningTypes) {
    if (type == TuningType::Upgrade || type == TuningType::Decals) continue;
    // Counts the elements in the order of the configuration. Those unlocked by gang level are
    // counted as well, though their keys are not entered below, so the numbers after them stay
    // right.
    int index = 0;
    for (auto* element : shop.CurrentVehicle()->Cofiguraton->TuningConfig->GetElements(type)) {
      const std::string key = fmt::format("{}{}", int(type), index++);
      CAPTURE(key);
      if (shop.GetElementUnlockType(*element, type) != TuningUnlockType::ClanLevel)
        CHECK(keys.emplace(key, type).second);
    }
  }
  // The paint a car starts with must have a key of its kind, too. at() throws for an unknown key,
  // and doctest reports that as a failure.
  for (auto* start : content.FindAll<Data::VehicleTiningDefaultConfig>())
    if (start->DefaultBodyColorIndex >= 0)
      CHECK(keys.at(fmt::format("1{}", start->DefaultBodyColorIndex)) == TuningType::BodyColor);
  // With clashing keys, owning one thing could make more than one paint count as the player's.
  shop.SelectedMenuType(TuningType::BodyColor);
  CHECK(shop.GetTextDesc().starts_with("1 of"));
}

TEST_CASE("a plate in the interface shows the layout of its kind, and cuts its number by letters") {
  using Drav::VehicleManagment::NumberPlateType;
  // A bare interface stage is enough, as no garage or car is involved.
  ui::Stage stage;
  auto* picture = stage.New("plates/picture")->Get<Kelto::NumberPlateSystem::NumberPlateUI>();
  auto shown = [&](NumberPlateType type, const char* area = "77") {
    picture->Display({"К 042 МН", area, type});
    std::string texts;
    // Joins the texts with a bar after each, so that the expected strings show where the number is
    // cut as well as the order of the parts.
    for (ui::Text* text : picture->Object().GetAllInChildren<ui::Text>(false)) texts += text->Shown() + "|";
    return texts;
  };
  CHECK(shown(NumberPlateType::Simple) == "К 042 МН|77|");
  // This kind has no place for an area, so the 77 passed along must not appear.
  CHECK(shown(NumberPlateType::Standard) == "К 042 МН|");
  // Two lines: the digits stay with the first letter, and the remaining letters go below.
  CHECK(shown(NumberPlateType::Square) == "К 042 |МН|77|");
  // Starts listening before the two calls that must complain. The picture still showed a square
  // plate, so an empty result also means that the old layout was hidden.
  LogCapture log;
  CHECK(shown(NumberPlateType::Simple, "") == "");
  CHECK(shown(NumberPlateType::All) == "");
  CHECK(log.Contains("Is Empty!!!"));
  CHECK(log.Contains("Type All not Found!!!"));
}

TEST_CASE("plates: one from the case is tried, fitted, and taken off again") {
  using Kelto::NumberPlateSystem::NumberPlateCaseUI;
  using Kelto::NumberPlateSystem::NumberPlateTuningUI;
  GarageStage stage;
  auto& garage = stage.Garage();
  EnterShop(stage).SelectedMenuType(TuningType::Plate);
  auto* plates = garage.NumberPlateTuningUI->Get<NumberPlateTuningUI>();
  auto* box = garage.NumberPlateCaseUI->Get<NumberPlateCaseUI>();
  // Plates have a window of their own, and choosing them closes the shop's panel.
  CHECK(!garage.PanelTuning->IsOpen());
  auto worn = [&] { return stage.Cars().CurrentVehicle->Tuning->Data; };
  std::string before = worn().PlateNumber;

  plates->OpenCase();
  box->TryOpenCase();  // without cards
  CHECK(NoMoneyPanel::Displayed() == NoMoneyPanel::TypePanel::Cards);
  engine::world.FindFirst<NoMoneyPanel>()->Close();
  CHECK(!box->IsOpening());
  // Opening costs 10 of the 12 cards.
  PlayerData::Cards().Set(12);
  box->TryOpenCase();
  CHECK(PlayerData::Cards().Get() == 2);
  stage.Wait(0.6f);
  stage.Look("plate-case-rolls");
  stage.Wait(0.9f);
  stage.Look("plate-case");
  // After 1.5 seconds the case is still rolling and must refuse to close.
  box->TryClose();
  CHECK(box->IsOpen());
  // Filled up again, so that a second opening could be paid for. The 12 that remain show that it
  // was refused because the first one is still running.
  PlayerData::Cards().Set(12);
  box->TryOpenCase();  // one at a time
  CHECK(PlayerData::Cards().Get() == 12);
  // About 4 seconds after the start the reward is there. Once it is taken, the case can be closed.
  stage.Wait(2.5f);
  REQUIRE(UniversalReward::Panel());
  stage.Look("plate-won");
  UniversalReward::Panel()->Use();
  stage.Wait(0.5f);
  box->TryClose();
  CHECK(!box->IsOpen());

  // Entry 1 has another number than the car wore so far. Selecting it puts it on the car without
  // fitting it.
  plates->Select(1);
  stage.Wait(1.5f);
  stage.Look("plates");
  std::string fresh = worn().PlateNumber;
  CHECK(fresh != before);
  // Leads back to the shop's panel, and the car gets its former number back.
  stage.Click(*plates->Object().FindChild("back")->Get<engine::ui::Button>());  // only tried
  CHECK(!plates->IsOpen());
  CHECK(garage.PanelTuning->IsOpen());
  CHECK(worn().PlateNumber == before);
  EntryPoint::Get<TuningManager>()->SelectedMenuType(TuningType::Plate);
  plates->Select(1);
  stage.Wait(0.5f);
  // Fitting a plate costs nothing, taking it off costs 25. The 30 crystals are therefore enough
  // for one removal, and any wrong charge shows at once.
  PlayerData::Crystals().Set(30);
  auto& perform = *plates->Object().FindChild("buttonPerform")->Get<engine::ui::Button>();
  stage.Click(perform);
  stage.Click(perform);  // a double click doesn't pay for taking it off
  CHECK(PlayerData::Crystals().Get() == 30);
  // Waits until a press counts again after the double click.
  stage.Wait(1);
  // Takes the plate off, which leaves 5 crystals. The next call fits it again without a charge.
  plates->Perform();
  plates->Perform();  // fits it again
  CHECK(PlayerData::Crystals().Get() == 5);
  // Taking it off would need 25 and there are 5, so the plate must still be on the car at the end.
  plates->Perform();  // too few crystals to take it off
  CHECK(NoMoneyPanel::Displayed() == NoMoneyPanel::TypePanel::Hard);
  plates->Close();
  CHECK(worn().PlateNumber == fresh);
}

TEST_CASE("the order of elements: fitted, won, free, then money with some crystals between, gangs last") {
  std::vector<ButtonData> datas;
  // An entry's index is its place of adding: 0 to 4 cost money, 5 and 6 crystals, 7 and 8 need
  // gang levels 5 and 2, 9 is free and 10 comes from the reward chain.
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
  // Reward and free first, then 100, 200 and 300 in money, the cheaper crystal entry, 400 and 500,
  // the other crystal entry, and last the gangs by rising level.
  CHECK(order(-1) == "10 9 1 2 0 6 4 3 5 8 7 ");
  // The fitted entry moves from its place to the front and isn't repeated. The rest keep their
  // order.
  CHECK(order(5) == "5 10 9 1 2 0 6 4 3 8 7 ");
}

}  // namespace Drav::Garage
