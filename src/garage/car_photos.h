#pragma once
// Pictures of cars. Each is taken when it is first shown. An entry of the catalogue names its own: "cars/marlin".

namespace Drav::Garage {

void StartCarPhotos();

}  // namespace Drav::Garage
