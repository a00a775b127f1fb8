#pragma once
// Everything that one vehicle can be tuned with: a list of elements for each kind of tuning. An element's place in its
// list is its index in saves, in rooms and among what was bought. The price list of all vehicles is one of these, too.
#include "data/tuning_records.h"

namespace Drav::Data {

class VehicleTuningConfiguration : public engine::Asset {
  CLASS(VehicleTuningConfiguration, engine::Asset)
 public:
  std::vector<ColorTuningData> BodyColors, WindowColors;
  std::vector<LiveryData> Liveries;
  std::vector<ColorTuningData> NeonColors;
  std::vector<WheelData> Wheels;
  std::vector<PlateData> Plates;
  std::vector<SpoilerData> Spoilers;
  std::vector<HornData> BeepClips;
  std::vector<ColorTuningData> SmokeColors;
  std::vector<SuspensionData> Suspension;

  VehicleTuningConfiguration();

  // The list of this kind; throws std::out_of_range for kinds without one.
  std::vector<const LockedTuning*> GetElements(TuningType type) const;
  int GetElementLength(TuningType type) const;
  int GetAmountPurchasedElements(const std::string& vehicleId, TuningType type) const;

  // For the shared price list: what this element of any vehicle costs, and how it is obtained.
  int GetPrice(const LockedTuning& data, TuningType type) const;
  TuningUnlockType GetTuningUnlockType(const LockedTuning& data, TuningType type) const;
  int GetClanLevelRequirement(const LockedTuning& data, TuningType type) const;

 private:
  const LockedTuning* FindRule(const LockedTuning& data, TuningType type, const char* error) const;
};

}  // namespace Drav::Data
