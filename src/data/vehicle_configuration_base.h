#pragma once
// The part of a vehicle's configuration that saves and tuning need. The whole configuration derives from it.
#include "data/upgrade_config.h"
#include "data/vehicle_tuning_configuration.h"
#include "foundation/unique_datacard.h"

namespace Drav::Data {

class VehicleConfigurationBase : public UniqueDatacard {  // saves know the vehicle by its Id
  CLASS(VehicleConfigurationBase, UniqueDatacard)
 public:
  float EngineFuelTankCapacity = 30, NitroFuelTankCapacity = 2;  // before upgrades
  engine::Ref<VehicleTuningConfiguration> TuningConfig;
  engine::Ref<VehicleTiningDefaultConfig> TuningDeafaultConfig;
  engine::Ref<UpgradeConfig> UpdateConfig;
};

}  // namespace Drav::Data
