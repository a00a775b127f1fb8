/*
 * Takes notices out to the device's service and brings pushes and tokens in from the messaging
 * service. A push goes from the provider through XMessaging's events to RemoteNotifications, which
 * posts it as a notice; a token takes the same way and ends as a POST to the operator's backend.
 * RemoteNotifications::Initialize drives the set-up once storage and analytics are ready.
 * XNotifications and XMessaging need a provider by then: without one, permission counts as refused
 * and the token is empty.
 */
#include "platform/bridge/notifications.h"

#include <fmt/format.h>

#include <ctime>

#include "engine/types/json.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/device.h"
#include "platform/bridge/spanlet_config.h"
#include "platform/bridge/storage.h"

namespace Spanlet::Modules {

void TesselNotificationsProvider::RegisterChannel(const NotificationChannel& channel) {
  Sdk::services.Notifications->RegisterChannel(channel.Id, channel.Name, channel.Description);
}
void TesselNotificationsProvider::SendNotification(const Notification& notification, const std::string& channelId,
                                                   const engine::DateTime& fireTime) {
  Sdk::services.Notifications->Post(channelId, notification.Title, notification.Body, fireTime);
}

engine::Task<bool> XNotifications::RequestPermission() {
  if (!_provider) co_return false;
  co_return co_await _provider->RequestPermission();
}
void XNotifications::RegisterChannel(const NotificationChannel& channel) {
  if (_provider) _provider->RegisterChannel(channel);
}
void XNotifications::SendNotification(const Notification& notification, const std::string& channelId,
                                      const engine::DateTime& fireTime) {
  if (_provider) _provider->SendNotification(notification, channelId, fireTime);
}

engine::Task<void> BlazeonMessagingProvider::Init() {
  co_await WaitUntil(&Analytics::BlazeonInit::IsInitialized);
  auto& messaging = *Sdk::services.Messaging;
  _connections += messaging.OnMessageReceived.Add([this](const Sdk::RemoteMessage& message) {
    bool readable = message.Title && message.Body;  // others carry only data
    // _callbacks is still null until XMessaging::Init has seen this Init finish, so a message that
    // comes in between is dropped.
    if (_callbacks && readable) _callbacks->OnMessage({*message.Title, *message.Body});
  });
  _connections += messaging.OnTokenReceived.Add([this](const std::string& token) {
    if (_callbacks) _callbacks->OnNewToken(token);
  });
}

engine::Task<void> XMessaging::Init(std::unique_ptr<IMessagingProvider> provider) {
  // Static, because the provider keeps the bare pointer long after this task has ended.
  static struct : IMessagingProvider::ICallbacks {
    void OnMessage(const Message& message) override { XMessaging::OnMessage(message); }
    void OnNewToken(const std::string& token) override { XMessaging::OnNewToken(token); }
  } callbacks;
  _provider = std::move(provider);
  co_await _provider->Init();
  _provider->SetCallbacks(&callbacks);
  // Set last: whoever waits for IsInitialized finds a provider that has finished its Init and has
  // its callbacks.
  s_IsInitialized = true;
}
engine::Task<std::string> XMessaging::GetToken() {
  if (!_provider) co_return "";
  co_return co_await _provider->GetToken();
}

engine::Task<void> RemoteNotifications::Initialize() {
  co_await WaitUntil(&Storage::XStorage::IsInitialized);
  co_await WaitUntil(&Analytics::BlazeonInit::IsInitialized);
  // The key is missing until the first start has written false, so the default of true marks that
  // start.
  bool firstStart = Storage::XStorage::Get("NotificationsController", true);
  if (firstStart) {
    Storage::XStorage::Set("NotificationsController", false);
    // Saved before the player is asked, so that quitting at the question doesn't bring it up again
    // at the next start.
    co_await Storage::XStorage::Save();
  }
  // With permission, messages are set up at once. Without it, the player is asked on the first
  // start only, and not even then if the configuration leaves the request to the game, which can
  // call RequestPermission itself.
  if (XNotifications::HasPermission())
    co_await InitMessaging();
  else if (firstStart && !SpanletConfig::GetConfigValue("RemoteNotificationsManualPermissionRequest", false))
    co_await RequestPermission();
}
engine::Task<bool> RemoteNotifications::RequestPermission() {
  bool granted = co_await XNotifications::RequestPermission();
  if (granted) co_await InitMessaging();
  co_return granted;
}
void RemoteNotifications::InitChannel() {
  XNotifications::RegisterChannel({ChannelId, "Default Game Channel", "Generic notifications"});
}
engine::Task<void> RemoteNotifications::InitMessaging() {
  // The channel comes first because each push that arrives is posted to it. The handlers are added
  // before the wait for the token, so a token renewed meanwhile is sent as well.
  InitChannel();
  XMessaging::OnMessage.Add(&OnMessageReceived);
  XMessaging::OnNewToken.Add(&SendToken);
  std::string token = co_await XMessaging::GetToken();
  if (!token.empty()) SendToken(token);
}

// The sign is written apart and the division works on the absolute value: -210 gives 210, then 3
// and 30, so "-03:30". Zero gives "+00:00".
std::string RemoteNotifications::ZoneText(int offsetMinutes) {
  int size = std::abs(offsetMinutes);
  return fmt::format("{}{:02}:{:02}", offsetMinutes < 0 ? '-' : '+', size / 60, size % 60);
}
static int StandardZoneMinutes() {  // as in winter, also in summer
  tzset();
  // `timezone` counts seconds west of UTC, so the sign is turned: one hour east is -3600 there and
  // 60 here.
  return int(-timezone / 60);
}
void RemoteNotifications::SendToken(const std::string& fcmToken) {
  std::string url = SpanletConfig::GetConfigValue("RemoteNotificationsBackendUrl", "");
  // Without a backend in the configuration the token stays on the device.
  if (url.empty()) return;
  engine::JsonValue request = engine::JsonValue::Record();
  request.Set("fcmToken", fcmToken);
  request.Set("lang", XPlatform::GetLanguageIsoCode());
  request.Set("timezone", ZoneText(StandardZoneMinutes()));
  Sdk::services.Post(url, engine::WriteJson(request));
}
void RemoteNotifications::OnMessageReceived(const Message& message) {
  XNotifications::SendNotification({message.Title, message.Body}, ChannelId);
}

}  // namespace Spanlet::Modules
