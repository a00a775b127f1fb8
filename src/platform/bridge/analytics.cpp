/*
 * Passes events, user properties and advert revenue to provider objects, each of which wraps one
 * SDK service. Init creates the providers, awaits their starts one after another, and only then
 * opens the direct path and empties the queues. Revenue takes a path of its own: a provider
 * subscribes to the advert events during its start and reports straight to its service, past the
 * queues. Reset drops providers, queues and the flag together.
 */
#include "platform/bridge/analytics.h"

#include "engine/core/log.h"
#include "engine/core/reset.h"
#include "engine/platform/preferences.h"
#include "engine/text/unicode.h"
#include "engine/types/json.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Modules::Analytics {

static const engine::AtReset s_AtReset{&XAnalytics::Reset};

// Meant to run once between resets, since each call adds another set of providers. One slow start
// holds back all delivery.
engine::Task<void> XAnalytics::Init() {
  AnalyticsProviders.push_back(std::make_unique<AppStatwellAnalyticsProvider>());
  AnalyticsProviders.push_back(std::make_unique<BlazeonAnalyticsProvider>());
  AnalyticsProviders.push_back(std::make_unique<TallyonProvider>());
  for (size_t i = 0; i < AnalyticsProviders.size(); ++i) {
    try {
      co_await AnalyticsProviders[i]->Init();
    } catch (const std::exception& error) {  // one that fails silences no other
      engine::LogError("[XAnalytics] A provider didn't start: {}", error.what());
    }
  }
  // Set even if a provider failed to start; that provider stays in the list and is still given
  // reports. No await follows, so the queues are emptied in one go.
  s_IsInitialized = true;
  while (!PendingEvents.empty()) {
    PendingEvent event = std::move(PendingEvents.front());
    PendingEvents.pop_front();
    SendImmediately(event);
  }
  while (!PendingUserProperties.empty()) {
    // Binds to a new pair moved out of the queue, so both names stay valid after pop_front
    // destroys the element.
    auto [name, value] = std::move(PendingUserProperties.front());
    PendingUserProperties.pop_front();
    SetUserPropertyImmediately(name, value);
  }
}

// Keeps the newest entries: with a limit of 1000, report 1001 pushes out the first. The limit must
// be at least 1, or pop_front would meet an empty queue.
template <class Q, class V> static void QueueReport(Q& queue, V entry, size_t most) {
  if (queue.size() == most) {
    // One flag per instantiation, so events and properties each warn once in a run; Reset doesn't
    // clear it.
    static bool told = false;
    if (!std::exchange(told, true)) engine::LogWarning("[XAnalytics] Too many reports wait: the oldest are dropped");
    queue.pop_front();
  }
  queue.push_back(std::move(entry));
}
void XAnalytics::Deliver(PendingEvent event) {
  if (s_IsInitialized)
    SendImmediately(event);
  else
    QueueReport(PendingEvents, std::move(event), MostPending);
}
void XAnalytics::SendImmediately(const PendingEvent& event) {
  for (auto& provider : AnalyticsProviders) {
    if (event.HasArgs)
      provider->Send(event.EventName, event.Args);
    else
      provider->Send(event.EventName);
  }
}
// Waiting values aren't merged: two for the same name are both delivered, the later one last.
void XAnalytics::SetUserProperty(const std::string& name, const std::string& value) {
  if (s_IsInitialized)
    SetUserPropertyImmediately(name, value);
  else
    QueueReport(PendingUserProperties, std::pair(name, value), MostPending);
}
void XAnalytics::SetUserPropertyImmediately(const std::string& name, const std::string& value) {
  for (auto& provider : AnalyticsProviders) provider->SetUserProperty(name, value);
}
void XAnalytics::Reset() {
  AnalyticsProviders.clear();
  PendingEvents.clear();
  PendingUserProperties.clear();
  s_IsInitialized = false;
}

engine::Task<void> BlazeonInit::Init() {
  s_IsInitialized = true;
  co_return;
}

