#include "social/chat/service_modules.h"

#include "engine/core/log.h"
#include "social/chat/user_manager.h"

namespace TesselChat::Modules::Utils {

struct CheckObscentModel {
  CLASS(CheckObscentModel, void)
  bool Result = false;
};
DESCRIBE(CheckObscentModel) { FIELD(Result).As("result"); }

void UtilsModule::OnAttached() {
  ChatClient::EventManager.Subscribe({TypeMessage::SHOW_INTER}, this);
  m_Connections += ChatClient::ConnectionManager->OnConnectionStateChanged.Add(
      this, [this](bool connected) { OnConnectionStateChanged(connected); });
}
void UtilsModule::OnDetached() {
  ChatClient::EventManager.Unsubscribe(this);
  m_Connections.Clear();
}
void UtilsModule::OnEvent(const Message&) { OnRequestShowAds(); }

engine::Task<bool> UtilsModule::CheckObscent(std::string content) {
  auto reply = co_await ChatClient::SendRequest<CheckObscentModel>(TypeMessage::CHECK_OBSCENT, content);
  if (!reply) throw ChatUnreachable();
  co_return reply->Content.Result;
}

}  // namespace TesselChat::Modules::Utils

namespace TesselChat::Modules::Analytics::Scripts {

static bool IsChatConnected() { return ChatClient::ConnectionManager && ChatClient::ConnectionManager->IsConnected(); }

// Sends analytics. Nobody waits for their result, so a lost connection throws nothing here.
static engine::Task<ResultModel> SendForResult(TypeMessage type, engine::JsonValue content) {
  try {
    if (auto reply = co_await ChatClient::SendRequest(type, std::move(content))) co_return reply->Content;
  } catch (const ChatUnreachable&) {
    engine::LogInfo("[AnalyticsModule] The chat didn't answer {}", engine::EnumText(type));
  }
  ResultModel lost;
  lost.Status = Status::ERROR;
  co_return lost;
}
static engine::Task<ResultModel> Postponed() { co_return ResultModel(); }

void AnalyticsModule::OnAttached() {
  _connections += ChatClient::ConnectionManager->OnConnectionStateChanged.Add(this, [this](bool connected) {
    if (connected) Connected();
  });
}

void AnalyticsModule::Connected() {
  for (PendingEvent& event : std::exchange(_pendingEvents, {})) SendEvent(event.EventName, event.Args).Detach();
  std::string extId = ChatClient::UserManager ? ChatClient::UserManager->GetUser().ExtId : "";
  _userAttributes.Set("extID", extId.empty() ? "unknown" : extId);
  SendUserProfile().Detach();
}

engine::Task<ResultModel> AnalyticsModule::SendEvent(std::string name, engine::JsonValue args) {
  if (!IsChatConnected()) {
    if (_pendingEvents.size() == MostPending) _pendingEvents.pop_front();
    _pendingEvents.push_back({std::move(name), std::move(args)});
    return Postponed();
  }
  engine::JsonValue content = Content({{"eventName", name}});
  if (!args.IsNull()) content.Set("parameters", args);
  return SendForResult(TypeMessage::EVENT, std::move(content));
}

engine::Task<ResultModel> AnalyticsModule::SetUserAttribute(std::string name, std::string value) {
  return SetUserAttributes(Content({{name.c_str(), value}}));
}
engine::Task<ResultModel> AnalyticsModule::SetUserAttributes(engine::JsonValue attributes) {
  for (const engine::JsonValue& attribute : attributes.Items()) _userAttributes.Set(attribute.Key, attribute);
  return IsChatConnected() ? SendUserProfile() : Postponed();
}
engine::Task<ResultModel> AnalyticsModule::SendUserProfile() {
  return SendForResult(TypeMessage::USER_PROFILE, Content({{"attributes", _userAttributes}}));
}

}  // namespace TesselChat::Modules::Analytics::Scripts
