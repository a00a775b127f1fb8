/*
 * Turns configured containers of slots into one draw. GeneratePool asks each container for a slot
 * that can still be won, copies it, and rescales the chances of those that came. PreparedGachaPool
 * then fixes the pack of each slot, shuffles if asked, and picks the index of the prize by weight.
 * What a slot pays comes from its reward object, which is read from one of three JSON shapes.
 */
#include "economy/gacha/gacha_pool.h"

#include <algorithm>

#include "economy/weights.h"
#include "engine/core/log.h"
#include "engine/types/custom_value.h"
#include "engine/types/stored_name.h"

namespace Kelto::GachaSystem {

DESCRIBE(GachaSlotRewardBase) {}
DESCRIBE(GachaSlotRewardSingle) {
  // Saved text picks the class by this name in its $type field, so a changed name would no longer
  // match pools already written.
  STORED_AS("Kelto.GachaSystem.GachaSlotRewardSingle");
  FIELD(_rewardsPack).As("rws");
}
DESCRIBE(GachaSlotRewardRandom) {
  STORED_AS("Kelto.GachaSystem.GachaSlotRewardRandom");
  FIELD(_rewardsPacks).As("rws");
}
DESCRIBE(GachaSlotBase) {
  FIELD(_weight).As("w");
  FIELD(_chance).As("c");
  FIELD(_rarity).As("r");
}
DESCRIBE(GachaSlot) { FIELD(_slotRewards).As("sRws"); }
DESCRIBE(GachaPool) {
  FIELD(_uniqueID).As("id");
  FIELD(_slots).As("sls");
}
DESCRIBE(GachaSlotContainer) {
  FIELD(_selectionRule).As("sR");
  FIELD(_sequentialLimit).As("sL");
  FIELD(_slots).As("s");
}
DESCRIBE(GachaPoolGenerator) {
  FIELD(_uniqueID).As("id");
  FIELD(_containers).As("cts");
}
DESCRIBE(GachaPoolConfig) { FIELDS(GachaPool); }
DESCRIBE(GachaPoolGeneratorConfig) { FIELDS(Generator); }

AvailableRewards GachaSlotRewardSingle::GetAvailableRewardsPack() const {
  return {&_rewardsPack, _rewardsPack.CanGiveOutReward()};
}
AvailableRewards GachaSlotRewardRandom::GetAvailableRewardsPack() const {
  if (_rewardsPacks.empty()) {
    engine::LogError("Error Get Available Rewards Pack!!! Random packs is Null or Empty!!!");
    return {};
  }
  auto found = std::ranges::find_if(_rewardsPacks, &RewardsPack::CanGiveOutReward);
  // With nothing left to give, the first pack is still returned, marked as not winnable, so the
  // wheel has something to draw in that sector.
  return found == _rewardsPacks.end() ? AvailableRewards{&_rewardsPacks[0], false} : AvailableRewards{&*found, true};
}

const engine::CustomValue& GachaSlotReward::Custom() {
  constexpr auto read = [](GachaSlotReward& to, const engine::JsonValue& from, engine::FieldReader& reader) {
    auto& instance = to._rewardInstance;
    using Rewards = std::vector<RewardSystem::Reward>;
    if (from.IsList()) {
      Rewards rewards;
      bool good = reader.Read(rewards, from);
      instance = std::make_shared<GachaSlotRewardSingle>(RewardsPack(std::move(rewards)));
      return good;
    }
    // In this shape the reward object itself is stored, so its class comes from the data; the
    // other two shapes fix the class here.
    if (const engine::JsonValue* saved = from.Find("rI")) {
      std::unique_ptr<GachaSlotRewardBase> owned;
      bool good = reader.Read(owned, *saved);
      instance = std::move(owned);
      return good;
    }
    const engine::JsonValue* oneOf = from.Find("oneOf");
    if (!oneOf) return reader.Report(from, "wanted rewards, or {{\"oneOf\": [...]}}{}", "");
    std::vector<Rewards> packs;
    bool good = reader.Read(packs, *oneOf);
    std::vector<RewardsPack> all;
    for (Rewards& pack : packs) all.emplace_back(std::move(pack));
    instance = std::make_shared<GachaSlotRewardRandom>(std::move(all));
    return good;
  };
  static const engine::CustomValue custom = engine::CustomOf<GachaSlotReward, read>("rewards of a slot");
  return custom;
}

GachaSlotBase::GachaSlotBase(float weight, float chance, GachaRarity rarity) : _rarity(rarity) {
  OverrideWeight(weight);
  OverrideChance(chance);
}
void GachaSlotBase::OverrideWeight(float weight) { _weight = std::max(0.f, weight); }
void GachaSlotBase::OverrideChance(float chance) { _chance = std::clamp(chance, 0.f, 100.f); }

const GachaSlot* GachaSlotContainer::TryGetSlot() const {
  std::vector<const GachaSlot*> available;
  for (const GachaSlot& slot : _slots)
    if (slot.GetAvailableRewardsPack().CanDrop) available.push_back(&slot);
  if (available.empty()) return nullptr;
  // The place is counted in the full list, used-up slots included, and the limit itself still
  // belongs to the ordered part. With a limit of 1 and slot 0 used up, slot 1 is taken in order;
  // once slot 1 is gone too, the pick is random among the rest.
  bool inOrder = _selectionRule == SlotSelectionRule::Sequential ||
                 (_selectionRule == SlotSelectionRule::Mixed && available[0] - _slots.data() <= _sequentialLimit);
  return inOrder ? available[0] : engine::random.Pick(available);
}

std::optional<GachaPool> GachaPoolGenerator::GeneratePool() const {
  if (_containers.empty()) {
    engine::LogError("GachaPoolGenerator Error!!! Invalid configuration for pool generation!");
    return {};
  }
  std::vector<GachaSlot> slots;
  // The slot is copied because its weight and chance are rewritten below; the container keeps its
  // own.
  for (const GachaSlotContainer& container : _containers)
    if (const GachaSlot* slot = container.TryGetSlot()) slots.push_back(*slot);
  if (slots.empty()) {
    engine::LogError("GachaPoolGenerator Error!!! No slots were generated!");
    return {};
  }
  NormalizeChances(slots);
  return GachaPool(_uniqueID, std::move(slots));
}
// Scales the chances of the remaining slots to a sum of 100, and their weights to the usual sum.
void GachaPoolGenerator::NormalizeChances(std::vector<GachaSlot>& slots) {
  float chances = 0, weights = 0;
  for (const GachaSlot& slot : slots) chances += slot.Chance();
  // Chances that add up to 0 would divide by zero; the configured weights then stay as they are.
  if (chances <= 0) return;
  for (GachaSlot& slot : slots) {
    // Chances of 1 and 3 become weights 2500 and 7500, and from these the chances 25 and 75.
    slot.OverrideWeight(slot.Chance() / chances * TARGET_TOTAL_WEIGHT);
    weights += slot.Weight();
  }
  for (GachaSlot& slot : slots) slot.OverrideChance(slot.Weight() / weights * 100);
}

PreparedGachaSlot::PreparedGachaSlot(const GachaSlot& slot) : GachaSlotBase(slot) {
  AvailableRewards rewards = slot.GetAvailableRewardsPack();
  if (rewards.Pack) _totalRewards = *rewards.Pack;
  _canDrop = rewards.CanDrop;
}
PreparedGachaPool::PreparedGachaPool(const GachaPool& pool, bool shuffle) : GachaPoolBase(pool.UniqueID(), {}) {
  for (const GachaSlot& slot : pool.Slots()) _slots.emplace_back(slot);
  // Shuffling has to come before the weights are listed, because the picked index is used for
  // _slots.
  if (shuffle) engine::random.Shuffle(_slots);
  std::vector<float> weights;
  // A slot that cannot be won keeps its place with weight 0, so positions in both lists agree.
  for (const PreparedGachaSlot& slot : _slots) weights.push_back(slot.CanDrop() ? slot.Weight() : 0);
  _finalRewardsIndex = PickWeighted(weights);
}

}  // namespace Kelto::GachaSystem
