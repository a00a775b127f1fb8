#pragma once
// Draws of prizes. A pool is a list of slots with chances; a generator makes a new pool for each draw, one slot from
// each of its containers. Preparing a pool decides the prize, and keeps all slots so that a wheel can show them.
//
//   "slots": [ { "chance": 20, "rarity": "Rare", "slotRewards": [{ "money": 1000 }] } ]       given together
//   "slotRewards": { "oneOf": [ [{ "car": "models/goliath" }], [{ "crystals": 100 }] ] }     the first that gives
//   anything
#include <memory>

#include "economy/reward.h"
#include "engine/scene/content.h"

namespace Kelto::GachaSystem {

using RewardSystem::RewardsPack;

enum class GachaRarity : int32_t { Common, Uncommon, Rare, Epic, Legendary };
ENUM(GachaRarity, Common, Uncommon, Rare, Epic, Legendary)
enum class SlotSelectionRule : int32_t { Sequential, Random, Mixed };
ENUM(SlotSelectionRule, Sequential, Random, Mixed)

// What a slot pays now, and whether it may be won.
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
class GachaSlotRewardRandom : public GachaSlotRewardBase {  // the first that would still give anything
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
  static const engine::CustomValue& Custom();

 private:
  std::shared_ptr<const GachaSlotRewardBase> _rewardInstance;
};

struct GachaSlot {
  CLASS(GachaSlot, void)
 public:
  float Weight = 0, Chance = 0;  // percent
  GachaRarity Rarity = GachaRarity::Common;
  GachaSlotReward SlotRewards;
};

struct GachaPool {
  CLASS(GachaPool, void)
 public:
  std::string UniqueID;
  std::vector<GachaSlot> Slots;
};

class GachaSlotContainer {
  CLASS(GachaSlotContainer, void)
 public:
  GachaSlotContainer() = default;
  GachaSlotContainer(std::vector<GachaSlot> slots, SlotSelectionRule rule, int sequentialLimit)
      : _selectionRule(rule), _sequentialLimit(sequentialLimit), _slots(std::move(slots)) {}
  const GachaSlot* TryGetSlot() const;  // one that may be won now, by the rule; none when there is none

 private:
  SlotSelectionRule _selectionRule = SlotSelectionRule::Random;
  int32_t _sequentialLimit = 0;  // Mixed: those up to this one come in order, the rest by chance
  std::vector<GachaSlot> _slots;
};

class GachaPoolGenerator {
  CLASS(GachaPoolGenerator, void)
 public:
  static constexpr float TARGET_TOTAL_WEIGHT = 10000;
  GachaPoolGenerator() = default;
  GachaPoolGenerator(std::string id, std::vector<GachaSlotContainer> containers)
      : UniqueID(std::move(id)), _containers(std::move(containers)) {}
  std::string UniqueID;
  std::optional<GachaPool> GeneratePool() const;

 private:
  static void NormalizeChances(std::vector<GachaSlot>& slots);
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

struct PreparedGachaSlot {
  float Weight = 0, Chance = 0;
  GachaRarity Rarity = GachaRarity::Common;
  RewardsPack TotalRewards;
  bool CanDrop = false;
};
struct PreparedGachaPool {
  std::string UniqueID;
  std::vector<PreparedGachaSlot> Slots;
  int FinalRewardsIndex = -1;  // the prize; -1: nothing can be won
  bool IsValid() const { return FinalRewardsIndex >= 0; }
  const RewardsPack& FinalRewards() const { return Slots[size_t(FinalRewardsIndex)].TotalRewards; }
};
std::optional<PreparedGachaPool> PreparePool(const GachaPool& pool, bool shuffle);

}  // namespace Kelto::GachaSystem
