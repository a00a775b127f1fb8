/*
 * Drives the panels as a player would, by clicks, keys and drags, and checks the shown text, the
 * saved values and the callbacks. A stage sets up a screen, a language, a save in memory and
 * swapped services, and its destructor puts the global settings back, so a case starts from a
 * known state. Most effects need frames to pass, hence the waits between an action and its check;
 * where a check follows at once, the effect is expected within the call itself.
 */
#include <doctest/doctest.h>

#include "app/data_transfer.h"
#include "app/panels/cheats.h"
#include "app/panels/currency_panels.h"
#include "app/panels/dialog_message.h"
#include "app/panels/disconect_panel.h"
#include "app/panels/hud_layout.h"
#include "app/panels/keyboard_hints.h"
#include "app/panels/loader_panel.h"
#include "app/panels/rate_us_panel.h"
#include "app/panels/save_conflict_panel.h"
#include "app/panels/settings_panel.h"
#include "app/region_connector.h"
#include "app/services.h"
#include "app/testing.h"
#include "app/testing_services.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "engine/platform/application.h"
#include "engine/platform/preferences.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/input_field.h"
#include "engine/ui/testing.h"
#include "foundation/game_settings.h"
#include "foundation/ui/information_panel.h"
#include "platform/bridge/app_review.h"
#include "platform/bridge/sdk.h"

using namespace Drav;
using engine::Vec2;
using engine::world;
using engine::ui::Stage;
using engine::ui::TestScreen;
using UI::Panels;

namespace {

// The save and the swapped services are members, so they exist before the constructor's body uses
// them and are still there when the destructor's body quits the world.
struct PanelStage : Stage {
  std::shared_ptr<Data::MemorySaveProvider> Saved = std::make_shared<Data::MemorySaveProvider>();
  // There is neither a level nor a garage.
  engine::Replaced<float*(bool)> Sensitivity{services.CameraSensitivity, [](bool) { return nullptr; }};
  engine::Replaced<std::string()> Link{services.CommunityLink, [] { return ""; }};
  engine::Replaced<std::vector<std::string>()> Cars{services.VehicleIds, [] { return std::vector<std::string>(); }};

  explicit PanelStage(const TestScreen& screen = {}, std::string_view language = "en") : Stage(screen, language) {
    // Must come before a panel or setting reads the save, or values would come from elsewhere.
    Data::GameData::UseForTests(Saved);
    Kiv::GameSettings::SetMobilePlatform(screen.Phone);
    Testing::FreshApplication();
    DataTransfer::SetSceneMode(SceneMode::Garage);
  }
  // The platform and the flags are global, so they are set back here for the cases that follow.
  ~PanelStage() {
    world.Quit();
    Testing::FreshApplication();
    Kiv::GameSettings::SetMobilePlatform(true);
    Kiv::GameSettings::InitFlags(true);
  }
  // Presses the button directly, without a pointer, so it works even if something covers the
  // button. Use the stage's Click where being reachable is part of the check.
  template <class T> static void PressButton(T& panel, const char* name) {
    engine::SceneObject* part = panel.Object().FindChild(name);
    REQUIRE(part);
    part->template Get<engine::ui::Button>()->Press();
  }
  static std::string TextOf(const engine::Component& panel, const char* name) {
    engine::SceneObject* part = panel.Object().FindChild(name);
    REQUIRE(part);
    return part->Get<engine::ui::Text>()->Shown();
  }
};

GameSettings::SettingPanel& OpenSettingsWithCheats() {
  // Cheats are enabled before the panel opens; a settings panel opened without this has no cheats
  // page at all.
  Kiv::GameSettings::EnableCheatsForTests();
  GameSettings::Settings::OpenPanelAsync();
  return GameSettings::Settings::GetPanelAsync();
}

}  // namespace

