#include "data/vehicle_configuration_base.h"

namespace Drav::Data {

DESCRIBE(VehicleConfigurationBase) {
  FIELDS(EngineFuelTankCapacity, NitroFuelTankCapacity, TuningConfig, TuningDeafaultConfig, UpdateConfig);
}

}  // namespace Drav::Data
