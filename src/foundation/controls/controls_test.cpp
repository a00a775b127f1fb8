/*
 * Checks the key captions against simulated keyboards by replacing the global input's PrintedOn
 * function.
 */
#include "foundation/controls/controls.h"

#include <doctest/doctest.h>

using namespace engine;
using Drav::CapOf;
using Drav::Control;

TEST_CASE("keys are named as the player's own keyboard shows them") {
  const struct {
    const char* Keyboard;
    std::u32string_view Letters;  // in the places of A to Z
    const char *Drive, *Hazard, *Map;
  } keyboards[] = {{"unknown", U"", "W A S D", "Z", "M"},
                   {"German", U"abcdefghijklmnopqrstuvwxzy", "W A S D", "Y", "M"},
                   {"French", U"qbcdefghijkl,noparstuvzxyw", "Z Q S D", "W", ","},
                   {"Russian", U"фисвуапршолдьтщзйкыегмцчня", "W A S D", "Z", "M"},
                   {"Hebrew", U"שנבגקכעיןחלךצמםפ/רדאוה'סטז", "W A S D", "Z", "M"}};
  for (auto& keyboard : keyboards) {
    CAPTURE(keyboard.Keyboard);
    input.PrintedOn = [&](Key key) {
      // A key before A wraps round to a huge unsigned place, so it gives 0 like one past the end.
      // The unknown keyboard gives 0 everywhere, which makes CapOf fall back to the key's own
      // name.
      const size_t place = size_t(key) - size_t(Key::A);
      return place < keyboard.Letters.size() ? keyboard.Letters[place] : 0;
    };
    CHECK(CapOf(Control::Drive) == keyboard.Drive);
    CHECK(CapOf(Control::Hazard) == keyboard.Hazard);
    CHECK(CapOf(Control::Map) == keyboard.Map);
    CHECK(CapOf(Control::Nitro) == "Shift");
  }
  // The function refers to locals of this test, so it must not stay in the global input.
  input.PrintedOn = nullptr;
}