void IAnalyticsProvider::ListenToRevenue(const char* configKey) {
  // A missing setting counts as off. The callbacks capture this, so m_Revenue has to end with the
  // provider.
  if (!SpanletConfig::GetConfigValue(configKey, false)) return;
  auto send = [this](const Sdk::AdRevenue& revenue) { SendAdRevenue(revenue); };
  m_Revenue += Ads::XAds::Banner::OnAdRevenue.Add(send);
  m_Revenue += Ads::XAds::Interstitial::OnAdRevenue.Add(send);
  m_Revenue += Ads::XAds::Rewarded::OnAdRevenue.Add(send);
}

// Asking uses up the answer: a missing key reads as 1, then 0 is stored and saved, so the next
// call returns false.
bool AppStatwellAnalyticsProvider::IsFirstLaunch() {
  bool first = engine::preferences.GetInt(PrefKeyFirstLaunch, 1) == 1;
  engine::preferences.SetInt(PrefKeyFirstLaunch, 0);
  engine::preferences.Save();
  return first;
}
engine::Task<void> AppStatwellAnalyticsProvider::Init() {
  Sdk::services.AppStatwell->Activate(SpanletConfig::GetConfigValue("AppStatwellApiKey", ""), !IsFirstLaunch());
  ListenToRevenue("AppStatwellSendAdRevenue");
  co_return;
}
void AppStatwellAnalyticsProvider::Send(const std::string& eventName) {
  Sdk::services.AppStatwell->Report(eventName, {});
}
// Packs all arguments into one JSON text under a single key: "buy" with car = a is reported with
// json = {"car":"a"}.
void AppStatwellAnalyticsProvider::Send(const std::string& eventName, const EventArguments& args) {
  if (args.empty()) return Send(eventName);
  engine::JsonValue json = engine::JsonValue::Record();
  for (const auto& [name, value] : args) json.Set(name, value);
  Sdk::services.AppStatwell->Report(eventName, {{"json", engine::WriteJson(json)}});
}
void AppStatwellAnalyticsProvider::SendAdRevenue(const Sdk::AdRevenue& revenue) {
  if (revenue.Revenue <= 0) return;
  // The type follows the Format field, not the event that fired: "INTER" becomes "interstitial",
  // an unlisted format "other".
  std::string format = engine::ToLower(revenue.Format);
  const char* type = format == "banner"     ? "banner"
                     : format == "inter"    ? "interstitial"
                     : format == "rewarded" ? "rewarded"
                                            : "other";
  Sdk::services.AppStatwell->ReportRevenue(revenue, type);
}
void AppStatwellAnalyticsProvider::SetUserProperty(const std::string& name, const std::string& value) {
  Sdk::services.AppStatwell->SetUserProperty(name, value);
}

engine::Task<void> BlazeonAnalyticsProvider::Init() {
  // Revenue earned before the shared start isn't heard here, because the subscription comes after
  // the wait.
  co_await WaitUntil(&BlazeonInit::IsInitialized);
  ListenToRevenue("BlazeonAnalyticsSendAdRevenue");
}
void BlazeonAnalyticsProvider::Send(const std::string& eventName, const EventArguments& args) {
  Sdk::services.Blazeon->Report(eventName, args);
}
void BlazeonAnalyticsProvider::SendAdRevenue(const Sdk::AdRevenue& revenue) {
  if (revenue.Revenue <= 0) return;
  const EventArguments parameters = {{"ad_platform", "Adlume"},
                                     {"ad_source", revenue.Network},
                                     {"ad_unit_name", revenue.UnitId},
                                     {"ad_format", revenue.Format},
                                     {"value", engine::WriteJson(engine::JsonValue(revenue.Revenue))},
                                     {"currency", revenue.Currency}};
  // Both names carry the same parameters, and go to this service alone.
  Send("ad_impression", parameters);
  Send("uac_revenue", parameters);
}
void BlazeonAnalyticsProvider::SetUserProperty(const std::string& name, const std::string& value) {
  Sdk::services.Blazeon->SetUserProperty(name, value);
}

engine::Task<void> TallyonProvider::Init() {
  Sdk::services.Tallyon->Activate("", false);
  co_return;
}
void TallyonProvider::Send(const std::string& eventName, const EventArguments& args) {
  Sdk::services.Tallyon->Report(eventName, args);
}

}  // namespace Spanlet::Modules::Analytics
