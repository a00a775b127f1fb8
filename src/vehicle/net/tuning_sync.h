#pragma once
// The look of a car travels among its owner's properties, so that those who join later see it, too.
#include "records/vehicle_tuning_data.h"
#include "vehicle/net/multiplayer_vehicle_view.h"

namespace Multiplayer::Gameplay {

// Writes everything but the decals.
void WriteTuning(const Drav::VehicleManagment::VehicleTuningData& data,
                 Drav::Multiplayer::Hashtables::PropertyMap& properties);
void WriteDecals(const Drav::VehicleManagment::VehicleTuningData& data,
                 Drav::Multiplayer::Hashtables::PropertyMap& properties);
Drav::VehicleManagment::VehicleTuningData ReadTuning(const PropertyContainer& properties);

class MultiplayerVehicleTuningSync : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleTuningSync, BaseVehicleMultiplayerComponent)
 protected:
  void InitAsClone() override;
};

}  // namespace Multiplayer::Gameplay
