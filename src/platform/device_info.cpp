/*
 * Gathers facts from the host, the display and the settings anew at each call, so a record doesn't
 * follow later changes.
 */
#include "platform/device_info.h"

#include "engine/input/display.h"
#include "engine/platform/host.h"
#include "foundation/game_settings.h"
#include "platform/bridge/device.h"

namespace Drav {

DeviceInfo::DeviceInfoData DeviceInfo::Get() {
  // One flag fills both touchSupport and deviceType, so the two can't disagree.
  bool touch = Kiv::GameSettings::IsMobilePlatform();
  return {.userAgent = engine::ThisHost().Agent,
          .language = XPlatform::GetLanguage(),
          .resolution = fmt::format("{}x{}", engine::display.Width, engine::display.Height),
          .touchSupport = touch,
          .deviceOs = engine::ThisHost().System,
          .deviceType = touch ? "Handheld" : "Desktop"};
}

}  // namespace Drav
