#pragma once
// For tests that draw: graphics without a display, opened once for a whole program.
#include "engine/core/log.h"
#include "engine/input/display.h"
#include "engine/render/device.h"
#include "engine/render/renderer.h"
#include "engine/window/window.h"

namespace engine {

inline bool StartOffscreen(int width, int height) {
  renderer.FollowDisplay = false;  // pictures are the same whoever draws them
  renderer.Quality = RenderQuality::Level(2);
  if (device.Ready()) {
    display.Resize(width, height);
    return true;
  }
  std::string problem = window.Open({.Mode = WindowMode::Offscreen, .Width = width, .Height = height});
  if (!problem.empty()) LogError("{}", problem);
  return problem.empty() && device.Start();
}

}  // namespace engine