// Two screens, two languages and nine entries give 36 stages and as many pictures. A fresh stage
// for each keeps one panel from affecting the next.
TEST_CASE("every panel fits its screen in both languages") {
  struct {
    const char* Name;
    std::function<void()> Show;
  } panels[] = {
      {"settings", [] { GameSettings::Settings::OpenPanelAsync(); }},
      {"settings-controls",
       [] {
         using Type = GameSettings::SettingPanel::SettingType;
         GameSettings::Settings::OpenPanelAsync();
         GameSettings::Settings::GetPanelAsync().SelectTab(Type::ControlContent, Type::Control);
       }},
      {"settings-cheats",
       [] { OpenSettingsWithCheats().Object().GetInChildren<Kelto::Cheats::CheatsPanel>()->ShowCheatPanel(true); }},
      {"dialog",
       [] {
         // Nobody waits for the answer, so the task is let go and the dialog just stays open for
         // the picture.
         DialogMessage::ShowAsync(engine::Translate("key_technical_issue"),
                                  {DialogMessage::CreateCancelAction(), DialogMessage::CreateYesAction()})
             .Detach();
       }},
      {"disconnected",
       [] {
         UI::DisconectingHandler::ShowPanel(engine::Translate("key_login_from_another_device"),
                                            engine::Translate("key_retry"), {});
       }},
      {"save-conflict", [] { Panels::Open<UI::SaveConflictPanel>(); }},
      {"save-conflict-none-here",
       [] {
         // Replaces the stage's single save with two separate empty ones, the case in which there
         // is nothing to compare.
         Data::GameData::UseForTests(std::make_shared<Data::MemorySaveProvider>(),
                                     std::make_shared<Data::MemorySaveProvider>());
         Panels::Open<UI::SaveConflictPanel>();
       }},
      {"rate", [] { Panels::Open<UI::RateUsPanel>(); }},
      {"loading",
       [] {
         // Forced, so the content is there at once. With the default half-second fade it would
         // still be hidden when the picture is taken after 0.4 s.
         engine::content.New("LoaderUI")->GetInChildren<SceneManagment::Ui::UiLoaderPanel>()->Show("...", {}, true);
       }},
  };
  for (const TestScreen& screen : {TestScreen::Desktop(), TestScreen::SmallPhone()}) {
    for (const char* language : {"en", "ru"}) {
      for (auto& panel : panels) {
        PanelStage stage(screen, language);
        panel.Show();
        stage.Wait(0.4f);
        // Goes through a copy, so the loop doesn't depend on the live list. FAIL_CHECK carries on
        // after a fault, and one run reports them all.
        for (auto& canvas : std::vector(engine::ui::events.Canvases()))
          for (const std::string& fault : canvas->FindFaults())
            FAIL_CHECK(fmt::format("{}{} {}: {}", panel.Name, screen.Name, language, fault));
        stage.Save(fmt::format("build/pictures/{}{}-{}.png", panel.Name, screen.Name, language));
      }
    }
  }
  CHECK(engine::content.Problems().empty());
}

TEST_CASE("a question is answered once, and dims the screen while any is open") {
  PanelStage stage;
  int confirmed = 0;
  auto ask = [&] {
    return DialogMessage::ShowAsync(
        "Leave?", {DialogMessage::CreateCancelAction(), DialogMessage::CreateYesAction([&] { ++confirmed; })});
  };
  // Both are asked before either is answered, so two dialogs are open on one canvas.
  engine::Task<bool> first = ask(), second = ask();
  auto* canvas = world.FindFirst<DialogSystem::UI::DialogPanel>();
  auto dialogs = canvas->Object().GetAllInChildren<DialogSystem::UI::DialogSubPanel>(false);
  REQUIRE(dialogs.size() == 2);
  // The last button is yes, because ask() lists the cancel action first and the yes action second.
  auto yes = [](auto* dialog) { return dialog->Object().template GetAllInChildren<engine::ui::Button>(false).back(); };
  yes(dialogs[0])->Press();
  stage.Wait(0.05f);
  CHECK(first.Done());
  CHECK(!second.Done());
  CHECK(confirmed == 1);
  engine::SceneObject* shadow = canvas->Object().FindChild("imageShadowBackground");
  // The second question is still open, so the background stays dimmed although the first was
  // answered.
  CHECK(shadow->ActiveSelf());
  stage.Press(engine::Key::Escape);  // declines
  stage.Wait(0.05f);
  CHECK(second.Done());
  // Still 1: Escape finished the second question without running its yes action.
  CHECK(confirmed == 1);
  CHECK(!shadow->ActiveSelf());

  // Bad input must not leave the asker waiting. An empty description and an unknown dialog name
  // each give a task that is done at once, with the reason in the log.
  engine::LogCapture log;
  CHECK(DialogMessage::ShowAsync("").Done());
  CHECK(DialogMessage::ShowAsync("No dialog", "x", {}, {}).Done());
  CHECK(log.Contains("Desc is empty, description can't be empty"));
  CHECK(log.Contains("Dialog panel protoform is null. Path: No dialog"));
  engine::CancelSource cancel;
  // A cancelled question ends too, but only after some frames, unlike the two above.
  engine::Task<bool> cancelled = DialogMessage::ShowAsync("Leave?", cancel.Token());
  cancel.Cancel();
  stage.Wait(0.05f);
  CHECK(cancelled.Done());
}

