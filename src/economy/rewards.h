/*
 * Declares what the player can win or buy, behind the common interface of RewardBase. IsNull tells
 * whether the reward describes anything at all, CanGiveOutReward whether the player can receive it
 * now, and GiveOutReward checks that again itself and reports whether it gave something.
 * CanBeCreditedHere, where it is overridden, asks only whether the scene has the component that
 * takes the reward. Clone copies the full object, so a copy keeps its concrete type.
 */
#pragma once
// The kinds of rewards. A save holds only the ids of configurations. The game looks them up when it needs them, so a
// prize stays complete in a scene that can't give it.
#include <functional>

#include "economy/privileges.h"
#include "economy/reward.h"
#include "engine/core/hook.h"
#include "foundation/time_formatter.h"
#include "records/tuning_types.h"

namespace Drav::VehicleManagment {
class VehicleCofiguraton;
}

namespace Kelto::RewardSystem {

using Drav::VehicleManagment::VehicleCofiguraton;
using Drav::VehicleManagment::Tuning::LockedTuning;
using Drav::VehicleManagment::Tuning::TuningType;
using PrivilegeSystem::PrivilegeType;

// The only reward here that uses the numeric multiplier; the others leave that parameter unnamed
// and ignore it.
class RewardCurrency : public RewardBase {
  CLASS(RewardCurrency, RewardBase)
 public:
  // The numbers are stored and also index the table of names in GetTextName, so add new values at
  // the end and extend that table.
  enum class TypeCurrency : int32_t { Soft, Hard, Cards };
  RewardCurrency() = default;
  RewardCurrency(TypeCurrency type, int amount, bool isEarn = true, bool isAffectedPremium = false)
      : _type(type), _amount(amount), _isEarn(isEarn), _isAffectedPremium(isAffectedPremium) {}

  TypeCurrency Type() const { return _type; }
  // Zero and negative amounts count as no reward, so a reward can't take currency away.
  bool IsNull() const override { return _amount < 1; }
  bool CanGiveOutReward() const override { return !IsNull(); }
  bool GiveOutReward(float numericMultiplier) override;
  bool IsNumericReward() const override { return true; }
  int GetNumericValue() const override;
  PriceContainer GetPriceReward() const override;
  engine::ui::Picture GetIcon(Context context) const override;
  RewardColor GetColorIcon(Context context) const override;
  std::string GetTextName(Context context) const override;
  RewardColor GetColorName(Context context) const override;
  std::string GetTextDescription(Context context, float numericMultiplier) const override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardCurrency>(*this); }

  static engine::Color GetDefaultColorText(TypeCurrency type);
  // Shares its name with the override above but needs no reward object, so other screens can
  // format an amount in the same style. An empty amountFormat leaves the number as it is.
  static std::string GetTextDescription(TypeCurrency type, int amount, bool useIcon, bool useGradient,
                                        bool useSpaceIcon, float sizeIconPercent, const std::string& amountFormat);

 private:
  TypeCurrency _type = TypeCurrency::Soft;
  // A default-constructed reward is already valid: 100 soft currency.
  int32_t _amount = 100;
  bool _isEarn = true, _isAffectedPremium = false;
};
ENUM(RewardCurrency::TypeCurrency, Soft, Hard, Cards)

// Access to the player's decals. The component that keeps them implements it.
struct IDecalOwner {
  virtual ~IDecalOwner() = default;
  virtual bool HasDecal(int id) const = 0;
  virtual bool IsDecalUnlocked(int id) const = 0;
  virtual void UnlockDecal(int id) = 0;
  virtual std::string DecalPicture(int id) const = 0;
};

// One fixed decal. Id 0 means that none is set.
class RewardDecal : public RewardBase {
  CLASS(RewardDecal, RewardBase)
 public:
  RewardDecal() = default;
  explicit RewardDecal(int id) : _configID(id) {}
  int ConfigID() const { return _configID; }
  bool IsNull() const override;
  bool CanGiveOutReward() const override;
  bool CanBeCreditedHere() const override;
  bool GiveOutReward(float) override;
  engine::ui::Picture GetIcon(Context) const override;
  std::string GetTextName(Context) const override;
  std::string GetTextDescription(Context, float) const override { return ""; }
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardDecal>(*this); }

 private:
  int32_t _configID = 0;
};

// Gives the next decal of the list that is still locked.
class RewardDecalSequence : public RewardBase {
  CLASS(RewardDecalSequence, RewardBase)
 public:
  RewardDecalSequence() = default;
  explicit RewardDecalSequence(std::vector<int32_t> ids) : _configIDs(std::move(ids)) {}
  const std::vector<int32_t>& ConfigIDs() const { return _configIDs; }
  // Stays false when the whole list is unlocked: the reward still describes something, but
  // CanGiveOutReward then refuses it.
  bool IsNull() const override { return _configIDs.empty(); }
  int GetFirstLockedDecal() const;  // 0: none
  bool CanGiveOutReward() const override { return GetFirstLockedDecal() != 0; }
  bool CanBeCreditedHere() const override;
  bool GiveOutReward(float) override;
  engine::ui::Picture GetIcon(Context) const override;
  std::string GetTextName(Context) const override;
  std::string GetTextDescription(Context, float) const override { return ""; }
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardDecalSequence>(*this); }

 private:
  std::vector<int32_t> _configIDs;
};

