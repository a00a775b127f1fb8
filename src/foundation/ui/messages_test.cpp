// Tests the panels that open over a screen: messages, menus of actions, and the loading overlay.
#include "engine/ui/interface.h"
#include "foundation/ui/information_panel.h"
#include "foundation/ui/loading_resources_panel.h"
#include "foundation/ui/popup_controller.h"
#include "foundation/ui/testing.h"

using namespace engine;
using namespace Drav::UI;
using ui::Stage;

TEST_CASE("a message has buttons, closes before they act, and is made anew") {
  Stage stage;
  int retried = 0;
  InformationHandler::ShowInformation("No network<br>Try later", {{"Again", [&] {
                                                                     ++retried;
                                                                     CHECK(!InformationHandler::IsShown());
                                                                     if (retried == 1)
                                                                       InformationHandler::ShowInformation(
                                                                           "Still none", {{"OK", {}}});
                                                                   }}});
  InformationHandler::ShowInformation("dropped", {});
  stage.Wait(0.3f);
  auto* panel = world.FindFirst<Multiplayer::Common::InformationPanel>();
  REQUIRE(panel);
  CHECK(panel->Object().FindChild("textDescription")->Get<ui::Text>()->Shown() == "No network\nTry later");
  CHECK(panel->Object().FindChild("textTitle")->Get<ui::Text>()->Shown() == "Information");
  for (bool answers : {false, true}) {  // the first press comes before the player can have read it
    stage.Click(*panel->Object().GetInChildren<ui::Button>());
    CHECK(retried == int(answers));
    stage.Wait(answers ? 0.1f : 0.3f);
  }
  CHECK(InformationHandler::IsShown());
  stage.Wait(0.6f);  // or it would be a double click
  panel = world.FindFirst<Multiplayer::Common::InformationPanel>();
  stage.Click(*panel->Object().GetInChildren<ui::Button>());
  stage.Wait(0.1f);
  CHECK(!InformationHandler::IsShown());
  CHECK(!world.FindFirst<Multiplayer::Common::InformationPanel>());
  world.Quit();
}

TEST_CASE("a menu of actions opens beside its target and stays on the screen") {
  Stage stage;
  SceneObject& friendRow =
      MakePart(R"({ "button": "key_yes", "at": "top right", "margin": 4 })", &stage.Root().Object());
  int invited = 0, closed = 0;
  auto open = [&] {
    auto* menu = PopupController::Open(*friendRow.Get<ui::Button>(),
                                       {PopupController::PopupButton::Neutral("Invite to a room", [&] { ++invited; }),
                                        PopupController::PopupButton::Negative("Remove", {}, false)});
    REQUIRE(menu);
    menu->OnClose.Add(menu, [&] { ++closed; });
    stage.Wait(0.05f);
    return menu;
  };
  PopupController* menu = open();
  ui::Box box = menu->Object().FindChild("actionsContainer")->Get<ui::RectTransform>()->OnCanvas();
  CHECK(box.Top >= 0);
  CHECK(box.Right <= 1280);
  auto buttons = menu->Object().GetAllInChildren<ui::Button>();
  stage.Click(*buttons[1]);
  CHECK(closed == 0);
  stage.Click(*buttons[0]);
  CHECK(invited == 1);
  CHECK(closed == 1);
  open();
  stage.Click({600, 400});
  CHECK(closed == 2);
  CHECK(!world.FindFirst<PopupController>());
  world.Quit();
}

TEST_CASE("the loading overlay stays while anybody needs it, and tells how far it is") {
  Stage stage;
  using Drav::UI::Common::LoadingResourcesPanel;
  CancelSource first, second;
  LoadingResourcesPanel::ShowAsync(first.Token()).Detach();
  LoadingResourcesPanel::ShowAsync(second.Token()).Detach();
  auto* panel = LoadingResourcesPanel::Active();
  REQUIRE(panel);
  auto alpha = [&] { return panel->Get<ui::CanvasGroup>()->Alpha(); };
  // Nothing is seen of a job that ends at once, but no click gets through.
  CHECK(alpha() == 0);
  CHECK(Panels::Canvas().Covers({600, 400}, panel->Object()));
  stage.Wait(0.2f);
  LoadingResourcesPanel::Hide(first.Token());
  LoadingResourcesPanel::Hide(second.Token());
  LoadingResourcesPanel::ShowAsync(first.Token()).Detach();
  LoadingResourcesPanel::ShowAsync(second.Token()).Detach();
  stage.Wait(0.1f);
  CHECK(alpha() == 0);
  stage.Wait(0.2f);
  CHECK(alpha() == 1);
  CHECK(ui::hiddenBelow == ui::Layer::Scene);  // what he looked at is still there
  auto& label = *panel->Object().FindChild("label")->Get<ui::Text>();
  LoadingResourcesPanel::StartStagedProgress(LoadingResourcesPanel::Profile::Vehicles, first.Token(), 2000).Detach();
  CHECK(label.Shown() == "Loading cars [0.0%]");
  stage.Wait(0.66f);
  CHECK(label.Shown().starts_with("Loading"));
  stage.Wait(1.9f);
  CHECK(label.Shown().ends_with("[100%]"));
  struct {
    float Progress;
    const char* Text;
  } cases[] = {{0.99996f, "x [100%]"}, {0.9999f, "x [100.0%]"}, {-1, "x [0.0%]"}, {0.325f, "x [32.5%]"}};
  for (auto& c : cases) {
    panel->SetProgress("x", c.Progress);
    CHECK(label.Shown() == c.Text);
  }
  content.AddFile("parts.json", R"({ "test/part": { "object": null } })");
  auto loading = LoadingResourcesPanel::LoadAssetsAsync({"test/part", "test/no such part"}, first.Token(),
                                                        LoadingResourcesPanel::Profile::Tuning);
  world.Frame(0.01);
  CHECK(label.Shown().ends_with("[50.0%]"));
  stage.Wait(2);
  CHECK((loading.Done() && !loading.Failed()));  // a missing resource doesn't stop the loading
  CHECK(label.Shown().ends_with("[100%]"));
  LoadingResourcesPanel::Hide(first.Token());
  CHECK(panel->IsOpen());
  LoadingResourcesPanel::Hide(second.Token());
  CHECK(!panel->IsOpen());
  world.Quit();
}
