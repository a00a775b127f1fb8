#include <SDL.h>
#include <doctest/doctest.h>

#include <cmath>
#include <utility>

#include "engine/input/input.h"
#include "engine/platform/host.h"
#include "engine/window/frame_pace.h"
#include "engine/window/window.h"

namespace engine {

TEST_CASE("shortcuts go by the key's place and type nothing, also on a keyboard with other letters") {
  REQUIRE(window.Open({.Mode = WindowMode::Offscreen, .Width = 64, .Height = 64}) == "");
  input.TextEntry = true;
  window.Poll();
  const struct {
    int Modifiers;
    const char* Typed;
  } presses[] = {{KMOD_NONE, "м"}, {KMOD_LCTRL, ""}, {KMOD_LCTRL | KMOD_RALT, "м"}};  // the last as AltGr
  for (auto& press : presses) {
    CAPTURE(press.Modifiers);
    SDL_Event key{.key = {.type = SDL_KEYDOWN}}, text{.text = {.type = SDL_TEXTINPUT, .text = "м"}};
    key.key.keysym = {.scancode = SDL_SCANCODE_V, .sym = 0x43c, .mod = uint16_t(press.Modifiers)};
    SDL_PushEvent(&key);
    SDL_PushEvent(&text);
    window.Poll();
    input.BeginFrame(0.02f);
    std::string typed;
    for (const InputEvent& event : input.Events()) typed += event.Text;
    CHECK(typed == press.Typed);
    CHECK(input.Held(Key::V));
  }
  CHECK(input.PrintedOn(Key::Z) == 'z');
  window.Close();
}

TEST_CASE("each finger keeps a low number of its own, however far the display has counted") {
  REQUIRE(window.Open({.Mode = WindowMode::Offscreen, .Width = 64, .Height = 64}) == "");
  const struct {
    SDL_EventType Type;
    SDL_FingerID Finger;
    int Expected;
  } touches[] = {{SDL_FINGERDOWN, 70000, 0}, {SDL_FINGERDOWN, 70001, 1},   {SDL_FINGERMOTION, 70000, 0},
                 {SDL_FINGERUP, 70000, 0},   {SDL_FINGERMOTION, 70001, 1}, {SDL_FINGERDOWN, 70002, 0},
                 {SDL_FINGERUP, 70001, 1},   {SDL_FINGERUP, 70002, 0}};
  for (auto& touch : touches) {
    SDL_Event event{.tfinger = {.type = touch.Type, .fingerId = touch.Finger}};
    SDL_PushEvent(&event);
    window.Poll();
    input.BeginFrame(0.02f);
    REQUIRE(!input.Events().empty());
    CHECK(input.Events().back().Button == touch.Expected);
  }
  window.Close();
}

TEST_CASE("a forgotten game lets the screen go dark, except where it wants it on") {
  REQUIRE(window.Open({.Mode = WindowMode::Offscreen, .Width = 64, .Height = 64}) == "");
  for (bool on : {false, true, false}) {
    KeepScreenOn(on);
    window.Poll();
    CHECK(bool(SDL_IsScreenSaverEnabled()) == !on);
  }
  window.Close();
}

TEST_CASE("pictures follow each other evenly on every display, as near to 60 a second as its rate allows") {
  const struct {
    int Rate;         // of the display
    double Work;      // milliseconds that a drawn frame keeps the browser busy
    bool IsRounded;   // the browser tells whole milliseconds
    double Expected;  // milliseconds from picture to picture
  } displays[] = {{60, 4, false, 16.7},  {60, 4, true, 16.7},   {75, 4, false, 13.3},  {90, 4, false, 22.2},
                  {90, 4, true, 22.2},   {120, 4, true, 16.7},  {144, 4, false, 13.9}, {144, 4, true, 13.9},
                  {144, 9, false, 13.9}, {165, 4, false, 18.2}, {240, 2, true, 16.7},  {60, 20, false, 33.3}};
  for (auto& display : displays) {
    CAPTURE(display.Rate);
    CAPTURE(display.Work);
    CAPTURE(display.IsRounded);
    FramePace pace;
    double drawn = 0, shortest = 1000, longest = 0;
    for (double frame = 1000, end = 0; frame < 1000 + display.Rate * 4; ++frame) {
      const double time = frame * 1000 / display.Rate;
      if (time < end) continue;  // the browser leaves it out
      if (!pace.IsDue((display.IsRounded ? std::round(time) : time) / 1000, 60)) continue;
      end = time + display.Work;
      const double gap = time - std::exchange(drawn, time);
      if (frame < 1000 + display.Rate) continue;  // it has learnt the rate by then
      shortest = std::min(shortest, gap);
      longest = std::max(longest, gap);
    }
    CHECK(shortest == doctest::Approx(display.Expected).epsilon(0.01));
    CHECK(longest == doctest::Approx(display.Expected).epsilon(0.01));
  }
}

}  // namespace engine
