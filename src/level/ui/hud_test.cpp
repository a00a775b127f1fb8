/*
 * Plays the interface of a level in a town built for the case: commands go in through the HUD, the
 * panels or their buttons, Play lets time pass, and the checks read panels, texts and the car. One
 * case needs no town and feeds plain times to an OfferSchedule. Offers, fades, loading and gauges
 * settle only over time, so a check that is moved before its Play may read the old state. The
 * advert case sets a global ads service and clears it at the end, to keep it from later cases.
 */
#include <doctest/doctest.h>

#include "driver/car_controller_input.h"
#include "engine/physics/collider.h"
#include "engine/types/json.h"
#include "engine/ui/testing.h"
#include "foundation/ui/loading_resources_panel.h"
#include "level/map/minimap.h"
#include "level/music/radio.h"
#include "level/stations.h"
#include "level/ui/condition_panels.h"
#include "level/ui/fitting_panels.h"
#include "level/ui/game_phone.h"
#include "level/ui/gameplay_ui_events.h"
#include "level/ui/level_ads.h"
#include "level/ui/mini_prompts.h"
#include "level/ui/phone_menu.h"
#include "level/ui/select_vehicle_panel.h"
#include "level/ui/testing.h"
#include "level/ui/ui_manager.h"
#include "level/ui/vehicle_light_panel.h"
#include "platform/ads_manager.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/local_sdk.h"
#include "platform/bridge/spanlet_config.h"
#include "vehicle/fuel.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/damageable_object.h"

using namespace Drav;
using namespace Drav::Gameplay::UI;

// Sends a press and a release through the event system at the button's middle, so whatever lies
// over the button gets them instead, unlike with Button::Press. The layout is rebuilt first,
// because a panel that has just opened may still have old corners. Corners 0 and 2 lie opposite
// each other: (100, 40) and (300, 80) give (200, 60).
static void Press(engine::ui::Button& button) {  // where it is seen
  button.Get<engine::ui::RectTransform>()->RebuildNow();
  auto corners = button.Get<engine::ui::RectTransform>()->ScreenCorners();
  engine::Vec2 middle = (corners[0] + corners[2]) / 2;
  engine::ui::events.Handle({.What = engine::InputEvent::Kind::ButtonDown, .Position = middle});
  engine::ui::events.Handle({.What = engine::InputEvent::Kind::ButtonUp, .Position = middle});
  Play(0.1f);
}

TEST_CASE("help is offered after three seconds, once more after three minutes, and then not again") {
  OfferSchedule offer;
  offer.Want(10);
  CHECK_FALSE(offer.IsDue(12.9));
  CHECK(offer.IsDue(13));
  // The offer was handed out at 13, so asking again a second later must not bring another.
  CHECK_FALSE(offer.IsDue(14));
  offer.Shown();
  offer.Want(15);
  CHECK_FALSE(offer.IsDue(100));  // one at a time
  offer.Declined(20);
  offer.Closed();
  // The refusal at 20 starts a wait of 180 seconds: nothing yet at 199, and due at 200.
  CHECK_FALSE(offer.IsDue(199));
  CHECK(offer.IsDue(200));
  offer.Declined(210);
  offer.Want(220);
  // The second refusal is final for this need: 2000 is 1790 seconds after it, and still nothing
  // comes.
  CHECK_FALSE(offer.IsDue(2000));
  offer.Helped(2000);
  offer.Want(2004);
  // Help clears the refusals, but a wish only four seconds after it brings no offer at 2010. The
  // wish made at 2010 does, after the usual three seconds.
  CHECK_FALSE(offer.IsDue(2010));
  offer.Want(2010);
  CHECK(offer.IsDue(2013));
  offer.Declined(2020);
  offer.Declined(2030);  // he has asked for it himself
  // 2200 is 180 seconds after the first of these two refusals, and no offer may come then.
  CHECK_FALSE(offer.IsDue(2200));
}

