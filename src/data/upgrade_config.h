#pragma once
// The steps in which a vehicle's tanks, health and multipliers can be upgraded. Every car starts at step 0, and the
// price of a step is paid to reach it.
#include "engine/scene/content.h"

namespace Drav {

enum class UpgradeType : uint8_t { EngineNitro, EngineFuel, Health };
ENUM(UpgradeType, EngineNitro, EngineFuel, Health)

enum class TypeCurrency : int32_t { Soft, Hard };  // money, crystals
ENUM(TypeCurrency, Soft, Hard)

}  // namespace Drav

namespace Drav::Data {

struct UpgradeElementData {
  CLASS(UpgradeElementData, void)
  Drav::TypeCurrency TypeCurrency = Drav::TypeCurrency::Soft;
  int32_t Price = 0;
  int32_t TimeUpgrade = 0;
  float AddValue = 0;  // to the value without upgrades
};

class UpgradeConfig : public engine::Asset {
  CLASS(UpgradeConfig, engine::Asset)
 public:
  float DefaultNitro = 10;
  std::vector<UpgradeElementData> EngineNitro;
  float DefaultFuel = 10;
  std::vector<UpgradeElementData> EngineFuel;
  float DefaultHealth = 10;
  std::vector<UpgradeElementData> Health;
  float DefaultMultiplierLowrider = 0;
  std::vector<UpgradeElementData> MultiplierLowrider;
  float DefaultMultiplierDrift = 0;
  std::vector<UpgradeElementData> MultiplierDrift;

  // All throw std::out_of_range for an unknown type, and those that read a step also if it doesn't exist.
  float GetDefaultValue(UpgradeType type) const;
  float GetAddValue(UpgradeType type, int index) const { return Step(type, index).AddValue; }
  float GetValue(UpgradeType type, int index) const { return GetDefaultValue(type) + GetAddValue(type, index); }
  std::string GetValueString(UpgradeType type, int index, const std::string& text = "") const;  // "Max" for -1
  int GetPrice(UpgradeType type, int index) const { return Step(type, index).Price; }
  Drav::TypeCurrency GetTypeCurrency(UpgradeType type, int index) const { return Step(type, index).TypeCurrency; }
  int GetLength(UpgradeType type) const { return int(Steps(type).size()); }
  bool IsMax(UpgradeType type, int index) const { return index >= GetLength(type) - 1; }
  int ClampIndex(UpgradeType type, int index) const;

 private:
  const std::vector<UpgradeElementData>& Steps(UpgradeType type) const;
  const UpgradeElementData& Step(UpgradeType type, int index) const { return Steps(type).at(size_t(index)); }
};

}  // namespace Drav::Data
