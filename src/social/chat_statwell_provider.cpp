#include "social/chat_statwell_provider.h"

#include "app/region_connector.h"

namespace Kelto::Statwell {

engine::Task<void> ChatStatwellProvider::FindModule() {
  using TesselChat::Chat;
  co_await engine::Until(
      [] { return Drav::Connections::RegionConnector::Instance().IsInitialized() && Chat::IsInitialized; });
  // While the game only tests regions, the chat runs without the analytics module.
  while (!(_analyticsModule = Chat::TryGetModule<TesselChat::AnalyticsModule>()))
    co_await engine::Delay(1, engine::Clock::Unscaled);
  for (auto& [eventName, parameters] : std::exchange(_queueEvents, {})) SendEvent(eventName, parameters);
  for (auto& [name, value] : std::exchange(_queueUserAttributes, {})) SetUserAttribute(name, value);
  for (auto& attributes : std::exchange(_queueUserAttributesBatch, {})) SetUserAttributes(attributes);
}

void ChatStatwellProvider::SendEvent(const std::string& eventName, const ValueMap& parameters) {
  if (_analyticsModule)
    _analyticsModule->SendEvent(eventName, parameters.Size() > 0 ? parameters : ValueMap()).Detach();
  else
    _queueEvents.emplace_back(eventName, parameters);
}

void ChatStatwellProvider::SetUserAttribute(const std::string& name, const std::string& value) {
  if (_analyticsModule)
    _analyticsModule->SetUserAttribute(name, value).Detach();
  else
    _queueUserAttributes.emplace_back(name, value);
}

void ChatStatwellProvider::SetUserAttributes(const ValueMap& attributes) {
  if (_analyticsModule)
    _analyticsModule->SetUserAttributes(attributes).Detach();
  else
    _queueUserAttributesBatch.push_back(attributes);
}

}  // namespace Kelto::Statwell
