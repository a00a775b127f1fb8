/*
 * Answers what an element costs and how it is unlocked. An entry that overrides the logic speaks
 * for itself; otherwise the default list is asked, and without one the base values of the kind
 * apply. Loading the shared list marks its entries as overriding.
 */
#include "garage/tuning/tuning_prices.h"

#include "garage/tuning/tuning_manager.h"

namespace Drav::VehicleManagment::Tuning {

DESCRIBE(TuningPriceList) {}

void TuningPriceList::ForEachList(const auto& visit) {
  // Clearing and loading both go through here, so a list left out would get neither.
  auto each = [&](auto&... lists) { (visit(lists), ...); };
  each(BodyColors, WindowColors, Liveries, NeonColors, Wheels, Plates, Spoilers, BeepClips, SmokeColors, Suspension);
}

TuningPriceList::TuningPriceList() {
  ForEachList([](auto& list) { list.clear(); });
}

void TuningPriceList::OnLoaded() {
  ForEachList([](auto& list) {
    for (LockedTuning& entry : list) {
      // Set before the check below, so entries with an unlock type of their own override, too.
      entry.OverrideUnlockLogic = true;
      if (entry.UnlockType != TuningUnlockType::Free) continue;
      // The level wins over the price: level 3 with price 500 becomes ClanLevel. With neither, the
      // entry stays Free.
      if (entry.ClanLevelRequirement > 0)
        entry.UnlockType = TuningUnlockType::ClanLevel;
      else if (entry.Price > 0)
        entry.UnlockType = TuningUnlockType::BuyByMoney;
    }
  });
}

int TuningManager::GetElementPrice(const LockedTuning& element, TuningType type) const {
  if (element.OverrideUnlockLogic) return element.Price;
  return TuningDefaultPriceConfiguration ? TuningDefaultPriceConfiguration->GetPrice(element, type)
                                         : TuningTypeExtensions::ToBasePrice(type);
}
TuningUnlockType TuningManager::GetElementUnlockType(const LockedTuning& element, TuningType type) const {
  if (element.OverrideUnlockLogic) return element.UnlockType;
  return TuningDefaultPriceConfiguration ? TuningDefaultPriceConfiguration->GetTuningUnlockType(element, type)
                                         : TuningTypeExtensions::ToBaseUnlockType(type);
}
int TuningManager::GetElementClanLevelRequirement(const LockedTuning& element, TuningType type) const {
  if (element.OverrideUnlockLogic) return element.ClanLevelRequirement;
  return TuningDefaultPriceConfiguration ? TuningDefaultPriceConfiguration->GetClanLevelRequirement(element, type) : 0;
}

}  // namespace Drav::VehicleManagment::Tuning