// The dialog object is opened again for the next question, so a late cancel from the first asker
// could reach the wrong one.
TEST_CASE("a dialog that is used again isn't closed by the question before") {
  PanelStage stage;
  engine::CancelSource firstAsker;
  engine::Task<bool> first = DialogMessage::ShowAsync("One?", firstAsker.Token());
  auto* dialog = world.FindFirst<DialogSystem::UI::DialogSubPanel>(false);
  dialog->Close();
  engine::Task<bool> second = DialogMessage::ShowAsync("Two?");
  // The same object must be open again here, or the rest would prove nothing about reuse.
  REQUIRE(dialog->IsOpen());
  // Comes after the second question was asked: the old token may end the first task but has to
  // leave the new dialog alone.
  firstAsker.Cancel();
  stage.Wait(0.05f);
  CHECK(first.Done());
  CHECK(!second.Done());
  CHECK(dialog->IsOpen());
}

TEST_CASE("a question ends with the scene in which it was asked, and a message beside it doesn't") {
  PanelStage stage;
  // Both actions raise the same counter, so it shows that a question was answered, not which way.
  int answers = 0;
  auto ask = [&] {
    auto answer = [&] { ++answers; };
    return DialogMessage::ShowAsync(
        "Leave?", {DialogMessage::CreateCancelAction(answer), DialogMessage::CreateYesAction(answer)});
  };
  engine::Task<bool> question = ask();
  // The button has an empty action, so closing the message leaves the counter alone.
  UI::InformationHandler::ShowInformation("There is news", {{"Good", {}}});
  stage.Wait(0.5f);
  world.ClearScene();
  // The task ends in the frame after the scene is cleared, not necessarily inside ClearScene.
  world.Frame(0.02);
  CHECK(question.Done());
  CHECK_FALSE(world.FindFirst<DialogSystem::UI::DialogSubPanel>());
  REQUIRE(UI::InformationHandler::IsShown());
  // Return closes the message that outlived the scene. The counter staying at 0 shows that the key
  // didn't reach the old question.
  stage.Press(engine::Key::Return);
  CHECK_FALSE(engine::ui::events.Owner());
  CHECK(answers == 0);
  // Asking again proves that the cleared scene left nothing behind that would block a new dialog
  // or swallow its key.
  question = ask();  // in the next scene
  stage.Wait(0.5f);
  stage.Press(engine::Key::Return);
  CHECK(answers == 1);
}

TEST_CASE("of several lost connections the first is told") {
  PanelStage stage;
  std::string told;
  auto show = [&](const char* text) {
    // The text is captured by value, since the parameter is gone by the time the button is
    // pressed. Appending shows which callbacks ran: if both did, told would hold two letters.
    UI::DisconectingHandler::ShowPanel(text, "Again", [&told, text] { told += text; });
  };
  show("a");
  show("b");
  auto* panel = world.FindFirst<UI::DisconectPanel>();
  REQUIRE(panel);
  CHECK(stage.TextOf(*panel, "textDescription") == "a");
  world.ClearScene();  // it outlives its scene
  REQUIRE(world.FindFirst<UI::DisconectPanel>() == panel);
  world.Frame(0.02);
  stage.Press(engine::Key::Escape);  // its only way out
  CHECK(told == "a");
  CHECK(!world.FindFirst<UI::DisconectPanel>());
  // Once the panel is gone, a new loss is told again; the rule of the first holds only while one
  // is shown.
  show("c");
  CHECK(world.FindFirst<UI::DisconectPanel>());
}