TEST_CASE("the interface of a level") {
  Town town;
  LevelManager& level = *town.Level;
  UiManager& hud = *EntryPoint::Get<UiManager>();
  auto& car = *level.SelectedVehicle;
  CHECK(hud.MainPanel->IsOpen());
  CHECK_FALSE(hud.PausePanel->IsOpen());

  // Pause stops the car and hides the controls; any of its commands closes it.
  Press(*hud.MainPanel->ButtonPause);
  CHECK(hud.PausePanel->IsOpen());
  CHECK(GameplayUiEvents::IsPaused);
  CHECK_FALSE(hud.MainPanel->IsOpen());
  CHECK_FALSE(level.IsCanControlVehicle());
  Press(*hud.PausePanel->ButtonUnpause);
  CHECK_FALSE(hud.PausePanel->IsOpen());
  CHECK_FALSE(GameplayUiEvents::IsPaused);
  CHECK(level.IsCanControlVehicle());

  // While the player chooses a car, the keyboard is blocked and the phone is away. The way back frees the keyboard.
  hud.GamePhone->Open();
  // The pause menu opens over the phone, so changing the car has to put both away.
  hud.Click(ButtonKey::Pause);
  Press(*hud.PausePanel->ButtonChangeCar);
  CHECK_FALSE(hud.PausePanel->IsOpen());
  CHECK(hud.SelectVehiclePanel->IsOpen());
  CHECK_FALSE(hud.GamePhone->IsOpen());
  // True means that the interface holds the keyboard, so after the panel has closed the same call
  // has to give false.
  CHECK(level.IsKeyboardInputUnBlockUI());
  Press(*hud.SelectVehiclePanel->ButtonClose);
  CHECK_FALSE(hud.SelectVehiclePanel->IsOpen());
  CHECK_FALSE(level.IsKeyboardInputUnBlockUI());
  CHECK(hud.MainPanel->IsOpen());

  // Nothing closes the pause menu and leaves the game standing: not a refused command, nor the map.
  for (ButtonKey key : {ButtonKey::TeleportToStart, ButtonKey::TeleportToStart, ButtonKey::Map}) {
    // Each round starts from a new pause, and back closes whatever the command has opened, such as
    // the map. The time scale is checked too, because a menu that closes without restoring it
    // would leave the game frozen.
    hud.Click(ButtonKey::Pause);
    hud.Click(key);
    hud.Click(ButtonKey::back);
    CHECK_FALSE(hud.PausePanel->IsOpen());
    CHECK(hud.MainPanel->IsOpen());
    CHECK(engine::loop.Time.Scale == 1);
    CHECK(level.IsCanControlVehicle());
  }
  hud.Click(ButtonKey::Pause);
  // This command leaves the menu open, so the pause has to be ended separately before the lamps
  // are tested.
  hud.Click(ButtonKey::ToggleDriftMode);
  CHECK(hud.PausePanel->IsOpen());
  hud.Click(ButtonKey::Unpause);

  // The buttons show the state of the lamps, also when a key has switched them.
  engine::SceneObject& lights = hud.VehicleLightPanel->Object();
  // Reads the plate's ground and the picture without pressing anything. Both have to change when
  // the car itself switches its lamps.
  auto look = [&] {
    engine::SceneObject& button = *lights.FindChild("buttonHead");
    return std::pair(button.Get<engine::ui::Plate>()->Ground({}),
                     button.GetInChildren<engine::ui::Image>()->GetPicture());
  };
  auto off = look();
  car.Lights->ToggleHeadLights();
  CHECK(look().first != off.first);
  CHECK(look().second != off.second);
  CHECK(lights.FindChild("buttonPoliceFlashLights")->Active());
  // On this car the button for the police lights is in sight but cannot be pressed.
  CHECK_FALSE(lights.FindChild("buttonPoliceFlashLights")->Get<engine::ui::Button>()->Interactable());

  // A key that the HUD does not handle has to raise an error and not pass unnoticed.
  CHECK_THROWS_AS(hud.Click(ButtonKey::Chat), std::out_of_range);

  // An empty tank brings an offer that crystals can pay. A tank that was driven dry may still hold a rounding error.
  car.EngineFuel->SetFuel(0.000004f);
  // Long enough for the three seconds that an offer waits.
  Play(4);
  FittingFuel* offer = FittingFuel::Instance();
  REQUIRE(offer);
  CHECK(offer->IsOpen());
  auto& price = *offer->Object().FindChild("buttonRepairCrystals")->GetInChildren<engine::ui::Text>();
  CHECK(price.Shown().find("10") != std::string::npos);
  auto& outOfOrder = *hud.Object().GetInChildren<VehicleDestroyedPanel>();
  CHECK(outOfOrder.IsOpen());
  // One crystal short of the price, the repair is refused and the tank stays empty. With exactly
  // 10 it goes through and leaves 0.
  PlayerData::Crystals().Set(9);
  offer->Repair();
  CHECK(car.EngineFuel->IsEmpty);
  PlayerData::Crystals().Set(10);
  offer->Repair();
  Play(3);  // its dents go first
  CHECK_FALSE(car.EngineFuel->IsEmpty);
  CHECK(PlayerData::Crystals().Get() == 0);
  // After the repair no offer is found in the world, and the notice about the broken car has
  // closed as well.
  CHECK_FALSE(FittingFuel::Instance());
  CHECK_FALSE(outOfOrder.IsOpen());

  // A car that comes as a wreck has no endurance, and all of it after a repair.
  auto& speedometer = *hud.Object().GetInChildren<Speedometr>();
  auto& motor = *car.CarController->EngineDamageableObject;
  // Keeps the motor's health and sets it to 0 in one step. The gauge is then initialized on a car
  // that is already a wreck, so a reading of 100 later shows that it did not take 0 for the full
  // value.
  float health = std::exchange(motor.Health, 0);
  speedometer.Init(&car);
  Play(0.4f);
  CHECK(TextOf(speedometer.Object(), "enduranceText") == "0%");
  CHECK(TextOf(speedometer.Object(), "speedText") == "000");
  motor.Health = health;
  Play(0.4f);
  CHECK(speedometer.Endurance() == 100);
}

