#pragma once
// Small services over the chat's connection: its state and short texts for the interface, and the game's analytics.
// Analytics wait while there is no connection.
#include <deque>

#include "social/chat/chat.h"

namespace TesselChat::Modules::Utils {

class UtilsModule final : public IChatModule, public IEventListener {
 public:
  explicit UtilsModule(bool customMessageHandlerEnabled) : CustomMessageHandlerEnabled(customMessageHandlerEnabled) {}
  ~UtilsModule() override { OnDetached(); }
  const bool CustomMessageHandlerEnabled;  // true: another part of the game shows the texts

  engine::Event<const std::string&> OnMessage;
  engine::Event<> OnRequestShowAds;
  engine::Event<bool> OnConnectionStateChanged;
  bool IsConnected() const { return ChatClient::ConnectionManager && ChatClient::ConnectionManager->IsConnected(); }
  void ShowToast(const std::string& message) { OnMessage(message); }
  engine::Task<bool> CheckObscent(std::string content);

  void OnAttached() override;
  void OnDetached() override;
  void OnEvent(const Message& message) override;

 private:
  engine::Connections m_Connections;
};

}  // namespace TesselChat::Modules::Utils

namespace TesselChat::Modules::Analytics::Scripts {

class AnalyticsModule final : public IChatModule {
 public:
  engine::Task<ResultModel> SendEvent(std::string name, engine::JsonValue args = {});  // null: without parameters
  engine::Task<ResultModel> SetUserAttribute(std::string name, std::string value);
  engine::Task<ResultModel> SetUserAttributes(engine::JsonValue attributes);  // a record
  engine::Task<ResultModel> SendUserProfile();

  void OnAttached() override;
  void OnDetached() override { _connections.Clear(); }

 private:
  struct PendingEvent {
    std::string EventName;
    engine::JsonValue Args;
  };
  void Connected();
  static constexpr size_t MostPending = 1000;  // after a long time without a chat, only the latest are kept
  std::deque<PendingEvent> _pendingEvents;
  engine::JsonValue _userAttributes = engine::JsonValue::Record();
  engine::Connections _connections;
};

}  // namespace TesselChat::Modules::Analytics::Scripts

namespace TesselChat {
using Modules::Analytics::Scripts::AnalyticsModule;
using Modules::Utils::UtilsModule;
}  // namespace TesselChat
