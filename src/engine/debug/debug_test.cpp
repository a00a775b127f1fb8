#include <doctest/doctest.h>

#include "engine/debug/debug_overlay.h"
#include "engine/input/input.h"
#include "engine/render/testing.h"
#include "engine/scene/debug_window.h"
#include "engine/scene/scene.h"

using namespace engine;

namespace {
class SampleWindow : public Component, public IDebugWindow {
  CLASS(SampleWindow, Component)
 public:
  bool Loop = true;
  int Clicks = 0, Frames = 0;
  std::string Station;
  std::string DebugTitle() const override { return "Radio"; }
  void DrawDebug(DebugGui& gui) override {
    ++Frames;
    gui.Label("IsPlaying: {}", true);
    Loop = gui.Toggle("Loop", Loop);
    gui.Slider("Volume", 0.6f, 0, 1);
    if (gui.Button("Play")) ++Clicks;
    gui.TextField("Station", Station);
  }
};
DESCRIBE(SampleWindow) {}
}  // namespace

TEST_CASE("components have windows that are opened in a list, take clicks and keys, and draw lines over the picture") {
  REQUIRE(StartOffscreen(480, 270));
  auto& window = world.Create("radio").Add<SampleWindow>();
  DebugLines::Add({-1, 0, 3}, {1, 0.5f, 3}, {1, 0, 0, 1}, 1e9);
  debugOverlay.Visible = true;
  Mat4 view = Mat4::Perspective(60, 480 / 270.f, 0.1f, 100) * Mat4::View({}, {});
  auto frame = [&] {
    world.Frame(0.02);
    device.Screen().Bind();
    device.Screen().Clear({0.1f, 0.12f, 0.15f, 1});
    debugOverlay.Draw(device.Screen(), view);
  };
  for (int i = 0; i < 3; ++i) frame();
  using Kind = InputEvent::Kind;
  auto feed = [&](const InputEvent& event) {
    input.Feed(event);
    input.BeginFrame(0.02f);
    debugOverlay.Handle(input);
    frame();
  };
  auto clickDownFrom = [&](Vec2 place, auto& until) {
    for (; place.y > 60 && until == std::decay_t<decltype(until)>(); place.y -= 8) {
      for (auto what : {Kind::Move, Kind::ButtonDown, Kind::ButtonUp}) feed({.What = what, .Position = place});
      feed({.What = Kind::Text, .Text = "FM"});
    }
  };
  CHECK(window.Frames == 0);  // each is opened in the list
  clickDownFrom({30, 250}, window.Frames);
  CHECK(window.Frames > 0);
  clickDownFrom({250, 240}, window.Clicks);
  CHECK(window.Clicks == 1);
  clickDownFrom({250, 240}, window.Station);
  for (auto what : {Kind::KeyDown, Kind::KeyUp}) feed({.What = what, .Key = Key::Backspace});
  CHECK(window.Station == "F");
  device.Screen().Resolve();
  SavePng("build/pictures/debug-windows.png", device.Screen().Read());
  debugOverlay.Visible = false;
  DebugLines::All.clear();
  world.Quit();
}