TEST_CASE("a player who drives his tank empty is warned, and offered help as often as he wants it") {
  Town town;
  auto& car = *town.Level->SelectedVehicle;
  Kiv::CarController& driven = *car.CarController;
  auto& tank = *car.EngineFuel;
  auto isWarned = [] {
    auto says = [](engine::ui::Text* text) { return text->Shown() == engine::Translate("level_low_fuel"); };
    return std::ranges::any_of(engine::world.FindAll<engine::ui::Text>(), says);
  };
  // 26 percent must not warn and 24 percent must, so the limit lies between them.
  tank.SetFuel(tank.MaxFuel * 0.26f);
  Play(1.5f);
  CHECK_FALSE(isWarned());
  tank.SetFuel(tank.MaxFuel * 0.24f);
  Play(1.5f);
  CHECK(isWarned());

  auto isOffered = [] {
    // Looks every tenth of a second for up to 20 seconds, since the offer waits for the car to
    // stand and then for its own delay.
    for (int i = 0; i < 200 && !FittingFuel::Instance(); ++i) Play(0.1f);
    return FittingFuel::Instance() != nullptr;
  };
  tank.SetFuel(0.1f);
  town.Level->CarControllerInput->SetAcceleration(1);
  // The little fuel left is burnt by driving, so the engine dies while the car may still be
  // rolling. The loop gives it ten seconds at most.
  for (int i = 0; i < 100 && driven.EngineIsOn; ++i) Play(0.1f);
  REQUIRE_FALSE(driven.EngineIsOn);
  town.Level->CarControllerInput->ResetInput();
  REQUIRE(isOffered());
  CHECK(driven.CurrentSpeed < 1);  // it waited until he stood
  auto& note = *engine::world.FindFirst<VehicleDestroyedPanel>();
  engine::SceneObject& help = *note.Object().FindChild("help");
  // Four rounds are more than the two offers that come by themselves, which shows that asking for
  // help is not limited by earlier refusals.
  for (int again = 0; again < 4; ++again) {
    FittingFuel::Instance()->Skip();
    Play(0.5f);
    REQUIRE_FALSE(FittingFuel::Instance());
    REQUIRE(note.IsOpen());
    Press(*help.Get<engine::ui::Button>());
    REQUIRE(FittingFuel::Instance());
  }
  FittingFuel::Instance()->Skip();
  UiManager& hud = *EntryPoint::Get<UiManager>();
  hud.Click(ButtonKey::ChangeCar);
  Play(0.2f);
  CHECK_FALSE(help.Active());  // he looks at another car
  hud.Click(ButtonKey::back);
  Play(0.2f);
  CHECK(help.Active());
  tank.SetFuel(tank.MaxFuel);
  // Gives the level time to notice the full tank. The refusals above would otherwise still count
  // when it is emptied again.
  Play(0.5f);
  tank.Empty();
  REQUIRE(isOffered());  // by itself, as the first time
  PlayerData::Crystals().Set(10);
  FittingFuel::Instance()->Repair();
  Play(4);
  CHECK_FALSE(note.IsOpen());
  // A closed notice alone is not enough: the repaired car also has to start again.
  town.Level->CarControllerInput->SetAcceleration(1);
  Play(2);
  CHECK(driven.EngineIsOn);
}

