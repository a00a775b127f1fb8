#pragma once
// Picks the server region at start: the first in which both the chat and the game server answer, beginning with the
// player's home. That is the one he came to first, where his friends are; it stays his while he is elsewhere.
#include <functional>

#include "engine/core/hook.h"
#include "foundation/singletons.h"
#include "net/service/connection_region_data.h"

namespace Drav::Connections {

struct IConnector {
  virtual ~IConnector() = default;
  virtual bool IsConnected() const = 0;
  virtual void Disconnect() = 0;
};
struct IUriConnector : IConnector {
  virtual engine::Task<bool> TryConnect(ConnectionRegionData data, int attempts, int timeout) = 0;  // seconds
  virtual bool IsBarring() const { return false; }  // it did answer, but keeps this player out
};

// Asks a region's game server for a sign of life.
class NetworkerConnetion final : public IUriConnector {
 public:
  engine::Task<bool> TryConnect(ConnectionRegionData data, int attempts, int timeout) override;
  bool IsConnected() const override { return isConnected; }
  void Disconnect() override { isConnected = false; }

 private:
  bool isConnected = false;
};

class RegionConnector : public SingletoneBase<RegionConnector> {
  CLASS(RegionConnector, engine::Component)
 public:
  bool IsInitialized() const { return m_IsInitialized; }  // a region is selected
  const ConnectionRegionData& ConnectionData() const { return m_ConnectionData; }
  const ConnectionRegionData& Home() const { return m_Home; }
  bool IsAway() const { return m_IsInitialized && m_Home.IsValid() && m_Home.RegionKey != m_ConnectionData.RegionKey; }

  engine::Task<void> TryConnect();  // afterwards IsInitialized tells whether a region was found
  void Disconnect();                // the next TryConnect selects anew

  // The chat's probe. Without one the game server decides alone.
  static inline engine::Hook<IUriConnector*()> ChatConnector{"RegionConnector::ChatConnector"};
  void SetNetworkerConnector(std::unique_ptr<IUriConnector> connector) { m_NetworkerConnector = std::move(connector); }

  static std::vector<ConnectionRegionData> ParseRegions(std::string_view list);  // "host#key;host#key"

 protected:
  void OnCreate() override;

 private:
  engine::Task<bool> TryRegion(ConnectionRegionData region, int attempts, int timeout);

  bool m_IsInitialized = false, m_HasBeenDisconnected = false;
  ConnectionRegionData m_ConnectionData, m_Home;
  ConnectionRegionData m_Barring;  // the first that keeps him out: if no other takes him, he drives alone there
  std::unique_ptr<IUriConnector> m_NetworkerConnector = std::make_unique<NetworkerConnetion>();
};

}  // namespace Drav::Connections

namespace Drav {
using Connections::RegionConnector;
}
