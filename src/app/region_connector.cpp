/*
 * Selects a server region and publishes it in NetwotkConfig::ChosenRegion. TryConnect waits for
 * the remote configuration, collects the regions and passes them one by one to TryRegion, which
 * asks the chat and then the game server, by default through the ping of NetworkerConnetion. The
 * first region that passes both ends the search. Disconnect clears the choice, and the next
 * TryConnect first waits until both connections are down.
 */
#include "app/region_connector.h"

#include <algorithm>
#include <charconv>

#include "app/services.h"
#include "engine/platform/options.h"
#include "engine/platform/preferences.h"
#include "engine/text/unicode.h"
#include "net/service/network_config.h"
#include "platform/bridge/remote_config.h"

namespace Drav::Connections {

constexpr const char* s_HomePreference = "Region";

DESCRIBE(RegionConnector) {}

void RegionConnector::OnCreate() {
  if (RemoveIfSurplus()) return;
  SetDontDestroyOnLoad();
  NetwotkConfig::ChosenRegion = {};
}

// An entry without exactly one '#' is skipped and the rest still count: "a#eu;b;c#x#y" leaves only
// host a with key eu.
std::vector<ConnectionRegionData> RegionConnector::ParseRegions(std::string_view list) {
  std::vector<ConnectionRegionData> regions;
  while (!list.empty()) {
    size_t end = std::min(list.find(';'), list.size());
    std::string_view entry = list.substr(0, end);
    // The last entry may have no ';' behind it. Then end is the list's size, and end + 1 would
    // reach past it.
    list.remove_prefix(std::min(end + 1, list.size()));
    size_t mark = entry.find('#');
    if (mark == entry.npos || entry.find('#', mark + 1) != entry.npos) continue;
    ConnectionRegionData region{std::string(engine::Trim(entry.substr(0, mark))),
                                std::string(engine::Trim(entry.substr(mark + 1)))};
    if (region.IsValid()) regions.push_back(std::move(region));
  }
  return regions;
}

// Remote values are texts; what is no whole number keeps the usual value, and nothing goes below 1.
static int AtLeastOne(const char* key, int usual) {
  std::string text = RemoteConfig::Get(key, "");
  int value = usual;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // from_chars stops at the first character that doesn't fit, so the end is checked too: "5s"
  // gives the usual value, not 5. Empty text fails as well, and "0" is raised to 1.
  if (error != std::errc() || end != text.data() + text.size()) value = usual;
  return std::max(value, 1);
}

static std::vector<ConnectionRegionData> ListedRegions() {
  std::vector<ConnectionRegionData> remote = RegionConnector::ParseRegions(RemoteConfig::Get("imsdk_url", ""));
  NetwotkConfig& config = NetwotkConfig::Current();
  // Comes before the choices below, so the configuration is offered the remote list even when
  // another one is used.
  config.OfferRegions(remote);
  if (const std::string& region = engine::options.Text("region"); !region.empty()) return {{region, "main"}};
  if (config.UseDevelopmentRegion() && !config.GetChatConnectionRegions().empty()) {
    // Written as text and parsed again, so these regions get the same trimming and checks as the
    // remote ones.
    std::string list;
    for (const ConnectionRegionData& region : config.GetChatConnectionRegions())
      list += (list.empty() ? "" : ";") + region.RegionUri + "#" + region.RegionKey;
    return RegionConnector::ParseRegions(list);
  }
  return remote;
}

engine::Task<void> RegionConnector::TryConnect() {
  co_await engine::Until([] { return RemoteConfig::IsInitialized(); });
  if (m_HasBeenDisconnected) {
    co_await engine::Until([this] {
      IUriConnector* chat = ChatConnector();
      return !m_NetworkerConnector->IsConnected() && !(chat && chat->IsConnected());
    });
    m_HasBeenDisconnected = false;
  }
  std::vector<ConnectionRegionData> regions = ListedRegions();
  int attempts = AtLeastOne("imsdk_connection_attempts", 1), timeout = AtLeastOne("imsdk_connection_timeout", 5);

  const std::string homeKey = engine::preferences.GetString(s_HomePreference);
  auto home = std::ranges::find(regions, homeKey, &ConnectionRegionData::RegionKey);
  // A copy, because the list ends with this call. A saved home that is no longer listed counts as
  // none, so TryRegion may record a new one.
  m_Home = home == regions.end() ? ConnectionRegionData() : *home;
  m_Barring = {};
  if (m_Home.IsValid()) {
    bool connected = co_await TryRegion(m_Home, attempts, timeout);
    if (connected) co_return;
  }
  for (const ConnectionRegionData& region : regions) {
    bool connected = co_await TryRegion(region, attempts, timeout);
    if (connected) co_return;
  }
  // Reached only when no region took the player. A region whose chat bars him but whose game
  // server answers is then better than none.
  if (m_Barring.IsValid()) m_ConnectionData = NetwotkConfig::ChosenRegion = m_Barring;
  m_IsInitialized = m_ConnectionData.IsValid();
}

engine::Task<bool> RegionConnector::TryRegion(ConnectionRegionData region, int attempts, int timeout) {
  bool isBarred = false;
  if (IUriConnector* chat = ChatConnector()) {
    bool letIn = co_await chat->TryConnect(region, attempts, timeout);
    // A barring chat has answered, so the game server is still asked: only if that answers too can
    // the region be the fallback.
    isBarred = !letIn && chat->IsBarring();
    if (!letIn && !isBarred) co_return false;
  }
  bool answered = co_await m_NetworkerConnector->TryConnect(region, attempts, timeout);
  if (!answered) {
    // The chat may already be connected here, and would otherwise stay in a region whose game
    // server is silent.
    if (IUriConnector* chat = ChatConnector()) chat->Disconnect();
    co_return false;
  }
  if (isBarred) {
    if (!m_Barring.IsValid()) m_Barring = region;
    co_return false;
  }
  m_ConnectionData = NetwotkConfig::ChosenRegion = region;
  m_IsInitialized = true;
  // If home eu is listed but silent and us answers, us is selected, eu stays home and IsAway is
  // true. Without a home us becomes it, unless an option named the region or server, since such a
  // visit must not decide where home is.
  const bool isVisit = engine::options.Given("region") || engine::options.Given("server");
  if (!m_Home.IsValid() && !isVisit) {
    m_Home = region;
    engine::preferences.SetString(s_HomePreference, region.RegionKey);
  }
  co_return true;
}

void RegionConnector::Disconnect() {
  m_NetworkerConnector->Disconnect();
  if (IUriConnector* chat = ChatConnector()) chat->Disconnect();
  m_ConnectionData = NetwotkConfig::ChosenRegion = {};
  m_IsInitialized = false;
  m_HasBeenDisconnected = true;
}

engine::Task<bool> NetworkerConnetion::TryConnect(ConnectionRegionData data, int attempts, int timeout) {
  const NetwotkConfig& config = NetwotkConfig::Current();
  if (config.GetDomainByKey(data.RegionKey).empty()) {
    engine::LogError("[NetworkerConnetion] Failed to get domain by key: {}", data.RegionKey);
    isConnected = false;
    co_return false;
  }
  std::string url = config.GetPingUrlByKey(data.RegionKey);
  // The first answer ends the loop. With 3 attempts and a timeout of 5, a silent server costs
  // about 15 seconds.
  for (int i = 0; i < attempts; ++i) {
    engine::LogInfo("[NetworkerConnetion] Checking server: {}", url);
    bool answered = co_await services.Ping(url, timeout);
    if (answered) {
      isConnected = true;
      co_return true;
    }
  }
  isConnected = false;
  co_return false;
}

}  // namespace Drav::Connections