TEST_CASE("the player pages through his cars and takes another one") {
  Town town;
  UiManager& hud = *EntryPoint::Get<UiManager>();
  SelectVehiclePanel& panel = *hud.SelectVehiclePanel;
  const auto& catalogue = town.Level->VehicleContainer->Vehicles;
  // The id is looked up by the resource's path, so the test does not depend on this car's place in
  // the catalogue.
  const std::string badger =
      std::ranges::find(catalogue, "vehicles/badger", &VehicleManagment::VehicleResource::Path)->id;
  for (const std::string& id : {catalogue[0].id, catalogue[1].id, badger}) PlayerData::PurchaseVehicle(id);
  // A Ref turns false when its object is destroyed, which is how the later check sees that the old
  // car is gone.
  engine::Ref<Vehicle> first = town.Level->SelectedVehicle;
  auto open = [&] { hud.Click(ButtonKey::ChangeCar), Play(0.2f); };

  open();
  CHECK(TextOf(panel.Object(), "carCounterText") == "Car 1 of 3");
  panel.ButtonSelect->Press();  // the one he drives already
  CHECK(town.Level->SelectedVehicle == first);

  open();
  panel.ButtonNext->Press();
  REQUIRE(Drav::UI::Common::LoadingResourcesPanel::Active());
  panel.ButtonSelect->Press();  // before anything can be seen
  Play(0.2f);
  // The choice was made while the next car was still loading, so the old one is kept and the
  // loading panel must not be left behind.
  CHECK(town.Level->SelectedVehicle == first);
  CHECK_FALSE(Drav::UI::Common::LoadingResourcesPanel::Active());

  open();
  panel.ButtonNext->Press();
  // Two steps without a pause lead from car 1 to car 3. The load begun for car 2 must not replace
  // the later one on the panel.
  panel.ButtonNext->Press();  // the newer step wins
  Play(0.2f);
  CHECK(TextOf(panel.Object(), "carCounterText") == "Car 3 of 3");
  CHECK(TextOf(panel.Object(), "carNameText") == "Badger");
  panel.ButtonSelect->Press();
  Play(0.5f);
  CHECK_FALSE(first);
  // The new car replaces the old one and does not stand beside it.
  REQUIRE(town.Level->VehiclesOnLevel.size() == 1);
  CHECK(town.Level->SelectedVehicle->Id() == badger);
  CHECK(GameData::Current().GetString("SELECTED_VEHICLE_ID", "") == badger);
  CHECK(town.Level->IsCanControlVehicle());
  town.Level->VehicleMoveTo({206, 0.5f, 500}, {});
  Play(0.2f);
  // The marker on the map has to follow the new car. The height given above is half a metre, well
  // within the tolerance of 2.
  CHECK(Distance(MinimapControler::Instance()->PlayerAgent->Pose().Position, engine::Vec3{206, 0, 500}) < 2);

  hud.Click(ButtonKey::ToggleDriftMode);
  Play(0.2f);
  auto says = [](engine::ui::Text* text) { return text->Shown().starts_with("This car has no drift mode"); };
  CHECK(std::ranges::any_of(engine::world.FindAll<engine::ui::Text>(), says));

  open();
  CHECK(TextOf(panel.Object(), "carNameText") == "Marlin");  // begins with the first one, and goes round
  // One step back from the first car goes round to the last of the three.
  panel.ButtonPrevious->Press();
  Play(0.2f);
  CHECK(TextOf(panel.Object(), "carNameText") == "Badger");
}

