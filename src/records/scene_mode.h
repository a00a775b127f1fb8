#pragma once
// Which kind of scene is loaded or being loaded.
#include "engine/types/type.h"

namespace Drav {

enum class SceneMode : uint8_t { Garage = 0, Single = 1, Multiplayer = 2, None = 255 };
ENUM(SceneMode, Garage, Single, Multiplayer, None)

}  // namespace Drav
