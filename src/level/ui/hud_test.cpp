#include <doctest/doctest.h>

#include "engine/physics/collider.h"
#include "engine/types/json.h"
#include "engine/ui/testing.h"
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
#include "vehicle_sim/car_controller_input.h"
#include "vehicle_sim/damageable_object.h"

using namespace Drav;
using namespace Drav::Gameplay::UI;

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
  CHECK_FALSE(offer.IsDue(14));
  offer.Shown();
  offer.Want(15);
  CHECK_FALSE(offer.IsDue(100));  // one at a time
  offer.Declined(20);
  offer.Closed();
  CHECK_FALSE(offer.IsDue(199));
  CHECK(offer.IsDue(200));
  offer.Declined(210);
  offer.Want(220);
  CHECK_FALSE(offer.IsDue(2000));
  offer.Helped(2000);
  offer.Want(2004);
  CHECK_FALSE(offer.IsDue(2010));
  offer.Want(2010);
  CHECK(offer.IsDue(2013));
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
  CHECK_FALSE(level.IsCanControlVehicle);
  Press(*hud.PausePanel->ButtonUnpause);
  CHECK_FALSE(hud.PausePanel->IsOpen());
  CHECK_FALSE(GameplayUiEvents::IsPaused);
  CHECK(level.IsCanControlVehicle);

  // Cars are changed with the keyboard shut, and the way back opens it.
  hud.Click(ButtonKey::Pause);
  Press(*hud.PausePanel->ButtonChangeCar);
  CHECK_FALSE(hud.PausePanel->IsOpen());
  CHECK(hud.SelectVehiclePanel->IsOpen());
  CHECK(level.IsKeyboardInputUnBlockUI);
  Press(*hud.SelectVehiclePanel->ButtonClose);
  CHECK_FALSE(hud.SelectVehiclePanel->IsOpen());
  CHECK_FALSE(level.IsKeyboardInputUnBlockUI);
  CHECK(hud.MainPanel->IsOpen());

  // The buttons follow the lamps, whoever switched them.
  car.Lights->ToggleHeadLights();
  CHECK(hud.VehicleLightPanel->Object()
            .FindChild("buttonHead")
            ->Get<engine::ui::Plate>()
            ->Is(engine::ui::Plate::Selected));

  CHECK_THROWS_AS(hud.Click(ButtonKey::Chat), std::out_of_range);

  // An empty tank brings the offer, which crystals can pay.
  car.EngineFuel->Empty();
  Play(4);
  FittingFuel* offer = FittingFuel::Instance();
  REQUIRE(offer);
  CHECK(offer->IsOpen());
  PlayerData::Crystals().Set(9);
  offer->Repair();
  CHECK(car.EngineFuel->IsEmpty);
  PlayerData::Crystals().Set(10);
  offer->Repair();
  Play(3);  // its dents go first
  CHECK_FALSE(car.EngineFuel->IsEmpty);
  CHECK(PlayerData::Crystals().Get() == 0);
  CHECK_FALSE(FittingFuel::Instance());
}

TEST_CASE("an advert interrupts who drives alone, until he taps") {
  using namespace Spanlet;
  Sdk::services.Ads = std::make_shared<Sdk::DevelopmentAds>();
  SpanletConfig::Use(*engine::ParseJson(R"({"config": {"AdlumeInterstitialUnitId": "i"}})"));
  Modules::Ads::XAds::Init().Detach();
  Town town;
  engine::world.Create("ads").Add<AdsManager>();
  Play(56);
  CHECK_FALSE(engine::world.FindFirst<Gameplay::Ad::FullScreenAdPanel>());
  Play(130);  // the very first one comes after two minutes
  auto* panel = engine::world.FindFirst<Gameplay::Ad::FullScreenAdPanel>();
  REQUIRE(panel);
  CHECK(panel->IsOpen());
  CHECK(engine::loop.Time.Scale == 0);
  CHECK_FALSE(town.Level->IsCanControlVehicle);
  Play(8);
  Press(*panel->Object().FindChild("buttonClose")->Get<engine::ui::Button>());
  CHECK_FALSE(panel->IsOpen());
  CHECK(engine::loop.Time.Scale == 1);
  CHECK(town.Level->IsCanControlVehicle);
  CHECK_FALSE(town.Level->IsKeyboardInputUnBlockUI);
  Modules::Ads::XAds::Reset();
  Sdk::services.Ads = nullptr;
}

