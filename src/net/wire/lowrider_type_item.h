#pragma once
// The arrows of the lowrider game; rooms send them with each jump.
#include "engine/types/type.h"

namespace Drav::Gameplay::LowriderGame {

enum class TypeItem : uint8_t { None, Up, Down, Left, Right, UpLeft, UpRight, DownLeft, DownRight };
ENUM(TypeItem, None, Up, Down, Left, Right, UpLeft, UpRight, DownLeft, DownRight)

}  // namespace Drav::Gameplay::LowriderGame
