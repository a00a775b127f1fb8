#pragma once
// The bridge's analytics module: every event and user property goes to three services. What is reported before they are
// ready waits in two queues, events before properties.
#include <deque>

#include "platform/bridge/sdk.h"

namespace Spanlet::Modules::Analytics {

using EventArguments = std::vector<std::pair<std::string, std::string>>;  // in the order in which they were given

class IAnalyticsProvider {
 public:
  virtual ~IAnalyticsProvider() = default;
  virtual engine::Task<void> Init() = 0;
  virtual void Send(const std::string& eventName) = 0;
  virtual void Send(const std::string& eventName, const EventArguments& args) = 0;
  virtual void SendAdRevenue(const Sdk::AdRevenue& revenue) = 0;
  virtual void SetUserProperty(const std::string& name, const std::string& value) = 0;

 protected:
  void ListenToRevenue(const char* configKey);  // if that setting is on, and while this provider lives

 private:
  engine::Connections m_Revenue;
};

class XAnalytics {
 public:
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static void Send(const std::string& eventName) { Deliver({eventName, {}, false}); }
  static void Send(const std::string& eventName, EventArguments args) { Deliver({eventName, std::move(args), true}); }
  static void SetUserProperty(const std::string& name, const std::string& value);
  static void Reset();  // for tests

 private:
  struct PendingEvent {
    std::string EventName;
    EventArguments Args;
    bool HasArgs;
  };
  static void Deliver(PendingEvent event);
  static void SendImmediately(const PendingEvent& event);
  static void SetUserPropertyImmediately(const std::string& name, const std::string& value);

  static constexpr size_t MostPending = 1000;
  static inline std::vector<std::unique_ptr<IAnalyticsProvider>> AnalyticsProviders;
  static inline std::deque<PendingEvent> PendingEvents;
  static inline std::deque<std::pair<std::string, std::string>> PendingUserProperties;
  static inline bool s_IsInitialized = false;
};

// The start that remote settings, messages and one of the analytics services share.
struct BlazeonInit {
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static inline bool s_IsInitialized = false;
};

class AppStatwellAnalyticsProvider final : public IAnalyticsProvider {
 public:
  static constexpr const char* PrefKeyFirstLaunch = "app_statwell_first_launch";
  engine::Task<void> Init() override;
  void Send(const std::string& eventName) override;
  void Send(const std::string& eventName, const EventArguments& args) override;
  void SendAdRevenue(const Sdk::AdRevenue& revenue) override;
  void SetUserProperty(const std::string& name, const std::string& value) override;
  static bool IsFirstLaunch();  // true once on a device
};
class BlazeonAnalyticsProvider final : public IAnalyticsProvider {
 public:
  engine::Task<void> Init() override;
  void Send(const std::string& eventName) override { Send(eventName, {}); }
  void Send(const std::string& eventName, const EventArguments& args) override;
  void SendAdRevenue(const Sdk::AdRevenue& revenue) override;
  void SetUserProperty(const std::string& name, const std::string& value) override;
};
class TallyonProvider final : public IAnalyticsProvider {
 public:
  engine::Task<void> Init() override;
  void Send(const std::string& eventName) override { Send(eventName, {}); }
  void Send(const std::string& eventName, const EventArguments& args) override;
  void SendAdRevenue(const Sdk::AdRevenue&) override {}
  void SetUserProperty(const std::string&, const std::string&) override {}
};

}  // namespace Spanlet::Modules::Analytics
