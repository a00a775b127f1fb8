/*
 * Holds the level of a tank and words its messages for the player. Adding, removing and setting
 * all end in one private function that clamps the level, updates IsEmpty and raises the events, so
 * the rules for them live in one place. The texts are built here once for all kinds of tank; each
 * kind supplies only its translation keys and its cost.
 */
#include "vehicle/fuel.h"

#include "engine/text/format.h"
#include "engine/text/localization.h"

namespace Drav::VehicleManagment::Fuel {

DESCRIBE(AbstractFuel) {
  FIELD(Fuel);
  FIELD(MaxFuel);
}
DESCRIBE(GasolineFuel) {}
DESCRIBE(ElectroFuel) {}
DESCRIBE(NitroFuel) {}

void AbstractFuel::Change(float fuel) {
  constexpr float same = 0.00001f;
  // A forced maximum may be negative, and std::clamp needs an upper bound that isn't below the
  // lower one.
  Fuel = std::clamp(fuel, 0.f, std::max(MaxFuel, 0.f));
  OnFuelChanged(Fuel);
  IsEmpty = Fuel <= same;
  // Empty goes before full, so a tank with a maximum of 0 reports only empty. The events follow
  // the level and not its change: taking fuel from an empty tank raises OnFuelEmpty again.
  if (IsEmpty)
    OnFuelEmpty();
  else if (std::abs(Fuel - MaxFuel) <= same)
    OnFuelFull();
}

void AbstractFuel::AddFuel(float fuel) {
  // Ignores zero and negative amounts, whereas RemoveFuel passes on whatever it gets.
  if (fuel > 0) Change(Fuel + fuel);
}
void AbstractFuel::RemoveFuel(float fuel) { Change(Fuel - fuel); }
void AbstractFuel::SetFuel(float fuel) { Change(fuel); }

void AbstractFuel::SetMaxFuel(float maxFuel, bool force) {
  if (maxFuel <= 0 && !force) return;
  MaxFuel = maxFuel;
  // Only a tank that shrinks below its level changes the level: 80 units with a new maximum of 50
  // become 50 and count as full. A larger maximum raises no event.
  if (Fuel > MaxFuel) SetFuel(MaxFuel);
}

std::string AbstractFuel::GetTextStationDescription() const {
  // The share from 0 to 1 becomes a percentage without decimals, so 37 of 100 units fill the key's
  // {0} with 37.
  return engine::FormatText(engine::Translate(TextTerms().Station),
                            engine::FormatNumber(FuelPercent() * 100, "F0", {}));
}
std::string AbstractFuel::GetTextButtonRefill() const {
  return engine::FormatText("{0} ${1}", engine::Translate(TextTerms().Refill), GetCost());
}
std::string AbstractFuel::GetTextNotEnoughFuel() const { return engine::Translate(TextTerms().NotEnough); }
std::string AbstractFuel::GetTextPurchaseFuel() const { return engine::Translate(TextTerms().Purchased); }
std::string AbstractFuel::GetTextEmptyFuelNotify() const { return engine::Translate(TextTerms().Empty); }
std::string AbstractFuel::GetTextLow() const { return engine::Translate(TextTerms().Low); }
std::string AbstractFuel::GetTextDry() const { return engine::Translate(TextTerms().Dry); }

const AbstractFuel::Terms& GasolineFuel::TextTerms() const {
  // The keys are matched to the fields of Terms by position, so their order must stay the same.
  // Being static, they outlive the returned reference.
  static const Terms terms{"key_you_have_{0}_percent_fuel_left",
                           "key_refuel",
                           "key_you_are_out_of_fuel",
                           "key_fuel_tank_full",
                           "key_fuel_gasoline_empty_notify",
                           "level_low_fuel",
                           "level_dry"};
  return terms;
}
const AbstractFuel::Terms& ElectroFuel::TextTerms() const {
  static const Terms terms{"key_you_have_{0}_percent_charge_left",
                           "key_charge",
                           "key_your_vehicle_is_out_of_charge",
                           "key_your_vehicle_is_charged",
                           "key_fuel_electro_empty_notify",
                           "level_low_charge",
                           "level_dry_battery"};
  return terms;
}
const AbstractFuel::Terms& NitroFuel::TextTerms() const {
  // Nitro has one message for not enough, low and dry, so that key stands here three times.
  static const Terms terms{"key_you_have_{0}_percent_nitro_left",
                           "key_refuel",
                           "key_you_are_out_of_nitro",
                           "key_nitro_tank_full",
                           "key_fuel_nitro_empty_notify",
                           "key_you_are_out_of_nitro",
                           "key_you_are_out_of_nitro"};
  return terms;
}

}  // namespace Drav::VehicleManagment::Fuel
