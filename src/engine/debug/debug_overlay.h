#pragma once
// Draws the debug windows and lines over the finished picture. For the client's main loop.
#include "engine/math/rotation.h"

namespace engine {

class Input;
class RenderTarget;

class DebugOverlay {
 public:
  bool Visible = false;
  // True: the pointer or the keys belong to a debug window, so the game leaves them alone.
  bool Handle(const Input& input);  // also F10
  void Draw(RenderTarget& target, const Mat4& viewProjection);
};
extern DebugOverlay debugOverlay;

}  // namespace engine