TEST_CASE("an advert interrupts a player who drives alone, until he taps") {
  using namespace Spanlet;
  Town town;
  Sdk::services.Ads = std::make_shared<Sdk::DevelopmentAds>();
  SpanletConfig::Use(*engine::ParseJson(R"({"config": {"AdlumeInterstitialUnitId": "i"}})"));
  // Detached, so it runs on while Play moves time forward.
  Modules::Ads::XAds::Init().Detach();
  Play(56);
  CHECK_FALSE(engine::world.FindFirst<Gameplay::Ad::FullScreenAdPanel>());
  // Together with the 56 seconds above this makes 186, well past the two minutes.
  Play(130);  // the very first one comes after two minutes
  auto* panel = engine::world.FindFirst<Gameplay::Ad::FullScreenAdPanel>();
  REQUIRE(panel);
  CHECK(panel->IsOpen());
  CHECK(engine::loop.Time.Scale == 0);
  CHECK_FALSE(town.Level->IsCanControlVehicle());
  // The time scale is 0 during these eight seconds, and the close button still has to work
  // afterwards.
  Play(8);
  Press(*panel->Object().FindChild("buttonClose")->Get<engine::ui::Button>());
  CHECK_FALSE(panel->IsOpen());
  CHECK(engine::loop.Time.Scale == 1);
  CHECK(town.Level->IsCanControlVehicle());
  CHECK_FALSE(town.Level->IsKeyboardInputUnBlockUI());
  // The service is global and would otherwise still be there for the next case.
  Sdk::services.Ads = nullptr;
}

