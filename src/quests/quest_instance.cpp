/*
 * Turns messages into progress. An instance begins from a config or from a saved record; Init then
 * attaches the controller and gives a saved one its config, without which PerformMessage does
 * nothing. A single quest compares or counts a message against its target, while a multi quest
 * passes it to its steps, opens the steps that come next and completes itself when the last is
 * done. What changed travels back up as a QuestUpdateResult. Once _status is Completed, no method
 * here takes it back.
 */
#include "quests/quest_instance.h"

#include <algorithm>
#include <limits>

#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

DESCRIBE(SavedQuest) {
  FIELD(uniqueID).As("id");
  FIELD(source).As("sc");
  FIELD(status).As("st");
  FIELD(activationTime).As("aT");
  FIELD(isRewardClaimed).As("rC");
  FIELD(currentValue).As("cV");
}
DESCRIBE(SavedMultiQuest) { FIELD(singleQuests).As("sQ"); }

QuestInstance::QuestInstance(QuestConfig& config, std::string source, bool autoActivate)
    : _uniqueID(config.UniqueID()),
      _source(std::move(source)),
      _status(autoActivate ? QuestStatus::Active : QuestStatus::Inactive),
      _config(&config) {}
QuestInstance::QuestInstance(const SavedQuest& saved)
    : _uniqueID(saved.uniqueID),
      _source(saved.source),
      _status(saved.status),
      _activationTime(saved.activationTime),
      _isRewardClaimed(saved.isRewardClaimed) {}

void QuestInstance::SaveTo(SavedQuest& saved) const {
  saved.uniqueID = _uniqueID;
  saved.source = _source;
  saved.status = _status;
  saved.activationTime = _activationTime;
  saved.isRewardClaimed = _isRewardClaimed;
}

// Worked out at each call: a completed quest with a reward reports CompletedWaitingReward until
// MarkRewardClaimed and Completed from then on. Code that needs the stored state must read
// _status.
QuestStatus QuestInstance::Status() const {
  bool waits = _status == QuestStatus::Completed && _config && _config->HasReward() && !_isRewardClaimed;
  return waits ? QuestStatus::CompletedWaitingReward : _status;
}
bool QuestInstance::CanClaimReward() const {
  return !_isRewardClaimed && _status == QuestStatus::Completed && _config && _config->HasReward();
}
SingleQuestConfig* QuestInstance::CurrentGoalConfig() {
  SingleQuestInstance* goal = CurrentGoalInstance();
  return goal ? goal->SingleConfig() : nullptr;
}
// A new quest has its config already, so just a loaded one is looked up by its saved id. A config
// of the other kind fails the cast in TrySetupConfig and gives false, like a missing one.
bool QuestInstance::Init(QuestController& controller) {
  _controller = &controller;
  return !IsNull() || TrySetupConfig(controller.FindQuestConfig(_uniqueID));
}
bool QuestInstance::TrySetStatus(QuestStatus newStatus) {
  if (_status == QuestStatus::Completed || _status == newStatus) return false;
  _status = newStatus;
  return true;
}

SavedQuest SingleQuestInstance::Save() const {
  SavedQuest saved;
  SaveTo(saved);
  saved.currentValue = _currentValue;
  return saved;
}

bool SingleQuestInstance::TrySetupConfig(QuestConfig* config) {
  auto* single = dynamic_cast<SingleQuestConfig*>(config);
  if (!single) return false;
  _config = single;
  _singleQuestConfig = single;
  // A goal of this type shows a momentary value, which means nothing in the next run.
  if (single->TargetType() == QuestTargetType::ValueUpdated && !IsCompleted()) _currentValue = 0;
  return true;
}

std::string SingleQuestInstance::GetFormattedProgressValue(int value) const {
  return _singleQuestConfig ? _singleQuestConfig->GetFormattedProgressValue(value) : "";
}

// A match has no count, so it is 0 or 1. Otherwise 30 of 40 gives 0.75, a negative count gives 0,
// and a target of 0 gives 0 without a division.
float SingleQuestInstance::Progress() const {
  if (!_singleQuestConfig) return 0;
  QuestTargetType type = _singleQuestConfig->TargetType();
  if (type == QuestTargetType::StringMatch || type == QuestTargetType::LocationMatch) return IsCompleted() ? 1 : 0;
  int target = TargetValue();
  return target > 0 ? std::clamp(float(_currentValue) / float(target), 0.f, 1.f) : 0;
}

