#include "data/upgrade_config.h"

#include "foundation/extensions.h"

namespace Drav::Data {

DESCRIBE(UpgradeElementData) { FIELDS(TypeCurrency, Price, TimeUpgrade, AddValue); }
DESCRIBE(UpgradeConfig) {
  FIELDS(DefaultNitro, EngineNitro, DefaultFuel, EngineFuel, DefaultHealth, Health, DefaultMultiplierLowrider,
         MultiplierLowrider, DefaultMultiplierDrift, MultiplierDrift);
}

const std::vector<UpgradeElementData>& UpgradeConfig::Steps(UpgradeType type) const {
  switch (type) {
    case UpgradeType::EngineNitro: return EngineNitro;
    case UpgradeType::EngineFuel: return EngineFuel;
    case UpgradeType::Health: return Health;
  }
  throw std::out_of_range(fmt::format("[UpgradeConfig] Upgrade type {} not found", int(type)));
}

float UpgradeConfig::GetDefaultValue(UpgradeType type) const {
  const auto* steps = &Steps(type);
  return steps == &EngineNitro ? DefaultNitro : steps == &EngineFuel ? DefaultFuel : DefaultHealth;
}

std::string UpgradeConfig::GetValueString(UpgradeType type, int index, const std::string& text) const {
  Steps(type);
  return index == -1 ? "Max" : FloatExtensions::ToShortString(GetValue(type, index)) + text;
}

int UpgradeConfig::ClampIndex(UpgradeType type, int index) const {
  return std::clamp(index, 0, std::max(GetLength(type) - 1, 0));
}

}  // namespace Drav::Data
