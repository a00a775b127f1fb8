/*
 * Loads the settings first, because modules read them while they start, then sets up the services
 * and starts the modules in turn. A module that has to wait may still be unfinished when
 * StartBridge returns; its IsInitialized tells.
 */
#include "platform/bridge/bridge.h"

#include "platform/bridge/ads.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/app_review.h"
#include "platform/bridge/device.h"
#include "platform/bridge/game_module.h"
#include "platform/bridge/notifications.h"
#include "platform/bridge/remote_config_module.h"
#include "platform/bridge/spanlet_config.h"
#include "platform/bridge/storage.h"

namespace Spanlet {

void StartBridge(const std::string& servicesFile) {
  SpanletConfig::LoadConfig(servicesFile);
  Sdk::UseLocalServices();
  // Comes before XAnalytics, where one provider waits for this flag and so finds it already set.
  StartModule("BlazeonInit", Modules::Analytics::BlazeonInit::Init());
  StartModule("XPlatform", Modules::XPlatform::Init());
  StartModule("XRemoteConfig", Modules::RemoteConfig::XRemoteConfig::Init());
  StartModule("XStorage", Modules::Storage::XStorage::Init());
  StartModule("XAds", Modules::Ads::XAds::Init());
  StartModule("XAnalytics", Modules::Analytics::XAnalytics::Init());
  StartModule("XAppReview", Modules::XAppReview::Init());
  StartModule("XMessaging", Modules::XMessaging::Init());
  Modules::XGame::Init();
  Modules::XNotifications::Init();
  StartModule("RemoteNotifications", Modules::RemoteNotifications::Initialize());
}

}  // namespace Spanlet