// A privilege for a limited time or for good. An unlimited one is marked by _isPermanent and not
// by a very long duration.
class RewardPrivilege : public RewardBase {
  CLASS(RewardPrivilege, RewardBase)
 public:
  RewardPrivilege() = default;
  // 3600 gives an hour and 0 a permanent privilege. A negative value is not permanent and has less
  // than one second, so IsNull reports it as empty.
  RewardPrivilege(PrivilegeType type, int64_t seconds)  // 0: for good
      : _type(type), _isPermanent(seconds == 0), _duration(seconds) {}
  // The flag wins over the duration, so a permanent privilege returns 0 whatever _duration holds.
  // Zero alone is therefore ambiguous; only together with IsNull being false does it mean
  // permanent.
  int64_t DurationSeconds() const { return _isPermanent ? 0 : _duration.TotalSeconds(); }
  bool IsNull() const override { return !_isPermanent && DurationSeconds() < 1; }
  bool CanGiveOutReward() const override;
  bool CanBeCreditedHere() const override;
  bool GiveOutReward(float) override;
  engine::ui::Picture GetIcon(Context) const override;
  std::string GetTextName(Context) const override;
  std::string GetTextDescription(Context, float) const override;
  UniversalRewardRarity GetRarity() const override { return UniversalRewardRarity::Legendary; }
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardPrivilege>(*this); }

 private:
  // Content writes a duration in days, hours and so on; saves keep seconds.
  struct Duration : Utils::DurationPreset {
    using DurationPreset::DurationPreset;
    // Compares by length and not by spelling, so one day equals 24 hours.
    bool operator==(const Duration& other) const { return TotalSeconds() == other.TotalSeconds(); }
    static const engine::CustomValue& Custom();
  };
  PrivilegeSystem::PrivilegeConfig* Config() const;
  PrivilegeType _type = PrivilegeType::NoAds;
  bool _isPermanent = false;
  Duration _duration;
};

// Names a car in two ways, by configuration and by id, and fills in one from the other when asked.
// The constructors are protected because only the derived rewards say what the player gets.
class RewardOfVehicle : public RewardBase {
  CLASS(RewardOfVehicle, RewardBase)
 public:
  // Can still be null after the lookup, so callers have to check it.
  VehicleCofiguraton* Config() const;
  const std::string& VehicleID() const;
  // Called for its side effect: it copies the id out of the configuration, so that a reward built
  // from a pointer has its id ready for a save.
  void StoreIds() const override { VehicleID(); }
  static VehicleCofiguraton* FindConfig(const std::string& vehicleId);

 protected:
  RewardOfVehicle() = default;
  explicit RewardOfVehicle(VehicleCofiguraton* config);

 private:
  // Both are mutable because the const getters fill them in. They must name the same car: code
  // that sets one directly has to clear or update the other.
  mutable engine::Ref<VehicleCofiguraton> _config;
  mutable std::string _vehicleID;
};

// All tuning of a car, all elements of one kind, or a single one. The player owns them afterwards, but the car doesn't
// change.
class RewardTuning : public RewardOfVehicle {
  CLASS(RewardTuning, RewardOfVehicle)
 public:
  // The price of one tuning element. Without a price list every element is worth nothing.
  static inline engine::Hook<PriceContainer(const LockedTuning& element, TuningType type)> PriceOf{
      "RewardTuning::PriceOf"};

  RewardTuning() = default;
  // Sets only the flag. _tuningType and _indexTuning keep their defaults and aren't used to choose
  // elements.
  explicit RewardTuning(VehicleCofiguraton* config) : RewardOfVehicle(config), _allTuning(true) {}
  // A negative index stands for the whole kind.
  RewardTuning(VehicleCofiguraton* config, TuningType type, int index)
      : RewardOfVehicle(config), _tuningType(type), _indexTuning(index) {}
  bool IsNull() const override;
  // IsNull has to come first, because it checks the kind and the index before CanApply asks the
  // player's data about them.
  bool CanGiveOutReward() const override { return !IsNull() && CanApply(); }
  bool GiveOutReward(float) override;
  engine::ui::Picture GetIcon(Context) const override;
  RewardColor GetColorIcon(Context) const override;
  std::string GetTextName(Context) const override { return ""; }
  std::string GetTextDescription(Context, float) const override { return ""; }
  PriceContainer GetPriceReward() const override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardTuning>(*this); }

 private:
  // Giving out, pricing and the ownership check all go through this list, so they agree on what
  // the reward contains.
  std::vector<std::pair<TuningType, int>> Elements() const;
  bool CanApply() const;
  bool CanApplyTuning(TuningType type, int index) const;
  void GiveOutTuning(TuningType type, int index) const;
  PriceContainer GetTuningPrice(TuningType type, int index) const;
  int CountOf(TuningType type) const;
  // When this is set, it overrides the two members below.
  bool _allTuning = false;
  // None isn't a supported kind, so a default-constructed reward counts as null.
  TuningType _tuningType = TuningType::None;
  int32_t _indexTuning = -1;
};

class RewardVehicle : public RewardOfVehicle {
  CLASS(RewardVehicle, RewardOfVehicle)
 public:
  RewardVehicle() = default;
  explicit RewardVehicle(VehicleCofiguraton* config) : RewardOfVehicle(config) {}
  // Config() may do the lookup here, so an unknown id is noticed at the first check.
  bool IsNull() const override { return !Config(); }
  bool CanGiveOutReward() const override;
  bool GiveOutReward(float) override;
  engine::ui::Picture GetIcon(Context) const override;
  std::string GetTextName(Context) const override;
  std::string GetTextDescription(Context, float) const override { return ""; }
  PriceContainer GetPriceReward() const override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardVehicle>(*this); }
};

// The colour of a tuning element. White if the list has no such element, which is logged.
engine::Color GetTuningColor(const VehicleCofiguraton* config, TuningType type, int index);
std::string GetTuningIconPath(const VehicleCofiguraton* config, TuningType type, int index);  // "" for none

}  // namespace Kelto::RewardSystem
