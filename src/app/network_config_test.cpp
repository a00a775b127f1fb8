#include "net/service/network_config.h"

#include <doctest/doctest.h>

#include "app/region_connector.h"
#include "engine/platform/options.h"
#include "engine/platform/preferences.h"
#include "platform/bridge/flag_service.h"

using namespace Drav::Connections;

namespace {

struct NetworkContent {
  explicit NetworkContent(const std::string& fields) {
    using namespace Vandor::Yandex::RemoteConfiguration;
    RemoteConfigState::Service = std::make_shared<EditorFlagService>();
    RemoteConfigState::Merged = Flags();
    engine::content.Clear();
    engine::content.AddFile("net.json", "{ \"NetworkConfig\": { \"NetwotkConfig\": null, " + fields + " } }");
  }
  ~NetworkContent() {
    engine::world.Quit();
    engine::content.Clear();
    NetwotkConfig::IsServer = false;
  }
};

const char* const s_Regions = R"("connectionRegionData": [ { "regionUri": "eu.example", "regionKey": "eu" },
  { "regionUri": "other.example", "regionKey": "eu" }, { "regionUri": "us.example", "regionKey": "us" } ])";

struct RegionProbe final : IUriConnector {
  std::string& Asked;
  std::string Good;
  bool Barring = false;  // keeps players out of all regions but Good
  RegionProbe(std::string& asked, std::string good) : Asked(asked), Good(std::move(good)) {}
  engine::Task<bool> TryConnect(ConnectionRegionData data, int, int) override {
    Asked += data.RegionKey + " ";
    co_return data.RegionKey == Good || Good == "any";
  }
  bool IsConnected() const override { return false; }
  bool IsBarring() const override { return Barring; }
  void Disconnect() override {}
};

}  // namespace

TEST_CASE("addresses of a release, of the development region and of this machine") {
  {
    NetworkContent release(s_Regions);
    NetwotkConfig& config = NetwotkConfig::Current();
    CHECK(config.GetDomainByKey("eu") == "eu.example");
    CHECK(config.GetPingUrlByKey("eu") == "https://eu.example:443/service/ping");
    CHECK(config.GetServerPort() == 8888);
    CHECK(config.UseWSS());
    CHECK(config.GetDbName() == "quenda2");
    engine::options.Set("database-user", "root");
    engine::options.Set("database-password", "a@b/c%41 d");
    CHECK(config.GetDbConnectionString() ==
          "mongodb://root:a%40b%2Fc%41%20d@localhost:27017/?authMechanism=SCRAM-SHA-1");
    engine::LogCapture log;
    CHECK(config.GetChatApiServerInternalGetClansFullUrl() == "available_only_for_server");
    NetwotkConfig::IsServer = true;
    CHECK(config.GetDomainByKey("eu") == "available_only_for_clients");
    CHECK(config.GetChatApiServerInternalGetClansFullUrl() ==
          "http://127.0.0.1:8080/quenda2-ws/api/v1/websocket/clans");
  }
  {
    NetworkContent local(R"("useDevelopmentRegion": true, "useLocalHostServer": true, "devUseLocalDb": true)");
    NetwotkConfig& config = NetwotkConfig::Current();
    CHECK(config.GetClientPort() == 7777);
    CHECK(!config.UseWSS());
    CHECK(config.GetPingUrlByKey("any") == "http://localhost:7779/ping");
    CHECK(config.GetServiceDomain().Done());
    CHECK(config.GetDbName() == "quenda2-dev");
    CHECK(config.GetDbConnectionString() == "mongodb://localhost:27017");
  }
  NetworkContent nothing("\"useWSS\": true");
  engine::content.Clear();
  CHECK(NetwotkConfig::Current().GetPingUrlByKey("local") == "http://localhost:7779/ping");
}

