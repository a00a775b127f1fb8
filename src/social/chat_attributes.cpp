#include "social/chat_attributes.h"

#include "app/region_connector.h"
#include "engine/core/log.h"
#include "engine/net/http_client.h"
#include "engine/platform/options.h"
#include "net/service/chat_messages.h"
#include "net/service/network_config.h"

std::string TesselChat::ChatServerAddress() {
  const std::string& region = Drav::RegionConnector::Instance().ConnectionData().RegionUri;
  if (!Drav::NetwotkConfig::Current().UseLocalHostServer()) return "https://" + region;
  return fmt::format("http://{}:{}", region, engine::options.Number("chat-port") + 1);
}

namespace TesselChat::Attributes {

engine::Task<bool> ChatAttributesApi::TryInit() {
  co_await engine::Until([] { return Drav::RegionConnector::Instance().IsInitialized(); });
  co_return true;
}

engine::Task<bool> ChatAttributesApi::SaveUserAttribute(std::string userId, std::string key, std::string value) {
  return SendPostRequest(Content({{"userId", userId}, {"key", key}, {"value", value}}));
}

engine::Task<bool> ChatAttributesApi::SendPostRequest(engine::JsonValue jsonData) {
  co_await TryInit();
  engine::HttpRequest request{ChatServerAddress() + URL_SUFFIX + "/user/attribute",
                              "POST",
                              engine::WriteJson(jsonData),
                              {{"Content-Type", "application/json"}}};
  engine::HttpAnswer answer = co_await engine::Fetch(std::move(request));
  if (answer.Result == engine::HttpResult::Success) co_return true;
  jsonData.Set("userId", "***");  // it is the chat's login
  engine::LogError("ChatAttributesApi Error Send: {} | Json: {}", answer.Error, engine::WriteJson(jsonData));
  co_return false;
}

}  // namespace TesselChat::Attributes
