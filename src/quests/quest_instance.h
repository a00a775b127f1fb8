#pragma once
// The player's progress in a quest that he took. The controller owns the instances, feeds them messages and saves them.
#include <memory>
#include <set>

#include "quests/quest_configs.h"

namespace Kelto::QuestSystem {

class QuestController;
class SingleQuestInstance;

// These are bits, so that content can combine several. CompletedWaitingReward is only reported, never saved.
enum class QuestStatus : int32_t { Inactive = 1, Active = 2, CompletedWaitingReward = 4, Completed = 8 };
ENUM(QuestStatus, Inactive, Active, CompletedWaitingReward, Completed)

struct QuestSubResult;
struct QuestUpdateResult {  // the effect of one message
  bool hasValueChange = false, hasStatusChange = false;
  std::vector<QuestSubResult> subResults;  // the results of the inner quests that got the message
};
struct QuestSubResult {
  std::shared_ptr<SingleQuestInstance> Instance;
  QuestUpdateResult Result;
};

// The part of an instance that is saved.
struct SavedQuest {
  CLASS(SavedQuest, void)
 public:
  std::string uniqueID, source;
  QuestStatus status{};
  int64_t activationTime = 0;
  bool isRewardClaimed = false;
  int currentValue = 0;
};
struct SavedMultiQuest : SavedQuest {
  CLASS(SavedMultiQuest, SavedQuest)
 public:
  std::vector<SavedQuest> singleQuests;
};

class QuestInstance : public std::enable_shared_from_this<QuestInstance> {
 public:
  virtual ~QuestInstance() = default;
  const std::string& UniqueID() const { return _uniqueID; }
  const std::string& Source() const { return _source; }  // the system that created it
  bool EndsWhenCompleted = false;                        // the controller then claims its rewards and removes it
  QuestConfig* Config() const { return _config.get(); }
  QuestStatus Status() const;
  bool IsCompleted() const { return _status == QuestStatus::Completed; }
  bool IsRewardClaimed() const { return _isRewardClaimed; }

  virtual float Progress() const = 0;                    // 0 to 1
  virtual std::string ProgressCurrentValue() const = 0;  // "" if there is nothing to count
  virtual std::string ProgressTargetValue() const = 0;
  virtual SingleQuestInstance* CurrentGoalInstance() = 0;  // the goal that the player has to reach now
  SingleQuestConfig* CurrentGoalConfig();

  virtual bool Init(QuestController& controller);  // finds its configuration; false if that no longer exists
  virtual bool TrySetupConfig(QuestConfig* config) = 0;
  virtual QuestUpdateResult PerformMessage(const QuestMessage& message) = 0;
  virtual bool TrySetStatus(QuestStatus newStatus);  // Completed is final
  virtual bool CanClaimReward() const;
  virtual void MarkRewardClaimed() { _isRewardClaimed = true; }
  virtual bool IsNull() const { return !_config; }
  virtual void AddSupportedMessageTypes(std::set<QuestMessageType>& collector) const = 0;

 protected:
  QuestInstance(QuestConfig& config, std::string source, bool autoActivate);
  explicit QuestInstance(const SavedQuest& saved);
  void SaveTo(SavedQuest& saved) const;

  std::string _uniqueID, _source;
  QuestStatus _status = QuestStatus::Inactive;
  int64_t _activationTime = 0;
  bool _isRewardClaimed = false;
  QuestController* _controller = nullptr;
  engine::Ref<QuestConfig> _config;

 private:
  friend class QuestController;
  uint64_t _number = 0;  // rises along the controller's lists
};

class SingleQuestInstance final : public QuestInstance {
 public:
  SingleQuestInstance(SingleQuestConfig& config, std::string source, bool autoActivate)
      : QuestInstance(config, std::move(source), autoActivate), _singleQuestConfig(&config) {}
  explicit SingleQuestInstance(const SavedQuest& saved) : QuestInstance(saved), _currentValue(saved.currentValue) {}
  SavedQuest Save() const;

  SingleQuestConfig* SingleConfig() const { return _singleQuestConfig.get(); }
  int CurrentValue() const { return _currentValue; }
  int TargetValue() const { return _singleQuestConfig ? _singleQuestConfig->TargetValue() : 0; }
  std::string GetFormattedProgressValue(int value) const;

  float Progress() const override;
  std::string ProgressCurrentValue() const override { return GetFormattedProgressValue(_currentValue); }
  std::string ProgressTargetValue() const override { return GetFormattedProgressValue(TargetValue()); }
  SingleQuestInstance* CurrentGoalInstance() override { return this; }
  bool TrySetupConfig(QuestConfig* config) override;
  QuestUpdateResult PerformMessage(const QuestMessage& message) override;
  QuestUpdateResult TakeCountBefore();  // takes over the count of a quest that counts the same and began earlier
  bool IsNull() const override { return QuestInstance::IsNull() || !_singleQuestConfig; }
  void AddSupportedMessageTypes(std::set<QuestMessageType>& collector) const override;

 private:
  QuestUpdateResult Count(int64_t value);
  int _currentValue = 0;
  engine::Ref<SingleQuestConfig> _singleQuestConfig;
};

class MultiQuestInstance final : public QuestInstance {
 public:
  MultiQuestInstance(MultiQuestConfig& config, std::string source, bool autoActivate)
      : QuestInstance(config, std::move(source), autoActivate), _multiQuestConfig(&config) {}
  explicit MultiQuestInstance(const SavedMultiQuest& saved)
      : QuestInstance(saved), _savedElsewhere(saved.singleQuests) {}
  SavedMultiQuest Save() const;

  MultiQuestConfig* MultiConfig() const { return _multiQuestConfig.get(); }
  const std::vector<std::shared_ptr<SingleQuestInstance>>& SingleQuests() const { return _singleQuests; }
  int GetQuantityCompletedQuests() const;

  float Progress() const override;
  std::string ProgressCurrentValue() const override { return std::to_string(GetQuantityCompletedQuests()); }
  std::string ProgressTargetValue() const override { return std::to_string(_singleQuests.size()); }
  SingleQuestInstance* CurrentGoalInstance() override;
  bool Init(QuestController& controller) override;
  bool TrySetupConfig(QuestConfig* config) override;
  QuestUpdateResult PerformMessage(const QuestMessage& message) override;
  bool TrySetStatus(QuestStatus newStatus) override;
  bool IsNull() const override { return QuestInstance::IsNull() || !_multiQuestConfig; }
  void AddSupportedMessageTypes(std::set<QuestMessageType>& collector) const override;

 private:
  void TrySetStatusSubQuests(QuestUpdateResult* result = nullptr);
  std::vector<std::shared_ptr<SingleQuestInstance>> _singleQuests;  // from Init on
  std::vector<SavedQuest> _savedElsewhere;                          // saved steps that today's content doesn't have
  engine::Ref<MultiQuestConfig> _multiQuestConfig;
};

}  // namespace Kelto::QuestSystem
