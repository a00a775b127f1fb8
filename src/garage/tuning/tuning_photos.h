#pragma once
// Pictures of rims, spoilers and liveries for the shop, made when one is first shown: "tuning/Wheel_7".
#include <functional>

#include "engine/loop/task.h"

namespace Drav::VehicleManagment::Tuning {

void StartTuningPhotos();  // a second call does nothing
// All of them ahead, a few in each frame. `tell` learns what is being made, and how far it is from 0 to 1.
engine::Task<void> MakeTuningPhotos(engine::CancelToken token,
                                    std::function<void(const char* term, float progress)> tell);
bool AreTuningPhotosMade();

}  // namespace Drav::VehicleManagment::Tuning
