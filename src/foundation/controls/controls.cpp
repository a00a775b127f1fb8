#include "foundation/controls/controls.h"

#include <fmt/format.h>

#include "engine/text/localization.h"
#include "engine/text/unicode.h"

namespace Drav {

static_assert(
    [] {
      for (int one = 0; one <= int(Control::Confirm); ++one)
        for (int other = 0; other < one; ++other)
          if (KeyOf(Control(one)) != engine::Key::None && KeyOf(Control(one)) == KeyOf(Control(other))) return false;
      return true;
    }(),
    "two controls share a key");

// Keys are read by their place. A keyboard of another script shows Latin letters beside its own, in the usual places.
static std::string PrintedOn(engine::Key letter) {
  auto ask = [](engine::Key key) { return engine::input.PrintedOn ? engine::input.PrintedOn(key) : 0; };
  const char32_t first = ask(engine::Key::A);  // a letter everywhere, and so it tells the script
  const char32_t character = ask(letter);
  constexpr char32_t endOfLatin = 0x250;
  if (!engine::IsLetter(first) || first >= endOfLatin || character <= ' ') return std::string(engine::EnumText(letter));
  std::string text;
  engine::AppendCharacter(text, character);
  return engine::ToUpper(text);
}

std::string CapOf(Control control) {
  using engine::Key;
  if (control == Control::Drive)
    return fmt::format("{} {} {} {}", PrintedOn(Key::W), PrintedOn(Key::A), PrintedOn(Key::S), PrintedOn(Key::D));
  switch (Key key = KeyOf(control)) {
    case Key::None: return "";
    case Key::Space: return engine::Translate("key_cap_space");
    case Key::LeftShift: return "Shift";
    case Key::LeftAlt: return "Alt";
    case Key::Escape: return "Esc";
    case Key::Return: return "Enter";
    default: return key <= Key::Z ? PrintedOn(key) : std::string(engine::EnumText(key));
  }
}

}  // namespace Drav
