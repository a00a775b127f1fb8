#pragma once
// Pictures of rims, spoilers and liveries for the shop, made when one is first shown: "tuning/Wheel_7".

namespace Drav::VehicleManagment::Tuning {

void StartTuningPhotos();  // again does nothing

}  // namespace Drav::VehicleManagment::Tuning