// The loading screen is created after the dialog, the order in which it could cover the dialog and
// catch its clicks.
TEST_CASE("a dialog can be answered while the game loads") {
  PanelStage stage;
  int answers = 0;
  const std::function<void()> questions[] = {
      [&] { UI::DisconectingHandler::ShowPanel("Gone", "Again", [&] { ++answers; }); },
      [&] { UI::InformationHandler::ShowInformation("Not loaded", {{"Again", [&] { ++answers; }}}); }};
  for (auto& ask : questions) {
    ask();
    engine::content.New("LoaderUI")->GetInChildren<SceneManagment::ILoadingScreen>()->Show("", {}, true);
    stage.Wait(0.5f);
    REQUIRE(engine::ui::events.Owner());
    std::vector<engine::ui::Button*> buttons =
        engine::ui::events.Owner()->Object().GetAllInChildren<engine::ui::Button>(false);
    REQUIRE(buttons.size() == 1);
    // A click by pointer, not a direct press, because the question is whether the button can be
    // reached.
    stage.Click(*buttons[0]);
    stage.Wait(0.5f);
  }
  CHECK(answers == 2);
}

TEST_CASE("a review is paid only where a store showed its dialog") {
  // Both steps succeed, so the store itself never stands in the way of the reward.
  struct Store final : Spanlet::Sdk::Review {
    engine::Task<bool> RequestFlow() override { co_return true; }
    engine::Task<bool> LaunchFlow() override { co_return true; }
  };
  for (bool hasStore : {true, false}) {
    PanelStage stage;
    int paid = 0;
    engine::Replaced reward(services.ShowReward, [&](int money, int) { paid += money; });
    // Set before the module starts, so that Init() already meets the store, or its absence.
    Spanlet::Sdk::services.Review = hasStore ? std::make_shared<Store>() : nullptr;
    Spanlet::Sdk::UseLocalServices();
    Spanlet::Modules::XAppReview::Init().Detach();
    auto& panel = *stage.New("app/rate")->Get<UI::RateUsPanel>();
    stage.Wait(0.1f);
    CHECK(panel.CanShowPopup() == hasStore);
    // Opened even where CanShowPopup() is false, so that the case without a store is also played
    // through and seen to pay nothing.
    panel.Open();
    // The reward button may be hidden at first, so each of the two rounds clicks it if it is
    // active and otherwise presses Return.
    for (int press = 0; press < 2; ++press) {
      stage.Wait(0.5f);
      if (auto* take = panel.Object().FindChild("buttonGetReward"); take->Active())
        stage.Click(*take->Get<engine::ui::Button>());
      else
        stage.Press(engine::Key::Return);
    }
    // Compares only whether something was paid, so the size of the reward can change freely.
    CHECK((paid > 0) == hasStore);
  }
}

TEST_CASE("the program ends from the garage's settings") {
  PanelStage stage;
  GameSettings::Settings::OpenPanelAsync();
  auto* quit = GameSettings::Settings::GetPanelAsync().Object().FindChild("buttonQuit");
  // The extra parentheses are needed: doctest can't take a bare && apart inside an assertion. The
  // stage is in garage mode, where this button is expected.
  REQUIRE((quit && quit->Active()));
  stage.Click(*quit->Get<engine::ui::Button>());
  CHECK(engine::application.QuitRequested());
}

