// Components that content may use, but that no scene places today: each is made from text and does its one job.
#include <doctest/doctest.h>

#include "app/audio_volume.h"
#include "app/panels/platform_widgets.h"
#include "app/panels/progress_bar.h"
#include "engine/render/effects.h"
#include "engine/ui/input_field.h"
#include "engine/ui/pictures.h"
#include "engine/ui/skeleton.h"
#include "engine/ui/testing.h"
#include "foundation/game_settings.h"
#include "foundation/ui/composite_button.h"
#include "foundation/ui/layout_helpers.h"
#include "foundation/ui/skeleton_helper.h"
#include "foundation/ui/small_animations.h"
#include "platform/bridge/ads.h"

namespace spare_parts_test {

using namespace engine;
using namespace engine::ui;
using engine::ui::Image;

// Finds a child by the second word of its template key: "image target" makes a child named target.
// Both the child and its component must exist, since neither pointer is checked before use.
template <class T> T& Part(SceneObject& root, const char* name) { return *root.FindChild(name)->Get<T>(); }

// Paints the figure into an empty mesh and counts the vertices, so a slot that is not drawn shows
// up as a smaller count. firstX is left untouched when nothing was painted.
size_t Corners(SkeletonGraphic& figure, float* firstX = nullptr) {
  ui::Mesh mesh;
  Painter painter{mesh, 1};
  figure.Paint(painter, {100, 100});
  if (firstX && !mesh.empty()) *firstX = mesh[0].X;
  return mesh.size();
}

// One row of the table. Template is the JSON of the object to build, and Name labels the case and
// forms its address. Check is a plain function pointer, so its lambda cannot capture anything.
struct Spare {
  const char* Name;
  const char* Template;
  void (*Check)(Stage&, SceneObject&);
};

// The entries run in this order within one world, so global state passes from one to the next.
// That is why the first entry puts TargetFrameRate back to -1 in the same step that reads it.
const Spare s_Spares[] = {
    {"FPSLocker", R"({ "object": null, "FPSLocker": { "targetFPS": 24 } })",
     [](Stage&, SceneObject&) { CHECK(std::exchange(display.TargetFrameRate, -1) == 24); }},
    {"ImageSpriteAnimator",
     R"({ "box": null, "ImageSpriteAnimator": { "sprites": ["Soft", "Hard"], "delayBetweenChange": 1 },
          "children": [ { "image image": "Cards" } ] })",
     [](Stage& stage, SceneObject& root) {
       // The loop has already waited 0.1 seconds, so the first sprite has replaced "Cards".
       // Another 1.1 seconds passes the delay of 1 and brings the second.
       CHECK(Part<Image>(root, "image").GetPicture() == FindPicture("Soft"));
       stage.Wait(1.1f);
       CHECK(Part<Image>(root, "image").GetPicture() == FindPicture("Hard"));
     }},
    {"ImageFrameAnimator",
     R"({ "box": null, "ImageFrameAnimator": { "sprites": ["Soft", "Hard"], "frameRate": 1 },
          "children": [ { "image target": "Cards" } ] })",
     [](Stage& stage, SceneObject& root) {
       // At one frame per second, about 1.2 seconds have passed here and the second sprite shows.
       // One more second reaches 2.2, where the animation has wrapped round to the first.
       stage.Wait(1.1f);
       CHECK(Part<Image>(root, "target").GetPicture() == FindPicture("Hard"));
       stage.Wait(1);
       CHECK(Part<Image>(root, "target").GetPicture() == FindPicture("Soft"));
     }},
    {"LoadingTextAnimator",
     R"({ "box": null, "LoadingTextAnimator": { "key_Localization": "key_ok" }, "children": [ { "text target": "" } ] })",
     [](Stage& stage, SceneObject& root) {
       stage.Wait(1.1f);
       CHECK(Part<Text>(root, "target").Shown() == "OK..");
     }},
    {"ImageAnimation",
     R"({ "image": "Soft", "ImageAnimation": { "startingScale": 1, "targetScale": 3, "duration": 2 } })",
     [](Stage& stage, SceneObject& root) {
       // With the loop's 0.1 this makes one second, half of the duration, so the scale is half way
       // from 1 to 3. The tolerance absorbs the length of a frame. The picture must also have
       // begun to fade.
       stage.Wait(0.9f);
       CHECK(root.Get<RectTransform>()->Scale().x == doctest::Approx(2).epsilon(0.05));
       CHECK(!root.Get<Image>()->Color().Opaque());
     }},
    {"PositionTween",
     R"({ "object": null, "PositionTween": { "playOnEnable": true, "to": [4, 0, 0] }, "children": [ { "object root": null } ] })",
     [](Stage& stage, SceneObject& root) {
       // Half a second in all, by which x is about half way to 4. After the next wait it must be
       // exactly 4, so the tween has to end on its target and not merely near it.
       stage.Wait(0.4f);
       CHECK(root.FindChild("root")->LocalPosition().x == doctest::Approx(2).epsilon(0.1));
       stage.Wait(1);
       CHECK(root.FindChild("root")->LocalPosition().x == 4);
     }},
    {"Rotator",  // a barrier that is out of sight meanwhile is up when it comes back
     R"({ "object": null, "children": [ { "object barrier": null,
          "Rotator": { "to": [0, 0, 80], "duration": 9, "steprunCompunit": "camera" } }, { "object camera": null, "Camera": {} } ] })",
     [](Stage& stage, SceneObject& root) {
       SceneObject& barrier = *root.FindChild("barrier");
       // Hidden before Play is called. The turn would take 9 seconds, so 80 degrees after only 0.1
       // can come from nothing but a jump to the end.
       barrier.SetActive(false);
       barrier.Get<Drav::Rotator>()->Play();
       stage.Wait(0.1f);
       CHECK(Angle(barrier.Up(), Vec3::Up) == doctest::Approx(80));
     }},
    {"AlphanumericInputField", R"({ "input": "", "at": "center", "width": 300, "AlphanumericInputField": {} })",
     [](Stage& stage, SceneObject& root) {
       // The click gives the field the focus, without which the typed text would not reach it.
       stage.Click(*root.Get<InputField>());
       stage.Type("a-Я 7!");
       // The hyphen, the space and the exclamation mark are dropped. The Cyrillic letter stays, so
       // the filter must not be narrowed to ASCII.
       CHECK(root.Get<InputField>()->Value() == "aЯ7");
     }},
    {"CompositeButton",
     R"({ "box": "fill", "CompositeButton": { "linkedButtons": ["other"] },
          "children": [ { "button other": "key_ok", "at": "center" } ] })",
     [](Stage& stage, SceneObject& root) {
       int presses = 0;
       auto& composite = *root.Get<Drav::UI::CompositeButton>();
       composite.OnClick.Add([&] { ++presses; });
       // The click lands on the linked button, yet the handler counted here belongs to the
       // composite. Disabling goes the opposite way, from the composite to the button.
       stage.Click(Part<Button>(root, "other"));
       CHECK(presses == 1);
       composite.SetInteractable(false);
       CHECK(!Part<Button>(root, "other").IsInteractable());
     }},
    {"InverseMaskConpensation",
     R"({ "box": "fill", "InverseMaskConpensation": {}, "children": [ { "box mask": "fill", "ImageInverseMask": {} },
          { "box maskElement": "top left", "width": 40, "height": 20, "margin": [100, 50, 0, 0] } ] })",
     [](Stage&, SceneObject& root) {
       // The element covers 100 to 140 across and 50 to 70 down. The hole is 4 units larger on
       // each side, hence 96 to 144 and 46 to 74.
       const Box& hole = Part<ImageInverseMask>(root, "mask").Hole();
       CHECK((hole.Left == 96 && hole.Right == 144 && hole.Top == 46 && hole.Bottom == 74));
     }},
    {"ScrollerVarticalLayoutGruop",
     R"({ "box": "center", "width": 100, "height": 100, "ScrollerVarticalLayoutGruop": { "layout": "scrollRect.content" },
          "children": [ { "scroll scrollRect": 0, "at": "fill", "children": [ { "box": null, "height": 100 },
            { "box": null, "height": 100 }, { "box": null, "height": 100 } ] } ] })",
     [](Stage& stage, SceneObject& root) {
       auto& scroll = Part<ScrollView>(root, "scrollRect");
       // Item 1 spans 100 to 200, so its middle is at 150. Bringing that to the middle of a view
       // 100 high takes an offset of 150 - 50 = 100.
       root.Get<Drav::UI::ScrollerVarticalLayoutGruop>()->CenterOnItem(1, 0.2f);
       stage.Wait(0.4f);
       CHECK(scroll.Offset().y == doctest::Approx(100));
       Drav::UI::ScrollViewFocusFunctions::FocusAtPoint(scroll, {50, 50});
       // The content is 300 high and the view 100, so 200 is the far end of the scroll.
       CHECK(scroll.Offset().y == doctest::Approx(200));
     }},
    {"FlexibleGrid",
     R"({ "box": null, "FlexibleGrid": { "layoutGroup": "target", "collums": 4, "rows": 2 },
          "children": [ { "grid target": 4, "gap": 10, "at": "center", "width": 400, "height": 100 } ] })",
     [](Stage&, SceneObject& root) { CHECK(Part<LayoutGroup>(root, "target").Cell() == Vec2{90, 40}); }},
    {"LayoutGroupAutoUpdater",
     R"({ "box": "fill", "LayoutGroupAutoUpdater": {},
          "children": [ { "row layoutGroup": 0, "at": "center", "children": [ { "text": "key_retry" } ] } ] })",
     [](Stage& stage, SceneObject& root) {
       const float english = Part<RectTransform>(root, "layoutGroup").Width();
       // The language is global and stays Russian for the entries that follow, so an entry that
       // expects English text belongs above this one.
       localization.SetLanguage("ru");
       stage.Wait(0.1f);
       CHECK(Part<RectTransform>(root, "layoutGroup").Width() != english);
     }},
    {"PlatformRectAdjuster",
     R"({ "box": "fill", "children": [ { "box rectTransform": null } ],
          "PlatformRectAdjuster": { "rectDataPC": { "sizeDelta": [10, 10] }, "rectDataMobile": { "sizeDelta": [60, 60] } } })",
     [](Stage&, SceneObject& root) {
       // The expected width follows the platform that the test runs on, so each run covers one of
       // the two rectangles.
       CHECK(Part<RectTransform>(root, "rectTransform").Width() == (Kiv::GameSettings::IsMobilePlatform() ? 60 : 10));
     }},
    {"SpriteAutoResizer", R"({ "object": null, "SpriteRenderer": { "size": [4, 2] }, "SpriteAutoResizer": {} })",
     [](Stage&, SceneObject& root) {
       // The sprite measures 4 by 2, so scales of 1/4 and 1/2 bring it to one unit each way. Depth
       // keeps its scale of 1.
       root.Get<Kelto::Utils::SpriteAutoResizer>()->AutoResize();
       CHECK(root.LocalScale() == Vec3{0.25f, 0.5f, 1});
     }},
    {"SkeletonSlotsDisabler",
     R"({ "box": null, "SkeletonSlotsDisabler": { "slotsDisabled": ["hat"] }, "children": [
          { "box skeletonGraphic": null, "SkeletonGraphic": { "skeleton": "test/figure" } },
          { "box whole": null, "SkeletonGraphic": { "skeleton": "test/figure" } } ] })",
     [](Stage&, SceneObject& root) {
       auto& whole = Part<SkeletonGraphic>(root, "whole");
       float before = 0, after = 0;
       // Both figures share a skeleton with two slots of equal shape. One has its hat disabled, so
       // twice its corners must equal those of the whole figure.
       CHECK(Corners(Part<SkeletonGraphic>(root, "skeletonGraphic")) * 2 == Corners(whole, &before));
       // The walk moves the body from 0 to 20, so half way it stands at 10. The slots hang on that
       // bone, and the first corner moves by the same amount.
       Kelto::Utils::SkeletonHelper::ApplyAnimationAtNormalizedTime(whole, "walk", 0.5f);
       Corners(whole, &after);
       CHECK(after - before == doctest::Approx(10));
     }},
    {"BannerCanvasOffset", R"({ "box": "fill", "BannerCanvasOffset": {} })",
     [](Stage& stage, SceneObject& root) {
       // Measured before the banner opens, so that the test can demand exactly this height once it
       // has collapsed.
       const float whole = root.Get<RectTransform>()->Height();
       Spanlet::Modules::Ads::XAds::Banner::OnExpanded(90);
       stage.Wait(0.1f);
       CHECK(root.Get<RectTransform>()->Height() == doctest::Approx(whole - 90));
       Spanlet::Modules::Ads::XAds::Banner::OnCollapsed();
       stage.Wait(0.1f);
       CHECK(root.Get<RectTransform>()->Height() == whole);
     }},
    {"ProgressBar", R"({ "app/progress": null })",
     [](Stage& stage, SceneObject& root) {
       root.Get<Drav::UI::ProgressBar>()->SetValue(0.8f);
       stage.Wait(0.2f);
       const float onTheWay = root.Get<Progress>()->Value();
       // Strictly between the ends, which shows that the bar glides to 0.8 and does not jump
       // there.
       CHECK((onTheWay > 0 && onTheWay < 0.8f));
       stage.Wait(1);
       CHECK(root.Get<Progress>()->Value() == 0.8f);
     }},
    {"AudioLatePlayable",
     R"({ "object": null, "EntryPoint": {}, "AudioLatePlayable": { "audioSources": ["sound"] }, "children": [
          { "object sound": null, "AudioSource": { "clip": "interface/toggle on", "loop": true, "playOnAwake": false },
            "TesselAudioSource": {} } ] })",
     [](Stage& stage, SceneObject& root) {
       // The source does not play on awake, so only AudioLatePlayable can have started it. It
       // loops so that a short clip cannot have ended before the check.
       stage.Wait(0.5f);
       CHECK(Part<AudioSource>(root, "sound").IsPlaying());
     }},
};

