/*
 * Lists the fields of the tuning records for DESCRIBE and defines the few methods that are not in
 * the header. Two switches translate a TuningType into a member: one into the permission flag, the
 * other into the start index of the config. A type that a switch does not list gets false or -1,
 * so a new type needs a case in each switch where it should count.
 */
#include "data/tuning_records.h"

namespace Drav::Data {

DESCRIBE(TransformData) { FIELDS(Position, Rotation, Scale); }
DESCRIBE(PlateTheme) { FIELDS(ColorBody, ColorFont); }
// Value is inherited from LockedTuningData and its type differs between records. CLASS names
// LockedTuning as the parent, not that template, so each record lists Value itself.
DESCRIBE(HornData) { d.Member<AudioClipContainer>("Value", &Self::Value); }
DESCRIBE(LiveryData) {
  d.Member<TuningConstants::ELivery>("Value", &Self::Value);
  FIELDS(IsRP, IsPolice, IsLegends, Gloss);
  // Both references are null in a livery that was built without them, hence optional.
  FIELD(PlateTheme).Optional();
  FIELD(LiveryObject).Optional();
}
DESCRIBE(PlateData) { d.Member<TuningConstants::EPlates>("Value", &Self::Value); }
DESCRIBE(SpoilerData) {
  d.Member<TuningConstants::ESpoilers>("Value", &Self::Value);
  FIELDS(TransformData);
}
DESCRIBE(SuspensionData) { d.Member<TuningConstants::ESuspensionType>("Value", &Self::Value); }
DESCRIBE(WheelData) {
  // Type has the same enum as Value but is a separate field. The inherited constructors take no
  // argument for it, so it stays at its zero value until it is set.
  d.Member<TuningConstants::EWheels>("Value", &Self::Value);
  FIELDS(Type, OffsetPositionForward, OffsetPositionRear, OffsetPositionBrakeDiscForward, OffsetPositionBrakeDiscRear,
         OffsetScale);
}
DESCRIBE(TuningPermission) {
  FIELDS(AllowBodyColor, AllowLivery, AllowTinting, AllowNeon, AllowWheel, AllowPlate, AllowSpoiler, AllowSuspension,
         AllowLiveryRP, AllowLiveryLegends, AllowSmokeColor, AllowBeep, AllowUpgrade);
}
DESCRIBE(VehicleTiningDefaultConfig) {
  FIELDS(Permission, UnlockInitialTuning, DefaultBodyColorIndex, DefaultLiveryIndex, DefaultWindowColorIndex,
         DefaultWindowColor, DefaultWindowColorSaturation, MinWindowColorSaturation, MaxWindowColorSaturation,
         DefaultNeonColorIndex, DefaultWheelIndex, DefaultPlateIndex, DefaultPlateNumber, DefaultPlateArea,
         DefaultSpoilerIndex, DefaultWheelSize, MinWheelSize, MaxWheelSize, DefaultWheelAngle, MinWheelAngle,
         MaxWheelAngle, DefaultVehicleHeight, MinVehicleHeight, MaxVehicleHeight, DefaultSmokeColorIndex,
         DefaultBeepIndex);
}

const PlateTheme& PlateTheme::Default() {
  // Made on the first call and never deleted, so the reference stays valid even while other
  // statics are destroyed at exit.
  static const auto* theme = new PlateTheme;
  return *theme;
}

// The parameters take isPolice before isRP, while the members stand the other way round. Both are
// bool, so swapped arguments compile without complaint. Gloss has no parameter and stays at 1.
LiveryData::LiveryData(int price, TuningConstants::ELivery livery, TuningUnlockType unlockType, bool isPolice,
                       bool isRP, bool isLegends, Data::PlateTheme* plateTheme, engine::Asset* liveryObject)
    : LockedTuningData(price, livery, unlockType, false),
      IsRP(isRP),
      IsPolice(isPolice),
      IsLegends(isLegends),
      PlateTheme(plateTheme),
      LiveryObject(liveryObject) {}

// Leaves exactly one of the three flags set: a police livery goes from IsPolice to IsLegends
// alone. Price, value, theme and mounted part stay as they are.
void LiveryData::ToLegends() {
  IsRP = IsPolice = false;
  IsLegends = true;
}

// AllowLiveryRP and AllowLiveryLegends are not consulted here, so true for Liveries says nothing
// about those two groups.
bool TuningPermission::IsAllowed(TuningType type) const {
  switch (type) {
    case TuningType::BodyColor: return AllowBodyColor;
    case TuningType::Liveries: return AllowLivery;
    case TuningType::Tinting: return AllowTinting;
    case TuningType::Neon: return AllowNeon;
    case TuningType::Disks: return AllowWheel;
    case TuningType::Spoiler: return AllowSpoiler;
    case TuningType::Plate: return AllowPlate;
    case TuningType::Suspension: return AllowSuspension;
    case TuningType::SmokeColor: return AllowSmokeColor;
    case TuningType::Beep: return AllowBeep;
    case TuningType::Upgrade: return AllowUpgrade;
    case TuningType::Decals: return true;
    default: return false;
  }
}

// Suspension, Decals and Upgrade have no case and give -1, the same number as an index that means
// none, so the result alone can't tell the two apart. With an untouched config, Plate, SmokeColor
// and Beep give 0 and the other listed types -1.
int VehicleTiningDefaultConfig::GetDefaultIndex(TuningType type) const {
  switch (type) {
    case TuningType::BodyColor: return DefaultBodyColorIndex;
    case TuningType::Liveries: return DefaultLiveryIndex;
    case TuningType::Tinting: return DefaultWindowColorIndex;
    case TuningType::Neon: return DefaultNeonColorIndex;
    case TuningType::Disks: return DefaultWheelIndex;
    case TuningType::Spoiler: return DefaultSpoilerIndex;
    case TuningType::Plate: return DefaultPlateIndex;
    case TuningType::SmokeColor: return DefaultSmokeColorIndex;
    case TuningType::Beep: return DefaultBeepIndex;
    default: return -1;
  }
}

}  // namespace Drav::Data
