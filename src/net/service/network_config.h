#pragma once
// All addresses and ports of the game's network, for client and server alike. The client's content holds no
// credentials: those of the database come from the server's own settings.
#include "engine/loop/task.h"
#include "engine/scene/content.h"
#include "net/service/connection_region_data.h"

namespace Drav::Connections {

enum class AuthMechanism : uint8_t { None = 1, ScramSha1 = 0 };
ENUM(AuthMechanism, None, ScramSha1)

class NetwotkConfig : public engine::Asset {
  CLASS(NetwotkConfig, engine::Asset)
 public:
  // Returns the asset "NetworkConfig" if content has one, or else a configuration made from the program's settings.
  // With these, a server uses the release's database, unless they say "development". The game plays in the region or on
  // the server that they name, or else in the listed regions, or else on this machine.
  static NetwotkConfig& Current();
  void ReadSettings();                                          // reads the program's settings again
  void OfferRegions(std::vector<ConnectionRegionData> listed);  // from the remote settings; an asset lists its own
  static inline bool IsServer = false;                          // this process is the game server
  static inline ConnectionRegionData ChosenRegion;              // set once a region has answered; not valid before

  // True when the asset or the settings choose the development region; in a draft build, the remote settings may, too.
  bool UseDevelopmentRegion() const;
  bool UseLocalHostServer() const { return UseDevelopmentRegion() && m_UseLocalHostServer; }

  // For clients. On a server they log a warning and give "available_only_for_clients".
  engine::Task<std::string> GetDomain(engine::CancelToken token = {}) const;  // waits for the region
  std::string GetDomainByKey(const std::string& key) const;
  engine::Task<std::string> GetServiceDomain(engine::CancelToken token = {}) const;
  std::string GetPingUrlByKey(const std::string& key) const;
  engine::Task<std::string> GetRoomsUrl() const;  // "" when the region has no domain

  // For both.
  std::string GetNetVersion() const { return m_UseDevelopmentRegion ? m_DevNetVersion : m_NetVersion; }
  uint16_t GetServerPort() const { return UseDevelopmentRegion() ? m_DevelopmentServerPort : m_ServerPort; }
  uint16_t GetServiceServerPort() const {
    return UseDevelopmentRegion() ? m_DevelopmentServiceServerPort : m_ServiceServerPort;
  }
  uint16_t GetChatEventsServerPort() const {
    return UseDevelopmentRegion() ? m_DevelopmentChatEventsServerPort : m_ChatEventsServerPort;
  }
  uint16_t GetClientPort() const { return UseLocalHostServer() ? m_DevelopmentServerPort : m_ClientPort; }
  bool UseWSS() const { return !UseLocalHostServer() && m_UseWSS; }
  std::string GetServiceProtocol() const { return UseLocalHostServer() ? "http" : "https"; }
  bool DisconnectOnLoseFocus() const { return m_DisconnectOnLoseFocus; }
  int GetDisconnectOnLoseFocusTimeout() const { return m_DisconnectOnLoseFocusTimeout; }
  const std::vector<ConnectionRegionData>& GetChatConnectionRegions() const { return m_DevChatConnectionRegionData; }
  std::string GetDomainByKeyInternal(const std::string& key) const;  // "" when no region has this key

  // For servers: the database. Its address holds the password, so it goes to the database client and nowhere else.
  std::string GetDbCollectionNameUserSaves() const { return "UserSaves"; }
  std::string GetDbCollectionNameServerData() const { return "ServerData"; }
  std::string GetDbName() const { return m_UseDevelopmentRegion ? m_DbName + "-dev" : m_DbName; }
  std::string GetDbAuthMechanism() const;
  std::string GetDbConnectionString() const;

  // For servers: the chat server's internal interface. On a client the URLs read "available_only_for_server".
  std::string GetChatApiServerInternalEndpoint() const;
  std::string GetChatApiServerInternalGetClansFullUrl() const;
  std::string GetChatApiServerInternalGetClanAttributesFullUrl() const;
  std::string GetChatApiServerInternalRoomsFullUrl() const;
  const std::string& GetChatApiServerInternalPathGetClans() const;
  const std::string& GetChatApiServerInternalPathGetClanAttributes() const;

 private:
  bool m_UseLocalDb() const { return m_UseDevelopmentRegion && m_DevUseLocalDb; }
  std::string DevelopmentDomain() const {
    return m_UseLocalHostServer ? m_LocalHost : m_DevelopmentRegionData.RegionUri;
  }

  bool m_IsOfSettings = false;
  std::string m_NetVersion = "1.0";
  uint16_t m_ServerPort = 8888, m_ServiceServerPort = 8889, m_ChatEventsServerPort = 6778;
  bool m_UseWSS = true;
  uint16_t m_ClientPort = 443;
  bool m_DisconnectOnLoseFocus = true;
  int m_DisconnectOnLoseFocusTimeout = 60;  // seconds
  std::vector<ConnectionRegionData> m_ConnectionRegionData;

  bool m_UseDevelopmentRegion = false, m_UseLocalHostServer = false;
  std::string m_LocalHost = "localhost";  // or another machine of the same network; not read from the asset
  uint16_t m_DevelopmentServerPort = 7777, m_DevelopmentServiceServerPort = 7779;
  uint16_t m_DevelopmentChatEventsServerPort = 6778;
  ConnectionRegionData m_DevelopmentRegionData;
  std::vector<ConnectionRegionData> m_DevChatConnectionRegionData;

  std::string m_DbName = "quenda2", m_DbHost = "localhost";
  AuthMechanism m_AuthMechanism = AuthMechanism::ScramSha1;
  uint16_t m_DbPort = 27017, m_DevDbPort = 27018, m_DevLocalDbPort = 27017;
  std::string m_DevNetVersion = "1.0";
  bool m_DevUseLocalDb = false, UseNetworkSaveSystem = true;

  std::string m_ChatApiServerInternalEndpoint = "http://127.0.0.1:8080";
  std::string m_ChatApiServerInternalPathGetClans = "/quenda2-ws/api/v1/websocket/clans";
  std::string m_DevChatApiServerInternalPathGetClans = "/quenda2-ws-test/api/v1/websocket/clans";
  std::string m_ChatApiServerInternalPathGetClanAttributes = "/quenda2-ws/api/v1/websocket/clan/attribute";
  std::string m_DevChatApiServerInternalPathGetClanAttributes = "/quenda2-ws-test/api/v1/websocket/clan/attribute";
};

}  // namespace Drav::Connections

namespace Drav {
using Connections::NetwotkConfig;
}
