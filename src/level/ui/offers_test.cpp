// Offers in a level: rewards for watching an advert, and hints that are shown only now and then.
#include "economy/universal_reward.h"
#include "engine/types/json.h"
#include "foundation/game_settings.h"
#include "level/activities/reward_placement.h"
#include "level/events/event_things.h"
#include "level/map/minimap_panels.h"
#include "level/ui/first_keys_panel.h"
#include "level/ui/game_phone.h"
#include "level/ui/mini_prompts.h"
#include "level/ui/testing.h"
#include "level/ui/ui_manager.h"
#include "platform/ads_manager.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/local_sdk.h"
#include "platform/bridge/spanlet_config.h"
#include "quests/quest_controller.h"

namespace Drav::Gameplay::UI::offers_test {

using Kelto::GamePhoneSystem::GamePhoneController;

// A town whose adverts are ended by the test: showing one only stores the callback that finishes
// it, and EndAdvert calls that callback with the outcome. The services are global, so the
// destructor takes them away again.
struct TownWithAdverts : Town {
  std::function<void(bool)> Running;  // ends the advert that is on the screen

  TownWithAdverts() {
    using namespace Spanlet;
    Sdk::services.Ads = std::make_shared<Sdk::DevelopmentAds>();
    Sdk::DevelopmentAds::ShowView = [this](auto, float, std::function<void(bool)> end) { Running = std::move(end); };
    SpanletConfig::Use(*engine::ParseJson(R"({"config": {"AdlumeRewardedUnitId": "r"}})"));
    Modules::Ads::XAds::Init().Detach();
    // Init was detached and goes on by itself, so some time has to pass before a test asks for an
    // advert.
    Play(3);
  }
  ~TownWithAdverts() {
    // ShowView is static and its lambda holds this town, which is about to go.
    Spanlet::Sdk::DevelopmentAds::ShowView = {};
    Spanlet::Sdk::services.Ads = nullptr;
  }
  // Waits for the advert to come up and fails if none did. The four seconds afterwards let its
  // outcome take effect before the test looks.
  void EndAdvert(bool watched) {
    Play(0.5f);
    REQUIRE(Running);
    // Running is emptied before the call, so an advert that is started from within the callback
    // isn't lost, and a second EndAdvert without a new advert fails above.
    std::exchange(Running, nullptr)(watched);
    Play(4);
  }
};

TEST_CASE("a watched advert repairs the car and one that is closed doesn't; either way the player drives on") {
  TownWithAdverts town;
  UiManager& hud = *EntryPoint::Get<UiManager>();
  auto& car = *town.Level->SelectedVehicle;
  // Four rounds in one town. Each marks the car as dead anew, so a repair in one round can't pass
  // for a repair in the next.
  for (bool byPhone : {false, true})
    for (bool watched : {false, true}) {
      INFO("by phone " << byPhone << ", watched " << watched);
      car.MarkAsDead();
      if (byPhone) {
        hud.Click(ButtonKey::ButtonPhone);
        Play(0.5f);
        hud.GamePhone->Object().GetInChildren<Kelto::GamePhoneSystem::ButtonGamePhoneRepairCar>()->OnButtonClick();
      } else {
        hud.MainPanel->ButtonRepair->Press();
      }
      // The game stands still while the advert is on the screen, and has to run again afterwards
      // whether or not it was watched.
      CHECK(engine::loop.Time.Scale == 0);
      town.EndAdvert(watched);
      CHECK(car.IsDead == !watched);
      CHECK(engine::loop.Time.Scale == 1);
    }
}

TEST_CASE("a present is paid once, for an advert that was watched") {
  using Kelto::RewardWorldPlacement::RewardWorldPlacementZone;
  TownWithAdverts town;
  auto zones = engine::world.FindAll<RewardWorldPlacementZone>();
  RewardWorldPlacementZone& present = **std::ranges::find_if(zones, &RewardWorldPlacementZone::IsActive);
  int worth = present.CurrentConfig()->GetFinalReward();
  // Money and crystals are added up, so the check holds whichever of the two the present pays in.
  auto owned = [] { return PlayerData::Money().Get() + PlayerData::Crystals().Get(); };
  // The closed advert comes first: it must leave the present active, and the second round then
  // collects the same one.
  for (bool watched : {false, true}) {
    // Takes the car away from the present, so that it arrives there anew in each round.
    town.Level->Respawn();
    Play(1);
    town.Level->VehicleMoveTo(present.Object().Position() + engine::Vec3{0, 0.3f, 0}, {});
    Play(1.5f);
    auto* prompt = EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
    REQUIRE(prompt->IsInteractionActive());
    prompt->Interact(true);
    town.EndAdvert(watched);
    CHECK(present.IsActive() == !watched);
    if (watched) present.SuccessShowRewardAD();  // a second answer of the advert
    // The bool serves as a count: none waiting after a closed advert, and one after a watched one,
    // although its success was reported twice.
    CHECK(UniversalReward::Waiting() == size_t(watched));
    if (!watched) continue;
    const int before = owned();  // a hit on the way to the present may have completed a mission, which pays, too
    UniversalReward::TakeCurrent();
    CHECK(owned() == before + worth);
  }
}

TEST_CASE("a new player is shown the keys until he has tried them, and not on his next visit") {
  // A global setting, so it is made before the town loads and turned back at the end for other
  // tests.
  Kiv::GameSettings::SetMobilePlatform(false);
  Town town;
  auto isShown = [] { return engine::world.FindFirst<FirstKeysPanel>()->Object().FindChild("card")->Active(); };
  // The card has to be there before each of the four keys, so trying only some of them doesn't put
  // it away.
  for (engine::Key key : {engine::Key::A, engine::Key::Space, engine::Key::X, engine::Key::LeftAlt}) {
    Play(5);
    CHECK(isShown());
    // Down and up get a frame each, so the key is held for one frame instead of going down and up
    // within the same one.
    for (auto what : {engine::InputEvent::Kind::KeyDown, engine::InputEvent::Kind::KeyUp}) {
      engine::input.Feed({.What = what, .Key = key});
      engine::input.BeginFrame(0.02f);
      Play(0.02f);
    }
  }
  Play(4);
  CHECK_FALSE(isShown());
  // Loading the level again stands for the next visit; what he has tried must outlast it.
  town.Load();
  CHECK_FALSE(isShown());
  Kiv::GameSettings::SetMobilePlatform(true);
}

TEST_CASE("the phone slides in, and its pages fade into each other; on the test ground it shows one list of quests") {
  Town town("scenes/test ground");
  auto& phone = dynamic_cast<GamePhoneController&>(*EntryPoint::Get<UiManager>()->GamePhone);
  auto height = [&] { return phone.Object().FindChild("frame")->Get<engine::ui::RectTransform>()->ScreenPosition().y; };
  auto alpha = [&](const char* page) {
    return phone.Object().FindChild(page)->Get<engine::ui::CanvasGroup>()->Alpha();
  };
  phone.Open();
  Play(0.06f);
  // Taken 0.06 seconds into the slide. A phone that jumped to its place would already be at its
  // final height here and fail the check for 50 more.
  float onItsWay = height();
  Play(0.5f);
  CHECK(height() > onItsWay + 50);
  phone.PhoneWindowsController()->Display("Quests");
  Play(0.06f);
  // A page that switched at once would have an alpha of 1 by now. The inner parentheses are needed
  // because CHECK can't take an && apart.
  CHECK((alpha("quests") > 0 && alpha("quests") < 1));
  Play(0.5f);
  CHECK(alpha("quests") == 1);
  CHECK_FALSE(phone.Object().FindChild("home")->Active());
  // Unequal means that exactly one of the two lists is shown.
  CHECK(phone.Object().FindChild("job")->Active() != phone.Object().FindChild("tasks")->Active());
}

TEST_CASE("a marker's prompt works until the car leaves that marker, and a map's menu lists what an icon allows") {
  Town town("scenes/test ground");
  engine::SceneObject& canvas = engine::world.Create("canvas").Add<engine::ui::Canvas>().Object();
  auto& prompt = *engine::content.New<Markers::MarkerPanel>("level/marker", &canvas)->PanelMini;
  auto &place = engine::world.Create("place").Add<engine::BoxCollider>(),
       &other = engine::world.Create("other").Add<engine::BoxCollider>();
  int acted = 0;
  auto press = [&] { prompt.Object().FindChild("button")->Get<engine::ui::Button>()->Press(); };
  prompt.OpenWith(place, "Ferry", "It waits", "Go aboard", [&] { ++acted; });
  Play(0.3f);
  CHECK(TextOf(prompt.Object(), "textTitle") == "Ferry");
  // Another place's release is ignored, so the first press counts. After the release from its own
  // place the action is gone and the second press does nothing, which leaves acted at 1.
  prompt.ReleaseFromMarker(other);
  press();
  prompt.ReleaseFromMarker(place);
  press();
  Play(0.3f);
  CHECK(acted == 1);
  CHECK_FALSE(prompt.IsOpen());

  using namespace Minimap;
  auto& menu = *engine::content.New<MinimapOptionPanel>("level/minimap_options", &canvas);
  Drav::Multiplayer::Client::GameEvents::EventMinimapAgent icon;
  // The same menu and icon serve all three rounds: None in the middle shows that an earlier item
  // doesn't stay, and the last round that it comes back.
  for (Options allowed : {Options::KickPlayer, Options::None, Options::KickPlayer}) {
    std::vector<Options> chosen;
    menu.OpenWith(icon.SetOptions(allowed), *prompt.Get<engine::ui::RectTransform>(),
                  [&](const IMinimapAgent&, Options option) { chosen.push_back(option); });
    Play(0.1f);
    for (auto* item : menu.Object().GetAllInChildren<MinimapOptionItem>(false))
      item->Get<engine::ui::Button>()->Press();
    // A vector built from a count and a value: empty for None, otherwise KickPlayer once. An item
    // too many or a doubled callback would make it longer.
    CHECK(chosen == std::vector(allowed == Options::None ? 0 : 1, allowed));
    menu.Close();
  }
}

}  // namespace Drav::Gameplay::UI::offers_test
