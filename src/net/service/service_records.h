#pragma once
// The records that clients send to the service. Those of the saves stand in records/save_records.h.
#include "engine/types/type.h"

namespace Drav::ServiceServer {

struct CTAddScoreRequest {  // "/ctaddscore"
  CLASS(CTAddScoreRequest, void)
  std::string ClanId, EventId;
  int32_t Score = 0;
  std::string ExtId;  // who scored: it only counts if the clan lists him
  std::string Id;     // the same points count once, however often they are sent; "" from older games
  bool IsValid() const { return !ClanId.empty() && !EventId.empty() && Score > 0 && Id.size() <= 64; }
};

}  // namespace Drav::ServiceServer
