#pragma once
// The designers' side of tuning: the parts to choose from, the kinds that a vehicle allows, and how a new one looks.
#include "engine/text/localization.h"
#include "foundation/audio/audio_wrapper.h"
#include "records/number_plates.h"
#include "records/tuning_constants.h"
#include "records/tuning_types.h"

namespace Drav::Data {

using VehicleManagment::TuningConstants;
using VehicleManagment::Tuning::ColorTuningData;
using VehicleManagment::Tuning::LockedTuning;
using VehicleManagment::Tuning::LockedTuningData;
using VehicleManagment::Tuning::TuningType;
using VehicleManagment::Tuning::TuningUnlockType;

struct TransformData {
  CLASS(TransformData, void)
  engine::Vec3 Position, Rotation, Scale = engine::Vec3::One;
};

class PlateTheme : public engine::Asset {  // recolours the plates of a car that wears a certain livery
  CLASS(PlateTheme, engine::Asset)
 public:
  engine::Color ColorBody{1, 1, 1, 1}, ColorFont{0, 0, 0, 1};
  static const PlateTheme& Default();
};

struct HornData : LockedTuningData<AudioClipContainer> {
  CLASS(HornData, LockedTuning)
  using LockedTuningData::LockedTuningData;
};

struct LiveryData : LockedTuningData<TuningConstants::ELivery> {
  CLASS(LiveryData, LockedTuning)
  bool IsRP = false, IsPolice = false, IsLegends = false;  // police liveries bring their flashing lights
  float Gloss = 1;
  engine::Ref<PlateTheme> PlateTheme;
  engine::Ref<engine::Asset> LiveryObject;  // a part that is mounted on the car

  LiveryData() = default;
  LiveryData(int price, TuningConstants::ELivery livery, TuningUnlockType unlockType, bool isPolice = false,
             bool isRP = false, bool isLegends = false, Data::PlateTheme* plateTheme = nullptr,
             engine::Asset* liveryObject = nullptr);
  void ToLegends();
};

struct PlateData : LockedTuningData<TuningConstants::EPlates> {
  CLASS(PlateData, LockedTuning)
  using LockedTuningData::LockedTuningData;
};

struct SpoilerData : LockedTuningData<TuningConstants::ESpoilers> {
  CLASS(SpoilerData, LockedTuning)
  Data::TransformData TransformData;
  SpoilerData() = default;
  SpoilerData(int price, TuningConstants::ESpoilers value, Data::TransformData transformData,
              TuningUnlockType unlockType, bool overrideUnlockLogic)
      : LockedTuningData(price, value, unlockType, overrideUnlockLogic), TransformData(transformData) {}
};

struct SuspensionData : LockedTuningData<TuningConstants::ESuspensionType> {
  CLASS(SuspensionData, LockedTuning)
  using LockedTuningData::LockedTuningData;
};

struct WheelData : LockedTuningData<TuningConstants::EWheels> {
  CLASS(WheelData, LockedTuning)
  TuningConstants::EWheels Type{};
  engine::Vec3 OffsetPositionForward, OffsetPositionRear, OffsetPositionBrakeDiscForward, OffsetPositionBrakeDiscRear,
      OffsetScale;
  using LockedTuningData::LockedTuningData;
};

struct TuningPermission {  // which kinds of tuning a vehicle is offered
  CLASS(TuningPermission, void)
  bool AllowBodyColor = true, AllowLivery = true, AllowTinting = true, AllowNeon = true, AllowWheel = true,
       AllowPlate = true, AllowSpoiler = true, AllowSuspension = true, AllowLiveryRP = true, AllowLiveryLegends = true,
       AllowSmokeColor = true, AllowBeep = true, AllowUpgrade = true;
  bool IsAllowed(TuningType type) const;  // decals always are
};

// How a vehicle looks that was never tuned. An index of -1 means none. For wheels and the body's colour, VehicleTuning
// then chooses one.
class VehicleTiningDefaultConfig : public engine::Asset {
  CLASS(VehicleTiningDefaultConfig, engine::Asset)
 public:
  TuningPermission Permission;
  bool UnlockInitialTuning = true;  // what the car starts with counts as bought
  int32_t DefaultBodyColorIndex = -1;
  int32_t DefaultLiveryIndex = -1;
  int32_t DefaultWindowColorIndex = -1;
  engine::Color DefaultWindowColor{58 / 255.f, 58 / 255.f, 58 / 255.f, 36 / 255.f};
  float DefaultWindowColorSaturation = 1.16f, MinWindowColorSaturation = 0, MaxWindowColorSaturation = 5;
  int32_t DefaultNeonColorIndex = -1;
  int32_t DefaultWheelIndex = -1;                                      // the one that the model carries
  int32_t DefaultPlateIndex = 0;                                       // a NumberPlateType
  std::string DefaultPlateNumber = "auto", DefaultPlateArea = "auto";  // a new plate is made
  int32_t DefaultSpoilerIndex = -1;
  float DefaultWheelSize = 1, MinWheelSize = 0.6f, MaxWheelSize = 1.3f;
  float DefaultWheelAngle = 0, MinWheelAngle = 0, MaxWheelAngle = 20;
  float DefaultVehicleHeight = 0, MinVehicleHeight = -0.2f, MaxVehicleHeight = 0.2f;
  int32_t DefaultSmokeColorIndex = 0;
  int32_t DefaultBeepIndex = 0;

  int GetDefaultIndex(TuningType type) const;  // -1 for types without one
};

}  // namespace Drav::Data
