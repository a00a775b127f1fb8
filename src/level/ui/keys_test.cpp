// Tests which panel gets the keys in a level, with the town's own panels and in the order of the program's frame.
#include "app/session.h"
#include "engine/audio/audio.h"
#include "engine/ui/events.h"
#include "foundation/game_settings.h"
#include "level/interaction.h"
#include "level/level_places.h"
#include "level/map/minimap.h"
#include "level/map/minimap_panels.h"
#include "level/quests/inter_quest_panel.h"
#include "level/quests/map_quests.h"
#include "level/ui/fitting_panels.h"
#include "level/ui/gameplay_ui_events.h"
#include "level/ui/testing.h"
#include "level/ui/ui_controller_input.h"
#include "level/ui/ui_manager.h"
#include "level/world/regions.h"
#include "vehicle/fuel.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/trailer_controller.h"

namespace Drav::Gameplay::UI::keys_test {

using engine::Key;

void Frames(float seconds) {
  for (float passed = 0; passed < seconds; passed += 0.02f) {
    engine::input.BeginFrame(0.02f);
    engine::ui::events.Handle(engine::input);
    engine::world.Frame(0.02);
  }
}
void Hold(Key key, float seconds = 0.06f) {
  engine::input.Feed({.What = engine::InputEvent::Kind::KeyDown, .Key = key});
  Frames(seconds);
  engine::input.Feed({.What = engine::InputEvent::Kind::KeyUp, .Key = key});
  Frames(0.4f);
}

engine::SceneObject& MakeAdvert() {  // switched off
  engine::SceneObject& advert = engine::world.Create("advert");
  advert.Add<engine::ui::Canvas>().SetLayer(engine::ui::Layer::Adverts);
  advert.SetActive(false);
  engine::content.New("platform/developmentAd", &advert)->FindChild("close")->SetActive(false);
  return advert;
}

struct Desk {
  Desk() { Kiv::GameSettings::SetMobilePlatform(false); }
  ~Desk() { Kiv::GameSettings::SetMobilePlatform(true); }
};
struct TownAtDesk : Desk, Town {
  UiManager& Hud = *EntryPoint::Get<UiManager>();
  TownAtDesk() { Session::GameplayStart(); }
  bool Drives() {
    Level->VehicleMoveTo({125, 0.5f, 244}, engine::Quat::Euler(0, 90, 0));
    Frames(0.5f);
    Hold(Key::W, 1);
    const bool moved = Level->SelectedVehicle->CarController->SpeedInHour() > 5;
    Level->VehicleMoveTo({125, 0.5f, 244}, engine::Quat::Euler(0, 90, 0));
    Frames(0.5f);
    return moved;
  }
};

TEST_CASE("Escape closes only the open panel in a level, and panels that cover the road stop the game") {
  TownAtDesk town;
  UiManager& hud = town.Hud;
  const struct {
    const char* What;
    std::function<void()> Open;
    bool Drives, Stops;
  } cases[] = {
      {"settings", [] { Hold(Key::Escape); }, false, true},
      {"map", [] { Hold(Key::M); }, false, true},
      {"phone", [] { Hold(Key::J); }, true, false},
      {"how to play", [&] { hud.Click(ButtonKey::HowToPlayInPause); }, false, true},
      {"lowrider game", [&] { hud.Click(ButtonKey::LowriderGame); }, false, false},
      {"other cars", [&] { hud.Click(ButtonKey::ChangeCar); }, false, false},
      {"pause", [&] { hud.Click(ButtonKey::Pause); }, false, true},
      {"empty tank", [&] { town.Level->SelectedVehicle->EngineFuel->Empty(); }, false, false},
  };
  for (auto& test : cases) {
    INFO(std::string(test.What));
    test.Open();
    Frames(7);
    REQUIRE(engine::ui::events.Owner());
    CHECK_FALSE(engine::input.CursorLocked);
    CHECK((engine::loop.Time.Scale == 0) == test.Stops);
    if (test.Drives) CHECK(town.Drives());
    Hold(Key::Escape);
    CHECK_FALSE(engine::ui::events.Owner());
    CHECK(hud.MainPanel->IsOpen());
    CHECK(engine::input.CursorLocked);
  }
}

TEST_CASE("the way back from a panel that was opened in the pause leads to the pause") {
  TownAtDesk town;
  for (ButtonKey key : {ButtonKey::Settings, ButtonKey::HowToPlayInPause}) {
    town.Hud.Click(ButtonKey::Pause);
    town.Hud.Click(key);
    Frames(0.5f);
    Hold(Key::Escape);
    CHECK(town.Hud.PausePanel->IsOpen());
    CHECK(engine::loop.Time.Scale == 0);
    Hold(Key::Escape);
    CHECK_FALSE(town.Hud.PausePanel->IsOpen());
    CHECK(town.Drives());
  }
}

TEST_CASE("the mouse wheel over the map's list of places leaves the map as it is") {
  TownAtDesk town;
  Hold(Key::M);
  auto& map = *MinimapControler::Instance();
  const auto& panel = dynamic_cast<Minimap::MinimapPanel&>(*town.Hud.MinimapPanel);
  auto zoomsAt = [&](const engine::SceneObject& place) {
    const float before = map.MapScale;
    const engine::Vec2 at = place.Get<engine::ui::RectTransform>()->ScreenPosition();
    engine::input.Feed({.What = engine::InputEvent::Kind::Move, .Position = at});
    engine::input.Feed({.What = engine::InputEvent::Kind::Wheel, .Position = at, .Delta = {0, 3}});
    Frames(0.1f);
    return map.MapScale != before;
  };
  CHECK_FALSE(zoomsAt(*panel.AgentsListPanel->Content->Children().front()));
  CHECK(zoomsAt(panel.AgentsTransform->Object()));
}

TEST_CASE("a wreck's driver gets help by its key, also while he holds the phone") {
  TownAtDesk town;
  town.Level->SelectedVehicle->MarkAsDead();
  auto isOffered = [] {
    auto* offer = FittingRepair::Instance();
    return offer && offer->IsOpen();
  };
  Hold(Key::J);
  REQUIRE(town.Hud.GamePhone->IsOpen());
  REQUIRE_FALSE(isOffered());
  Hold(Key::E);
  CHECK(isOffered());
  town.Level->Repair(true, false, true, true);  // as at the end of an advert that he had asked for before
  CHECK_FALSE(isOffered());
}

TEST_CASE("a phone that comes up by itself just as its key is pressed stays open") {
  TownAtDesk town;
  auto& jobs = *engine::world.FindFirst<Kelto::QuestSystem::MapQuestController>();
  REQUIRE(jobs.TryStartQuest(jobs.FindConfig("pizza")));
  for (int i = 0; i < 300 && !town.Hud.GamePhone->IsOpen(); ++i) Frames(0.02f);
  REQUIRE(town.Hud.GamePhone->IsOpen());
  Hold(Key::J);
  CHECK(town.Hud.GamePhone->IsOpen());
  Frames(0.2f);
  Hold(Key::J);
  CHECK_FALSE(town.Hud.GamePhone->IsOpen());
}

TEST_CASE("the key answers the prompt that the player saw, not the one that comes up under a second press") {
  TownAtDesk town;
  auto& trailer = *engine::world.FindFirst<Kiv::TrailerController>();
  auto& car = *town.Level->SelectedVehicle->CarController;
  const engine::Quat east = engine::Quat::Euler(0, 90, 0);
  trailer.Object().SetPose({135, 0.1f, 244}, east);
  town.Level->VehicleMoveTo({135 + 2.5f - car.TrailerConnectorPosition->LocalPosition().z, 0.3f, 244}, east);
  Frames(1.5f);
  Hold(Key::J, 0.02f);  // the phone comes up, and has no use for E
  for (int times = 0; times < 2; ++times) Hold(Key::E, 0.02f);
  CHECK(car.ConnectedTrailer);
  Frames(0.5f);
  Hold(Key::J);  // the phone goes away
  CHECK_FALSE(town.Hud.GamePhone->IsOpen());
  Hold(Key::E);
  CHECK_FALSE(car.ConnectedTrailer);
}

TEST_CASE("a key press that was meant for the card with a job's pay doesn't answer a prompt") {
  TownAtDesk town;
  int answers = 0;
  auto& prompts = *EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
  const auto& repair = *engine::content.Find<Kelto::InteractionSystem::InteractionViewDataConfig>("level/repair view");
  engine::SceneObject& card =
      *engine::world.FindFirst<Kelto::QuestSystem::InterQuestPanel>()->Object().FindChild("window");
  engine::SceneObject& advert = MakeAdvert();
  for (bool isBehindCard : {true, false}) {  // or it comes up afterwards, when the pay is enough for a repair
    CAPTURE(isBehindCard);
    auto offer = [&] { REQUIRE(prompts.StartInteraction(repair, true, [&](bool) { ++answers; })); };
    if (isBehindCard) offer();
    card.SetActive(true);
    Frames(0.1f);
    advert.SetActive(true);
    Frames(1);
    for (auto* closed : {&advert, &card}) closed->SetActive(false);
    if (!isBehindCard) offer();
    for (int times = 0; times < 4; ++times) Hold(Key::E);
    CHECK(std::exchange(answers, 0) == 0);
    Frames(0.2f);
    Hold(Key::E);
    CHECK(std::exchange(answers, 0) == 1);
    prompts.EndInteraction();
  }
}

TEST_CASE("a player who has his wreck repaired at the workshop isn't offered the repair again") {
  TownAtDesk town;
  PlayerData::Money().Set(600);
  const engine::SceneObject& station = *LevelPlaces::Find("repair");
  town.Level->VehicleMoveTo(station.Position() + engine::Vec3{0, 0.3f, 0}, station.Rotation());
  town.Level->SelectedVehicle->MarkAsDead();
  town.Level->SelectedVehicle->CarController->EngineDamageableObject->Health = 0;
  Frames(2.5f);
  for (int times = 0; times < 2; ++times) {  // the repair takes its time
    Hold(Key::E);
    CHECK_FALSE(FittingRepair::Instance());
  }
  REQUIRE(PlayerData::Money().Get() == 100);
  Frames(3);
  CHECK_FALSE(FittingRepair::Instance());
}

TEST_CASE(
    "a game that stands is silent, but music and clicks are heard while their volume is set, and a room goes on") {
  for (SceneMode mode : {SceneMode::Single, SceneMode::Multiplayer}) {
    CAPTURE(engine::EnumText(mode));
    TownAtDesk town;
    town.Level->CurrentMode = mode;
    const bool stops = mode == SceneMode::Single;
    auto& source = engine::world.Create("sound").Add<engine::AudioSource>();
    auto hears = [&](engine::AudioChannel channel) {
      source.Channel = channel;
      return source.State().Gain > 0;
    };
    auto check = [&](bool effects, bool others) {
      CHECK(hears(engine::AudioChannel::Effects) == effects);
      CHECK(hears(engine::AudioChannel::Music) == others);
      CHECK(hears(engine::AudioChannel::Interface) == others);
    };
    for (ButtonKey way : {ButtonKey::Pause, ButtonKey::Settings}) {
      const bool quiet = stops && way == ButtonKey::Pause;
      town.Hud.Click(way);
      check(!stops, !quiet);
      town.Hud.Click(ButtonKey::Settings);
      check(!stops, true);
      Hold(Key::Escape);
      check(way == ButtonKey::Settings || !stops, !quiet);
      if (way == ButtonKey::Pause) Hold(Key::Escape);
      check(true, true);
      CHECK(engine::loop.Time.Scale == 1);
    }
  }
}

TEST_CASE("no key reaches the car or the HUD under the loading screen or an advert") {
  TownAtDesk town;
  engine::SceneObject& advert = MakeAdvert();
  engine::SceneObject& loading = *engine::content.New(Loader::ScreenAddress);
  loading.GetInChildren<SceneManagment::ILoadingScreen>()->Show("", {}, true);
  loading.SetActive(false);

  for (engine::SceneObject* cover : {&advert, &loading}) {
    cover->SetActive(true);
    for (Key key : {Key::M, Key::J, Key::Escape}) Hold(key);
    CHECK_FALSE(town.Drives());
    CHECK_FALSE(engine::input.CursorLocked);
    cover->SetActive(false);
    CHECK_FALSE(engine::ui::events.Owner());
  }
  CHECK(town.Drives());
}

TEST_CASE("a key that is pressed before the level's managers are there does nothing") {
  Desk desk;
  Testing::FreshGame();
  engine::world.Create("hud").Add<UiControllerInput>();
  for (Key key : {Key::M, Key::J, Key::Escape, Key::Tab}) Hold(key);
  CHECK_FALSE(engine::input.CursorLocked);
  engine::world.Quit();
}

TEST_CASE("a level leaves neither its pause nor its visited regions to the next one") {
  using Environment::Regions::RegionManager;
  {
    TownAtDesk town;
    Frames(RegionManager::VISIT_REGION_DELAY + 1);
    REQUIRE(RegionManager::OnVisitedRegionsTotal.Last());
    town.Hud.Click(ButtonKey::Pause);
    town.Hud.Click(ButtonKey::Garage);
  }
  CHECK_FALSE(GameplayUiEvents::IsPaused);
  CHECK_FALSE(RegionManager::OnVisitedRegionsTotal.Last());
}

}  // namespace Drav::Gameplay::UI::keys_test