void SingleQuestInstance::AddSupportedMessageTypes(std::set<QuestMessageType>& collector) const {
  if (_status == QuestStatus::Active && _singleQuestConfig)
    collector.insert(_singleQuestConfig->MessageRule().ReceivingType());
}

// Surplus is cut: 8 + 5 with a target of 10 stores 10 and completes the quest. The 64-bit
// parameter lets a sum beyond 32 bits arrive whole and be clamped: 2147483000 + 1000 becomes
// 2147483647 instead of overflowing.
QuestUpdateResult SingleQuestInstance::Count(int64_t value) {
  using Limits = std::numeric_limits<int32_t>;
  _currentValue = int(std::clamp<int64_t>(value, Limits::min(), Limits::max()));
  if (_currentValue < TargetValue()) return {.hasValueChange = true};
  _currentValue = TargetValue();
  _status = QuestStatus::Completed;
  return {.hasValueChange = true, .hasStatusChange = true};
}

QuestUpdateResult SingleQuestInstance::PerformMessage(const QuestMessage& message) {
  if (_status != QuestStatus::Active || !_singleQuestConfig) return {};
  if (TargetValue() > 0 && _currentValue >= TargetValue()) return Count(_currentValue);  // content lowered the target
  if (!_singleQuestConfig->IsMessageValid(message)) return {};
  const SingleQuestConfig& config = *_singleQuestConfig;
  bool reached = false;
  switch (config.TargetType()) {
    case QuestTargetType::ValueAccumulated: return Count(int64_t(_currentValue) + message.intValue);
    case QuestTargetType::ValueUpdated: return Count(message.intValue);
    case QuestTargetType::ValueMaximized:
      return _currentValue >= message.intValue ? QuestUpdateResult{} : Count(message.intValue);
    case QuestTargetType::StringMatch:
      reached = config.TargetString() == "Any" || config.TargetString() == message.stringValue;
      break;
    case QuestTargetType::LocationMatch:
      reached = message.locationID != QuestLocationID::None &&
                (config.TargetLocation() == QuestLocationID::Any || config.TargetLocation() == message.locationID);
      break;
  }
  if (reached) _status = QuestStatus::Completed;
  return {.hasValueChange = reached, .hasStatusChange = reached};
}

// Moves the count up, not down: at 3, with the other quest at 7, this one becomes 7; at 9 it
// stays. It needs _controller, so it has no effect before Init.
QuestUpdateResult SingleQuestInstance::TakeCountBefore() {
  const SingleQuestConfig* before = _singleQuestConfig ? _singleQuestConfig->CountedBefore() : nullptr;
  const SingleQuestInstance* longer = before && _controller ? _controller->FindSingleQuestInstance(before) : nullptr;
  const bool counts = longer && _status == QuestStatus::Active && longer->CurrentValue() > _currentValue;
  return counts ? Count(longer->CurrentValue()) : QuestUpdateResult{};
}

SavedMultiQuest MultiQuestInstance::Save() const {
  SavedMultiQuest saved;
  SaveTo(saved);
  for (const auto& quest : _singleQuests) saved.singleQuests.push_back(quest->Save());
  // Steps without a config today go back into the save, so the player can get them back if the
  // content does.
  saved.singleQuests.insert(saved.singleQuests.end(), _savedElsewhere.begin(), _savedElsewhere.end());
  return saved;
}

