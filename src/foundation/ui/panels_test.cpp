// Panels: how they open and close, their toasts and their tabs.
#include "foundation/ui/category_panel.h"
#include "foundation/ui/pagination_controller.h"
#include "foundation/ui/screen_space_target_indicator.h"
#include "foundation/ui/testing.h"
#include "foundation/ui/toast.h"
#include "foundation/ui/ui_close_controller.h"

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

}  // namespace panels_test
using namespace panels_test;

TEST_CASE("a panel calls its listeners in a fixed order when it opens and closes") {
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
  auto shown = [&] { return toast.View()->Object().GetInChildren<ui::Text>()->Shown(); };
  for (const char* brief : {"Drift mode is on", "Drift mode is off"}) Toast::Show(brief, 0.8f);
  for (const char* next : {"Drift mode is on", "Drift mode is off", "Connecting again"}) {
    stage.Wait(1);
    CHECK(shown() == next);
  }
  connected = true;
  stage.Wait(0.5f);
  CHECK(!toast.View()->ToastIsActive());

  // A screen opens below the toast and leaves it only a narrow place.
  Toast::Show("You spent 5");
  stage.Wait(0.5f);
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

TEST_CASE("tabs open their pages, and a long row of page numbers shows ten at a time") {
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

TEST_CASE("a pointer that went back to the pool while it grew has its full size the next time") {
  Stage stage;
  auto& pointer = *MakePart(R"({ "box rect": "center", "UiPointerIcon": { "content": "body" }, "children": [
    { "box body": "center", "width": 20, "height": 20, "children": [
      { "box inCamViewParent": "fill", "children": [ { "image imageInCamViewTarget": "" } ] },
      { "box outOfCamViewParent": "fill", "children": [
        { "image imageOutOfCamViewArrow": "" }, { "image imageOutOfCamViewTarget": "" } ] } ] } ] })",
                            &stage.Root().Object())
                       .Get<ScreenSpaceTargetIndicator::UiPointerIcon>();
  pointer.Hide();
  stage.Wait(0.4f);
  pointer.Show();
  stage.Wait(0.1f);
  pointer.Object().SetActive(false);
  pointer.Object().SetActive(true);
  pointer.Init({}, {}, {});
  CHECK(pointer.Content().Scale().x == 1);
  world.Quit();
}

TEST_CASE("a close button does nothing until its wait is over") {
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
