#include "customisation/tuning_types.h"

#include "engine/math/vector.h"
#include "engine/text/localization.h"

namespace Drav::VehicleManagment::Tuning {
namespace {

struct TuningRow {
  TuningType Type;
  const char *Term, *Icon;
  int BasePrice;  // -1: it isn't bought in elements
};
constexpr TuningRow Rows[] = {
    {TuningType::None, nullptr, nullptr, 0},
    {TuningType::BodyColor, "key_painting", "Atlas_Tuning_1_0", 5000},
    {TuningType::Liveries, "key_liveries", "Atlas_Tuning_1_1", 30999},
    {TuningType::Tinting, "key_tinting", "Atlas_Tuning_1_2", 2000},
    {TuningType::Neon, "key_neon", "Atlas_Tuning_1_3", 20000},
    {TuningType::Disks, "key_rims", "Atlas_Tuning_1_13", 20999},
    {TuningType::Spoiler, "key_spoiler", "Atlas_Tuning_1_4", 20999},
    {TuningType::Plate, "key_license_plate", "Atlas_Tuning_1_7", 8000},
    {TuningType::Suspension, "key_suspension", "Atlas_Tuning_1_5", 50000},
    {TuningType::SmokeColor, "key_smoke_color", "Atlas_Tuning_1_6", 5000},
    {TuningType::Beep, "key_beep", "Atlas_Tuning_1_11", 30999},
    {TuningType::Upgrade, "key_upgrade", "Atlas_Tuning_1_8", -1},
    {TuningType::Decals, "key_livery_creator_decals", "Atlas_Tuning_1_14_Decals", -1},
};
const TuningRow* FindTuningRow(TuningType type) {
  for (const TuningRow& row : Rows)
    if (row.Type == type) return &row;
  return nullptr;
}
const TuningRow& VisibleRow(TuningType type) {
  const TuningRow* row = FindTuningRow(type);
  if (!row || !row->Term) throw std::out_of_range("type: " + NameOf(type));
  return *row;
}

}  // namespace

DESCRIBE(LockedTuning) {
  FIELDS(OverrideUnlockLogic, UnlockType, Price, ClanLevelRequirement);
  FIELD(RewardChainConfig).Optional();
}
DESCRIBE(ColorTuningData) { d.Member<engine::Color>("Value", &Self::Value); }

bool LockedTuning::SameValue(const LockedTuning&) const { return false; }

std::string NameOf(TuningType type) {
  std::string_view name = engine::EnumText(type);
  return name.empty() ? std::to_string(int(type)) : std::string(name);
}

std::string TuningTypeExtensions::ToLocalizedString(TuningType type) {
  return engine::Translate(VisibleRow(type).Term);
}
const char* TuningTypeExtensions::ToIconPath(TuningType type) { return VisibleRow(type).Icon; }
int TuningTypeExtensions::ToBasePrice(TuningType type) {
  const TuningRow* row = FindTuningRow(type);
  if (!row || row->BasePrice < 0) throw std::out_of_range("Unknown type: " + NameOf(type));
  return row->BasePrice;
}
TuningUnlockType TuningTypeExtensions::ToBaseUnlockType(TuningType type) {
  ToBasePrice(type);  // the same types have both
  return type == TuningType::None ? TuningUnlockType::Free : TuningUnlockType::BuyByMoney;
}

}  // namespace Drav::VehicleManagment::Tuning