TEST_CASE("the settings name the server in the language that was just chosen") {
  PanelStage stage;
  engine::Replaced probe(RegionConnector::ChatConnector, [] { return nullptr; });
  Testing::Client::UseRemoteValues({{"imsdk_url", "localhost#main"}});
  RegionConnector& region = RegionConnector::Instance();
  region.SetNetworkerConnector(std::make_unique<Testing::FakeServer>());
  // Runs on its own while the wait gives it frames; the REQUIRE below then makes sure that it got
  // through.
  region.TryConnect().Detach();
  stage.Wait(0.5f);
  REQUIRE(region.IsInitialized());

  GameSettings::Settings::OpenPanelAsync();
  stage.Wait(0.1f);
  auto& server = *GameSettings::Settings::GetPanelAsync().Object().FindChild("buttonRegion");
  CHECK(server.Get<engine::ui::Button>()->Label()->Shown() == "Server: this computer");
  engine::localization.SetLanguage("ru");
  // There is no wait after the change of language, so the label has to be rewritten within
  // SetLanguage.
  CHECK(server.Get<engine::ui::Button>()->Label()->Shown() == "Сервер: этот компьютер");
}

TEST_CASE("settings rows change what they show") {
  using namespace GameSettings;
  using Type = SettingPanel::SettingType;
  PanelStage stage;
  // The numbers below start from defaults, which values left in the preferences would spoil.
  engine::preferences.DeleteAll();
  Settings::OpenPanelAsync();
  SettingPanel& panel = Settings::GetPanelAsync();
  // Finds a row by its option and gives null if there is none, so a missing row has to be caught
  // before it is used.
  auto row = [&](Type option) {
    for (auto* selector : panel.Object().GetAllInChildren<SettingOptionSelector>())
      if (selector->Option() == option) return selector;
    return static_cast<SettingOptionSelector*>(nullptr);
  };
  SettingOptionSelector* all = row(Type::AllSounds);
  REQUIRE(all);
  CHECK(stage.TextOf(*all, "valueText") == "50");
  stage.PressButton(*all, "buttonIncrease");
  CHECK(stage.TextOf(*all, "valueText") == "60");
  // One press adds 10 to the shown 50, and the shown 60 is the volume 0.6.
  CHECK(Settings::GetAudioVolume(SettingAudioType::Master) == 0.6f);
  engine::loop.Time.Scale = 0;  // he plays alone, and the game stands meanwhile
  // At 60, steps of -10 need six repeats to reach 0. They must fit into 0.75 s of real time with
  // the time scale at 0, and further ones must not go below 0.
  all->Get<SettingAudioButtonController>()->StartHold(-10);
  stage.Wait(0.75f);
  all->Get<SettingAudioButtonController>()->StopHold();
  engine::loop.Time.Scale = 1;
  CHECK(stage.TextOf(*all, "valueText") == "0");

  panel.SelectTab(Type::QualityContent, Type::Quality);
  SettingOptionSelector* picture = row(Type::QualityOption);
  Settings::SetQualityLevel(3);
  // One step past level 3 wraps round to level 0, shown as "Fastest".
  picture->Get<SettingQualityButtonController>()->ChangeValue(1);
  CHECK(Settings::GetQualityLevel() == 0);
  CHECK(stage.TextOf(*picture, "valueText") == "Fastest");

  panel.SelectTab(Type::ControlContent, Type::Control);
  CHECK(row(Type::SensivityHorizontal)->Object().Active());
  CHECK(stage.TextOf(*row(Type::SensivityHorizontal), "valueText") == "30");
  stage.PressButton(*row(Type::SensivityHorizontal), "buttonIncrease");
  // Sensitivity moves by 1, from 30 to 31, and goes into the player's save at once.
  CHECK(stage.Saved->GetInt("SensitivityHorizontal", 0) == 31);

  panel.SelectTab(Type::LanguageContent, Type::Language);
  auto* language = row(Type::LanguageOption)->Get<SettingLanguageButtonController>();
  // Copied, because the current language is about to change.
  std::string before = engine::localization.Current().Code;
  language->ChangeValue(1);
  CHECK(engine::localization.Current().Code != before);
  CHECK(panel.Object().FindChild("textButtonClose")->GetInChildren<engine::ui::Text>()->Shown() == "Гараж");
  language->ChangeValue(-1);
  CHECK(engine::localization.Current().Code == before);
  // The stage is already in the garage, so there is no way "back" to offer, and cheats were not
  // enabled for this panel.
  CHECK(!panel.Object().FindChild("buttonExitToGarage")->ActiveSelf());
  CHECK(!panel.Object().GetInChildren<Kelto::Cheats::CheatsPanel>());
  CHECK(!panel.Object().FindChild("buttonOpenCheats")->ActiveSelf());
  panel.Close();
}

