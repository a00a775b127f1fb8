#include "platform/device_info.h"

#include <sys/utsname.h>

#include "engine/input/display.h"
#include "foundation/game_settings.h"
#include "platform/bridge/device.h"

namespace Drav {

DeviceInfo::DeviceInfoData DeviceInfo::Get() {
  utsname system{};
  uname(&system);
  bool touch = Kiv::GameSettings::IsMobilePlatform();
  return {.userAgent = fmt::format("{} {}", system.sysname, system.release),
          .language = XPlatform::GetLanguage(),
          .resolution = fmt::format("{}x{}", engine::display.Width, engine::display.Height),
          .touchSupport = touch,
          .deviceOs = system.sysname,
          .deviceType = touch ? "Handheld" : "Desktop"};
}

}  // namespace Drav
