/*
 * Keeps the fixed description of reward chains apart from the player's progress through them. A
 * config asset lists the slots in order, a small saved record holds the index and status of the
 * slot the player is at, and the two share the chain's ID. Screens ask the controller for slot
 * views and progress, hand the player's action to Perform and hear of changes through
 * OnUpdateChain. Initialize only starts the work, so check IsInitialized before relying on the
 * chains.
 */
#pragma once
// Rows of rewards that the player works through one at a time: a gift, a quest, an advert. Each opens the next.
#include "app/entry_point.h"
#include "data/saved_document.h"
#include "economy/reward.h"
#include "engine/ui/values.h"
#include "quests/quest_controller.h"

namespace Kelto::RewardChainSystem {

using QuestSystem::QuestController;
using QuestSystem::QuestInstance;
using RewardSystem::Reward;

enum class RewardChainSlotStatus : int32_t { Locked, Unlocked, ReadyToClaim, Claimed };
// Repeats the enumerators by hand, so a new status has to be added to both lists.
ENUM(RewardChainSlotStatus, Locked, Unlocked, ReadyToClaim, Claimed)
enum class RewardReceivePanel : int32_t { None, Tuning, Prize, GameModeSelect };  // where the player works on a slot
ENUM(RewardReceivePanel, None, Tuning, Prize, GameModeSelect)
enum class SlotViewType : int32_t { Inactive, ReadyToClaim, Completed, Free, RewardAD, Quest };
// Serves two purposes: a config uses the last three values to say what a slot takes, while
// GetViewType answers with how the slot looks at the player's present progress.
ENUM(SlotViewType, Inactive, ReadyToClaim, Completed, Free, RewardAD, Quest)

struct RewardChainSlotConfig {
  CLASS(RewardChainSlotConfig, void)
 public:
  SlotViewType Type = SlotViewType::Free;  // Free, RewardAD or Quest: what it takes
  engine::ui::Words Title;
  RewardReceivePanel ReceivePanel = RewardReceivePanel::None;
  engine::Ref<QuestSystem::SingleQuestConfig> QuestConfig;
  bool ShowOnlyFirstRewardThroughUniversal = false;  // the others are credited at once
  std::vector<Reward> Rewards;
  // Knows nothing of the player's progress, so it can't tell whether the slot was claimed already.
  // That is kept in RewardChainData.
  void GiveRewards() const;
};

class RewardChainConfig : public engine::Asset {
  CLASS(RewardChainConfig, engine::Asset)
 public:
  std::string UniqueID;  // in saves too
  engine::ui::Words Title, Description;
  // The order is part of the save format, because currentSlotIndex points into this list. With a
  // saved index of 2, a slot inserted at the front would put the player back on the slot that used
  // to be 1.
  std::vector<RewardChainSlotConfig> Slots;
};
class ListRewardChainConfigs : public engine::Asset {
  CLASS(ListRewardChainConfigs, engine::Asset)
 public:
  std::vector<engine::Ref<RewardChainConfig>> Datacards;
};

struct RewardChainData {
  CLASS(RewardChainData, void)
 public:
  std::string uniqueID;
  int32_t currentSlotIndex = 0;
  // Belongs to the slot at currentSlotIndex; the other slots have no status of their own in the
  // save.
  RewardChainSlotStatus currentSlotStatus = RewardChainSlotStatus::Locked;
  bool completed = false;
};
struct RewardChainSaves {
  CLASS(RewardChainSaves, void)
 public:
  // Adding or removing a chain can move the other records, so don't keep a pointer or reference to
  // one across such a change.
  std::vector<RewardChainData> activeChains;
};

struct SlotProgressData {
  float progress = 0;  // 0 to 1
  std::string stringCurrentValue, stringTargetValue;
};

class RewardChainController : public engine::Component, public Drav::IInitializable {
  CLASS(RewardChainController, engine::Component)
 public:
  // SAVE_KEY names the saved document, so progress stored under the old key isn't found after it
  // is changed.
  static constexpr const char *SAVE_KEY = "REWARD_CHAIN_SAVES", *QUESTS_SOURCE = "REWARD_CHAIN_CONTROLLER";
  engine::Event<const RewardChainData&> OnUpdateChain;

  // Detaches the task instead of waiting for it, so this can return before the controller is
  // ready.
  void Initialize() override { Begin().Detach(); }
  bool IsInitialized() const override { return m_IsInitialized; }

  void UpdateActiveChains();
  void Perform(const RewardChainConfig& config);  // claims the current slot, or begins what it takes
  const RewardChainData* FindActiveChain(const RewardChainConfig& config) const;
  RewardChainConfig* FindChainConfig(const std::string& uniqueID) const;
  SlotProgressData GetProgressForSlot(const RewardChainConfig& config, int slotIndex) const;
  static SlotViewType GetViewType(const RewardChainConfig& config, const RewardChainData& chain, int slotIndex);

 private:
  engine::Task<void> Begin();
  // The result lets a caller repeat the step until nothing changes any more.
  bool Advance(RewardChainData& chain);  // one step; true: it changed
  bool UpdateStatus(RewardChainData& chain, const RewardChainSlotConfig& slot);
  void Claim(RewardChainData& chain, const RewardChainSlotConfig& slot);
  void Changed(RewardChainData& chain);
  void TryStartChains();
  void CleanupUnusedQuests();
  // Writes the records of all chains together, not just the one that changed.
  void SaveData() const { m_Saved.Save(m_Data); }
  const RewardChainSlotConfig* CurrentSlot(const RewardChainData& chain) const;  // none when it is over

  engine::Ref<ListRewardChainConfigs> _rewardChainConfigs;
  engine::Ref<QuestController> _questController;
  RewardChainSaves m_Data;
  Drav::Data::SavedDocument<RewardChainSaves> m_Saved{SAVE_KEY, "Reward Chain Saves", engine::PlainFormat};
  bool m_IsInitialized = false;
};

}  // namespace Kelto::RewardChainSystem
