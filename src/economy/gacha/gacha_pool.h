#pragma once
// Draws of prizes. A pool is a list of slots with chances; a generator makes a new pool for each draw, one slot from
// each of its containers. Preparing a pool decides the prize, and keeps all slots so that a wheel can show them.
//
//   "slots": [ { "chance": 20, "rarity": "Rare", "slotRewards": [{ "money": 1000 }] } ]       given together
//   "slotRewards": { "oneOf": [ [{ "car": "models/goliath" }], [{ "crystals": 100 }] ] }     the first with any effect
#include <memory>

#include "economy/reward.h"
#include "engine/scene/content.h"

namespace Kelto::GachaSystem {

using RewardSystem::RewardsPack;

enum class GachaRarity : int32_t { Common, Uncommon, Rare, Epic, Legendary };
ENUM(GachaRarity, Common, Uncommon, Rare, Epic, Legendary)
enum class SlotSelectionRule : int32_t { Sequential, Random, Mixed };
ENUM(SlotSelectionRule, Sequential, Random, Mixed)

// The pack that a slot pays now, and whether the player may win it.
struct AvailableRewards {
  const RewardsPack* Pack = nullptr;
  bool CanDrop = false;
};

class GachaSlotRewardBase {
  CLASS(GachaSlotRewardBase, void)
 public:
  virtual ~GachaSlotRewardBase() = default;
  virtual AvailableRewards GetAvailableRewardsPack() const = 0;
};
class GachaSlotRewardSingle : public GachaSlotRewardBase {
  CLASS(GachaSlotRewardSingle, GachaSlotRewardBase)
 public:
  GachaSlotRewardSingle() = default;
  explicit GachaSlotRewardSingle(RewardsPack pack) : _rewardsPack(std::move(pack)) {}
  AvailableRewards GetAvailableRewardsPack() const override;

 private:
  RewardsPack _rewardsPack;
};
class GachaSlotRewardRandom : public GachaSlotRewardBase {  // pays the first pack that would still give something
  CLASS(GachaSlotRewardRandom, GachaSlotRewardBase)
 public:
  GachaSlotRewardRandom() = default;
  explicit GachaSlotRewardRandom(std::vector<RewardsPack> packs) : _rewardsPacks(std::move(packs)) {}
  AvailableRewards GetAvailableRewardsPack() const override;

 private:
  std::vector<RewardsPack> _rewardsPacks;
};

class GachaSlotReward {  // copies share it
 public:
  AvailableRewards GetAvailableRewardsPack() const {
    return _rewardInstance ? _rewardInstance->GetAvailableRewardsPack() : AvailableRewards();
  }
  bool operator==(const GachaSlotReward&) const = default;
  static const engine::CustomValue& Custom();

 private:
  std::shared_ptr<const GachaSlotRewardBase> _rewardInstance;
};

class GachaSlotBase {
  CLASS(GachaSlotBase, void)
 public:
  GachaSlotBase() = default;
  GachaSlotBase(float weight, float chance, GachaRarity rarity);
  float Weight() const { return _weight; }
  float Chance() const { return _chance; }  // percent
  GachaRarity Rarity() const { return _rarity; }
  void OverrideWeight(float weight);  // at least 0
  void OverrideChance(float chance);  // 0 to 100

 private:
  float _weight = 0, _chance = 0;
  GachaRarity _rarity = GachaRarity::Common;
};

class GachaSlot : public GachaSlotBase {
  CLASS(GachaSlot, GachaSlotBase)
 public:
  GachaSlot() = default;
  GachaSlot(const GachaSlotBase& baseSlot, GachaSlotReward slotRewards)
      : GachaSlotBase(baseSlot), _slotRewards(std::move(slotRewards)) {}
  AvailableRewards GetAvailableRewardsPack() const { return _slotRewards.GetAvailableRewardsPack(); }

 private:
  GachaSlotReward _slotRewards;
};

template <class Slot> class GachaPoolBase {
 public:
  GachaPoolBase() = default;
  GachaPoolBase(std::string uniqueID, std::vector<Slot> slots)
      : _uniqueID(std::move(uniqueID)), _slots(std::move(slots)) {}
  const std::string& UniqueID() const { return _uniqueID; }
  const std::vector<Slot>& Slots() const { return _slots; }

 protected:
  std::string _uniqueID;
  std::vector<Slot> _slots;
};
class GachaPool : public GachaPoolBase<GachaSlot> {
  CLASS(GachaPool, void)
 public:
  using GachaPoolBase::GachaPoolBase;
};

class GachaSlotContainer {
  CLASS(GachaSlotContainer, void)
 public:
  GachaSlotContainer() = default;
  GachaSlotContainer(std::vector<GachaSlot> slots, SlotSelectionRule rule, int sequentialLimit)
      : _selectionRule(rule), _sequentialLimit(sequentialLimit), _slots(std::move(slots)) {}
  SlotSelectionRule SelectionRule() const { return _selectionRule; }
  const GachaSlot* TryGetSlot() const;  // a slot that may be won now, chosen by the rule; or none

 private:
  SlotSelectionRule _selectionRule = SlotSelectionRule::Random;
  int32_t _sequentialLimit = 0;  // for Mixed: the slots up to this one come in order, the rest by chance
  std::vector<GachaSlot> _slots;
};

class GachaPoolGenerator {
  CLASS(GachaPoolGenerator, void)
 public:
  static constexpr float TARGET_TOTAL_WEIGHT = 10000;
  GachaPoolGenerator() = default;
  GachaPoolGenerator(std::string id, std::vector<GachaSlotContainer> containers)
      : _uniqueID(std::move(id)), _containers(std::move(containers)) {}
  const std::string& UniqueID() const { return _uniqueID; }
  std::optional<GachaPool> GeneratePool() const;

 private:
  static void NormalizeChances(std::vector<GachaSlot>& slots);
  std::string _uniqueID;
  std::vector<GachaSlotContainer> _containers;
};

class GachaPoolConfig : public engine::Asset {
  CLASS(GachaPoolConfig, engine::Asset)
 public:
  Kelto::GachaSystem::GachaPool GachaPool;
};
class GachaPoolGeneratorConfig : public engine::Asset {
  CLASS(GachaPoolGeneratorConfig, engine::Asset)
 public:
  GachaPoolGenerator Generator;
};

class PreparedGachaSlot : public GachaSlotBase {  // keeps the pack that it pays in this draw
 public:
  explicit PreparedGachaSlot(const GachaSlot& slot);
  const RewardsPack& TotalRewards() const { return _totalRewards; }
  bool CanDrop() const { return _canDrop; }

 private:
  RewardsPack _totalRewards;
  bool _canDrop = false;
};
class PreparedGachaPool : public GachaPoolBase<PreparedGachaSlot> {
 public:
  PreparedGachaPool(const GachaPool& pool, bool shuffle);       // draws the prize
  int FinalRewardsIndex() const { return _finalRewardsIndex; }  // -1: nothing can be won
  bool IsValid() const { return _finalRewardsIndex >= 0; }
  const RewardsPack* FinalRewards() const {
    return IsValid() ? &_slots[size_t(_finalRewardsIndex)].TotalRewards() : nullptr;
  }

 private:
  int _finalRewardsIndex = -1;
};

}  // namespace Kelto::GachaSystem
