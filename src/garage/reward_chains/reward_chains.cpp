#include "garage/reward_chains/reward_chains.h"

#include <algorithm>

#include "economy/shop/shop_manager.h"
#include "platform/statwell.h"

namespace Kelto::RewardChainSystem {

DESCRIBE(RewardChainSaves) { FIELD(activeChains).As("aC"); }
DESCRIBE(RewardChainController) { FIELDS(_rewardChainConfigs); }

engine::Task<void> RewardChainController::Begin() {
  co_await Drav::Ready<ShopSystem::ShopManager>();
  _questController = co_await Drav::Ready<QuestSystem::QuestController>();
  _saved.Load(_data);
  TryStartChains();
  UpdateActiveChains();
  CleanupUnusedQuests();
  _questController->OnQuestUpdateStatus.Add(this, [this](QuestInstance& quest) {
    if (IsWaitedFor(quest)) UpdateActiveChains();
  });
  _isInitialized = true;
}
void RewardChainController::TryStartChains() {
  _rewardChainConfigs->ForEach([this](const RewardChainConfig& config) {
    if (!FindActiveChain(config)) _data.activeChains.push_back({config.UniqueID()});
  });
}
void RewardChainController::CleanupUnusedQuests() {
  for (auto& quest : _questController->FindAllQuestsBySource(QUESTS_SOURCE))
    if (!IsWaitedFor(*quest)) _questController->RemoveQuest(quest->Config(), true);
}
bool RewardChainController::IsWaitedFor(const QuestInstance& quest) const {
  return std::ranges::any_of(_data.activeChains, [&](const RewardChainData& chain) {
    RewardChainConfig* config = chain.completed ? nullptr : FindChainConfig(chain.uniqueID);
    RewardChainSlotConfig* slot = config ? config->Slot(chain.currentSlotIndex) : nullptr;
    return slot && chain.currentSlotStatus != RewardChainSlotStatus::Claimed && slot->OwnsQuest(quest);
  });
}

RewardChainData* RewardChainController::FindActiveChain(const std::string& uniqueID) {
  auto found = std::ranges::find(_data.activeChains, uniqueID, &RewardChainData::uniqueID);
  return found == _data.activeChains.end() ? nullptr : &*found;
}
RewardChainConfig* RewardChainController::FindChainConfig(const std::string& uniqueID) const {
  return _rewardChainConfigs->Find(uniqueID);
}

void RewardChainController::UpdateActiveChains() {
  bool changed = false;
  for (RewardChainData& chain : _data.activeChains) changed |= UpdateActiveChain(chain, false);
  if (changed) SaveData();
}
bool RewardChainController::UpdateActiveChain(const RewardChainConfig& config) {
  RewardChainData* chain = FindActiveChain(config);
  return chain && UpdateActiveChain(*chain);
}
bool RewardChainController::UpdateActiveChain(RewardChainData& chain, bool needSave) {
  RewardChainConfig* config = FindChainConfig(chain.uniqueID);
  if (!config || !config->UpdateActiveChain(chain, *this)) return false;
  ApplyChainChanges(chain, needSave);
  return true;
}
void RewardChainController::ApplyChainChanges(const RewardChainData& chain, bool needSave) {
  if (needSave) SaveData();
  OnUpdateChain(chain);
}
void RewardChainController::Perform(const RewardChainConfig& config) {
  if (RewardChainData* chain = FindActiveChain(config)) config.Perform(*chain, *this);
}
void RewardChainController::InvokeChainSlotClaimReward(const RewardChainData& chain) const {
  Statwell::StatwellSender::SendEventParams(
      "chain_claim_reward", {{"Chain: " + chain.uniqueID + " - Slot:", std::to_string(chain.currentSlotIndex + 1)}});
}

std::vector<SlotProgressData> RewardChainController::GetAllProgress(const RewardChainConfig& config) {
  RewardChainData* chain = FindActiveChain(config);
  return chain ? config.GetAllProgress(*chain, *this) : std::vector<SlotProgressData>();
}
SlotProgressData RewardChainController::GetProgressForSlot(const RewardChainConfig& config, int slotIndex) {
  RewardChainData* chain = FindActiveChain(config);
  return chain ? config.GetProgressForSlot(*chain, *this, slotIndex) : SlotProgressData();
}

}  // namespace Kelto::RewardChainSystem
