/*
 * Leads each chain through its slots one at a time and keeps the progress in m_Data. A slot is
 * unlocked, becomes ready to claim and is then claimed, after which Advance moves to the next slot
 * or completes the chain. Finished quests, watched adverts and Perform drive these steps. Begin
 * has to run first, because it supplies the quest controller and the saved data. Changes are saved
 * and announced through OnUpdateChain, which the views follow.
 */
#include "economy/reward_chains/reward_chains.h"

#include <algorithm>

#include "economy/universal_reward.h"
#include "foundation/helpers.h"
#include "platform/ads_manager.h"
#include "platform/statwell.h"

namespace Kelto::RewardChainSystem {

using Drav::UniversalReward;
using Status = RewardChainSlotStatus;

DESCRIBE(RewardChainSlotConfig) {
  FIELDS(Type, Title, ReceivePanel, ShowOnlyFirstRewardThroughUniversal, Rewards);
  FIELD(QuestConfig).Optional();
}
DESCRIBE(RewardChainConfig) { FIELDS(UniqueID, Title, Description, Slots); }
DESCRIBE(ListRewardChainConfigs) { FIELDS(Datacards); }
DESCRIBE(RewardChainData) {
  // The short names are the keys of the save, so changing one would lose the progress stored under
  // it.
  FIELD(uniqueID).As("id");
  FIELD(currentSlotIndex).As("cSI");
  FIELD(currentSlotStatus).As("cSS");
  FIELD(completed).As("c");
}
DESCRIBE(RewardChainSaves) { FIELD(activeChains).As("aC"); }
DESCRIBE(RewardChainController) { FIELDS(_rewardChainConfigs); }

void RewardChainSlotConfig::GiveRewards() const {
  // Only logs: the loop then does nothing and Claim goes on, so a slot without rewards doesn't
  // block its chain.
  if (Rewards.empty()) engine::LogError("Error Give Rewards!!! Rewards is Null or Empty!!!");
  // With three rewards and the flag set, the first goes through UniversalReward and the other two
  // are given directly. Without the flag all three go through it.
  for (size_t i = 0; i < Rewards.size(); ++i)
    if (i > 0 && ShowOnlyFirstRewardThroughUniversal)
      Rewards[i].GiveOutReward();
    else
      UniversalReward::ShowReward(Rewards[i]);
}

// ---- Life ----

engine::Task<void> RewardChainController::Begin() {
  // UpdateStatus looks up and creates quests, so the quest controller must be ready before any
  // chain is updated.
  co_await Drav::Ready<QuestController>(LifeToken());
  _questController = engine::world.FindFirst<QuestController>();
  // Loading comes before TryStartChains; otherwise chains the player already has would be taken
  // for new ones.
  m_Saved.Load(m_Data);
  TryStartChains();
  UpdateActiveChains();
  // Runs after the update, when each chain stands on the slot whose quest must be kept.
  CleanupUnusedQuests();
  _questController->OnQuestUpdateStatus.Add(this, [this](QuestInstance& quest) {
    // Quests outside the current slots are ignored, so their progress causes no update or save
    // here.
    bool waited = std::ranges::any_of(m_Data.activeChains, [&](const RewardChainData& chain) {
      const RewardChainSlotConfig* slot = CurrentSlot(chain);
      return slot && slot->QuestConfig && slot->QuestConfig->UniqueID() == quest.UniqueID();
    });
    if (waited) UpdateActiveChains();
  });
  m_IsInitialized = true;
}

void RewardChainController::TryStartChains() {
  if (!_rewardChainConfigs) return;
  // Adds configured chains that the save doesn't have yet. Saved chains without a configuration
  // stay in the list, but CurrentSlot gives null for them and they don't move.
  for (auto& config : _rewardChainConfigs->Datacards)
    if (config && !FindActiveChain(*config)) m_Data.activeChains.push_back({config->UniqueID});
}
// Quests that no slot waits for any more.
void RewardChainController::CleanupUnusedQuests() {
  for (auto& quest : _questController->FindAllQuestsBySource(QUESTS_SOURCE)) {
    bool used = std::ranges::any_of(m_Data.activeChains, [&](const RewardChainData& chain) {
      const RewardChainSlotConfig* slot = CurrentSlot(chain);
      // A chain standing on slot 3 keeps the quest of that slot, while the quest of slot 1 is
      // removed. A completed chain has no current slot and so keeps none.
      return slot && chain.currentSlotStatus != Status::Claimed && slot->QuestConfig.get() == quest->Config();
    });
    if (!used) _questController->RemoveQuest(quest->Config(), true);
  }
}

const RewardChainData* RewardChainController::FindActiveChain(const RewardChainConfig& config) const {
  // The result points into the vector, so it is valid only until chains are added or loaded; fetch
  // it again instead of storing it.
  auto found = std::ranges::find(m_Data.activeChains, config.UniqueID, &RewardChainData::uniqueID);
  return found == m_Data.activeChains.end() ? nullptr : &*found;
}
RewardChainConfig* RewardChainController::FindChainConfig(const std::string& uniqueID) const {
  if (_rewardChainConfigs)
    for (auto& config : _rewardChainConfigs->Datacards)
      if (config && config->UniqueID == uniqueID) return config.get();
  return nullptr;
}
const RewardChainSlotConfig* RewardChainController::CurrentSlot(const RewardChainData& chain) const {
  // Null for a completed chain, a missing configuration or an index outside Slots, as when content
  // now has fewer slots than the save expects. Advance and Perform then do nothing.
  RewardChainConfig* config = chain.completed ? nullptr : FindChainConfig(chain.uniqueID);
  bool inside = config && chain.currentSlotIndex >= 0 && chain.currentSlotIndex < int(config->Slots.size());
  return inside ? &config->Slots[size_t(chain.currentSlotIndex)] : nullptr;
}

// ---- Going on ----

void RewardChainController::UpdateActiveChains() {
  bool changed = false;
  // Each chain takes at most one step per call. Listeners are told chain by chain, and one save
  // covers them all.
  for (RewardChainData& chain : m_Data.activeChains)
    if (Advance(chain)) {
      changed = true;
      OnUpdateChain(chain);
    }
  if (changed) SaveData();
}
void RewardChainController::Changed(RewardChainData& chain) {
  SaveData();
  OnUpdateChain(chain);
}

bool RewardChainController::Advance(RewardChainData& chain) {
  const RewardChainSlotConfig* slot = CurrentSlot(chain);
  if (!slot) return false;
  if (chain.currentSlotStatus != Status::Claimed) return UpdateStatus(chain, *slot);
  // The configuration exists here, since CurrentSlot found a slot in it. With three slots, a claim
  // at index 2 completes the chain, and the index stays at 2.
  if (chain.currentSlotIndex + 1 == int(FindChainConfig(chain.uniqueID)->Slots.size())) {
    chain.completed = true;
  } else {
    ++chain.currentSlotIndex;
    // Doesn't last: UpdateStatus turns it into Unlocked or ReadyToClaim within the same call.
    chain.currentSlotStatus = Status::Locked;
    UpdateStatus(chain, *CurrentSlot(chain));
  }
  return true;
}
bool RewardChainController::UpdateStatus(RewardChainData& chain, const RewardChainSlotConfig& slot) {
  Status before = chain.currentSlotStatus;
  // Keeps what was earned: a watched advert is recorded only in this status, and working it out
  // again would put the slot back to Unlocked.
  if (before == Status::ReadyToClaim) return false;
  chain.currentSlotStatus = slot.Type == SlotViewType::Free ? Status::ReadyToClaim : Status::Unlocked;
  if (slot.Type == SlotViewType::Quest) {
    QuestInstance* quest = _questController->FindAnyQuestInstance(slot.QuestConfig.get());
    // Reports a change even if the slot was already Unlocked, so a quest that had to be created
    // again is followed by a save and an event.
    if (!quest) return _questController->CreateQuest(slot.QuestConfig.get(), QUESTS_SOURCE, true), true;
    if (quest->IsCompleted()) chain.currentSlotStatus = Status::ReadyToClaim;
  }
  return chain.currentSlotStatus != before;
}

void RewardChainController::Perform(const RewardChainConfig& config) {
  auto found = std::ranges::find(m_Data.activeChains, config.UniqueID, &RewardChainData::uniqueID);
  const RewardChainSlotConfig* slot = found == m_Data.activeChains.end() ? nullptr : CurrentSlot(*found);
  if (!slot) return;
  // Beyond claiming, only an unlocked advert slot has something to do; an unfinished quest falls
  // through and returns.
  if (found->currentSlotStatus == Status::ReadyToClaim) return Claim(*found, *slot);
  if (found->currentSlotStatus != Status::Unlocked || slot->Type != SlotViewType::RewardAD) return;
  auto* ads = Drav::AdsManager::Instance();
  if (!ads) return;
  int index = found->currentSlotIndex;
  ads->Rewarded.Show("chain_reward_" + config.UniqueID, {}, {},
                     [self = engine::Ref<RewardChainController>(this), id = config.UniqueID, index] {
                       if (!self) return;
                       auto& chains = self->m_Data.activeChains;
                       auto chain = std::ranges::find(chains, id, &RewardChainData::uniqueID);
                       if (chain == chains.end() || chain->currentSlotIndex != index) return;
                       if (chain->currentSlotStatus != Status::Unlocked) return;
                       chain->currentSlotStatus = Status::ReadyToClaim;
                       self->Changed(*chain);
                     });
}
void RewardChainController::Claim(RewardChainData& chain, const RewardChainSlotConfig& slot) {
  // Sent before Advance moves the index, so the event names the claimed slot, counted from 1.
  Statwell::StatwellSender::SendEventParams(
      "chain_claim_reward", {{"Chain: " + chain.uniqueID + " - Slot:", std::to_string(chain.currentSlotIndex + 1)}});
  slot.GiveRewards();
  chain.currentSlotStatus = Status::Claimed;
  // Acts on the Claimed status set above and opens the next slot at once, so the save and event in
  // Changed already hold the new position. The slot reference stays valid, as it belongs to the
  // configuration.
  Advance(chain);
  Changed(chain);
}

// ---- For views ----

SlotViewType RewardChainController::GetViewType(const RewardChainConfig& config, const RewardChainData& chain,
                                                int slotIndex) {
  // With the chain at slot 1, slot 0 is Completed and slot 2 Inactive. A finished chain keeps its
  // last index with the status Claimed, so its last slot shows as Completed too.
  if (slotIndex < chain.currentSlotIndex) return SlotViewType::Completed;
  if (slotIndex > chain.currentSlotIndex) return SlotViewType::Inactive;
  if (chain.currentSlotStatus == Status::Claimed) return SlotViewType::Completed;
  return chain.currentSlotStatus == Status::ReadyToClaim ? SlotViewType::ReadyToClaim
                                                         : config.Slots[size_t(slotIndex)].Type;
}
SlotProgressData RewardChainController::GetProgressForSlot(const RewardChainConfig& config, int slotIndex) const {
  const RewardChainData* chain = FindActiveChain(config);
  if (!chain || slotIndex < 0 || slotIndex >= int(config.Slots.size())) return {};
  const RewardChainSlotConfig& slot = config.Slots[size_t(slotIndex)];
  SlotViewType view = GetViewType(config, *chain, slotIndex);
  bool done = view == SlotViewType::Completed || view == SlotViewType::ReadyToClaim;
  // Without a quest there is no count, so such a slot goes from "0" of "1" straight to "1" of "1".
  if (slot.Type != SlotViewType::Quest || !slot.QuestConfig) return {done ? 1.f : 0.f, done ? "1" : "0", "1"};
  auto* quest = _questController ? _questController->FindSingleQuestInstance(slot.QuestConfig.get()) : nullptr;
  // Cleanup may have removed the quest of a passed slot, so its target then comes from the
  // configuration.
  std::string target = quest ? quest->ProgressTargetValue() : std::to_string(slot.QuestConfig->TargetValue());
  // A finished slot shows the target on both sides without asking the quest for its progress.
  if (done) return {1, target, target};
  if (!quest || view == SlotViewType::Inactive) return {0, "0", target};
  return {quest->Progress(), quest->ProgressCurrentValue(), target};
}

}  // namespace Kelto::RewardChainSystem
