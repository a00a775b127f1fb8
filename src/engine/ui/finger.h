#pragma once
// A finger is no point: one that just misses a small button still presses it.
#include "engine/math/vector.h"

namespace engine {
class SceneObject;
}

namespace engine::ui {

class Canvas;

// Units that a control reaches over, at least, along each side: 44 pixels on the smallest phones.
constexpr float FingerSize = 46;

// What lies at this pixel, unless a control within reach is meant.
SceneObject* HitByFinger(Vec2 screen, Canvas** on = nullptr);

}  // namespace engine::ui
