/*
 * Hands small requests on to the engine's global input and display objects: clipboard text, a tilt
 * that reads as zero unless enabled, and frame settings applied on start.
 */
#include "foundation/ui/device_helpers.h"

#include "engine/input/display.h"
#include "engine/input/input.h"

namespace Kelto::Utils {

void ClipboardCopy::CopyToBuffer(const std::string& text) { engine::input.SetClipboard(text); }

engine::Vec3 AccelerationWebGL::GetAcceleration() {
  return _enabled ? engine::input.Acceleration() : engine::Vec3::Zero;
}

DESCRIBE(FPSLocker) { FIELDS(_targetFPS, _disableVSync); }

void FPSLocker::OnStart() {
  if (_disableVSync) engine::display.VSyncCount = 0;
  engine::display.TargetFrameRate = _targetFPS;
}

}  // namespace Kelto::Utils
