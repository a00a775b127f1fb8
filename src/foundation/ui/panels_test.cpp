#include <doctest/doctest.h>

#include "engine/platform/files.h"
#include "engine/ui/input_field.h"
#include "engine/ui/testing.h"
#include "engine/ui/theme.h"
#include "foundation/ui/boot_panels.h"
#include "foundation/ui/category_panel.h"
#include "foundation/ui/information_panel.h"
#include "foundation/ui/loading_resources_panel.h"
#include "foundation/ui/pagination_controller.h"
#include "foundation/ui/popup_controller.h"
#include "foundation/ui/small_animations.h"
#include "foundation/ui/text_settings.h"
#include "foundation/ui/toast.h"
#include "foundation/ui/ui_animator.h"
#include "foundation/ui/ui_close_controller.h"
#include "foundation/ui/view_states.h"
#include "foundation/ui/web_gl_styled_input.h"
#include "foundation/ui/window_groups.h"

using namespace engine;
using namespace Drav::UI;
using Drav::Toast;
using ui::Stage;

namespace panels_test {

std::string s_Told;

class Shop : public BasePanel {
  CLASS(Shop, BasePanel)
 protected:
  void OnCreate() override { s_Told += "create "; }
  void OnEnable() override {
    BasePanel::OnEnable();
    s_Told += "enable ";
  }
};
DESCRIBE_AS(Shop, "TestShop") {}

class Page : public BaseCategoryPanel {
  CLASS(Page, BaseCategoryPanel)
 public:
  std::string Title;
  bool Shown = true;
  std::string CategoryName() const override { return Title; }

 protected:
  bool CanBeVisible() const override { return Shown; }
  void OnDeselected() override { s_Told += ActivePanelToken().Cancelled() ? "late " : "live "; }
};
DESCRIBE_AS(Page, "TestPage") {}

SceneObject& MakePart(const std::string& json, SceneObject* parent) {
  static int number = 0;
  std::string address = "panelTest/" + std::to_string(++number);
  content.AddFile(address + ".json", "{ \"" + address + "\": " + json + " }");
  SceneObject* object = content.New(address, parent);
  for (auto& problem : content.Problems()) MESSAGE(problem.Text());
  REQUIRE(object);
  return *object;
}

}  // namespace panels_test
using namespace panels_test;

TEST_CASE("a panel opens and closes in one order, whoever listens") {
  Stage stage;
  content.AddFile(
      "shop.json",
      R"({ "test/shop": { "panel": "veil", "TestShop": {}, "children": [ { "button close": "key_close", "at": "center", "click": "Close" } ] } })");
  s_Told.clear();
  Shop& shop = Panels::Get<Shop>();
  CHECK(s_Told.empty());
  CHECK(!shop.IsOpen());
  CancelToken during;
  shop.OnOpen.Add(&shop, [&] { s_Told += "open "; });
  shop.OnClose.Add(&shop, [&] { s_Told += during.Cancelled() ? "late " : "close "; });
  shop.Open([&] { s_Told += "callback "; });
  during = shop.closeCancellationToken();
  shop.Open([&] { s_Told += "never "; });
  CHECK(s_Told == "create enable open ");
  stage.Wait(0.3f);
  stage.Click(*shop.Object().FindChild("close")->Get<ui::Button>());
  CHECK(s_Told == "create enable open close callback ");
  CHECK(during.Cancelled());
  CHECK(!shop.closeCancellationToken().Cancelled());
  Panels::Open<Shop>();
  CHECK(&Panels::Get<Shop>() == &shop);
  CHECK(s_Told.ends_with("callback enable open "));
  world.Quit();
}