// Makes the steps of a new quest, or restores those of a saved one. It keeps the steps that it began with, in the order
// of today's content. If one of them no longer exists, the player keeps the others.
bool MultiQuestInstance::Init(QuestController& controller) {
  // Read before the base Init, which sets the config and so makes IsNull false.
  const bool isLoaded = IsNull();
  if (!QuestInstance::Init(controller)) return false;
  for (const auto& config : _multiQuestConfig->Quests()) {
    if (!config) continue;
    auto saved = std::ranges::find(_savedElsewhere, config->UniqueID(), &SavedQuest::uniqueID);
    // Saved A, B, C with today's C, A, D gives the steps C, A. D is skipped because the quest
    // began without it, and B remains in _savedElsewhere.
    if (isLoaded && saved == _savedElsewhere.end()) continue;
    auto quest = isLoaded ? std::make_shared<SingleQuestInstance>(*saved)
                          : std::make_shared<SingleQuestInstance>(*config, _source, true);
    // Save appends what remains in this list, so a step left here would be written twice.
    if (isLoaded) _savedElsewhere.erase(saved);
    quest->TrySetupConfig(config.get());
    quest->Init(controller);
    _singleQuests.push_back(std::move(quest));
  }
  // Comes after the steps' Init, since TakeCountBefore needs their controller, and before the
  // check below, since a taken count can complete a step.
  TrySetStatusSubQuests();
  const bool isDone = size_t(GetQuantityCompletedQuests()) == _singleQuests.size();
  if (isDone) _status = QuestStatus::Completed;  // also if the player's last open step no longer exists
  return !_singleQuests.empty();
}
bool MultiQuestInstance::TrySetupConfig(QuestConfig* config) {
  auto* multi = dynamic_cast<MultiQuestConfig*>(config);
  if (!multi) return false;
  _config = multi;
  _multiQuestConfig = multi;
  return true;
}

int MultiQuestInstance::GetQuantityCompletedQuests() const {
  return int(std::ranges::count_if(_singleQuests, [](const auto& quest) { return quest->IsCompleted(); }));
}
float MultiQuestInstance::Progress() const {
  return _singleQuests.empty() ? 0 : float(GetQuantityCompletedQuests()) / float(_singleQuests.size());
}
SingleQuestInstance* MultiQuestInstance::CurrentGoalInstance() {
  for (const auto& quest : _singleQuests)
    if (quest->Status() == QuestStatus::Active) return quest.get();
  return nullptr;
}
void MultiQuestInstance::AddSupportedMessageTypes(std::set<QuestMessageType>& collector) const {
  for (const auto& quest : _singleQuests) quest->AddSupportedMessageTypes(collector);
}

bool MultiQuestInstance::TrySetStatus(QuestStatus newStatus) {
  bool changed = QuestInstance::TrySetStatus(newStatus);
  TrySetStatusSubQuests();
  return changed;
}
// Steps form groups: one that isn't beside the previous step starts a new group, which opens if
// the group before was open and is all done. With the groups A B, C, D and just A done, B leaves
// areDone false, so C finds isOpen false, and the &= keeps D closed as well. Without IsSequential,
// the groups don't matter.
void MultiQuestInstance::TrySetStatusSubQuests(QuestUpdateResult* result) {
  const bool sequential = _multiQuestConfig && _multiQuestConfig->IsSequential();
  bool isOpen = true, areDone = true;  // about the current group of steps
  for (const auto& quest : _singleQuests) {
    if (!quest->SingleConfig() || !quest->SingleConfig()->IsBesidePrevious()) isOpen &= std::exchange(areDone, true);
    const bool active = _status != QuestStatus::Inactive && (!sequential || isOpen);
    quest->TrySetStatus(active ? QuestStatus::Active : QuestStatus::Inactive);
    // After TrySetStatus, because an inactive step takes no count, and before areDone, so that a
    // step completed here opens the next group in the same pass.
    QuestUpdateResult counted = quest->TakeCountBefore();
    if (result && counted.hasValueChange) result->subResults.push_back({quest, std::move(counted)});
    areDone &= quest->IsCompleted();
  }
}

QuestUpdateResult MultiQuestInstance::PerformMessage(const QuestMessage& message) {
  QuestUpdateResult result;
  if (_status != QuestStatus::Active || !_multiQuestConfig) return result;
  for (const auto& quest : _singleQuests) {
    // A step that this message opens is still inactive here, so the message doesn't count for it.
    if (_multiQuestConfig->IsSequential() && quest->Status() != QuestStatus::Active) continue;
    result.subResults.push_back({quest, quest->PerformMessage(message)});
  }
  // Before the flags are merged and completion is tested, because opened steps can take a count
  // and complete here, too.
  TrySetStatusSubQuests(&result);
  for (const QuestSubResult& part : result.subResults) {
    result.hasValueChange |= part.Result.hasValueChange;
    result.hasStatusChange |= part.Result.hasStatusChange;
  }
  if (size_t(GetQuantityCompletedQuests()) == _singleQuests.size()) {
    _status = QuestStatus::Completed;
    result.hasValueChange = result.hasStatusChange = true;
  }
  return result;
}

}  // namespace Kelto::QuestSystem
