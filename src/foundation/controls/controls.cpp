#include "foundation/controls/controls.h"

#include "engine/text/localization.h"

namespace Drav {

static_assert(
    [] {
      for (int one = 0; one <= int(Control::Confirm); ++one)
        for (int other = 0; other < one; ++other)
          if (KeyOf(Control(one)) != engine::Key::None && KeyOf(Control(one)) == KeyOf(Control(other))) return false;
      return true;
    }(),
    "two controls share a key");

std::string CapOf(Control control) {
  using engine::Key;
  if (control == Control::Drive) return "W A S D";
  switch (Key key = KeyOf(control)) {
    case Key::None: return "";
    case Key::Space: return engine::Translate("key_cap_space");
    case Key::LeftShift: return "Shift";
    case Key::LeftAlt: return "Alt";
    case Key::Escape: return "Esc";
    case Key::Return: return "Enter";
    default: return std::string(engine::EnumText(key));
  }
}

}  // namespace Drav
