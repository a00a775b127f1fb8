#pragma once
// Chains of rewards: a gift, an advert, a quest. The player works on one slot at a time, and each opens the next. These
// are the assets with the rules of each kind of slot; RewardChainController keeps the player's progress.
#include "economy/reward.h"
#include "foundation/list_datacards.h"
#include "foundation/text_helper.h"
#include "quests/quest_controller.h"

namespace Kelto::RewardChainSystem {

using QuestSystem::QuestController;
using QuestSystem::QuestInstance;
using RewardSystem::Reward;
class RewardChainController;

enum class RewardChainSlotStatus : int32_t { Locked, Unlocked, ReadyToClaim, Claimed };
ENUM(RewardChainSlotStatus, Locked, Unlocked, ReadyToClaim, Claimed)
enum class RewardReceivePanel : int32_t { None, Tuning, Prize, GameModeSelect };  // where the player works on a slot
ENUM(RewardReceivePanel, None, Tuning, Prize, GameModeSelect)
enum class SlotViewType : int32_t { Inactive, ReadyToClaim, Completed, Free, RewardAD, Quest };
ENUM(SlotViewType, Inactive, ReadyToClaim, Completed, Free, RewardAD, Quest)

struct RewardChainData {
  CLASS(RewardChainData, void)
 public:
  std::string uniqueID;
  int32_t currentSlotIndex = 0;
  RewardChainSlotStatus currentSlotStatus = RewardChainSlotStatus::Locked;
  bool completed = false;
};

struct SlotProgressData {
  int currentValue = 0, targetValue = 0;
  float progress = 0;  // 0 to 1
  std::string stringCurrentValue, stringTargetValue;
};
struct SlotViewVisualData {
  SlotViewType type = SlotViewType::Inactive;
  std::string extraText;
};

class RewardChainSlotConfig : public engine::Asset {
  CLASS(RewardChainSlotConfig, engine::Asset)
 public:
  virtual engine::ui::Picture IconReward() const { return _iconReward; }
  std::string Title() const { return _title.ToString(); }
  std::string Description() const { return _description.ToString(); }
  virtual std::string DescriptionReward() const { return _descriptionReward.ToString(); }
  RewardReceivePanel ReceivePanel() const { return _receivePanel; }

  // These three are for the chain's current slot. True: something changed.
  virtual bool TryUnlock(RewardChainData& chain, RewardChainController& controller) const = 0;
  virtual bool Validate(RewardChainData& chain, RewardChainController& controller) const = 0;  // is its task done?
  virtual void Perform(RewardChainData& chain, RewardChainController& controller) const = 0;   // the player presses it
  virtual void GiveRewards() const = 0;
  virtual bool OwnsQuest(const QuestInstance&) const { return false; }
  virtual SlotProgressData GetProgress(const RewardChainData& chain, const RewardChainController& controller,
                                       int slotIndex) const = 0;
  virtual SlotViewVisualData GetViewVisualData(const RewardChainData& chain, int slotIndex) const = 0;

 private:
  engine::ui::Picture _iconReward;
  Utils::UniversalStringFormat _title{Utils::UniversalString()}, _description = _title, _descriptionReward = _title;
  RewardReceivePanel _receivePanel = RewardReceivePanel::None;
};

// Without a picture or a text of its own for what it pays, it shows those of its first reward.
class RewardedSlotConfig : public RewardChainSlotConfig {
  CLASS(RewardedSlotConfig, RewardChainSlotConfig)
 public:
  const Reward* FirstReward() const { return Rewards().empty() ? nullptr : &Rewards()[0]; }
  engine::ui::Picture IconReward() const override;
  std::string DescriptionReward() const override;
  bool Validate(RewardChainData&, RewardChainController&) const override { return false; }
  void Perform(RewardChainData& chain, RewardChainController& controller) const override;  // claims it when it is ready
  void GiveRewards() const override;
  SlotViewVisualData GetViewVisualData(const RewardChainData& chain, int slotIndex) const override;