TEST_CASE("toasts queue, drop their doubles, wait for conditions and hide behind panels") {
  Stage stage;
  content.AddFile("shop.json", R"({ "test/shop": { "panel": "veil", "TestShop": { "blockingToast": true } } })");
  Toast& toast = Toast::Instance();
  Toast::Show("  ");
  CHECK(toast.QueueLength() == 0);
  for (int i = 0; i < 2; ++i) Toast::Show("Badger is yours", 0.5f);
  Toast::Show("Badger is yours", 0.6f);
  CHECK(toast.QueueLength() + toast.View()->ToastIsActive() == 2);
  stage.Wait(0.3f);
  CHECK(toast.View()->Object().Active());
  Toast::Show("Badger is yours", 0.5f);  // it is being shown
  CHECK(toast.QueueLength() == 1);
  stage.Wait(2.2f);
  CHECK(!toast.View()->ToastIsActive());

  bool connected = false;
  Toast::Show("Connecting again", &stage.Root(), [&] { return connected; });
  stage.Wait(4);
  CHECK(toast.View()->ToastIsActive());
  CHECK(toast.IsShown());
  Panels::Open<Shop>();
  CHECK(!toast.IsShown());
  Panels::Close<Shop>();
  CHECK(toast.IsShown());
  connected = true;
  stage.Wait(0.5f);
  CHECK(!toast.View()->ToastIsActive());

  Toast::Show("<color=#FF0000FF>You spent 5</color>");
  stage.Wait(0.5f);
  CHECK(toast.View()->Object().GetInChildren<ui::Text>()->Shown() == "<color=alert>You spent 5</color>");

  // A screen that opens below it has a narrow place for it.
  SceneObject& corner = world.Create("corner", &stage.Root().Object());
  auto& place = corner.Add<ui::RectTransform>();
  place.SetAnchors({{0, 1}, {0, 1}, {0, 1}, {40, -300}, {110, 50}});
  corner.Add<Vandor::Utility::ToastPlace>();
  stage.Wait(0.1f);
  ui::Box seen = toast.View()->Get<ui::RectTransform>()->OnCanvas();
  CHECK(seen.Top == doctest::Approx(300));
  CHECK(seen.Left >= 39.9f);
  CHECK(seen.Right <= 150.1f);
  world.Quit();
}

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
  stage.Click(*panel->Object().GetInChildren<ui::Button>());
  CHECK(retried == 1);
  CHECK(InformationHandler::IsShown());
  stage.Wait(0.3f);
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
  stage.Click({100, 100});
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
  CHECK((loading.Done() && !loading.Failed()));  // what is missing holds nobody up
  CHECK(label.Shown().ends_with("[100%]"));
  LoadingResourcesPanel::Hide(first.Token());
  CHECK(panel->IsOpen());
  LoadingResourcesPanel::Hide(second.Token());
  CHECK(!panel->IsOpen());
  world.Quit();
}

TEST_CASE("tabs open their pages; page numbers keep their window") {
  Stage stage;
  std::vector<Page*> pages;
  for (const char* title : {"Hidden", "Top", "Mine"}) {
    pages.push_back(
        &MakePart(R"({ "box": "fill", "active": false, "TestPage": {} })", &stage.Root().Object()).Get<Page>()[0]);
    pages.back()->Title = title;
  }
  pages[0]->Shown = false;
  auto& tabs = *MakePart(R"({ "categoryTabs": null, "at": "top left" })", &stage.Root().Object()).Get<CategoryPanel>();
  tabs.Initialize({pages[0], pages[1], pages[2]}, 2);
  stage.Wait(0.05f);
  CHECK(pages[2]->IsOpen());
  CHECK(tabs.SelectedIndex() == 1);
  s_Told.clear();
  stage.Click(*tabs.Object().GetAllInChildren<ui::Button>(false)[0]);
  CHECK(s_Told == "live ");
  CHECK(pages[1]->IsOpen());
  CHECK(!pages[2]->IsOpen());
  tabs.Rebuild();
  CHECK(pages[2]->IsOpen());

  auto& bar = *MakePart(R"({ "pages": null, "at": "bottom" })", &stage.Root().Object()).Get<PaginationController>();
  bar.Initialize();
  int picked = -1;
  bar.OnPageChanged.Add(&bar, [&](int page) { picked = page; });
  struct {
    int Current, Total, First, Count;
  } cases[] = {{0, 1, 0, 0},    {0, 3, 0, 3},     {5, 11, 0, 10},  {6, 11, 1, 10},
               {13, 20, 8, 10}, {14, 20, 10, 10}, {19, 20, 10, 10}};
  for (auto& c : cases) {
    bar.SetPagination(c.Current, c.Total);
    CHECK(int(bar.VisiblePages().size()) == c.Count);
    if (c.Count) CHECK(bar.VisiblePages()[0] == c.First);
  }
  stage.Wait(0.05f);
  stage.Click(*bar.Object().GetAllInChildren<ui::Button>(false).back());  // from the last page to the first
  CHECK(picked == 0);
  world.Quit();
}

