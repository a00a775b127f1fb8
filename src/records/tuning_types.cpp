/*
 * Answers what a kind of tuning is called, which icon it has, what it costs and how it is
 * unlocked, all from one table of rows. The lookups for text and icon go through VisibleRow, and
 * those for price and unlock type through ToBasePrice, so each pair refuses the same kinds with an
 * exception. The field descriptions of the locked elements are here as well.
 */
#include "records/tuning_types.h"

#include "engine/math/vector.h"
#include "engine/text/localization.h"

namespace Drav::VehicleManagment::Tuning {
namespace {

struct TuningRow {
  TuningType Type;
  const char *Term, *Icon;
  int BasePrice;  // of one element; -1: this kind has none
};
// Rows are found by Type, so their order is free. None has a price but no text, while Upgrade and
// Decals have a text but no price.
constexpr TuningRow Rows[] = {
    {TuningType::None, nullptr, nullptr, 0},
    {TuningType::BodyColor, "key_painting", "#paint", 5000},
    {TuningType::Liveries, "key_liveries", "#livery", 30999},
    {TuningType::Tinting, "key_tinting", "#windows", 2000},
    {TuningType::Neon, "key_neon", "#neon", 20000},
    {TuningType::Disks, "key_rims", "#rims", 20999},
    {TuningType::Spoiler, "key_spoiler", "#spoiler", 20999},
    {TuningType::Plate, "key_license_plate", "#numberPlate", 8000},
    {TuningType::Suspension, "key_suspension", "#height", 50000},
    {TuningType::SmokeColor, "key_smoke_color", "#smoke", 5000},
    {TuningType::Beep, "key_beep", "#horn", 30999},
    {TuningType::Upgrade, "key_upgrade", "#wrench", -1},
    {TuningType::Decals, "key_livery_creator_decals", "#stickers", -1},
};
// Null for a number without a row, such as 9 or 10, which the enum leaves out.
const TuningRow* FindTuningRow(TuningType type) {
  for (const TuningRow& row : Rows)
    if (row.Type == type) return &row;
  return nullptr;
}
// Throws for None as well, as its Term is null, so callers get a row whose Term can be translated.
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

// The base has no value to compare, so it equals nothing, not even itself. LockedTuningData
// overrides this.
bool LockedTuning::SameValue(const LockedTuning&) const { return false; }

std::string NameOf(TuningType type) {
  std::string_view name = engine::EnumText(type);
  return name.empty() ? std::to_string(int(type)) : std::string(name);
}

std::string TuningTypeExtensions::ToLocalizedString(TuningType type) {
  return engine::Translate(VisibleRow(type).Term);
}
const char* TuningTypeExtensions::ToIconAsync(TuningType type) { return VisibleRow(type).Icon; }
int TuningTypeExtensions::ToBasePrice(TuningType type) {
  const TuningRow* row = FindTuningRow(type);
  if (!row || row->BasePrice < 0) throw std::out_of_range("Unknown type: " + NameOf(type));
  return row->BasePrice;
}
TuningUnlockType TuningTypeExtensions::ToBaseUnlockType(TuningType type) {
  // Called only for its exception; the price is dropped.
  ToBasePrice(type);  // the same types have both
  return type == TuningType::None ? TuningUnlockType::Free : TuningUnlockType::BuyByMoney;
}

}  // namespace Drav::VehicleManagment::Tuning
