/*
 * Gives liveries, wheels, spoilers, plates and suspension settings a number each, and declares the
 * tables that turn most of these numbers into strings for looks and icons. The tables are only
 * declared here, so their contents are defined elsewhere. A new element has to be entered in its
 * enum and again in the matching ENUM list at the end, and its strings belong in the tables.
 */
#pragma once
// The catalogue of tuning elements: vehicles name them by these keys.
#include <map>
#include <string>

#include "engine/core/in_content.h"
#include "engine/types/type.h"
#include "records/number_plates.h"

namespace Drav::VehicleManagment {

// The tables are const maps, so operator[] doesn't compile on them: look keys up with find, or
// with at, which throws for a key that has no entry.
class TuningConstants {
 public:
  // Name and number agree here: Livery0 is 0 and Livery60 is 60. Add new ones at the end, as one
  // put in between would shift all that follow.
  enum class ELivery : uint8_t {
    Livery0,
    Livery1,
    Livery2,
    Livery3,
    Livery4,
    Livery5,
    Livery6,
    Livery7,
    Livery8,
    Livery9,
    Livery10,
    Livery11,
    Livery12,
    Livery13,
    Livery14,
    Livery15,
    Livery16,
    Livery17,
    Livery18,
    Livery19,
    Livery20,
    Livery21,
    Livery22,
    Livery23,
    Livery24,
    Livery25,
    Livery26,
    Livery27,
    Livery28,
    Livery29,
    Livery30,
    Livery31,
    Livery32,
    Livery33,
    Livery34,
    Livery35,
    Livery36,
    Livery37,
    Livery38,
    Livery39,
    Livery40,
    Livery41,
    Livery42,
    Livery43,
    Livery44,
    Livery45,
    Livery46,
    Livery47,
    Livery48,
    Livery49,
    Livery50,
    Livery51,
    Livery52,
    Livery53,
    Livery54,
    Livery55,
    Livery56,
    Livery57,
    Livery58,
    Livery59,
    Livery60
  };
  // The number is one less than the name says: Wheel_1 is 0 and Wheel_34 is 33.
  enum class EWheels : uint8_t {
    Wheel_1,
    Wheel_2,
    Wheel_3,
    Wheel_4,
    Wheel_5,
    Wheel_6,
    Wheel_7,
    Wheel_8,
    Wheel_9,
    Wheel_10,
    Wheel_11,
    Wheel_12,
    Wheel_13,
    Wheel_14,
    Wheel_15,
    Wheel_16,
    Wheel_17,
    Wheel_18,
    Wheel_19,
    Wheel_20,
    Wheel_21,
    Wheel_22,
    Wheel_23,
    Wheel_24,
    Wheel_25,
    Wheel_26,
    Wheel_27,
    Wheel_28,
    Wheel_29,
    Wheel_30,
    Wheel_31,
    Wheel_32,
    Wheel_33,
    Wheel_34,
    // The explicit 35 keeps that rule across the gap. Without it Wheel_36 would become 34 and
    // Wheel_37 would become 35. A loop from 0 to 36 therefore meets one number that is no wheel.
    Wheel_36 = 35,
    Wheel_37
  };  // 34 is free
  // These too are one less than their names: Spoiler1 is 0 and Spoiler31 is 30.
  enum class ESpoilers : uint8_t {
    Spoiler1,
    Spoiler2,
    Spoiler3,
    Spoiler4,
    Spoiler5,
    Spoiler6,
    Spoiler7,
    Spoiler8,
    Spoiler9,
    Spoiler10,
    Spoiler11,
    Spoiler12,
    Spoiler13,
    Spoiler14,
    Spoiler15,
    Spoiler16,
    Spoiler17,
    Spoiler18,
    Spoiler19,
    Spoiler20,
    Spoiler21,
    Spoiler22,
    Spoiler23,
    Spoiler24,
    Spoiler25,
    Spoiler26,
    Spoiler27,
    Spoiler28,
    Spoiler29,
    Spoiler30,
    Spoiler31
  };
  enum class EPlates : uint8_t { Plate1, Plate2, Plate3 };
  // Reset is 0, so a zero-initialised value means Reset and not a choice of wheels.
  enum class ESuspensionType : uint8_t { Reset, All, Front, Rear };  // which wheels a value is for