TEST_CASE("spare components do their job") {
  LoadInterfaceContent();
  audioClips.Open("content/sounds");
  // Two slots on one bone, and an animation that moves only that bone: just enough to test a
  // hidden slot and a pose by numbers.
  content.AddFile("test/figure.json", R"({ "test/figure": { "SkeletonData": null, "bones": [ { "name": "body" } ],
    "slots": [ { "name": "coat", "bone": "body", "picture": "Soft", "size": [20, 20] },
               { "name": "hat", "bone": "body", "picture": "Hard", "size": [20, 20] } ],
    "animations": { "walk": { "bones": { "body": { "x": [[0, 0], [1, 20]] } } } } } })");
  for (const Spare& spare : s_Spares) {
    CAPTURE(std::string(spare.Name));
    Stage stage;
    stage.Wait(0.5f);  // a click right after that of the one before would count as its second
    const std::string address = std::string("spare/") + spare.Name;
    // The template becomes the value of a single key, the address. The doubled braces are how fmt
    // writes a literal brace.
    content.AddFile(address + ".json", fmt::format(R"({{ "{}": {} }})", address, spare.Template));
    SceneObject* root = stage.New(address);
    // The list covers all loaded content, so only problems from this entry and the shared figure
    // count. FAIL_CHECK goes on, so that all of them are reported.
    for (const Problem& problem : content.Problems())
      if (problem.File.starts_with(address) || problem.File == "test/figure.json") FAIL_CHECK(problem.Text());
    // The check dereferences root, so a failed build ends the whole test case here, including the
    // entries after it.
    REQUIRE(root);
    // Lets the components start. The times in the checks above count from before this wait.
    stage.Wait(0.1f);
    spare.Check(stage, *root);
  }
  world.Quit();
}

}  // namespace spare_parts_test
