#include "net/service/service_records.h"

namespace Drav::ServiceServer {

DESCRIBE(CTAddScoreRequest) {
  FIELD(ClanId).As("clanId");
  FIELD(EventId).As("eventId");
  FIELD(Score).As("score");
  FIELD(ExtId).As("extId");
  FIELD(Id).As("id");
}

}  // namespace Drav::ServiceServer