  // Where the looks of an element come from: names of recipes, addresses of plate templates, names of pictures.
  static const std::map<ELivery, std::string> LiveryPaths, LiveryIconPaths;
  static const std::map<EWheels, std::string> WheelPaths, WheelsIconPaths;
  static const std::map<ESpoilers, std::string> SpoilerPaths, SpoilerIconsPaths;
  // The keys are NumberPlateType, so a value of EPlates doesn't fit here.
  static const std::map<NumberPlateType, std::string> PlatePaths, PlateIconsPaths;
  static const std::map<ESuspensionType, std::string> SuspensionIconsPaths;
  // These pointers are compile-time constants and can be used at any moment. The maps above are
  // filled during start-up, so the initialiser of a global in another source file can't rely on
  // them.
  static constexpr const char* SMOKE_EFFECT_PATH = "tuning/smoke"_inContent;
  static constexpr const char *TUNING_NONE_BUTTON_ICON = "tuning/None"_inContent,
                              *BEEP_ICON_PATH = "tuning/Beep"_inContent;
  // The mark "REMOVED" of VehicleTuningDataHelper has seven characters, so no number within this
  // limit of six equals it.
  static constexpr int MAX_PLATE_NUMBER_LENGHT = 6, MaxPlateAreaLenght = 3;
};
struct ESuspensionTypeExtensions {
  static std::string ToLocalizedString(TuningConstants::ESuspensionType type);
};
// These lists carry names only. The jump to 35 is set in the enum itself.
ENUM(TuningConstants::ELivery, Livery0, Livery1, Livery2, Livery3, Livery4, Livery5, Livery6, Livery7, Livery8, Livery9,
     Livery10, Livery11, Livery12, Livery13, Livery14, Livery15, Livery16, Livery17, Livery18, Livery19, Livery20,
     Livery21, Livery22, Livery23, Livery24, Livery25, Livery26, Livery27, Livery28, Livery29, Livery30, Livery31,
     Livery32, Livery33, Livery34, Livery35, Livery36, Livery37, Livery38, Livery39, Livery40, Livery41, Livery42,
     Livery43, Livery44, Livery45, Livery46, Livery47, Livery48, Livery49, Livery50, Livery51, Livery52, Livery53,
     Livery54, Livery55, Livery56, Livery57, Livery58, Livery59, Livery60)
ENUM(TuningConstants::EWheels, Wheel_1, Wheel_2, Wheel_3, Wheel_4, Wheel_5, Wheel_6, Wheel_7, Wheel_8, Wheel_9,
     Wheel_10, Wheel_11, Wheel_12, Wheel_13, Wheel_14, Wheel_15, Wheel_16, Wheel_17, Wheel_18, Wheel_19, Wheel_20,
     Wheel_21, Wheel_22, Wheel_23, Wheel_24, Wheel_25, Wheel_26, Wheel_27, Wheel_28, Wheel_29, Wheel_30, Wheel_31,
     Wheel_32, Wheel_33, Wheel_34, Wheel_36, Wheel_37)
ENUM(TuningConstants::ESpoilers, Spoiler1, Spoiler2, Spoiler3, Spoiler4, Spoiler5, Spoiler6, Spoiler7, Spoiler8,
     Spoiler9, Spoiler10, Spoiler11, Spoiler12, Spoiler13, Spoiler14, Spoiler15, Spoiler16, Spoiler17, Spoiler18,
     Spoiler19, Spoiler20, Spoiler21, Spoiler22, Spoiler23, Spoiler24, Spoiler25, Spoiler26, Spoiler27, Spoiler28,
     Spoiler29, Spoiler30, Spoiler31)
ENUM(TuningConstants::EPlates, Plate1, Plate2, Plate3)
ENUM(TuningConstants::ESuspensionType, Reset, All, Front, Rear)

}  // namespace Drav::VehicleManagment
