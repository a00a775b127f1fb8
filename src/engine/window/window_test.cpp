#include <SDL.h>
#include <doctest/doctest.h>

#include "engine/input/input.h"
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
  window.Close();
}

}  // namespace engine
