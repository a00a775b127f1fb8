#pragma once
// One server region: the host that players reach it by, and its short key.
#include "engine/types/type.h"

namespace Drav::Connections {

struct ConnectionRegionData {
  CLASS(ConnectionRegionData, void)
  std::string RegionUri, RegionKey;
  bool IsValid() const { return !RegionUri.empty() && !RegionKey.empty(); }
  std::string ToString() const { return "Region Uri: " + RegionUri + ", Region Key: " + RegionKey; }
  static ConnectionRegionData ToLocalHost() { return {"localhost", "local"}; }
};

}  // namespace Drav::Connections
