#pragma once
// Describes each kind of tuning whose elements the shop lists.
#include <optional>

#include "data/vehicle_tuning_configuration.h"
#include "records/vehicle_tuning_data.h"

namespace Drav::VehicleManagment::Tuning {

struct TuningKind {
  using Lists = Data::VehicleTuningConfiguration;
  struct View {  // from where its elements are seen, in degrees from the car's heading
    float Yaw, Tilt;
  };

  TuningType Type;
  int32_t VehicleTuningData::* Fitted = nullptr;  // the index of the element; the suspension's is saved apart
  // An element is shown as a colour or as a picture.
  std::vector<ColorTuningData> Lists::* Colors = nullptr;
  std::string (*Icon)(const Lists& lists, size_t index) = nullptr;
  bool CanHaveNone = false;
  std::optional<View> SeenFrom;

  static const TuningKind& Of(TuningType type);  // throws std::out_of_range for one without a list
};

}  // namespace Drav::VehicleManagment::Tuning
