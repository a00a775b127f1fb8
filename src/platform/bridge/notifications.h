/*
 * Sets two static fronts, XNotifications for notices going out and XMessaging for pushes coming
 * in, over providers that can be exchanged. One provider of each pair forwards to Sdk::services,
 * the other does nothing. RemoteNotifications joins the two fronts, so both need their Init before
 * its Initialize can set anything up. Providers and events are static: there is one set for the
 * whole process.
 */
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
  // XNotifications deletes its provider through this base, so the destructor has to be virtual.
  virtual ~INotificationsProvider() = default;
  virtual bool HasPermission() = 0;
  virtual engine::Task<bool> RequestPermission() = 0;
  virtual void RegisterChannel(const NotificationChannel& channel) = 0;
  virtual void SendNotification(const Notification& notification, const std::string& channelId,
                                const engine::DateTime& fireTime) = 0;
};
// The service is looked up at each call, so one that is exchanged later takes effect here. The
// slot must be filled before the first call.
class TesselNotificationsProvider final : public INotificationsProvider {
 public:
  bool HasPermission() override { return Sdk::services.Notifications->HasPermission(); }
  engine::Task<bool> RequestPermission() override { return Sdk::services.Notifications->RequestPermission(); }
  void RegisterChannel(const NotificationChannel& channel) override;
  void SendNotification(const Notification& notification, const std::string& channelId,
                        const engine::DateTime& fireTime) override;
};
class EditorNotificationProvider final : public INotificationsProvider {  // for runs without a device
 public:
  // Granted, so that RemoteNotifications goes through the same set-up as with a real service.
  bool HasPermission() override { return true; }
  engine::Task<bool> RequestPermission() override { co_return true; }
  void RegisterChannel(const NotificationChannel&) override {}
  void SendNotification(const Notification&, const std::string&, const engine::DateTime&) override {}
};

class XNotifications {
 public:
  // Another call replaces the provider and destroys the earlier one.
  static void Init(std::unique_ptr<INotificationsProvider> provider = std::make_unique<TesselNotificationsProvider>()) {
    _provider = std::move(provider);
  }
  // No provider counts as no permission, so callers need no check of their own.
  static bool HasPermission() { return _provider && _provider->HasPermission(); }
  static engine::Task<bool> RequestPermission();
  static void RegisterChannel(const NotificationChannel& channel);
  // The default is worked out at each call, so a notice without a time is due at the moment it is
  // sent.
  static void SendNotification(const Notification& notification, const std::string& channelId,
                               const engine::DateTime& fireTime = engine::DateTime::Now());  // local time

 private:
  static inline std::unique_ptr<INotificationsProvider> _provider;
};

class IMessagingProvider {
 public:
  struct ICallbacks {
    virtual ~ICallbacks() = default;
    virtual void OnMessage(const Message& message) = 0;
    virtual void OnNewToken(const std::string& token) = 0;
  };
  virtual ~IMessagingProvider() = default;
  // XMessaging awaits this before it calls SetCallbacks, so an implementation must cope with
  // events that arrive while no callbacks are set.
  virtual engine::Task<void> Init() = 0;
  virtual void SetCallbacks(ICallbacks* callbacks) = 0;
  virtual engine::Task<std::string> GetToken() = 0;
};
class BlazeonMessagingProvider final : public IMessagingProvider {
 public:
  engine::Task<void> Init() override;
  void SetCallbacks(ICallbacks* callbacks) override { _callbacks = callbacks; }
  engine::Task<std::string> GetToken() override { return Sdk::services.Messaging->GetToken(); }

 private:
  // Borrowed, not owned: the receiver must outlive the provider.
  ICallbacks* _callbacks = nullptr;
  engine::Connections _connections;
};
class EditorMessagingProvider final : public IMessagingProvider {  // for runs without a device
 public:
  engine::Task<void> Init() override { co_return; }
  void SetCallbacks(ICallbacks*) override {}
  // An empty token makes InitMessaging skip the backend.
  engine::Task<std::string> GetToken() override { co_return ""; }
};

class XMessaging {
 public:
  static engine::Task<void> Init(
      std::unique_ptr<IMessagingProvider> provider = std::make_unique<BlazeonMessagingProvider>());
  // True only once the provider's Init has ended. GetToken doesn't wait for this; it needs just a
  // provider.
  static bool IsInitialized() { return s_IsInitialized; }
  static engine::Task<std::string> GetToken();
  // Handlers hang on these events and not on the provider, so they can be added before Init and
  // stay when the provider is exchanged.
  static inline engine::Event<const Message&> OnMessage;
  static inline engine::Event<const std::string&> OnNewToken;

 private:
  static inline std::unique_ptr<IMessagingProvider> _provider;
  static inline bool s_IsInitialized = false;
};

class RemoteNotifications {
 public:
  // InitChannel registers this id and OnMessageReceived posts to it, so the two must stay the
  // same.
  static constexpr const char* ChannelId = "default_channel";
  static engine::Task<void> Initialize();
  static engine::Task<bool> RequestPermission();   // true: granted, and messages are set up
  static std::string ZoneText(int offsetMinutes);  // "+05:30"

 private:
  static engine::Task<void> InitMessaging();
  static void InitChannel();
  static void SendToken(const std::string& fcmToken);
  static void OnMessageReceived(const Message& message);
};

}  // namespace Spanlet::Modules

namespace Drav {
using Spanlet::Modules::XNotifications;
}
