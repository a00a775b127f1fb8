/*
 * Works out what quest configs give and want: the reward after multipliers and its text, the
 * message that would reach a goal, and the text of a progress value. The blocks at the top list
 * the described fields. A loaded multi quest links its parts back to itself, and QuestController
 * relies on that link to refuse such parts as quests of their own.
 */
#include "quests/quest_configs.h"

#include "economy/privileges.h"
#include "quests/quest_view.h"

namespace Kelto::QuestSystem {

using Kelto::Utils::TextLocalizePresets;

DESCRIBE(QuestConfig) {
  FIELDS(_uniqueID, _priority, _icon, _iconWorld, _iconMinimap, _color, _colorWorld, _colorMinimap);
  FIELD(_overrideQuestViewUI).Optional();
  FIELDS(_name, _description, _isVisibleInHUD, _hasReward, _claimAsUniversal, _autoClaimReward, _rewardType,
         _valueReward);
  FIELD(_comment).Optional();
  FIELD(_briefing).Optional();
  FIELD(_farewell).Optional();
}
DESCRIBE(SingleQuestConfig) {
  FIELD(_usedInMulti).Optional();
  FIELDS(_target, _messageRule, _targetType, _targetValue, _targetString, _targetLocation, _formatValue,
         _besidePrevious);
  FIELD(_countedBefore).Optional();
}
DESCRIBE(MultiQuestConfig) { FIELDS(_progressUseGoalQuest, _displayQuestsSeparately, _isSequential, _quests); }
DESCRIBE(QuestAdditionalDataConfig) { FIELDS(_iconSoftCurrency, _iconHardCurrency); }
DESCRIBE(ListSingleQuestConfigs) { FIELD(_objects); }
DESCRIBE(ListMultiQuestConfigs) { FIELD(_objects); }

int QuestConfig::GetFinalReward() const {
  // Without a reward the result is 0 whatever _valueReward holds, and GetRewardText then makes a
  // text for 0.
  if (!_hasReward) return 0;
  switch (_rewardType) {
    case QuestRewardType::Soft: return Drav::PrivilegePremiumHelper::GetMultipliedSoft(_valueReward);
    case QuestRewardType::Hard: return Drav::PrivilegePremiumHelper::GetMultipliedHard(_valueReward);
  }
  return _valueReward;
}

std::string QuestConfig::GetRewardText(bool needSpace) const {
  std::string_view currency = engine::EnumText(_rewardType);
  return needSpace ? TextLocalizePresets::GetCurrencyValueText(GetFinalReward(), currency)
                   : TextLocalizePresets::GetCurrencyValueTextWithoutSpace(GetFinalReward(), currency);
}

QuestMessage SingleQuestConfig::GetMessageForComplete() const {
  // The message begins with the rule's type and parameters, and the target is put on top. A goal
  // that accumulates to 5 gets the whole 5 in one message.
  QuestMessage message(_messageRule.ReceivingType(), _messageRule.GetMessageParameters());
  switch (_targetType) {
    case QuestTargetType::ValueAccumulated:
    case QuestTargetType::ValueUpdated: message.intValue = _targetValue; break;
    case QuestTargetType::LocationMatch: message.locationID = _targetLocation; break;
    case QuestTargetType::StringMatch: message.stringValue = _targetString; break;
    case QuestTargetType::ValueMaximized: break;
  }
  return message;
}

std::string SingleQuestConfig::GetFormattedProgressValue(int value) const {
  // Goals matched by a name or a place have no count to show, so their text is empty.
  switch (_targetType) {
    case QuestTargetType::StringMatch:
    case QuestTargetType::LocationMatch: return {};
    case QuestTargetType::ValueAccumulated:
    case QuestTargetType::ValueUpdated:
    case QuestTargetType::ValueMaximized: {
      Kelto::Utils::KiloFormatter kilo;
      engine::FormatValue argument(value);
      return _formatValue.FormatWithArgs({&argument, 1}, &kilo);
    }
  }
  return "ERROR";
}

void MultiQuestConfig::OnLoaded() {
  // Empty entries are skipped. A quest listed in two multi quests keeps the link to the one loaded
  // last, because SetUsedInMulti overwrites it.
  for (const auto& quest : _quests)
    if (quest) quest->SetUsedInMulti(*this);
}

engine::ui::Picture QuestAdditionalDataConfig::GetIconReward(QuestRewardType type) const {
  switch (type) {
    case QuestRewardType::Soft: return _iconSoftCurrency;
    case QuestRewardType::Hard: return _iconHardCurrency;
  }
  return {};
}

}  // namespace Kelto::QuestSystem
