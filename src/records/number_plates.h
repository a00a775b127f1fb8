#pragma once
// A car's registration plate.
#include <string>

#include "engine/types/type.h"

namespace Drav::VehicleManagment {

// One plate is of one kind; a mask says which kinds are allowed.
enum class NumberPlateType : int32_t { None = 0, Simple = 1, Standard = 2, Square = 4, All = 7 };
ENUM(NumberPlateType, None, Simple, Standard, Square, All)

struct NumberPlateData {
  CLASS(NumberPlateData, void)
  std::string number, area;
  NumberPlateType type = NumberPlateType::None;

  NumberPlateData() = default;
  NumberPlateData(std::string number, std::string area, NumberPlateType type)
      : number(std::move(number)), area(std::move(area)), type(type) {}
  bool IsEmpty() const { return number.empty() || area.empty() || type == NumberPlateType::None; }
  std::string ToString() const;
  friend bool operator==(const NumberPlateData&, const NumberPlateData&) = default;
};

}  // namespace Drav::VehicleManagment
