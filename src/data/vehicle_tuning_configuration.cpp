#include "data/vehicle_tuning_configuration.h"

#include "data/player_data.h"

namespace Drav::Data {

using VehicleManagment::Tuning::NameOf;
using VehicleManagment::Tuning::TuningTypeExtensions;

DESCRIBE(VehicleTuningConfiguration) {
  FIELDS(BodyColors, WindowColors, Liveries, NeonColors, Wheels, Plates, Spoilers, BeepClips, SmokeColors, Suspension);
}

VehicleTuningConfiguration::VehicleTuningConfiguration() {
  static constexpr engine::Color colors[] = {{0, 0, 0},
                                             {1, 1, 1},
                                             {1, 0, 0},
                                             {0, 0, 1},
                                             {1, 1, 0},
                                             {0, 1, 0},
                                             {0.75f, 0.75f, 0.75f},
                                             {0.5f, 0.5f, 0.5f},
                                             {1, 0.5f, 0},
                                             {0.5f, 0, 0.5f},
                                             {0.5f, 0.25f, 0},
                                             {0.5f, 0.25f, 0.25f},
                                             {0.5f, 0.5f, 0},
                                             {0, 0.5f, 0.5f},
                                             {1, 0.75f, 0.5f},
                                             {0.5f, 1, 0},
                                             {0.25f, 0, 0},
                                             {0, 0.25f, 0},
                                             {0, 0, 0.5f},
                                             {0.8f, 0.8f, 0.8f}};
  for (const engine::Color& color : colors) {
    BodyColors.emplace_back(1, color, TuningUnlockType::Free);
    WindowColors.emplace_back(1, engine::WithAlpha(color, 0.36f), TuningUnlockType::Free);
  }
  SmokeColors = BodyColors;
  for (int index : {1, 2, 3, 4, 5}) NeonColors.push_back(BodyColors[size_t(index)]);
  for (int i = 0; i <= 10; ++i) Liveries.emplace_back(1, TuningConstants::ELivery(i), TuningUnlockType::BuyByMoney);
  for (int i = 0; i < 3; ++i) Plates.emplace_back(1, TuningConstants::EPlates(i), TuningUnlockType::Free, false);
  for (int i = 0; i < 4; ++i)
    Suspension.emplace_back(1, TuningConstants::ESuspensionType(i), TuningUnlockType::Free, false);
}

std::vector<const LockedTuning*> VehicleTuningConfiguration::GetElements(TuningType type) const {
  std::vector<const LockedTuning*> elements;
  auto take = [&](const auto& list) {
    for (const LockedTuning& element : list) elements.push_back(&element);
  };
  switch (type) {
    case TuningType::None: break;
    case TuningType::BodyColor: take(BodyColors); break;
    case TuningType::Liveries: take(Liveries); break;
    case TuningType::Tinting: take(WindowColors); break;
    case TuningType::Neon: take(NeonColors); break;
    case TuningType::Disks: take(Wheels); break;
    case TuningType::Spoiler: take(Spoilers); break;
    case TuningType::Plate: take(Plates); break;
    case TuningType::Suspension: take(Suspension); break;
    case TuningType::SmokeColor: take(SmokeColors); break;
    case TuningType::Beep: take(BeepClips); break;
    default: throw std::out_of_range("Unknown type: " + NameOf(type));
  }
  return elements;
}

int VehicleTuningConfiguration::GetElementLength(TuningType type) const { return int(GetElements(type).size()); }

int VehicleTuningConfiguration::GetAmountPurchasedElements(const std::string& vehicleId, TuningType type) const {
  int amount = 0;
  for (int i = 0, length = GetElementLength(type); i < length; ++i)
    amount += PlayerData::GetTuningPurchasedElement(vehicleId, type, i, false);
  return amount;
}

// Returns the element that sets the price of `data` and how it is unlocked. That is `data` itself or, if it sets
// nothing, the first element with the same value in this price list. nullptr if neither sets anything: then `type`
// decides.
const LockedTuning* VehicleTuningConfiguration::FindRule(const LockedTuning& data, TuningType type,
                                                         const char* error) const {
  if (data.OverrideUnlockLogic) return &data;
  if (type == TuningType::None || type == TuningType::Upgrade || type == TuningType::Decals ||
      engine::EnumText(type).empty())
    throw std::out_of_range(fmt::format("{}!!! Nothing Array type: {}!!!", error, NameOf(type)));
  for (const LockedTuning* element : GetElements(type))
    if (element->SameValue(data)) return element->OverrideUnlockLogic ? element : nullptr;
  return nullptr;
}

int VehicleTuningConfiguration::GetPrice(const LockedTuning& data, TuningType type) const {
  const LockedTuning* rule = FindRule(data, type, "Error Get Price");
  return rule ? rule->Price : TuningTypeExtensions::ToBasePrice(type);
}
TuningUnlockType VehicleTuningConfiguration::GetTuningUnlockType(const LockedTuning& data, TuningType type) const {
  const LockedTuning* rule = FindRule(data, type, "Error Get Unlock Type");
  return rule ? rule->UnlockType : TuningTypeExtensions::ToBaseUnlockType(type);
}
int VehicleTuningConfiguration::GetClanLevelRequirement(const LockedTuning& data, TuningType type) const {
  const LockedTuning* rule = FindRule(data, type, "Error Get Clam Level Requirement");
  return rule ? rule->ClanLevelRequirement : 0;
}

}  // namespace Drav::Data
