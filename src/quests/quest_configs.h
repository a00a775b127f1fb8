#pragma once
// Quests as designers write them: one counted goal, or several that belong together. They don't change while the game
// runs; the player's progress is in quest_instance.h.
#include "engine/scene/content.h"
#include "engine/ui/values.h"
#include "foundation/list_datacards.h"
#include "foundation/text_helper.h"
#include "quests/dialogues/dialogue.h"
#include "quests/quest_message.h"

namespace Kelto::QuestSystem {

using Kelto::Utils::UniversalString;
using Kelto::Utils::UniversalStringFormat;
class MultiQuestConfig;
class QuestViewUI;
class SingleQuestConfig;

enum class QuestType : int32_t { Single, Multi };
ENUM(QuestType, Single, Multi)
enum class QuestTargetType : int32_t {
  StringMatch,       // the message has the wanted name
  ValueAccumulated,  // amounts add up
  ValueUpdated,      // the last amount counts
  ValueMaximized,    // the highest amount counts
  LocationMatch,
};
ENUM(QuestTargetType, StringMatch, ValueAccumulated, ValueUpdated, ValueMaximized, LocationMatch)
enum class QuestRewardType : int32_t { Soft, Hard };
ENUM(QuestRewardType, Soft, Hard)

class QuestConfig : public engine::Asset {
  CLASS(QuestConfig, engine::Asset)
 public:
  virtual QuestType Type() const = 0;
  virtual bool ProgressUseGoalQuest() const { return true; }  // views show the present goal, not the whole quest

  const std::string& UniqueID() const { return _uniqueID; }
  int Priority() const { return _priority; }
  engine::ui::Picture Icon() const { return _icon; }
  engine::ui::Picture IconWorld() const { return _iconWorld ? _iconWorld : _icon; }
  engine::ui::Picture IconMinimap() const { return _iconMinimap ? _iconMinimap : _icon; }
  const engine::Color& Color() const { return _color; }
  const engine::Color& ColorWorld() const { return _colorWorld; }
  const engine::Color& ColorMinimap() const { return _colorMinimap; }
  QuestViewUI* OverrideQuestViewUI() const { return _overrideQuestViewUI.get(); }
  std::string Name() const { return _name ? _name->ToString() : ""; }
  std::string Description() const { return _description ? _description->ToString() : ""; }
  bool IsVisibleInHUD() const { return _isVisibleInHUD; }
  bool HasReward() const { return _hasReward; }
  bool ClaimAsUniversal() const { return _claimAsUniversal; }
  bool AutoClaimReward() const { return _autoClaimReward; }
  Kelto::DialogueSystem::DialoguePhraseConfig* Comment() const { return _comment.get(); }
  Kelto::DialogueSystem::DialogueConfig* Briefing() const { return _briefing.get(); }
  Kelto::DialogueSystem::DialogueConfig* Farewell() const { return _farewell.get(); }
  QuestRewardType RewardType() const { return _rewardType; }
  int GetFinalReward() const;  // with the player's present privileges
  int ValueReward() const { return GetFinalReward(); }
  int RewardWithoutPremium() const { return _valueReward; }
  std::string GetRewardText(bool needSpace) const;

 private:
  std::string _uniqueID;  // also used in saves
  int _priority = 0;
  engine::ui::Picture _icon, _iconWorld, _iconMinimap;
  engine::Color _color{1, 1, 1, 1}, _colorWorld{1, 1, 1, 1}, _colorMinimap{1, 1, 1, 1};
  engine::Ref<QuestViewUI> _overrideQuestViewUI;
  std::optional<UniversalStringFormat> _name, _description;
  bool _isVisibleInHUD = true, _hasReward = false;
  bool _claimAsUniversal = false;  // shown as a reward that the player takes, instead of being credited
  bool _autoClaimReward = false;
  QuestRewardType _rewardType = QuestRewardType::Soft;
  int _valueReward = 0;
  engine::Ref<Kelto::DialogueSystem::DialoguePhraseConfig> _comment;  // said to the player when he has finished this
  engine::Ref<Kelto::DialogueSystem::DialogueConfig> _briefing;       // the talk in which he got the job for it
  engine::Ref<Kelto::DialogueSystem::DialogueConfig> _farewell;       // a talk at his next stop after the pay
};

class SingleQuestConfig : public QuestConfig {
  CLASS(SingleQuestConfig, QuestConfig)
 public:
  QuestType Type() const override { return QuestType::Single; }
  MultiQuestConfig* UsedInMulti() const { return _usedInMulti.get(); }
  void SetUsedInMulti(MultiQuestConfig& owner) { _usedInMulti = owner; }
  bool IsPartOfMulti() const { return bool(_usedInMulti); }
  std::string Target() const { return _target ? _target->ToString() : ""; }
  const QuestMessageRule& MessageRule() const { return _messageRule; }
  QuestTargetType TargetType() const { return _targetType; }
  int TargetValue() const { return _targetValue; }
  const std::string& TargetString() const { return _targetString; }
  QuestLocationID TargetLocation() const { return _targetLocation; }

