#include "social/chat_attributes.h"

#include "app/net/network_config.h"
#include "app/net/region_connector.h"
#include "engine/core/log.h"
#include "engine/net/http_client.h"
#include "engine/platform/options.h"
#include "social/chat/messages.h"

namespace TesselChat::Attributes {

static std::string AttributeUrl() {
  constexpr const char* path = "/ws/api/v1/websocket/user/attribute";
  const std::string& region = Drav::RegionConnector::Instance().ConnectionData().RegionUri;
  if (!Drav::NetwotkConfig::Current().UseLocalHostServer()) return "https://" + region + path;
  return fmt::format("http://{}:{}{}", region, engine::options.Number("chat-port") + 1, path);
}

static engine::Task<void> SendAttribute(std::string userId, std::string key, std::string value) {
  co_await engine::Until([] { return Drav::RegionConnector::Instance().IsInitialized(); });
  engine::JsonValue body = Content({{"userId", userId}, {"key", key}, {"value", value}});
  engine::HttpRequest request{AttributeUrl(), "POST", engine::WriteJson(body), {{"Content-Type", "application/json"}}};
  engine::HttpAnswer answer = co_await engine::Fetch(std::move(request));
  // The user id is the chat's login and stays out of the log.
  if (answer.Result != engine::HttpResult::Success)
    engine::LogError("ChatAttributesApi Error Send: {} | Json: {}={}", answer.Error, key, value);
}

void ChatAttributesApi::SaveUserAttribute(std::string userId, std::string key, std::string value) {
  SendAttribute(std::move(userId), std::move(key), std::move(value)).Detach();
}

}  // namespace TesselChat::Attributes
