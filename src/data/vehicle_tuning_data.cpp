// The functions are in data/ and not in records/, because the repair of tuning values needs the configurations.
#include "records/vehicle_tuning_data.h"

#include <algorithm>
#include <cmath>

#include "data/vehicle_configuration_base.h"
#include "records/decal_catalogue.h"

namespace Drav::VehicleManagment {

using Tuning::TuningType;

bool VehicleTuningData::IsMinusOneAllowed(TuningType type) {
  return (type >= TuningType::BodyColor && type <= TuningType::Spoiler) || type == TuningType::SmokeColor ||
         type == TuningType::Beep;
}

void VehicleTuningData::CheckAndFixIndex(int32_t& index, const Data::VehicleTuningConfiguration& config,
                                         const Data::VehicleTiningDefaultConfig& defaultConfig, TuningType type) {
  int length = config.GetElementLength(type), usual = defaultConfig.GetDefaultIndex(type);
  if (length < 1) {  // nothing of that kind suits this car
    index = usual;
    return;
  }
  int lowest = IsMinusOneAllowed(type) ? -1 : 0;
  if (index >= lowest && index < length) return;
  engine::LogWarning("[VehicleTuningData] {}: Index {} is Out of Bounds [{}, {}]!!! Reset to default {}",
                     Tuning::NameOf(type), index, lowest, length - 1, usual);
  index = usual >= 0 && usual < length ? usual : 0;
}

void VehicleTuningData::TryFix(const Data::VehicleConfigurationBase* vehicleConfig) {
  const char* missing = !vehicleConfig                         ? ""
                        : !vehicleConfig->TuningConfig         ? " Tuning Config"
                        : !vehicleConfig->TuningDeafaultConfig ? " Tuning Default Config"
                                                               : nullptr;
  if (missing) {
    engine::LogError("[VehicleTuningData] Error CheckIndexesOutOfBoundsAndTryFix - Vehicle Configuration{} is Null!!!",
                     missing);
    return;
  }
  auto fix = [&](int32_t& index, TuningType type) {
    CheckAndFixIndex(index, *vehicleConfig->TuningConfig, *vehicleConfig->TuningDeafaultConfig, type);
  };
  fix(ColorBodyIndex, TuningType::BodyColor);
  fix(LiveryIndex, TuningType::Liveries);
  fix(ColorWindowIndex, TuningType::Tinting);
  fix(ColorNeonIndex, TuningType::Neon);
  fix(SmokeColorIndex, TuningType::SmokeColor);
  fix(BeepIndex, TuningType::Beep);
  fix(WheelIndex, TuningType::Disks);
  fix(SpoilerIndex, TuningType::Spoiler);
  if (!VehicleTuningDataHelper::IsRemovedPlate(*this, false) && PlateType == NumberPlateType::None)
    PlateType = NumberPlateType::Simple;

  const auto& start = *vehicleConfig->TuningDeafaultConfig;
  auto keep = [](std::initializer_list<float*> values, float least, float most, float usual) {
    for (float* value : values) *value = std::isfinite(*value) ? std::clamp(*value, least, most) : usual;
  };
  keep({&ColorWindowSaturation}, start.MinWindowColorSaturation, start.MaxWindowColorSaturation,
       start.DefaultWindowColorSaturation);
  keep({&WheelSizeFront, &WheelSizeRear, &WheelSizeOverall}, start.MinWheelSize, start.MaxWheelSize,
       start.DefaultWheelSize);
  keep({&WheelAngleFront, &WheelAngleRear, &WheelAngleOverall}, start.MinWheelAngle, start.MaxWheelAngle,
       start.DefaultWheelAngle);
  keep({&SuspensionHeightFront, &SuspensionHeightRear, &SuspensionHeightOverall}, start.MinVehicleHeight,
       start.MaxVehicleHeight, start.DefaultVehicleHeight);

  if (Decals.empty()) return;
  auto* catalogue = engine::world.FindFirst<Kelto::LiveryCreatorSystem::IDecalCatalogue>();
  if (!catalogue) return;  // a scene without decals leaves them as they are
  std::erase_if(Decals, [&](const auto& decal) {
    if (catalogue->HasDecal(decal.decalID)) return false;
    engine::LogWarning("[VehicleTuningData] Decal ID {} not Found in LiveryPainterManager!!!", decal.decalID);
    return true;
  });
}

NumberPlateData VehicleTuningDataHelper::GetNumberPlateData(const VehicleTuningData& data) {
  return {data.PlateNumber, data.PlateArea, data.PlateType};
}
void VehicleTuningDataHelper::SetNumberPlateData(VehicleTuningData& data, const NumberPlateData& plate) {
  data.PlateNumber = plate.number;
  data.PlateArea = plate.area;
  data.PlateType = plate.type;
}
bool VehicleTuningDataHelper::IsRemovedPlate(const VehicleTuningData& data, bool checkType) {
  return (checkType && data.PlateType == NumberPlateType::None) || data.PlateNumber == RemovedPlate ||
         data.PlateArea == RemovedPlate;
}

}  // namespace Drav::VehicleManagment