  bool IsMessageValid(const QuestMessage& message) const { return _messageRule.IsMessageValid(message); }
  QuestMessage GetMessageForComplete() const;  // for goals that are reached by driving to them
  std::string GetFormattedProgressValue(int value) const;
  bool IsBesidePrevious() const { return _besidePrevious; }
  bool WantsDrifts() const {
    return _messageRule.ReceivingType() == QuestMessageType::Drift ||
           _messageRule.ReceivingType() == QuestMessageType::DriftTotal;
  }
  const SingleQuestConfig* CountedBefore() const { return _countedBefore.get(); }

 private:
  engine::Ref<MultiQuestConfig> _usedInMulti;
  std::optional<UniversalStringFormat> _target;
  QuestMessageRule _messageRule;
  QuestTargetType _targetType{};
  int _targetValue = 0;
  std::string _targetString;
  QuestLocationID _targetLocation{};
  UniversalString _formatValue{"{0}"};
  bool _besidePrevious = false;  // in a sequence: starts together with the quest before it
  // A quest that began earlier to count the same things. Its count is taken over.
  engine::Ref<SingleQuestConfig> _countedBefore;
};

class MultiQuestConfig : public QuestConfig {
  CLASS(MultiQuestConfig, QuestConfig)
 public:
  QuestType Type() const override { return QuestType::Multi; }
  bool ProgressUseGoalQuest() const override { return _progressUseGoalQuest; }
  bool DisplayQuestsSeparately() const { return _displayQuestsSeparately; }
  bool IsSequential() const { return _isSequential; }  // one after another
  const std::vector<engine::Ref<SingleQuestConfig>>& Quests() const { return _quests; }

 protected:
  void OnLoaded() override;  // tells its quests that they belong to it

 private:
  bool _progressUseGoalQuest = false, _displayQuestsSeparately = false, _isSequential = false;
  std::vector<engine::Ref<SingleQuestConfig>> _quests;
};

class QuestAdditionalDataConfig : public engine::Asset {
  CLASS(QuestAdditionalDataConfig, engine::Asset)
 public:
  engine::ui::Picture IconSoftCurrency() const { return _iconSoftCurrency; }
  engine::ui::Picture IconHardCurrency() const { return _iconHardCurrency; }
  engine::ui::Picture GetIconReward(QuestRewardType type) const;

 private:
  engine::ui::Picture _iconSoftCurrency, _iconHardCurrency;
};

// A list that finds quests by their id. An empty list takes all quests of this kind from the content, except those
// without an id, which are only templates for others.
template <class T> class ListQuestConfigs : public Kelto::Utils::ListDatacards<T, std::string> {
 public:
  void FillIfEmpty() {
    if (!this->_objects.empty()) return;
    for (T* quest : engine::content.FindAll<T>())
      if (!quest->UniqueID().empty()) this->_objects.push_back(quest);
  }

 protected:
  bool Compare(const T& quest, const std::string& id) const override { return quest.UniqueID() == id; }
};
class ListSingleQuestConfigs : public engine::Asset, public ListQuestConfigs<SingleQuestConfig> {
  CLASS(ListSingleQuestConfigs, engine::Asset)
};
class ListMultiQuestConfigs : public engine::Asset, public ListQuestConfigs<MultiQuestConfig> {
  CLASS(ListMultiQuestConfigs, engine::Asset)
};

}  // namespace Kelto::QuestSystem
