#pragma once
// Messages to a player who isn't looking at the game: notices on the device, and pushes from the game's backend, which
// arrive as notices while the game runs.
#include "platform/bridge/sdk.h"

namespace Spanlet::Modules {

struct Notification {
  std::string Title, Body;
};
struct NotificationChannel {
  std::string Id, Name, Description;
};
struct Message {
  std::string Title, Body;
};

class INotificationsProvider {
 public:
  virtual ~INotificationsProvider() = default;
  virtual bool HasPermission() = 0;
  virtual engine::Task<bool> RequestPermission() = 0;
  virtual void RegisterChannel(const NotificationChannel& channel) = 0;
  virtual void SendNotification(const Notification& notification, const std::string& channelId,
                                const engine::DateTime& fireTime) = 0;
};
class TesselNotificationsProvider final : public INotificationsProvider {
 public:
  bool HasPermission() override { return Sdk::services.Notifications->HasPermission(); }
  engine::Task<bool> RequestPermission() override { return Sdk::services.Notifications->RequestPermission(); }
  void RegisterChannel(const NotificationChannel& channel) override;
  void SendNotification(const Notification& notification, const std::string& channelId,
                        const engine::DateTime& fireTime) override;
};

class XNotifications {
 public:
  static void Init() { s_Provider = std::make_unique<TesselNotificationsProvider>(); }
  static bool HasPermission() { return s_Provider && s_Provider->HasPermission(); }
  static engine::Task<bool> RequestPermission();
  static void RegisterChannel(const NotificationChannel& channel);
  static void SendNotification(const Notification& notification, const std::string& channelId,
                               const engine::DateTime& fireTime = engine::DateTime::Now());  // local time

 private:
  static inline std::unique_ptr<INotificationsProvider> s_Provider;
};

class XMessaging {
 public:
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static engine::Task<std::string> GetToken();
  static inline engine::Event<const Message&> OnMessage;
  static inline engine::Event<const std::string&> OnNewToken;

 private:
  static inline engine::Connections s_Connections;
  static inline bool s_IsInitialized = false;
};

class RemoteNotifications {
 public:
  static constexpr const char* ChannelId = "default_channel";
  static engine::Task<void> Initialize();
  static engine::Task<bool> RequestPermission();   // true: granted, and messages are set up
  static std::string ZoneText(int offsetMinutes);  // "+05:30"

 private:
  static engine::Task<void> InitMessaging();
  static void SendToken(const std::string& fcmToken);
  static void OnMessageReceived(const Message& message);
};

}  // namespace Spanlet::Modules

namespace Drav {
using Spanlet::Modules::XNotifications;
}
