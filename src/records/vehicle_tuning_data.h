#pragma once
// The complete look and set-up of one car: which element of each tuning list is chosen, and the decals on it.
#include <string>
#include <vector>

#include "records/decal_data.h"

namespace Drav::Data {
class VehicleConfigurationBase;
class VehicleTiningDefaultConfig;
class VehicleTuningConfiguration;
}  // namespace Drav::Data

namespace Drav::VehicleManagment {

enum class NumberPlateType : int32_t;  // records/number_plates.h
struct NumberPlateData;
namespace Tuning {
enum class TuningType : uint8_t;  // records/tuning_types.h
}

struct VehicleTuningData {
  // Indexes into the lists of the car's tuning configuration; -1: none, or still to be chosen.
  int32_t ColorBodyIndex = -1, LiveryIndex = -1, ColorWindowIndex = -1;
  float ColorWindowSaturation = 0;
  int32_t ColorNeonIndex = -1, SmokeColorIndex = 0, BeepIndex = 0, WheelIndex = -1, SpoilerIndex = -1;
  NumberPlateType PlateType{};
  std::string PlateNumber, PlateArea;  // "REMOVED": taken off; "" or "auto": to be generated
  float WheelSizeFront = 1, WheelSizeRear = 1, WheelSizeOverall = 1;                       // scale factors
  float WheelAngleFront = 0, WheelAngleRear = 0, WheelAngleOverall = 0;                    // camber, degrees
  float SuspensionHeightFront = 0, SuspensionHeightRear = 0, SuspensionHeightOverall = 0;  // metres
  std::vector<Kelto::LiveryCreatorSystem::DecalData> Decals;
  friend bool operator==(const VehicleTuningData&, const VehicleTuningData&) = default;

  // Replaces values that the car's configuration doesn't allow, and removes unknown decals. For data from saves and
  // from other players.
  void TryFix(const Data::VehicleConfigurationBase* vehicleConfig);
  static void CheckAndFixIndex(int32_t& index, const Data::VehicleTuningConfiguration& config,
                               const Data::VehicleTiningDefaultConfig& defaultConfig, Tuning::TuningType type);
  static bool IsMinusOneAllowed(Tuning::TuningType type);
};

class VehicleTuningDataHelper {
 public:
  static constexpr const char* RemovedPlate = "REMOVED";
  static constexpr const char* GeneratedPlate = "auto";
  static NumberPlateData GetNumberPlateData(const VehicleTuningData& data);
  static void SetNumberPlateData(VehicleTuningData& data, const NumberPlateData& plate);
  static bool IsRemovedPlate(const VehicleTuningData& data, bool checkType);
};

}  // namespace Drav::VehicleManagment
