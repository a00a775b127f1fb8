#pragma once
// How far each quality of one car has been upgraded.
#include "engine/types/type.h"

namespace Drav::VehicleManagment {

struct VehicleUpgradeDataElement {
  CLASS(VehicleUpgradeDataElement, void)
  bool IsUpdating = false;
  int32_t Index = 0;  // the level; 0 is where every car starts
  friend bool operator==(const VehicleUpgradeDataElement&, const VehicleUpgradeDataElement&) = default;
};

struct VehicleUpgradeData {  // saved with every member, in this order
  CLASS(VehicleUpgradeData, void)
  VehicleUpgradeDataElement Helth, EngineFuel, EngineNitro, MultiplierDrift, MultiplierLowrider;
  friend bool operator==(const VehicleUpgradeData&, const VehicleUpgradeData&) = default;
};

}  // namespace Drav::VehicleManagment
