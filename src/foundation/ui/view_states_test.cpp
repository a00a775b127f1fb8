// Layouts that take turns, and what animates between them.
#include "foundation/ui/view_states.h"
#include "foundation/ui/small_animations.h"
#include "foundation/ui/testing.h"
#include "foundation/ui/ui_animator.h"
#include "foundation/ui/window_groups.h"

using namespace engine;
using namespace Drav::UI;
using ui::Stage;

// Both groups list "bar". Going from home to map must switch "home" off and "map" on, and leave
// "bar" on, because the group that closes skips what the target group also holds.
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
  // By the end of this wait the default group is on show.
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
  // "toMap" lists map in disabledButtonIfDisplayed, so it is locked while map is the current
  // group.
  CHECK(!phone.FindChild("toMap")->Get<ui::Button>()->Interactable());
  // The group on show is refused at once, before any group is looked up.
  CHECK(!controller.Display("map"));
  LogCapture log;
  // An unknown type is refused as well, but with an error in the log.
  CHECK(!controller.Display("nothing"));
  CHECK(log.Contains("Groups with the type (nothing) were not found"));
  world.Quit();
}

// The door stands at x = 1 when open and at x = 9 when closed. Its window turns "page" off only
// once the closing run has ended, so the state of "page" tells whether a close went through to its
// end.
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
  // Half a second brings the door to about 5, the middle between 1 and 9, so a whole run takes
  // about one second.
  CHECK(door.Position().x == doctest::Approx(5).epsilon(0.1));
  // Called back halfway through closing. This cancels the token of the close, which then ends
  // before it would switch anything off.
  controller.Display("home");
  // Longer than a whole run, so a close that had wrongly survived would have turned "page" off by
  // now.
  stage.Wait(1.2f);
  CHECK(page.ActiveSelf());
  controller.Display("map");
  stage.Wait(0.9f);
  // At 0.9 seconds the door is still on its way, so "page" must still be on; at 1.1 seconds the
  // run is over.
  CHECK(page.ActiveSelf());
  stage.Wait(0.2f);
  CHECK(!page.ActiveSelf());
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
  // The callback must come exactly once, at 0.54 seconds, after the run of 0.5.
  CHECK(ended == 1);
  CHECK(group.Alpha() == doctest::Approx(0.2));

  auto& animator = *box.Get<UiAnimator>();
  auto& rect = *box.Get<ui::RectTransform>();
  std::string indices;
  // Each index is added as a digit, so a wrong order and a repeated index would both show in the
  // string.
  animator.OnChangeIndex.Add(&animator, [&](int i) { indices += std::to_string(i); });
  animator.Play();
  stage.Wait(0.4f);
  CHECK(indices == "0");  // the first key holds for 0.3 seconds
  CHECK(rect.AnchoredPosition().x < 110);
  stage.Wait(0.5f);
  // The hold of 0.3 seconds and the run of 0.4 are over by 0.7, and 0.9 have passed.
  CHECK(indices == "012");
  CHECK(!animator.IsPlaying());
  CHECK(rect.AnchoredPosition() == Vec2{200, 0});
  animator.Stop();
  // Stop doesn't leave the box at the last key: it is back where the first key has it.
  CHECK(rect.AnchoredPosition() == Vec2{0, 0});

  float furthest = 0;
  animator.Play({}, [&](float progress) { furthest = std::max(furthest, progress); }, {});
  // Six frames of 0.3 seconds make 1.8, far beyond the run, in steps as long as the first key's
  // hold. Progress must still reach 1 and never pass it.
  for (int frame = 0; frame < 6; ++frame) world.Frame(0.3);  // a machine that stutters
  CHECK(furthest == 1);
  world.Quit();
}