TEST_CASE("the cheats page takes turns with the others, and changes what the player has") {
  using namespace Kelto::Cheats;
  PanelStage stage;
  // The empty id in the middle checks that unlocking gets past it to "bus".
  engine::Replaced cars(services.VehicleIds, [] { return std::vector<std::string>{"taxi", "", "bus"}; });
  auto& panel = OpenSettingsWithCheats();
  auto shown = [&](const char* name) { return panel.Object().FindChild(name)->Active(); };
  auto click = [&](engine::SceneObject* part) {
    // Waits first, so the panel has come to rest before the pointer aims at the button.
    stage.Wait(0.3f);
    stage.Click(*part->Get<engine::ui::Button>());
  };
  click(panel.Object().FindChild("buttonOpenCheats"));
  CHECK(shown("cheatsPanel"));
  CHECK(!shown("soundsContent"));

  auto rows = panel.Object().GetAllInChildren<CheatButtonCurrency>();
  REQUIRE(rows.size() == 6);
  CHECK(stage.TextOf(*rows[3], "textDescription") == "Take away crystals");
  // Money starts at 30 for each entry. Row 0 adds: 100 gives 130, while -5 and an empty field
  // change nothing. Row 1 takes away: 20 leaves 10, 50 stops at 0 instead of -20, and 0 takes
  // everything. Row 2 leaves money alone.
  struct {
    size_t Row;
    const char* Typed;
    int Money;
  } cases[] = {{0, "100", 130}, {0, "-5", 30}, {0, "", 30}, {1, "20", 10}, {1, "50", 0}, {1, "0", 0}, {2, "9", 30}};
  for (auto& test : cases) {
    PlayerData::Money().Set(30);
    rows[test.Row]->Object().GetInChildren<engine::ui::InputField>()->SetValue(test.Typed);
    stage.PressButton(*rows[test.Row], "buttonPerform");
    CHECK(PlayerData::Money().Get() == test.Money);
  }
  stage.PressButton(*panel.Object().GetInChildren<CheatButtonUnlockVehicles>(), "buttonPerform");
  // The key is the prefix followed directly by the vehicle's id.
  CHECK(stage.Saved->GetBool("purchased_vehiclebus", false));

  auto* tabs = panel.Object().GetInChildren<engine::ui::Tabs>();
  click(&tabs->Buttons()[1]->Object());  // from here, every tab leads to the first page
  CHECK(!shown("cheatsPanel"));
  CHECK(shown("soundsContent"));
  CHECK(tabs->Selected() == 0);
  tabs->Buttons()[1]->Press();  // as a key or a gamepad does
  CHECK(shown("qualityContent"));
}

TEST_CASE("the small settings panel keeps what was chosen, and closes when it has shrunk") {
  PanelStage stage;
  auto& panel = Panels::Open<GameSettings::SettingsPanel>();
  auto& radio = *panel.Object().FindChild("audioVolumeSliderRadio")->Get<engine::ui::Slider>();
  radio.Set(0.9f);
  // Reads the value back from the save, so a volume that was only held in memory would be lost
  // here.
  GameSettings::Settings::RestoreSettingsFromSave();  // as at the next start
  // Switching the panel off and on makes it fill its slider anew from the settings.
  panel.Object().SetActive(false);
  panel.Object().SetActive(true);
  CHECK(radio.Value() == doctest::Approx(0.9));
  panel.OnClickClose();
  // Still open right after the click, because closing waits for the shrinking to end.
  CHECK(panel.IsOpen());
  stage.Wait(0.3f);
  CHECK(!panel.IsOpen());
}