 protected:
  virtual SlotViewType TaskViewType() const = 0;  // while the player works on it

 private:
  const std::vector<Reward>& Rewards() const { return IsOwned() ? _rewardsInstead : _rewards; }
  bool IsOwned() const;                               // the player owns the reward already, and gets another one
  bool _showOnlyFirstRewardThroughUniversal = false;  // the others are credited at once
  std::vector<Reward> _rewards, _rewardsInstead;
};

class RewardChainSlotFreeConfig : public RewardedSlotConfig {
  CLASS(RewardChainSlotFreeConfig, RewardedSlotConfig)
 public:
  bool TryUnlock(RewardChainData& chain, RewardChainController&) const override;
  SlotProgressData GetProgress(const RewardChainData& chain, const RewardChainController&,
                               int slotIndex) const override;

 protected:
  SlotViewType TaskViewType() const override { return SlotViewType::Free; }
};

class RewardChainSlotRewardADConfig : public RewardedSlotConfig {
  CLASS(RewardChainSlotRewardADConfig, RewardedSlotConfig)
 public:
  bool TryUnlock(RewardChainData& chain, RewardChainController&) const override;
  void Perform(RewardChainData& chain, RewardChainController& controller) const override;
  SlotProgressData GetProgress(const RewardChainData& chain, const RewardChainController&,
                               int slotIndex) const override;

 protected:
  SlotViewType TaskViewType() const override { return SlotViewType::RewardAD; }
};

class RewardChainSlotQuestConfig : public RewardedSlotConfig {
  CLASS(RewardChainSlotQuestConfig, RewardedSlotConfig)
 public:
  QuestSystem::SingleQuestConfig* QuestConfig() const { return _questConfig.get(); }
  bool TryUnlock(RewardChainData& chain, RewardChainController& controller) const override;
  bool Validate(RewardChainData& chain, RewardChainController& controller) const override;
  bool OwnsQuest(const QuestInstance& quest) const override;
  SlotProgressData GetProgress(const RewardChainData& chain, const RewardChainController& controller,
                               int slotIndex) const override;

 protected:
  SlotViewType TaskViewType() const override { return SlotViewType::Quest; }

 private:
  bool TryCreateQuest(RewardChainController& controller) const;  // false: it is there already
  engine::Ref<QuestSystem::SingleQuestConfig> _questConfig;
  Utils::UniversalString _stringFormatValues{"{0}"};
};

class RewardChainConfig : public engine::Asset {
  CLASS(RewardChainConfig, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }  // in saves too
  std::string Title() const { return _title.ToString(); }
  engine::ui::Picture Icon() const { return _icon; }
  const std::vector<engine::Ref<RewardChainSlotConfig>>& Slots() const { return _slots; }
  RewardChainSlotConfig* Slot(int index) const;  // none outside the chain

  bool UpdateActiveChain(RewardChainData& chain,
                         RewardChainController& controller) const;  // one step; true: it changed
  void Perform(RewardChainData& chain, RewardChainController& controller) const;
  std::vector<SlotProgressData> GetAllProgress(const RewardChainData& chain,
                                               const RewardChainController& controller) const;
  SlotProgressData GetProgressForSlot(const RewardChainData& chain, const RewardChainController& controller,
                                      int index) const;

 private:
  std::string _uniqueID;
  Utils::UniversalString _title;
  engine::ui::Picture _icon;
  std::vector<engine::Ref<RewardChainSlotConfig>> _slots;
};

class ListRewardChainConfigs : public engine::Asset, public Utils::ListDatacards<RewardChainConfig, std::string> {
  CLASS(ListRewardChainConfigs, engine::Asset)
 protected:
  bool Compare(const RewardChainConfig& config, const std::string& id) const override {
    return config.UniqueID() == id;
  }
};

}  // namespace Kelto::RewardChainSystem
