#pragma once
// One thing that a player can be given: money, a decal, a privilege, tuning, a car. Whoever pays something out holds a
// Reward, whatever is in it.
//
//   Reward reward(std::make_unique<RewardCurrency>(RewardCurrency::TypeCurrency::Soft, 500));
//   UniversalReward::ShowReward(reward);                    // the player takes it on a screen of its own
#include <memory>

#include "economy/privileges.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::RewardSystem {

using Drav::VehicleManagment::VehicleCofiguraton;
using Drav::VehicleManagment::Tuning::TuningType;

// Where a reward is seen: some look different there.
enum class RewardVisualContext : int32_t {
  Default,
  UniversalRewardViewer,
  WheelOfFortuneBasic,
  WheelOfFortunePremium,
  WheelOfFortuneRewardBasic,
  WheelOfFortuneRewardPremium,
  RewardChainLegend,
  ShopPopupBeginner
};
ENUM(RewardVisualContext, Default, UniversalRewardViewer, WheelOfFortuneBasic, WheelOfFortunePremium,
     WheelOfFortuneRewardBasic, WheelOfFortuneRewardPremium, RewardChainLegend, ShopPopupBeginner)

enum class UniversalRewardRarity : int32_t { Common, Legendary };
ENUM(UniversalRewardRarity, Common, Legendary)

struct PriceContainer {  // what it would cost
  int Soft = 0, Hard = 0;
  friend PriceContainer operator+(PriceContainer a, PriceContainer b) { return {a.Soft + b.Soft, a.Hard + b.Hard}; }
  friend bool operator==(PriceContainer, PriceContainer) = default;
};

struct RewardIcon {
  std::string Picture;  // by name; "" without one
  std::string Glyph;    // an icon of the theme instead
  engine::Color Color{1, 1, 1, 1};
};

class RewardBase {
  CLASS(RewardBase, void)
 public:
  virtual ~RewardBase() = default;
  virtual RewardIcon GetIcon(RewardVisualContext context) const = 0;
  virtual std::string GetTextName(RewardVisualContext context) const = 0;
  virtual std::string GetTextDescription(RewardVisualContext, float numericMultiplier) const { return {}; }
  virtual bool IsNumericReward() const { return false; }
  virtual int GetNumericValue() const { return 0; }
  int GetMultipliedNumericValue(float multiplier) const;  // cut, not rounded
  virtual bool IsNull() const = 0;                        // gives nothing
  virtual bool CanGiveOutReward() const = 0;              // would change something now
  virtual bool GiveOutReward(float numericMultiplier) = 0;
  virtual std::unique_ptr<RewardBase> Clone() const = 0;
  virtual UniversalRewardRarity GetRarity() const { return UniversalRewardRarity::Common; }
  virtual PriceContainer GetPriceReward() const { return {}; }
};

class RewardCurrency : public RewardBase {
  CLASS(RewardCurrency, RewardBase)
 public:
  enum class TypeCurrency : int32_t { Soft, Hard, Cards };
  RewardCurrency() = default;
  RewardCurrency(TypeCurrency type, int amount, bool isEarn = true, bool isAffectedPremium = false)
      : _type(type), _amount(amount), _isEarn(isEarn), _isAffectedPremium(isAffectedPremium) {}
  TypeCurrency Type() const { return _type; }

  RewardIcon GetIcon(RewardVisualContext context) const override;
  std::string GetTextName(RewardVisualContext context) const override;
  std::string GetTextDescription(RewardVisualContext context, float numericMultiplier) const override;
  bool IsNumericReward() const override { return true; }
  int GetNumericValue() const override;  // with premium, for those that it raises
  bool IsNull() const override { return _amount < 1; }
  bool CanGiveOutReward() const override { return !IsNull(); }
  bool GiveOutReward(float numericMultiplier) override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardCurrency>(*this); }
  PriceContainer GetPriceReward() const override;

 private:
  TypeCurrency _type = TypeCurrency::Soft;
  int32_t _amount = 100;
  bool _isEarn = true, _isAffectedPremium = false;
};
ENUM(RewardCurrency::TypeCurrency, Soft, Hard, Cards)

// Decals of liveries. Whoever keeps them implements this as a component.
struct IDecalOwner {
  virtual ~IDecalOwner() = default;
  virtual bool HasDecal(int id) const = 0;
  virtual bool IsDecalUnlocked(int id) const = 0;
  virtual void UnlockDecal(int id) = 0;
  virtual std::string DecalPicture(int id) const = 0;
};

class RewardDecal : public RewardBase {
  CLASS(RewardDecal, RewardBase)
 public:
  explicit RewardDecal(int id = 0) : ConfigID(id) {}
  int32_t ConfigID = 0;
  RewardIcon GetIcon(RewardVisualContext context) const override;
  std::string GetTextName(RewardVisualContext context) const override;
  bool IsNull() const override { return ConfigID == 0; }
  bool CanGiveOutReward() const override;
  bool GiveOutReward(float numericMultiplier) override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardDecal>(*this); }
};

class RewardDecalSequence : public RewardBase {  // the next one that is still locked
  CLASS(RewardDecalSequence, RewardBase)
 public:
  std::vector<int32_t> ConfigIDs;
  int GetFirstLockedDecal() const;  // 0: none
  RewardIcon GetIcon(RewardVisualContext context) const override;
  std::string GetTextName(RewardVisualContext context) const override;
  bool IsNull() const override { return ConfigIDs.empty(); }
  bool CanGiveOutReward() const override { return GetFirstLockedDecal() != 0; }
  bool GiveOutReward(float numericMultiplier) override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardDecalSequence>(*this); }
};