namespace {

// A screen with one movable control, its editor, and a rectangle that nothing may cover.
struct HudStage : PanelStage {
  Kelto::UIPositioningSystem::UIPositioningElementEditor* Editor;
  Kelto::UIPositioningSystem::UIPositioningElementApplier* Applier;
  HudStage() : PanelStage(TestScreen{1000, 500, false}) {
    // The base constructor has set the platform from the screen, so this has to follow it, and
    // come before the manager is created, for ids to get the "MOBILE_" prefix.
    Kiv::GameSettings::SetMobilePlatform(true);
    // Editor and applier share the id "gas", which ties them to one record. A scaleUnpin of 1
    // replaces the default of 2, so the box keeps its size while unpinned.
    engine::content.AddFile("hud_test.json", R"({
      "test/hud": { "hud": "fill", "children": [
        { "box editor": "bottom left", "width": 100, "height": 100, "fill": "main", "UIPositioningElementEditor": { "uniqueID": "gas", "scaleUnpin": 1 } },
        { "box applier": "bottom left", "width": 100, "height": 100, "UIPositioningElementApplier": { "uniqueID": "gas" } },
        { "box": "top right", "width": 200, "height": 200, "UIPositioningElementBlocker": {} } ] } })");
    // The manager and the entry point come before the controls, which look the manager up. The
    // wait below gives the controls frames in which to finish starting.
    world.Create("managers").Add<Kelto::UIPositioningSystem::UIPositioningDataManager>();
    world.Create("entry").Add<EntryPoint>();
    engine::SceneObject* hud = New("test/hud");
    REQUIRE(hud);
    Wait(0.1f);
    Editor = hud->GetInChildren<Kelto::UIPositioningSystem::UIPositioningElementEditor>();
    Applier = hud->GetInChildren<Kelto::UIPositioningSystem::UIPositioningElementApplier>();
  }
  Vec2 CenterOf(engine::Component& part) {
    // Rebuilds the layout first, so a move made in this very frame is already in the measured
    // place.
    part.Get<engine::ui::RectTransform>()->RebuildNow();
    return MiddleOf(part);
  }
};

}  // namespace

TEST_CASE("driving controls can be moved, stay on the screen and are kept") {
  HudStage stage;
  Vec2 home = stage.CenterOf(*stage.Editor);
  stage.Drag(home, {700, 250});
  world.Frame(0.02);
  CHECK(Distance(stage.CenterOf(*stage.Applier), stage.CenterOf(*stage.Editor)) < 2);
  CHECK(stage.CenterOf(*stage.Editor).x > 600);
  std::string saved = stage.Saved->GetString("UI_POSITIONING_DATAS", "");
  // Only the beginning is compared: the id carries its platform, and the numbers after it depend
  // on the drag.
  CHECK(saved.starts_with(R"({"ds":[{"id":"MOBILE_gas","aP":{"v":[)"));

  stage.Drag(stage.CenterOf(*stage.Editor), {990, 20});  // half outside
  Vec2 corner = stage.CenterOf(*stage.Editor);
  // The limits fit a scale of about 0.69 pixels per unit: the box of 100 is some 69 pixels wide,
  // half of it 34.5. Its middle must therefore stay below 1000 - 34 = 966 and above 34.
  CHECK(corner.x < 966);
  CHECK(corner.y > 34);
  stage.Drag(corner, {900, 400});  // onto what must stay free
  auto corners = stage.Editor->Get<engine::ui::RectTransform>()->ScreenCorners();
  // At that scale the blocker of 200 covers about 138 pixels, from x 862 and y 362 to the corner
  // of the screen. The box is clear of it if its top right corner lies left of 862 or below 362.
  CHECK((corners[2].x < 862 || corners[2].y < 362));

  auto* manager = EntryPoint::Get<Kelto::UIPositioningSystem::UIPositioningDataManager>();
  manager->RemoveAllPositioningDatas(false);
  manager->SaveData();
  // Removing the records alone brings the control back to where content puts it, with no frame in
  // between.
  CHECK(Distance(stage.CenterOf(*stage.Editor), home) < 2);
  CHECK(stage.Saved->GetString("UI_POSITIONING_DATAS", "") == R"({"ds":[]})");

  // Three numbers are no valid position and read as zero, but the record itself is kept and is
  // found by its id without the platform.
  stage.Saved->SetString("UI_POSITIONING_DATAS", R"({"ds":[{"id":"MOBILE_a","aP":{"v":[1,2,3]}},{"id":"PC_a"}]})");
  manager->LoadData();
  Kelto::UIPositioningSystem::UIPositioningData data;
  CHECK(manager->TryGetPositioningData("a", data));
  CHECK(data.anchoredPosition.ToVector2() == Vec2{});
  // Text that can't be parsed logs one error and leaves the records loaded before in place, so "a"
  // is still found.
  stage.Saved->SetString("UI_POSITIONING_DATAS", "{broken");
  engine::LogCapture log;
  manager->LoadData();
  CHECK(log.Count(engine::LogLevel::Error) == 1);
  CHECK(manager->TryGetPositioningData("a", data));
}

