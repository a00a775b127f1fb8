// How number plates and upgrades are saved.
#include <fmt/format.h>

#include "records/number_plates.h"
#include "records/vehicle_upgrade_data.h"

namespace Drav::VehicleManagment {

DESCRIBE(NumberPlateData) {
  FIELD(number).As("n");
  FIELD(area).As("a");
  FIELD(type).As("t");
}
std::string NumberPlateData::ToString() const {
  return fmt::format("Number Plate: {} {} - ({})", area, number, engine::EnumText(type));
}

DESCRIBE(VehicleUpgradeDataElement) { FIELDS(IsUpdating, Index); }
DESCRIBE(VehicleUpgradeData) { FIELDS(Helth, EngineFuel, EngineNitro, MultiplierDrift, MultiplierLowrider); }

}  // namespace Drav::VehicleManagment
