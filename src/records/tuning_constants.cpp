#include "records/tuning_constants.h"

#include <fmt/format.h>

#include <stdexcept>

#include "engine/text/localization.h"

namespace Drav::VehicleManagment {

template <class E> static std::map<E, std::string> NameAll(const std::string& folder) {
  std::map<E, std::string> names;
  for (int value = 0; value < 256; ++value)
    if (std::string_view name = engine::EnumText(E(value)); !name.empty()) names[E(value)] = folder + std::string(name);
  return names;
}

const std::map<TuningConstants::ELivery, std::string> TuningConstants::LiveryPaths = NameAll<ELivery>(""),
                                                      TuningConstants::LiveryIconPaths = NameAll<ELivery>("tuning/");
const std::map<TuningConstants::EWheels, std::string> TuningConstants::WheelPaths = NameAll<EWheels>(""),
                                                      TuningConstants::WheelsIconPaths = NameAll<EWheels>("tuning/");
const std::map<TuningConstants::ESpoilers, std::string> TuningConstants::SpoilerPaths = NameAll<ESpoilers>("spoilers/"),
                                                        TuningConstants::SpoilerIconsPaths =
                                                            NameAll<ESpoilers>("tuning/");
const std::map<NumberPlateType, std::string> TuningConstants::PlatePaths = {
    {NumberPlateType::Simple, "plates/simple"_inContent},
    {NumberPlateType::Standard, "plates/standard"_inContent},
    {NumberPlateType::Square, "plates/square"_inContent}};
const std::map<NumberPlateType, std::string> TuningConstants::PlateIconsPaths = {
    {NumberPlateType::Simple, "tuning/Plate1"_inContent},
    {NumberPlateType::Standard, "tuning/Plate2"_inContent},
    {NumberPlateType::Square, "tuning/Plate3"_inContent}};
const std::map<TuningConstants::ESuspensionType, std::string> TuningConstants::SuspensionIconsPaths =
    NameAll<ESuspensionType>("tuning/");

std::string ESuspensionTypeExtensions::ToLocalizedString(TuningConstants::ESuspensionType type) {
  static constexpr const char* terms[] = {"key_reset", "key_all", "key_front", "key_rear"};
  if (size_t(type) >= std::size(terms)) throw std::out_of_range(fmt::format("type: {}", int(type)));
  return engine::Translate(terms[size_t(type)]);
}

}  // namespace Drav::VehicleManagment
