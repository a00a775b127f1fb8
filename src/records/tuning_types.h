#pragma once
// The kinds of tuning on a car, and the ways to obtain their elements.
#include "engine/scene/content.h"

namespace Drav::VehicleManagment::Tuning {

enum class TuningType : uint8_t {  // the numbers stand in saves
  None = 0,
  BodyColor = 1,
  Liveries = 2,
  Tinting = 3,
  Neon = 4,
  Disks = 5,
  Spoiler = 6,
  Plate = 7,
  Suspension = 8,
  SmokeColor = 11,
  Beep = 12,
  Upgrade = 13,
  Decals = 14,
};
ENUM(TuningType, None, BodyColor, Liveries, Tinting, Neon, Disks, Spoiler, Plate, Suspension, SmokeColor, Beep, Upgrade,
     Decals)

enum class TuningUnlockType : uint8_t { Free, BuyByMoney, BuyByCrystal, InRewardChain, WheelOfFortune, ClanLevel };
ENUM(TuningUnlockType, Free, BuyByMoney, BuyByCrystal, InRewardChain, WheelOfFortune, ClanLevel)

// "BodyColor", or the number of a value without a name.
std::string NameOf(TuningType type);

class TuningTypeExtensions {
 public:
  // They throw std::out_of_range for types that have no such thing.
  static std::string ToLocalizedString(TuningType type);
  static const char* ToIconAsync(TuningType type);  // a sign of the theme
  static int ToBasePrice(TuningType type);
  static TuningUnlockType ToBaseUnlockType(TuningType type);
};

// An element that may have to be earned. Unless it overrides the unlock logic, price and rule come from the shared
// price list, or from the kind of tuning.
struct LockedTuning {
  CLASS(LockedTuning, void)
  bool OverrideUnlockLogic = false;
  TuningUnlockType UnlockType = TuningUnlockType::Free;
  int32_t Price = 0;
  int32_t ClanLevelRequirement = 0;
  engine::Ref<engine::Asset> RewardChainConfig;

  LockedTuning() = default;
  LockedTuning(int price, TuningUnlockType unlockType, bool overrideUnlockLogic)
      : OverrideUnlockLogic(overrideUnlockLogic), UnlockType(unlockType), Price(price) {}
  virtual ~LockedTuning() = default;
  // Two elements with equal values are the same element to a price list. Throws for elements of another kind.
  virtual bool SameValue(const LockedTuning& other) const;
};

template <class T> struct LockedTuningData : LockedTuning {
  T Value{};

  LockedTuningData() = default;
  LockedTuningData(int price, T value, TuningUnlockType unlockType, bool overrideUnlockLogic)
      : LockedTuning(price, unlockType, overrideUnlockLogic), Value(std::move(value)) {}
  bool SameValue(const LockedTuning& other) const override {
    return dynamic_cast<const LockedTuningData&>(other).Value == Value;
  }
};

struct ColorTuningData : LockedTuningData<engine::Color> {
  CLASS(ColorTuningData, LockedTuning)
  ColorTuningData() = default;
  ColorTuningData(int price, engine::Color value, TuningUnlockType unlockType)
      : LockedTuningData(price, value, unlockType, false) {}
};

}  // namespace Drav::VehicleManagment::Tuning