TEST_CASE("the game phone") {
  using namespace Kelto::GamePhoneSystem;
  Town town;
  UiManager& hud = *EntryPoint::Get<UiManager>();
  auto& phone = dynamic_cast<GamePhoneController&>(*hud.GamePhone);
  // Presses the button directly, wherever it is on the screen, while Press above goes through its
  // position.
  auto press = [&](const char* part) {
    phone.Object().FindChild(part)->Get<engine::ui::Button>()->Press(), Play(0.1f);
  };
  CHECK_FALSE(phone.IsOpen());
  hud.Click(ButtonKey::ButtonPhone);
  Play(0.1f);
  CHECK(phone.IsOpen());
  CHECK_FALSE(town.Level->CarControllerInput->CanReciveCameraInput);

  // Leaving asks first. Nobody answers before he can have read the question, and whatever else is pressed means no.
  phone.Object().GetInChildren<ButtonGamePhoneGarage>()->OnButtonClick();
  Play(0.2f);
  // Only 0.2 seconds after the question appeared, a tap on accept must have no effect.
  Press(*phone.Object().FindChild("buttonAccept")->Get<engine::ui::Button>());
  CHECK(phone.PhoneWindowsController()->CurrentWindowsGroup() == "Confirmation");
  // The refusal reaches the garage button's callback, which leads back to the main page.
  press("buttonDecline");
  CHECK(phone.PhoneWindowsController()->CurrentWindowsGroup() == "MainMenu");

  phone.PhoneWindowsController()->Display("Music");
  Play(0.1f);
  auto* music = EntryPoint::Get<MusicPlayer>();
  REQUIRE(music);
  int track = music->CurrentTrackIndex();
  press("buttonNext");
  CHECK(music->CurrentTrackIndex() == track + 1);

  // The radio and the phone never play at once, and the radio's buttons control whichever is heard.
  auto& radio = *EntryPoint::Get<Gameplay::RadioSystem::Radio>();
  CHECK(!radio.IsMute());
  // Muting the radio does not start the phone's music: that takes a press of its own.
  radio.Mute();
  CHECK(radio.IsMute());
  CHECK(music->IsStopped());
  press("buttonPlayOrStop");
  CHECK(!music->IsStopped());
  // The name is copied before the radio moves on, to show later that the radio plays something
  // else than the phone did.
  const std::string heard = music->CurrentTrack()->Clip()->Name();
  radio.Next();
  CHECK(music->IsStopped());
  CHECK(!radio.IsMute());
  CHECK(radio.Object().GetInChildren<Web::Audio::WebAudioSource>()->clip()->Name() != heard);
  press("buttonPlayOrStop");
  CHECK(!music->IsStopped());
  CHECK(radio.IsStopped);
  // The same command that opened the phone now closes it, and the camera listens to the player
  // again.
  hud.Click(ButtonKey::ButtonPhone);
  CHECK_FALSE(phone.IsOpen());
  CHECK(town.Level->CarControllerInput->CanReciveCameraInput);
  hud.Click(ButtonKey::ButtonPhone);
  hud.MainPanel->OpenMap();  // by the radar, which stays in sight beside the phone
  CHECK_FALSE(phone.IsOpen());
}

TEST_CASE("a pump's prompt stays until its own place lets it go, and the small phone closes by its button") {
  Town town;
  engine::ui::Canvas& canvas = engine::world.Create("canvas").Add<engine::ui::Canvas>();
  auto& host = *engine::content.New<FuelStations::FuelStationPanel>("level/pump", &canvas.Object());
  auto& prompt = *host.MiniRefillPanel;
  // The two colliders only serve to tell two places apart.
  auto& pump = engine::world.Create("pump").Add<engine::BoxCollider>();
  auto& other = engine::world.Create("other").Add<engine::BoxCollider>();
  auto& tank = *town.Level->SelectedVehicle->EngineFuel;
  int refilled = 0;
  prompt.OpenWith(tank, pump, "Pump", engine::ui::White, true, [&] { ++refilled; });
  Play(0.1f);
  prompt.Object().FindChild("buttonRefill")->Get<engine::ui::Button>()->Press();
  CHECK(refilled == 1);
  // A pause hides the prompt without ending it, so it comes back without another OpenWith.
  GameplayUiEvents::OnPauseInvoke();
  CHECK_FALSE(prompt.IsOpen());
  GameplayUiEvents::OnUnpauseInvoke();
  CHECK(prompt.IsOpen());
  prompt.ReleaseFromStation(other);
  CHECK(prompt.IsOpen());
  prompt.ReleaseFromStation(pump);
  Play(0.3f);  // it fades
  CHECK_FALSE(prompt.IsOpen());
  // The prompt must also let go of the tank, not just disappear.
  CHECK_FALSE(prompt.Fuel);

  using Gameplay::Phone::PhoneController;
  using Key = Gameplay::Phone::ButtonKey;
  auto& phone = canvas.Object().Add<PhoneController>();
  phone.Initialize();
  // The phone is open at once, with no Play between, although the routine is not awaited.
  phone.ShowPhoneHomeAsync().Detach();
  CHECK(phone.IsOpen);
  phone.ClickButton(Key::Garage);
  // Refusing to go to the garage leaves this phone open.
  phone.ClickButton(Key::No);
  Play(0.1f);
  CHECK(phone.IsOpen);
  phone.ClickButton(Key::ButtonTachPhone);
  CHECK_FALSE(phone.IsOpen);
}
