#pragma once
// The time of a race: each driver's own machine measures his, and tells the others, so that all agree on who won.
#include "vehicle/net/multiplayer_vehicle_view.h"

namespace Multiplayer::Gameplay {

class MultiplayerVehicleRaceSync : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleRaceSync, BaseVehicleMultiplayerComponent)
 public:
  float Seconds = 0;  // from the start to the finish; 0: not there yet
  void Finish(float seconds);
  void RpcRaceTime(float seconds);
};

}  // namespace Multiplayer::Gameplay