TEST_CASE("layouts change, and what they share stays") {
  Stage stage;
  SceneObject& phone = MakePart(
      R"({ "box": "fill", "WindowsController": { "defaultGroup": "home", "groups": ["homeGroup", "mapGroup"] }, "children": [
    { "box bar": null }, { "box home": null }, { "box map": null },
    { "object homeGroup": null, "WindowsGroup": { "type": "home", "groupScenodes": ["bar", "home"] } },
    { "object mapGroup": null, "WindowsGroup": { "type": "map", "groupScenodes": ["bar", "map"] } },
    { "button toMap": "key_yes", "ButtonDisplayWindow": { "typeWindowsGroup": "map", "disabledButtonIfDisplayed": ["map"] } } ] })",
      &stage.Root().Object());
  auto& controller = *phone.Get<Kelto::WindowSystem::WindowsController>();
  stage.Wait(0.05f);
  auto active = [&](const char* name) { return phone.FindChild(name)->ActiveSelf(); };
  CHECK(active("home"));
  CHECK(!active("map"));
  phone.FindChild("toMap")->Get<ui::Button>()->Press();
  stage.Wait(0.05f);
  CHECK(controller.CurrentWindowsGroup() == "map");
  CHECK(active("bar"));
  CHECK(!active("home"));
  CHECK(active("map"));
  CHECK(!phone.FindChild("toMap")->Get<ui::Button>()->Interactable());
  CHECK(!controller.Display("map"));
  LogCapture log;
  CHECK(!controller.Display("nothing"));
  CHECK(log.Contains("Groups with the type (nothing) were not found"));
  world.Quit();
}

TEST_CASE("a layout leaves only after its animation, and stays when it is called back before") {
  Stage stage;
  SceneObject& phone = MakePart(
      R"({ "object": null, "WindowsController": { "defaultGroup": "home", "groups": ["homeGroup", "mapGroup"] }, "children": [
    { "object page": null }, { "object in": [1, 0, 0] }, { "object out": [9, 0, 0] },
    { "object door": null, "WindowAnimatorTest": { "openedPosition": "in", "closedPosition": "out" }, "WindowInterfaceTest": { "scenodeActive": "page" } },
    { "object homeGroup": null, "WindowsGroup": { "type": "home", "iWindowScenodes": ["door"], "animators": ["door"] } },
    { "object mapGroup": null, "WindowsGroup": { "type": "map" } } ] })",
      &stage.Root().Object());
  auto& controller = *phone.Get<Kelto::WindowSystem::WindowsController>();
  SceneObject &door = *phone.FindChild("door"), &page = *phone.FindChild("page");
  stage.Wait(0.05f);
  CHECK(door.Position().x == 1);  // the first time without an animation
  controller.Display("map");
  stage.Wait(0.5f);
  CHECK(door.Position().x == doctest::Approx(5).epsilon(0.1));
  controller.Display("home");
  stage.Wait(1.2f);
  CHECK(page.ActiveSelf());
  controller.Display("map");
  stage.Wait(0.9f);
  CHECK(page.ActiveSelf());
  stage.Wait(0.2f);
  CHECK(!page.ActiveSelf());
  world.Quit();
}

TEST_CASE("labels take the font of their language, and the start installs fonts and gradients") {
  Stage stage;
  std::string fonts;
  ReadFile("content/fonts.json", fonts);
  content.AddFile("content/fonts.json", fonts);
  SceneObject& label = MakePart(R"({ "text": null, "style": "heading", "FontLocalize": {} })", &stage.Root().Object());
  auto& text = *label.Get<ui::Text>();
  text.Show("<gradient=Currency Gray>Wide words</gradient>");
  float own = text.Wanted(0).x;
  CHECK(text.CharacterCount() == 10);  // also while the gradient is unknown
  localization.SetLanguage("ru");
  CHECK(text.Wanted(0).x < own);
  label.SetActive(false);
  localization.SetLanguage("en");
  label.SetActive(true);
  CHECK(text.Wanted(0).x == own);

  using Drav::AddressableTextSettings;
  CHECK(!AddressableTextSettings::ResolveTextSettings("ui/text_settings", "ui/cyrillic_font", {" ", "Currency Gray"})
             .Failed());
  text.Show("<gradient=Currency Gray>Wide words");
  CHECK(text.Wanted(0).x < own);
  CHECK(text.Layout().Pieces[0].Color != text.Layout().Pieces[0].Low);
  LogCapture log;
  CHECK(AddressableTextSettings::ResolveTextSettings("ui/text_settings", "ui/default_font", {"no such gradient"})
            .Failed());
  CHECK(ui::theme.DefaultFont == ui::FontFamily());
  content.ForgetProblems();
  world.Quit();
}

