#pragma once
// The device's small services: clipboard, tilt and frame rate.
#include <string>

#include "engine/scene/scene.h"

namespace Kelto::Utils {

struct ClipboardCopy {
  static void CopyToBuffer(const std::string& text);
};

// The device's tilt, while somebody has asked for it.
class AccelerationWebGL {
 public:
  static void Enable() { _enabled = true; }
  static void Disable() { _enabled = false; }
  static engine::Vec3 GetAcceleration();

 private:
  static inline bool _enabled = false;
};

// Sets the frame rate of its scene.
class FPSLocker : public engine::Component {
  CLASS(FPSLocker, engine::Component)
 protected:
  void OnStart() override;

 private:
  int _targetFPS = -1;  // -1: the platform's own
  bool _disableVSync = true;
};

}  // namespace Kelto::Utils
