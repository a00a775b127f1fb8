#pragma once
// The facts about the device that analytics get.
#include <string>

namespace Drav {

struct DeviceInfo {
  struct DeviceInfoData {
    std::string userAgent, language;  // "Linux 6.1.0", "Russian"
    std::string resolution;           // "1080x2400"
    bool touchSupport = false;
    std::string deviceOs, deviceType;  // "Linux", "Desktop"
  };
  static DeviceInfoData Get();
};

}  // namespace Drav
