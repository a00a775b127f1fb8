#include "client/client.h"

#include <doctest/doctest.h>

#include "app/services.h"
#include "engine/core/log.h"

namespace Drav {

TEST_CASE("every hook is filled; one that isn't is named when it is called, and stops the start") {
  Client client;
  CHECK(engine::EmptyHooks() == std::vector<std::string>{});
  {
    engine::Replaced forgotten(services.VehicleIds, nullptr);
    engine::LogCapture log;
    CHECK(services.VehicleIds().empty());
    CHECK(log.Contains("AppServices::VehicleIds"));
    CHECK(client.Start() == "This build is broken: client/connect_*.cpp must fill AppServices::VehicleIds.");
  }
  CHECK(engine::EmptyHooks().empty());
}

}  // namespace Drav