TEST_CASE("players get a region from the settings, else from the remote list; a server heeds neither") {
  NetworkContent nothing("\"useWSS\": true");
  engine::content.Clear();
  NetwotkConfig& config = NetwotkConfig::Current();
  const struct {
    std::vector<std::string> Settings;
    std::string Key, Ping, Rooms;
  } cases[] = {
      {{"--region", "own.example:8443"}, "main", "https://own.example:8443/service/ping", "wss://own.example:8443/"},
      {{}, "us", "https://us.example:443/service/ping", "wss://us.example:443/"},
      {{"--server", "den"}, "local", "http://den:7779/ping", "ws://den:7777/"},
  };
  for (auto [settings, key, ping, rooms] : cases) {
    settings.insert(settings.end(), {"--data", "/nowhere"});
    REQUIRE(engine::options.Read(settings) == "");
    NetwotkConfig::IsServer = true;
    config.ReadSettings();
    CHECK(config.GetDbName() == "quenda2");
    CHECK(config.GetChatApiServerInternalGetClansFullUrl() ==
          "http://127.0.0.1:7781/quenda2-ws/api/v1/websocket/clans");

    NetwotkConfig::IsServer = false;
    config.ReadSettings();
    config.OfferRegions(RegionConnector::ParseRegions("eu.example#eu;us.example#us"));
    NetwotkConfig::ChosenRegion = {"chat", key};
    CHECK(config.GetPingUrlByKey(key) == ping);
    std::string url;
    auto ask = [](std::string* url) -> engine::Task<void> { *url = co_await NetwotkConfig::Current().GetRoomsUrl(); };
    ask(&url).Detach();
    CHECK(url == rooms);
  }
  engine::options.Read({"--data", "/nowhere"});
  config.ReadSettings();
  NetwotkConfig::ChosenRegion = {};
}

TEST_CASE("a player's own region is tried first, and stays his when another one takes him in") {
  auto regions = RegionConnector::ParseRegions("a#eu; b#us ;c;d#x#y;#z;;e# ");
  REQUIRE(regions.size() == 2);
  CHECK(regions[1].RegionUri + regions[1].RegionKey == "bus");

  NetworkContent content(R"("useDevelopmentRegion": true, "devChatConnectionRegionData": [
    { "regionUri": "a", "regionKey": "eu" }, { "regionUri": "b", "regionKey": "us" } ])");
  std::string asked;
  RegionConnector& connector = RegionConnector::Instance();
  auto tryWith = [&](const char* good) {
    asked.clear();
    connector.Disconnect();
    connector.SetNetworkerConnector(std::make_unique<RegionProbe>(asked, good));
    connector.TryConnect().Detach();
    return asked + (connector.IsInitialized() ? connector.ConnectionData().RegionKey : "none");
  };
  engine::preferences.SetString("Region", "us");
  CHECK(tryWith("us") == "us us");
  CHECK(tryWith("eu") == "us eu eu");
  CHECK(connector.IsAway());
  CHECK(tryWith("us") == "us us");
  CHECK_FALSE(connector.IsAway());
  CHECK(tryWith("") == "us eu us none");
  engine::preferences.SetString("Region", "closed");
  CHECK(tryWith("eu") == "eu eu");
  CHECK(engine::preferences.GetString("Region") == "eu");

  // If a region's chat keeps a player out, he plays in another region. If none takes him, he drives alone in the first.
  std::string askedChat;
  RegionProbe chat(askedChat, "us");
  chat.Barring = true;
  engine::Replaced hook(RegionConnector::ChatConnector, [&]() -> IUriConnector* { return &chat; });
  for (const char* good : {"us", "none"}) {
    chat.Good = good;
    connector.Disconnect();
    connector.SetNetworkerConnector(std::make_unique<RegionProbe>(asked, "any"));
    connector.TryConnect().Detach();
    CHECK(connector.IsInitialized());
    CHECK(connector.ConnectionData().RegionKey == (good == std::string("us") ? "us" : "eu"));
  }
}
