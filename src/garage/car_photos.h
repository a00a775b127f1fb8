#pragma once
// Pictures of cars, taken when one is first shown. An entry of the catalogue names its own: "cars/marlin".

namespace Drav::VehicleManagment {
class VehicleResourceContainer;
}

namespace Drav::Garage {

void StartCarPhotos(Drav::VehicleManagment::VehicleResourceContainer& cars);

}  // namespace Drav::Garage
