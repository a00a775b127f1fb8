#pragma once
// Which key does what. The game reads its keys here, and so do hints, settings and the first lesson: a key that changes
// here changes everywhere.
#include <string>

#include "engine/input/input.h"

namespace Drav {

// clang-format off
enum class Control : uint8_t {
  None, Drive, Brake, Nitro, Drift, Action, Horn, Lights, LeftBlinker, RightBlinker, Hazard, Siren, Camera,
  BackOnWheels, NextGear, PreviousGear, Map, Phone, Chat, Players, Pointer, Pause, Confirm
};
ENUM(Control, None, Drive, Brake, Nitro, Drift, Action, Horn, Lights, LeftBlinker, RightBlinker, Hazard, Siren, Camera,
     BackOnWheels, NextGear, PreviousGear, Map, Phone, Chat, Players, Pointer, Pause, Confirm)
// clang-format on

constexpr engine::Key KeyOf(Control control) {
  using engine::Key;
  switch (control) {
    case Control::Brake: return Key::Space;
    case Control::Nitro: return Key::LeftShift;
    case Control::Drift: return Key::X;
    case Control::Action: return Key::E;
    case Control::Horn: return Key::H;
    case Control::Lights: return Key::L;
    case Control::LeftBlinker: return Key::Q;
    case Control::RightBlinker: return Key::R;
    case Control::Hazard: return Key::Z;
    case Control::Siren: return Key::U;
    case Control::Camera: return Key::C;
    case Control::BackOnWheels: return Key::Backspace;
    case Control::NextGear: return Key::PageUp;
    case Control::PreviousGear: return Key::PageDown;
    case Control::Map: return Key::M;
    case Control::Phone: return Key::J;
    case Control::Chat: return Key::T;
    case Control::Players: return Key::Tab;
    case Control::Pointer: return Key::LeftAlt;
    case Control::Pause: return Key::Escape;    // also closes the topmost panel
    case Control::Confirm: return Key::Return;  // presses the topmost panel's main button
    case Control::Drive:                        // the input's two axes
    case Control::None: break;
  }
  return Key::None;
}

// Returns the text that is printed on the key.
std::string CapOf(Control control);

}  // namespace Drav
