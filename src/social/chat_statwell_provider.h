#pragma once
// Sends the game's analytics to the chat server. Events wait here until there is a chat.
#include <deque>

#include "platform/statwell_providers.h"
#include "social/chat/service_modules.h"

namespace Kelto::Statwell {

class ChatStatwellProvider final : public IStatwellProvider, public engine::Living {
 public:
  ~ChatStatwellProvider() override { EndLife(); }
  void Init() override { FindModule().Detach(); }
  void SendEvent(const std::string& eventName, const ValueMap& parameters) override;
  void SetUserAttribute(const std::string& name, const std::string& value) override;
  void SetUserAttributes(const ValueMap& attributes) override;

 private:
  engine::Task<void> FindModule();

  engine::Ref<TesselChat::AnalyticsModule> _analyticsModule;
  std::deque<std::pair<std::string, ValueMap>> _queueEvents;
  std::deque<std::pair<std::string, std::string>> _queueUserAttributes;
  std::deque<ValueMap> _queueUserAttributesBatch;
};

}  // namespace Kelto::Statwell