TEST_CASE("the page's own text field serves the selected one of the game") {
  using namespace WebGLStyledInput;
  struct Page : IInputPage {
    int Shown = 0;
    std::string Text;
    void CreateInput(const InputOverlay& overlay) override { Shown = overlay.inputId; }
    void HideInput(int) override { Shown = 0; }
    void SetValue(int, const std::string& value) override { Text = value; }
    std::string GetValue(int) override { return {}; }
  } page;
  Stage stage;
  WebGLInputHelper::UsePage(&page);
  content.AddFile("page.json", R"({ "WebGLInputStyleDefault": { "WebGLInputStyle": null } })");
  auto& field =
      *MakePart(R"({ "input": null, "at": "center", "width": 200, "type": "Alphanumeric" })", &stage.Root().Object())
           .Get<ui::InputField>();
  std::string submitted;
  field.OnSubmit.Add([&](const std::string&) { submitted = field.Value(); });
  stage.Click(field);
  REQUIRE(page.Shown != 0);
  WebGLInputHelper::OnMobileInputChange(page.Shown + 1, "of another field");
  CHECK(field.Value() == "");
  WebGLInputHelper::OnMobileInputChange(page.Shown, "Ёж <b>7");
  CHECK(field.Value() == "Ёжb7");  // a phone gets no more past the field than keys do
  CHECK(page.Text == "Ёжb7");
  WebGLInputHelper::OnMobileInputAction(page.Shown, "hello");
  CHECK(submitted == "hello");
  CHECK(page.Shown == 0);
  WebGLInputHelper::UsePage(nullptr);
  world.Quit();
}

TEST_CASE("keys cut a run into equal parts, and a held key holds") {
  Stage stage;
  SceneObject& box =
      MakePart(R"({ "box target": "top left", "width": 100, "height": 50, "fill": "ink", "CanvasGroup": {},
    "CanvasGroupAnimation": { "keys": [0.2, 1, 0.5], "duration": 0.5 },
    "UiAnimator": { "duration": 0.4, "loopAnimation": false, "keys": [
      { "usePosition": false, "useAnchors": false, "useSizeDelta": false, "usePivot": false, "useRotation": false, "localScale": [1, 1, 1], "anchoredPosition": [0, 0], "delay": 0.3 },
      { "usePosition": false, "useAnchors": false, "useSizeDelta": false, "usePivot": false, "useRotation": false, "localScale": [2, 2, 1], "anchoredPosition": [100, 0] },
      { "usePosition": false, "useAnchors": false, "useSizeDelta": false, "usePivot": false, "useRotation": false, "localScale": [1, 1, 1], "anchoredPosition": [200, 0] } ] } })",
               &stage.Root().Object());
  auto& fade = *box.Get<CanvasGroupAnimation>();
  auto& group = *box.Get<ui::CanvasGroup>();
  int ended = 0;
  fade.Play([&] { ++ended; });
  stage.Wait(0.17f);
  CHECK(group.Alpha() > 0.9f);
  stage.Wait(0.17f);
  CHECK(group.Alpha() == doctest::Approx(0.5).epsilon(0.1));
  stage.Wait(0.2f);
  CHECK(ended == 1);
  CHECK(group.Alpha() == doctest::Approx(0.2));

  auto& animator = *box.Get<UiAnimator>();
  auto& rect = *box.Get<ui::RectTransform>();
  std::string indices;
  animator.OnChangeIndex.Add(&animator, [&](int i) { indices += std::to_string(i); });
  animator.Play();
  stage.Wait(0.4f);
  CHECK(indices == "0");  // the first key holds for 0.3 seconds
  CHECK(rect.AnchoredPosition().x < 110);
  stage.Wait(0.5f);
  CHECK(indices == "012");
  CHECK(!animator.IsPlaying());
  CHECK(rect.AnchoredPosition() == Vec2{200, 0});
  animator.Stop();
  CHECK(rect.AnchoredPosition() == Vec2{0, 0});

  float furthest = 0;
  animator.Play({}, [&](float progress) { furthest = std::max(furthest, progress); }, {});
  for (int frame = 0; frame < 6; ++frame) world.Frame(0.3);  // a machine that stutters
  CHECK(furthest == 1);
  world.Quit();
}

TEST_CASE("close buttons wait, also for the key that stands for them") {
  Stage stage;
  SceneObject& panel = MakePart(R"({ "panel": null, "children": [
    { "text wait": "key_loading", "at": "top" }, { "button close": "key_close", "at": "center" },
    { "object closer": null, "UICloseControllerMono": { "controller": { "timeToCanClose": 1, "buttonsClose": ["close"], "timerObjects": ["wait"], "closableObjects": ["close"] } } } ] })",
                                &stage.Root().Object());
  auto& closer = *panel.FindChild("closer")->Get<Kelto::Utils::UICloseControllerMono>();
  int closed = 0;
  CHECK(closer.TryInit([&] { ++closed; }));
  CHECK(!closer.TryInit({}));
  auto& button = *panel.FindChild("close")->Get<ui::Button>();
  closer.ShowCloseUI(true);
  CHECK(panel.FindChild("wait")->ActiveSelf());
  CHECK(!panel.FindChild("close")->ActiveSelf());
  button.Press();
  CHECK(closed == 0);
  stage.Wait(1.1f);
  CHECK(panel.FindChild("close")->ActiveSelf());
  button.Press();
  CHECK(closed == 1);
  world.Quit();
}
