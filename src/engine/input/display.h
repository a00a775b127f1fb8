#pragma once
// The picture's size, and the display settings that a player chooses. Works without any window, so that panels and
// settings can be tested.
#include "engine/core/event.h"

namespace engine {

struct Display {
  int Width = 1280, Height = 720;
  float PixelsPerPoint = 1;             // of the monitor
  bool Focused = true, Hidden = false;  // hidden: nobody can see the game, which goes on
  bool Covered = false;                 // a page asks for the phone to be turned, and shows nothing else
  Event<> OnResized;

  static constexpr int QualityLevels = 4;  // fastest, fast, good, beautiful
  int QualityLevel = 2;                    // clamped where it is used
  int VSyncCount = 1;                      // 0: the frame cap alone limits the speed
  int TargetFrameRate = -1;                // frames a second; -1: none

  void Resize(int width, int height) {
    if (width == Width && height == Height) return;
    Width = width;
    Height = height;
    OnResized();
  }
};
extern Display display;

}  // namespace engine
