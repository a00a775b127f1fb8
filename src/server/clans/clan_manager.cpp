#include "server/clans/clan_manager.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/net/http_client.h"
#include "engine/net/main_calls.h"
#include "net/service/network_config.h"
#include "net/service/service_server_client.h"
#include "net/wire/network_logger.h"

namespace Network::Server::Clans {

using Drav::NetwotkConfig;
using Drav::Multiplayer::Common::NetworkLogger;

bool ServerClanView::HasMember(const std::string& extId) const {
  return std::ranges::find(Members(), extId, &ClanMember::ExtId) != Members().end();
}

ClanManager::ClanManager()
    : DataProvider(std::make_unique<Implementations::ClanAtributesDataProvider>(*this)),
      m_ClanProvider(std::make_unique<Implementations::ChatServerClanProvider>()) {}

engine::Task<void> ClanManager::InitializeAsync(engine::CancelToken token) {
  m_Connections += m_ClanProvider->OnClansUpdate.Add([this](const ClanMap& clans) { HandleClansUpdate(clans); });
  return m_ClanProvider->InitializeAsync(std::move(token));
}

void ClanManager::Dispose() {
  m_Connections.Clear();
  m_ClanProvider = std::make_unique<Implementations::ChatServerClanProvider>();  // an empty one
}

bool ProviderEvents::ChatServerClanProviderEvents::OnClansReceivedHandlerAsync(
    const std::vector<ServerClanView>& clans) {
  auto raise = [&] {
    OnClansReceived(clans);
    return true;
  };
  return engine::CallMain(raise).value_or(false);
}

}  // namespace Network::Server::Clans

namespace Network::Server::Clans::Implementations {

engine::Task<void> ChatServerClanProvider::InitializeAsync(engine::CancelToken token) {
  if (m_Disposed) {
    NetworkLogger::LogError("EditorClanProvider: Provider already disposed");
    return {};
  }
  m_Connections += ProviderEvents::ChatServerClanProviderEvents::OnClansReceived.Add(
      [this](const std::vector<ServerClanView>& clans) { ClansUpdateHandler(clans); });
  engine::CancelToken life = m_Life.Restart(token);
  life.OnCancel([this] { DisposeInternal(); });
  return FetchClansFromServer(life);
}

engine::Task<void> ChatServerClanProvider::FetchClansFromServer(engine::CancelToken token) {
  using Drav::ServiceServer::Client::ServiceServer;
  std::string url = NetwotkConfig::Current().GetChatApiServerInternalGetClansFullUrl();
  std::optional<std::vector<ClanRecord>> clans;
  for (;;) {
    clans = co_await ServiceServer::GetAsync<std::vector<ClanRecord>>(url);
    if (token.Cancelled()) co_return;  // this object may be gone
    if (m_HasList) co_return;          // the chat server has sent a newer one by itself
    if (clans) break;
    NetworkLogger::LogError("ChatServerClanProvider: Failed to fetch clans from server, clans is null");
    co_await engine::Delay(30, engine::Clock::Real, token);
    if (m_HasList) co_return;
  }
  std::vector<ServerClanView> views;
  for (ClanRecord& clan : *clans) views.emplace_back(std::move(clan));
  ClansUpdateHandler(views);
}

void ChatServerClanProvider::ClansUpdateHandler(const std::vector<ServerClanView>& clans) {
  if (m_Disposed) return;
  m_HasList = true;
  m_ClanDatas.clear();
  for (const ServerClanView& clan : clans) {
    if (!clan.Id().empty())
      m_ClanDatas.insert_or_assign(clan.Id(), clan);
    else
      NetworkLogger::LogError(
          "ChatServerClanProvider: Clans updated, clans count: {}, m_ClanDatas count: {}, clan is null or id is empty",
          clans.size(), m_ClanDatas.size());
  }
  OnClansUpdate(m_ClanDatas);
}

const ServerClanView* ChatServerClanProvider::TryGetClanById(const std::string& clanId) const {
  auto found = m_ClanDatas.find(clanId);
  return found == m_ClanDatas.end() ? nullptr : &found->second;
}

void ChatServerClanProvider::DisposeInternal() {
  if (std::exchange(m_Disposed, true)) return;
  OnClansUpdate.Clear();
  m_Connections.Clear();
  m_ClanDatas.clear();
  m_Life.Cancel();
}

const std::string* ClanAtributesDataProvider::Find(const std::string& clanId, const std::string& key) const {
  const ServerClanView* clan = m_ClanManager.TryGetClanById(clanId);
  if (!clan) return nullptr;
  auto found = clan->Attributes().find(key);
  return found == clan->Attributes().end() ? nullptr : &found->second;
}

engine::Task<bool> ClanAtributesDataProvider::Send(std::string clanId, std::string key, std::string value) {
  engine::JsonValue body = engine::JsonValue::Record();
  body.Set("clanId", clanId);
  body.Set("key", key);
  body.Set("value", value);  // JSON inside a text
  engine::HttpRequest request;
  request.Url = NetwotkConfig::Current().GetChatApiServerInternalGetClanAttributesFullUrl();
  request.Method = "POST";
  request.Headers = Drav::ServiceServer::Client::ServiceServer::Headers();
  request.Body = engine::WriteJson(body);
  auto send = [](engine::HttpRequest request) -> engine::Task<bool> {  // goes on when this object is gone
    engine::HttpAnswer answer = co_await engine::Fetch(std::move(request));
    if (answer.Result != engine::HttpResult::Success)
      NetworkLogger::LogError("[ClanAtributesDataProvider] Set failed, result: {}, text: {}", int(answer.Result),
                              answer.Body.empty() ? answer.Error : answer.Body);
    co_return answer.Result == engine::HttpResult::Success;
  };
  return send(std::move(request));
}

}  // namespace Network::Server::Clans::Implementations
