#pragma once
// A finger is no point: one that just misses a small button still presses it.
#include "engine/math/vector.h"

namespace engine {
class SceneObject;
}

namespace engine::ui {

class Canvas;

// A finger can press every control over at least this many units each way: 44 pixels on the smallest phones.
constexpr float FingerSize = 46;

// Returns the object at this pixel, or a control so near to it that the finger probably meant that one.
SceneObject* HitByFinger(Vec2 screen, Canvas** on = nullptr);

}  // namespace engine::ui
