/*
 * Keeps the driver's own time as measured and sends it to the others, whose copies clamp it: 0
 * becomes 1, 250 becomes 100.
 */
#include "vehicle/net/race_sync.h"

namespace Multiplayer::Gameplay {

DESCRIBE(MultiplayerVehicleRaceSync) {}

static const Drav::Multiplayer::Client::NetworkRPC s_RaceTime("RpcRaceTime", &MultiplayerVehicleRaceSync::RpcRaceTime);

void MultiplayerVehicleRaceSync::Finish(float seconds) {
  Seconds = seconds;
  CallOthers("RpcRaceTime", {seconds});
}

void MultiplayerVehicleRaceSync::RpcRaceTime(float seconds) {
  if (!IsMine) Seconds = std::clamp(seconds, 1.f, 100.f);
}

}  // namespace Multiplayer::Gameplay