TEST_CASE("money counts, hints follow the player's choice, and cheats stay out of reach") {
  PanelStage stage;
  PlayerData::Money().Set(500);
  engine::SceneObject* money = stage.New("app/money");
  stage.Wait(1);
  CHECK(stage.TextOf(*money->Get<UI::MoneyPanel>(), "number") == "500");
  PlayerData::Money().Set(200);
  stage.Wait(0.1f);
  // After 0.1 s the number is still on its way from 500 to 200; half a second later it has
  // arrived.
  CHECK(stage.TextOf(*money->Get<UI::MoneyPanel>(), "number") != "200");
  stage.Wait(0.5f);
  CHECK(stage.TextOf(*money->Get<UI::MoneyPanel>(), "number") == "200");
  PlayerData::Money().Set(500);
  stage.Wait(0.1f);
  // Disabling breaks off the count, and the amount changes while the panel is hidden. Once
  // enabled, it must end at 200 and not at the old goal.
  money->SetActive(false);  // in the middle of counting
  PlayerData::Money().Set(200);
  money->SetActive(true);
  stage.Wait(1);
  CHECK(stage.TextOf(*money->Get<UI::MoneyPanel>(), "number") == "200");
  auto room = [&] { return money->FindChild("number")->Get<ui::RectTransform>()->Width(); };
  const float three = room();
  PlayerData::Money().Set(1000);
  // One short step is enough for the field to take the width of four digits, though the count
  // towards 1000 has barely begun.
  stage.Wait(0.02f);
  const float four = room();
  CHECK(four > three);
  // 40 steps of 0.02 s watch 0.8 s of counting, during which the width may not change even once.
  for (int i = 0; i < 40; ++i) {
    stage.Wait(0.02f);
    CHECK(room() == four);  // or the buttons beside it would tremble
  }
  PlayerData::Money().Set(111);
  money->SetActive(false);
  PlayerData::Money().Set(1000);
  PlayerData::Money().Set(111);
  money->SetActive(true);
  stage.Wait(1);
  // The width follows the number of digits: 111 needs exactly as much room as 200 did, although
  // its digits are narrow in many fonts.
  CHECK(room() == three);
  PlayerData::Money().Set(900);  // counting up takes longer than the count down that replaces it
  PlayerData::Money().Set(100);
  stage.Wait(1);
  CHECK(stage.TextOf(*money->Get<UI::MoneyPanel>(), "number") == "100");

  using namespace Kelto::KeyboardHintsSystem;
  KeyboardHintsController& hints = world.Create("hints").Add<KeyboardHintsController>();
  // Called by hand, since this stage creates no entry point.
  hints.Initialize();
  CHECK(hints.CanShowKeyboardHints());
  hints.SetShowKeyboardHints(false);
  // The default passed here is true, so a false result proves that the choice was really written.
  CHECK(!stage.Saved->GetBool("SHOW_KEYBOARD_HINTS", true));
  hints.SetShowKeyboardHints(true);
  Kiv::GameSettings::SetMobilePlatform(true);
  // The player's choice is still true; the platform alone forbids the hints.
  CHECK(!hints.CanShowKeyboardHints());

  using Kelto::Cheats::Cheats;
  // Cheats were not enabled in this case, so neither call may have an effect, and the 100 from
  // above remains.
  Cheats::ChangeCurrency(Cheats::CurrencyType::Soft, Cheats::OperationType::Add, 1000);
  Cheats::ResetProgress();
  CHECK(PlayerData::Money().Get() == 100);
}
