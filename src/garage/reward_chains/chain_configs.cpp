#include "garage/reward_chains/chain_configs.h"

#include "economy/reward_views.h"
#include "garage/reward_chains/reward_chains.h"
#include "platform/ads_manager.h"

namespace Kelto::RewardChainSystem {

using RewardSystem::RewardVisualContext;

DESCRIBE(RewardChainData) {
  FIELD(uniqueID).As("id");
  FIELD(currentSlotIndex).As("cSI");
  FIELD(currentSlotStatus).As("cSS");
  FIELD(completed).As("c");
}
DESCRIBE(RewardChainSlotConfig) { FIELDS(_iconReward, _title, _description, _descriptionReward, _receivePanel); }
DESCRIBE(RewardedSlotConfig) { FIELDS(_showOnlyFirstRewardThroughUniversal, _rewards, _rewardsInstead); }
DESCRIBE(RewardChainSlotFreeConfig) {}
DESCRIBE(RewardChainSlotRewardADConfig) {}
DESCRIBE(RewardChainSlotQuestConfig) { FIELDS(_questConfig, _stringFormatValues); }
DESCRIBE(RewardChainConfig) { FIELDS(_uniqueID, _title, _icon, _slots); }
DESCRIBE(ListRewardChainConfigs) { FIELD(_objects); }

static bool ChangeStatus(RewardChainData& chain, RewardChainSlotStatus status) {
  return std::exchange(chain.currentSlotStatus, status) != status;
}
static SlotProgressData AllOrNothing(bool done) { return {done, 1, float(done), done ? "1" : "0", "1"}; }

bool RewardedSlotConfig::IsOwned() const {
  return !_rewardsInstead.empty() && std::ranges::none_of(_rewards, &Reward::CanGiveOutReward);
}
engine::ui::Picture RewardedSlotConfig::IconReward() const {
  engine::ui::Picture own = RewardChainSlotConfig::IconReward();
  return own || !FirstReward() ? own : FirstReward()->GetIcon(RewardVisualContext::RewardChainLegend);
}
std::string RewardedSlotConfig::DescriptionReward() const {
  std::string own = RewardChainSlotConfig::DescriptionReward();
  if ((!own.empty() && !IsOwned()) || !FirstReward()) return own;
  return FirstReward()->GetTextDescription(RewardVisualContext::RewardChainLegend);
}
void RewardedSlotConfig::Perform(RewardChainData& chain, RewardChainController& controller) const {
  if (chain.currentSlotStatus != RewardChainSlotStatus::ReadyToClaim) return;
  controller.InvokeChainSlotClaimReward(chain);
  GiveRewards();
  chain.currentSlotStatus = RewardChainSlotStatus::Claimed;
  controller.UpdateActiveChain(chain);
}
void RewardedSlotConfig::GiveRewards() const {
  if (_rewards.empty()) engine::LogError("Error Give Rewards!!! Rewards is Null or Empty!!!");
  for (const Reward& reward : Rewards())
    if (_showOnlyFirstRewardThroughUniversal && &reward != FirstReward())
      reward.GiveOutReward();
    else
      Drav::UniversalReward::ShowReward(reward);
}
SlotViewVisualData RewardedSlotConfig::GetViewVisualData(const RewardChainData& chain, int slotIndex) const {
  if (slotIndex > chain.currentSlotIndex) return {SlotViewType::Inactive};
  if (slotIndex < chain.currentSlotIndex || chain.currentSlotStatus == RewardChainSlotStatus::Claimed)
    return {SlotViewType::Completed};
  return {chain.currentSlotStatus == RewardChainSlotStatus::ReadyToClaim ? SlotViewType::ReadyToClaim : TaskViewType()};
}

bool RewardChainSlotFreeConfig::TryUnlock(RewardChainData& chain, RewardChainController&) const {
  return ChangeStatus(chain, RewardChainSlotStatus::ReadyToClaim);
}
SlotProgressData RewardChainSlotFreeConfig::GetProgress(const RewardChainData& chain, const RewardChainController&,
                                                        int slotIndex) const {
  return AllOrNothing(slotIndex <= chain.currentSlotIndex);
}

bool RewardChainSlotRewardADConfig::TryUnlock(RewardChainData& chain, RewardChainController&) const {
  return ChangeStatus(chain, RewardChainSlotStatus::Unlocked);
}
void RewardChainSlotRewardADConfig::Perform(RewardChainData& chain, RewardChainController& controller) const {
  if (chain.currentSlotStatus != RewardChainSlotStatus::Unlocked) return RewardedSlotConfig::Perform(chain, controller);
  const engine::Ref ads = Drav::AdsManager::Instance();
  auto watched = [owner = engine::Ref<RewardChainController>(&controller), asked = chain] {
    RewardChainData* now = owner ? owner->FindActiveChain(asked.uniqueID) : nullptr;
    if (!now || now->currentSlotIndex != asked.currentSlotIndex || now->currentSlotStatus != asked.currentSlotStatus)
      return;
    now->currentSlotStatus = RewardChainSlotStatus::ReadyToClaim;
    owner->ApplyChainChanges(*now, true);
  };
  ads->Rewarded.Show("chain_reward_" + chain.uniqueID, {}, {}, watched);
}
SlotProgressData RewardChainSlotRewardADConfig::GetProgress(const RewardChainData& chain, const RewardChainController&,
                                                            int slotIndex) const {
  SlotViewType view = GetViewVisualData(chain, slotIndex).type;
  return AllOrNothing(view == SlotViewType::Completed || view == SlotViewType::ReadyToClaim);
}

bool RewardChainSlotQuestConfig::TryCreateQuest(RewardChainController& controller) const {
  if (controller.QuestController()->FindAnyQuestInstance(QuestConfig())) return false;
  controller.QuestController()->CreateQuest(QuestConfig(), RewardChainController::QUESTS_SOURCE, true);
  return true;
}
bool RewardChainSlotQuestConfig::TryUnlock(RewardChainData& chain, RewardChainController& controller) const {
  bool changed = ChangeStatus(chain, RewardChainSlotStatus::Unlocked);
  return TryCreateQuest(controller) || changed;
}
bool RewardChainSlotQuestConfig::Validate(RewardChainData& chain, RewardChainController& controller) const {
  if (TryCreateQuest(controller)) return true;
  return controller.QuestController()->FindAnyQuestInstance(QuestConfig())->IsCompleted() &&
         ChangeStatus(chain, RewardChainSlotStatus::ReadyToClaim);
}
bool RewardChainSlotQuestConfig::OwnsQuest(const QuestInstance& quest) const {
  return _questConfig->UniqueID() == quest.UniqueID();
}
SlotProgressData RewardChainSlotQuestConfig::GetProgress(const RewardChainData& chain,
                                                         const RewardChainController& controller, int slotIndex) const {
  auto text = [this](engine::FormatValue value) {
    Utils::KiloFormatter thousands;
    return _stringFormatValues.FormatWithArgs({&value, 1}, &thousands);
  };
  const int target = _questConfig->TargetValue();
  SlotViewType view = GetViewVisualData(chain, slotIndex).type;
  if (view == SlotViewType::Completed) return {target, target, 1, text(target), text(target)};
  auto* quest =
      view == SlotViewType::Inactive ? nullptr : controller.QuestController()->FindSingleQuestInstance(QuestConfig());
  if (!quest) return {0, target, 0, "0", text(target)};
  return {quest->CurrentValue(), quest->TargetValue(), quest->Progress(), text(quest->CurrentValue()), text(target)};
}

RewardChainSlotConfig* RewardChainConfig::Slot(int index) const {
  return index >= 0 && index < int(_slots.size()) ? _slots[size_t(index)].get() : nullptr;
}
bool RewardChainConfig::UpdateActiveChain(RewardChainData& chain, RewardChainController& controller) const {
  RewardChainSlotConfig* slot = chain.completed ? nullptr : Slot(chain.currentSlotIndex);
  if (!slot) return false;
  if (chain.currentSlotStatus == RewardChainSlotStatus::Locked) return slot->TryUnlock(chain, controller);
  if (chain.currentSlotStatus == RewardChainSlotStatus::Unlocked) return slot->Validate(chain, controller);
  if (chain.currentSlotStatus != RewardChainSlotStatus::Claimed) return false;
  if (chain.currentSlotIndex + 1 == int(_slots.size())) {
    chain.completed = true;
  } else {
    ++chain.currentSlotIndex;
    chain.currentSlotStatus = RewardChainSlotStatus::Locked;
    UpdateActiveChain(chain, controller);
  }
  return true;
}
void RewardChainConfig::Perform(RewardChainData& chain, RewardChainController& controller) const {
  if (auto* slot = chain.completed ? nullptr : Slot(chain.currentSlotIndex)) slot->Perform(chain, controller);
}
std::vector<SlotProgressData> RewardChainConfig::GetAllProgress(const RewardChainData& chain,
                                                                const RewardChainController& controller) const {
  std::vector<SlotProgressData> all;
  for (int i = 0; i < int(_slots.size()); ++i) all.push_back(GetProgressForSlot(chain, controller, i));
  return all;
}
SlotProgressData RewardChainConfig::GetProgressForSlot(const RewardChainData& chain,
                                                       const RewardChainController& controller, int index) const {
  RewardChainSlotConfig* slot = Slot(index);
  return slot ? slot->GetProgress(chain, controller, index) : SlotProgressData{.targetValue = 1};
}

}  // namespace Kelto::RewardChainSystem
