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
  std::string DebugTitle() const override { return "Radio"; }
  void DrawDebug(DebugGui& gui) override {
    ++Frames;
    gui.Label("IsPlaying: {}", true);
    Loop = gui.Toggle("Loop", Loop);
    gui.Slider("Volume", 0.6f, 0, 1);
    if (gui.Button("Play")) ++Clicks;
  }
};
DESCRIBE(SampleWindow) {}
}  // namespace

TEST_CASE("components have windows that are opened in a list, take clicks, and draw lines over the picture") {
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
  auto clickDownFrom = [&](Vec2 place, const int& until) {
    for (; place.y > 80 && until == 0; place.y -= 8)
      for (auto what : {InputEvent::Kind::Move, InputEvent::Kind::ButtonDown, InputEvent::Kind::ButtonUp}) {
        input.Feed({.What = what, .Position = place});
        input.BeginFrame(0.02f);
        debugOverlay.Handle(input);
        frame();
      }
  };
  CHECK(window.Frames == 0);  // each is opened in the list
  clickDownFrom({30, 250}, window.Frames);
  CHECK(window.Frames > 0);
  clickDownFrom({250, 240}, window.Clicks);
  CHECK(window.Clicks == 1);
  device.Screen().Resolve();
  SavePng("build/pictures/debug-windows.png", device.Screen().Read());
  debugOverlay.Visible = false;
  DebugLines::All.clear();
  world.Quit();
}
