// The client's ways to its game server's service: a sign of life, the time, and the cloud saves.
#include "app/services.h"
#include "app/time_manager.h"
#include "client/client.h"
#include "data/network_save_system.h"
#include "engine/net/http_client.h"
#include "server/client/service_server_client.h"

namespace Drav {

using ServiceServer::ServiceServerClient;

static engine::Task<bool> PingServer(std::string url, int timeout) {
  engine::Completion<void> ended;
  auto answered = std::make_shared<bool>(false);
  auto ask = [](std::string url, engine::Completion<void> ended, std::shared_ptr<bool> answered) -> engine::Task<void> {
    engine::HttpAnswer answer = co_await engine::Fetch({.Url = std::move(url)});
    *answered = answer.Result == engine::HttpResult::Success;
    ended.Set();
  };
  ask(std::move(url), ended, answered).Detach();
  bool inTime = co_await engine::FinishedWithin(ended.Get(), timeout, engine::Clock::Real);
  co_return inTime && *answered;
}

static engine::Task<std::optional<int64_t>> AskServerTime() {
  using TimeManagment::ServerTimeResponse;
  auto time = co_await ServiceServerClient::GetEncryptAsync<ServerTimeResponse>(TimeManagment::SERVER_TIME_ENDPOINT);
  co_return time ? std::optional(time->Timestamp) : std::nullopt;
}

static engine::Task<std::optional<std::string>> PostToService(std::string path, std::string json) {
  ServiceServer::Response response = co_await ServiceServerClient::PostEncryptAsync(std::move(path), std::move(json));
  co_return response.IsSuccess() ? std::optional(response.Text) : std::nullopt;
}

void ConnectNetwork() {
  services.Ping = PingServer;
  services.AskServerTime = AskServerTime;
  Network::Client::Data::NetworkSaveSystem::Post = PostToService;
}

}  // namespace Drav