TEST_CASE("the game phone") {
  using namespace Kelto::GamePhoneSystem;
  Town town;
  UiManager& hud = *EntryPoint::Get<UiManager>();
  auto& phone = dynamic_cast<GamePhoneController&>(*hud.GamePhone);
  auto press = [&](const char* part) {
    phone.Object().FindChild(part)->Get<engine::ui::Button>()->Press(), Play(0.1f);
  };
  CHECK_FALSE(phone.IsOpen());
  hud.Click(ButtonKey::ButtonPhone);
  Play(0.1f);
  CHECK(phone.IsOpen());
  CHECK_FALSE(town.Level->CarControllerInput->CanReciveCameraInput);

  // Leaving asks first; whatever else is pressed means no.
  phone.Object().GetInChildren<ButtonGamePhoneGarage>()->OnButtonClick();
  Play(0.1f);
  CHECK(phone.PhoneWindowsController()->CurrentWindowsGroup() == "Confirmation");
  press("buttonDecline");
  CHECK(phone.PhoneWindowsController()->CurrentWindowsGroup() == "MainMenu");

  phone.PhoneWindowsController()->Display("Music");
  Play(0.1f);
  auto* music = EntryPoint::Get<MusicPlayer>();
  REQUIRE(music);
  int track = music->CurrentTrackIndex();
  press("buttonNext");
  CHECK(music->CurrentTrackIndex() == track + 1);
  hud.Click(ButtonKey::ButtonPhone);
  CHECK_FALSE(phone.IsOpen());
  CHECK(town.Level->CarControllerInput->CanReciveCameraInput);
}

TEST_CASE("prompts of places, and the phone of commands") {
  Town town;
  engine::ui::Canvas& canvas = engine::world.Create("canvas").Add<engine::ui::Canvas>();
  auto& host = *engine::content.New<FuelStations::FuelStationPanel>("level/pump", &canvas.Object());
  auto& prompt = *host.MiniRefillPanel;
  auto& pump = engine::world.Create("pump").Add<engine::BoxCollider>();
  auto& other = engine::world.Create("other").Add<engine::BoxCollider>();
  auto& tank = *town.Level->SelectedVehicle->EngineFuel;
  int refilled = 0;
  prompt.OpenWith(tank, pump, "Pump", engine::ui::White, true, [&] { ++refilled; });
  Play(0.1f);
  prompt.Object().FindChild("buttonRefill")->Get<engine::ui::Button>()->Press();
  CHECK(refilled == 1);
  GameplayUiEvents::OnPauseInvoke();
  CHECK_FALSE(prompt.IsOpen());
  GameplayUiEvents::OnUnpauseInvoke();
  CHECK(prompt.IsOpen());
  prompt.ReleaseFromStation(other);
  CHECK(prompt.IsOpen());
  prompt.ReleaseFromStation(pump);
  CHECK_FALSE(prompt.IsOpen());
  CHECK_FALSE(prompt.Fuel);

  using Gameplay::Phone::PhoneController;
  using Key = Gameplay::Phone::ButtonKey;
  auto& phone = canvas.Object().Add<PhoneController>();
  phone.Initialize();
  phone.ShowPhoneHomeAsync().Detach();
  CHECK(phone.IsOpen);
  phone.ClickButton(Key::Garage);
  phone.ClickButton(Key::No);
  Play(0.1f);
  CHECK(phone.IsOpen);
  phone.ClickButton(Key::ButtonTachPhone);
  CHECK_FALSE(phone.IsOpen);
}
