#pragma once

namespace Drav {

// Sensitivities that turn the way of a hand into one on the screen are for frames of this length, in seconds. A player
// whose device draws fewer frames moves his hand just as far.
inline constexpr float UsualFrame = 1.f / 60;

}  // namespace Drav