class RewardPrivilege : public RewardBase {
  CLASS(RewardPrivilege, RewardBase)
 public:
  RewardPrivilege() = default;
  RewardPrivilege(Drav::PrivilegeType type, int64_t seconds)
      : _type(type), _isPermanent(seconds == 0), DurationSeconds(seconds) {}
  RewardIcon GetIcon(RewardVisualContext context) const override;
  std::string GetTextName(RewardVisualContext context) const override;
  std::string GetTextDescription(RewardVisualContext context, float numericMultiplier) const override;
  bool IsNull() const override { return !_isPermanent && DurationSeconds < 1; }
  bool CanGiveOutReward() const override;
  bool GiveOutReward(float numericMultiplier) override;
  std::unique_ptr<RewardBase> Clone() const override { return std::make_unique<RewardPrivilege>(*this); }
  UniversalRewardRarity GetRarity() const override { return UniversalRewardRarity::Legendary; }

 private:
  Drav::PrivilegeType _type = Drav::PrivilegeType::NoAds;
  bool _isPermanent = false;
  int64_t DurationSeconds = 0;
};

// A car by its id, or, in content, by its model. The id stays even where no car has it, so that nothing is lost.
class RewardOfVehicle : public RewardBase {
  CLASS(RewardOfVehicle, RewardBase)
 public:
  explicit RewardOfVehicle(VehicleCofiguraton* config = nullptr);
  const std::string& VehicleID() const { return _config && m_VehicleID.empty() ? _config->Id : m_VehicleID; }
  VehicleCofiguraton* Config() const;
  static VehicleCofiguraton* FindConfig(const std::string& id);  // in the catalogue
  bool IsNull() const override { return !Config(); }

 protected:
  std::string m_VehicleID;
  engine::Ref<VehicleCofiguraton> _config;
};

class RewardTuning : public RewardOfVehicle {
  CLASS(RewardTuning, RewardOfVehicle)
 public:
  RewardTuning() = default;
  RewardTuning(VehicleCofiguraton* config, TuningType type, int index)
      : RewardOfVehicle(config), _tuningType(type), _indexTuning(index) {}
  RewardIcon GetIcon(RewardVisualContext context) const override;
  std::string GetTextName(RewardVisualContext) const override { return {}; }
  bool IsNull() const override;
  bool CanGiveOutReward() const override;
  bool GiveOutReward(float numericMultiplier) override;
  std::unique_ptr<RewardBase> Clone() const override;
  PriceContainer GetPriceReward() const override;

 private:
  template <class F> void EachElement(F visit) const;  // that it stands for
  bool _allTuning = false;
  TuningType _tuningType = TuningType::None;
  int32_t _indexTuning = -1;  // -1: all of this type
};

class RewardVehicle : public RewardOfVehicle {
  CLASS(RewardVehicle, RewardOfVehicle)
 public:
  using RewardOfVehicle::RewardOfVehicle;
  RewardIcon GetIcon(RewardVisualContext context) const override;
  std::string GetTextName(RewardVisualContext context) const override;
  bool CanGiveOutReward() const override;
  bool GiveOutReward(float numericMultiplier) override;
  std::unique_ptr<RewardBase> Clone() const override;
  PriceContainer GetPriceReward() const override;
};

// Any of them. Copies share nothing. What an empty one is asked for is logged and answered with nothing.
class Reward {
  CLASS(Reward, void)
 public:
  Reward() = default;
  explicit Reward(std::unique_ptr<RewardBase> instance) : _rewardInstance(std::move(instance)) {}
  Reward(const Reward& other) : _rewardInstance(other._rewardInstance ? other._rewardInstance->Clone() : nullptr) {}
  Reward(Reward&&) noexcept = default;
  Reward& operator=(Reward other) noexcept {
    _rewardInstance = std::move(other._rewardInstance);
    return *this;
  }

  bool IsNull() const { return !_rewardInstance || _rewardInstance->IsNull(); }
  const RewardBase* Instance() const { return _rewardInstance.get(); }
  RewardIcon GetIcon(RewardVisualContext context) const;
  std::string GetTextName(RewardVisualContext context) const;
  std::string GetTextDescription(RewardVisualContext context, float numericMultiplier = 1) const;
  bool IsNumericReward() const;
  int GetNumericValue() const;
  int GetMultipliedNumericValue(float multiplier) const;
  UniversalRewardRarity GetRarity() const;
  bool CanGiveOutReward() const;
  bool GiveOutReward(float numericMultiplier = 1);
  PriceContainer GetPrice() const;

 private:
  bool ValidateReward(const char* operation) const;
  std::unique_ptr<RewardBase> _rewardInstance;
};

class RewardsPack {  // given together
  CLASS(RewardsPack, void)
 public:
  RewardsPack() = default;
  explicit RewardsPack(std::vector<Reward> rewards) : _rewards(std::move(rewards)) {}
  const std::vector<Reward>& Rewards() const { return _rewards; }
  bool CanGiveOutReward() const;

 private:
  std::vector<Reward> _rewards;
};

}  // namespace Kelto::RewardSystem

namespace Drav {
using Kelto::RewardSystem::Reward;
using Kelto::RewardSystem::RewardsPack;
using Kelto::RewardSystem::RewardVisualContext;
}  // namespace Drav
