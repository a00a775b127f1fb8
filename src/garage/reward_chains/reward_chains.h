#pragma once
// The player's progress in each chain of rewards. Starts the chains, follows their quests, and saves them.
#include "app/entry_point.h"
#include "data/saved_document.h"
#include "garage/reward_chains/chain_configs.h"

namespace Kelto::RewardChainSystem {

struct RewardChainSaves {
  CLASS(RewardChainSaves, void)
 public:
  std::vector<RewardChainData> activeChains;  // also of chains that content no longer has
};

class RewardChainController : public engine::Component, public Drav::IInitializable {
  CLASS(RewardChainController, engine::Component)
 public:
  static constexpr const char *SAVE_KEY = "REWARD_CHAIN_SAVES", *QUESTS_SOURCE = "REWARD_CHAIN_CONTROLLER";
  engine::Event<const RewardChainData&> OnUpdateChain;

  void Initialize() override { Begin().Detach(); }
  bool IsInitialized() const override { return _isInitialized; }
  QuestSystem::QuestController* QuestController() const { return _questController.get(); }

  // One step each. True: it changed.
  void UpdateActiveChains();
  bool UpdateActiveChain(const RewardChainConfig& config);
  bool UpdateActiveChain(RewardChainData& chain, bool needSave = true);
  void Perform(const RewardChainConfig& config);  // claims the current slot, or begins what it takes
  void ApplyChainChanges(const RewardChainData& chain, bool needSave);
  void InvokeChainSlotClaimReward(const RewardChainData& chain) const;

  std::vector<SlotProgressData> GetAllProgress(const RewardChainConfig& config);
  SlotProgressData GetProgressForSlot(const RewardChainConfig& config, int slotIndex);
  RewardChainData* FindActiveChain(const std::string& uniqueID);
  RewardChainData* FindActiveChain(const RewardChainConfig& config) { return FindActiveChain(config.UniqueID()); }
  RewardChainConfig* FindChainConfig(const std::string& uniqueID) const;

 private:
  engine::Task<void> Begin();
  void TryStartChains();
  void CleanupUnusedQuests();
  bool IsWaitedFor(const QuestInstance& quest) const;
  void SaveData() const { _saved.Save(_data); }

  engine::Ref<ListRewardChainConfigs> _rewardChainConfigs;
  engine::Ref<QuestSystem::QuestController> _questController;
  RewardChainSaves _data;
  Drav::Data::SavedDocument<RewardChainSaves> _saved{SAVE_KEY, "Reward Chain Saves", engine::PlainFormat};
  bool _isInitialized = false;
};

}  // namespace Kelto::RewardChainSystem
