/*
 * Keeps achievement records in step with the quests that carry their progress. Initialization
 * waits for the quest controller, loads the saved records and then matches configurations, records
 * and quests with each other. From then on quest status changes drive everything: a completed
 * quest is removed and its record marked, listeners are told, and the claimable state is worked
 * out again. Records are found by unique ID, which ties the three together.
 */
#include "quests/achievements/achievements_controller.h"

#include "foundation/helpers.h"

namespace Kelto::AchievementsSystem {

using namespace Kelto::QuestSystem;

DESCRIBE(AchievementConfig) {}
DESCRIBE(ListAchievementConfigs) { FIELD(_objects); }
// The configuration isn't described here, so a loaded record has only its ID and flag until
// SynchronizeWithQuests links it again.
DESCRIBE(AchievementData) {
  FIELD(uniqueID).As("id");
  FIELD(completed).As("c");
}
DESCRIBE_AS(AchievementsController::Data, "AchievementSaves") { FIELD(achievements).As("a"); }
DESCRIBE(AchievementsController) { FIELD(_achievementConfigs); }

void AchievementsController::Initialize() { InitializeAsync().Detach(); }

engine::Task<void> AchievementsController::InitializeAsync() {
  _questController = co_await Drav::Ready<QuestController>();
  // Waits in real time, because scenes wait for this also while the game is paused.
  co_await engine::Delay(0.1, engine::Clock::Real);
  _achievementConfigs->FillIfEmpty();
  _questController->OnQuestUpdateStatus.Add(this, &AchievementsController::QuestStatusChanged);
  Data saved;
  if (_document.Load(saved)) _achievements = std::move(saved.achievements);
  // Must be set before the synchronization, because SaveData refuses to write until then; that
  // also keeps an empty list from replacing saved records that haven't been loaded.
  _isInitialized = true;
  SynchronizeWithQuests();
  CheckReadyToClaim();
}

void AchievementsController::SaveData() {
  if (!_isInitialized) return engine::LogError("Error Save - Achievements Saves!!! Is not Inited!!!");
  _document.Save({_achievements});
}

const std::vector<engine::Ref<AchievementConfig>>& AchievementsController::AchievementConfigs() const {
  return _achievementConfigs->Objects();
}
AchievementConfig* AchievementsController::FindAchievementConfig(const std::string& uniqueID) const {
  return _achievementConfigs->Find(uniqueID);
}
// The pointer leads into _achievements and is good only until a record is added or erased.
AchievementData* AchievementsController::FindData(const std::string& uniqueID) {
  for (AchievementData& data : _achievements)
    if (data.uniqueID == uniqueID) return &data;
  return nullptr;
}
const AchievementData* AchievementsController::FindAchievementData(const std::string& uniqueID) const {
  return const_cast<AchievementsController*>(this)->FindData(uniqueID);
}

// Repairs each mismatch between the configurations, records and quests. A fresh configuration gets
// a quest and a record; a completed record without a quest is left as it is, so its reward can't
// be earned twice.
void AchievementsController::SynchronizeWithQuests() {
  bool changed = false;
  for (const auto& config : AchievementConfigs()) {
    AchievementData* data = FindData(config->UniqueID());
    SingleQuestInstance* quest = _questController->FindSingleQuestInstance(config.get());
    if (quest && !data) {
      // The quest exists but its record doesn't, so the record is rebuilt from the quest's status.
      // A quest that is already completed has nothing more to give and is removed.
      bool done = quest->Status() == QuestStatus::Completed;
      _achievements.push_back({config->UniqueID(), done, config});
      if (done) _questController->RemoveQuest(config.get(), true);
      changed = true;
    } else if (!quest && !(data && data->completed)) {
      // When no quest could be made, no record is added either, and the next synchronization tries
      // again.
      if (!_questController->CreateQuest(static_cast<QuestConfig*>(config.get()), QUESTS_SOURCE, false)) continue;
      if (!data) _achievements.push_back({config->UniqueID(), false, config});
      changed = true;
    }
  }
  // Removes quests from this source that have no record, or whose record says the reward was
  // taken.
  for (const auto& quest : _questController->FindAllQuestsBySource(QUESTS_SOURCE)) {
    AchievementData* data = FindData(quest->UniqueID());
    if (data && !data->completed) continue;
    _questController->RemoveQuest(quest->Config(), true);
    changed = true;
  }
  // Links each record to its configuration by ID and drops those whose configuration no longer
  // exists.
  std::erase_if(_achievements, [this](AchievementData& data) {
    data.config = FindAchievementConfig(data.uniqueID);
    return !data.config;
  });
  if (!changed) return;
  _questController->SaveData();
  SaveData();
  CheckReadyToClaim();
}

void AchievementsController::QuestStatusChanged(QuestInstance& instance) {
  AchievementData* data = FindData(instance.UniqueID());
  if (!data) return;
  // Completed means that the reward was taken. While it still waits to be claimed the status is
  // CompletedWaitingReward, and the quest stays.
  if (instance.Status() == QuestStatus::Completed) {
    data->completed = true;
    _questController->RemoveQuest(instance.Config(), true);
    SaveData();
  }
  // Listeners get a copy, so it stays whole even if one of them causes the records to change.
  OnUpdateAchievement(AchievementData(*data));
  CheckReadyToClaim();
}

// Reports only the change between none and some: a second claimable achievement raises no event,
// and neither does claiming one of two.
void AchievementsController::CheckReadyToClaim() {
  bool ready = HasReadyToClaimAchievements(AchievementFilter::ReadyToClaim);
  if (ready == _lastHasReadyState) return;
  _lastHasReadyState = ready;
  OnHasReadyToClaimChanged(ready);
}

bool AchievementsController::IsAchievementMatchingFilter(const AchievementData& data, AchievementFilter filter) const {
  // A living quest decides over the record. Without one, ReadyToClaim and InProgress can't match,
  // and Completed relies on the saved flag.
  QuestInstance* quest = _questController ? _questController->FindSingleQuestInstance(data.uniqueID) : nullptr;
  switch (filter) {
    case AchievementFilter::All: return true;
    case AchievementFilter::ReadyToClaim: return quest && quest->Status() == QuestStatus::CompletedWaitingReward;
    case AchievementFilter::InProgress: return quest && quest->Status() == QuestStatus::Active;
    case AchievementFilter::Completed: return quest ? quest->Status() == QuestStatus::Completed : data.completed;
  }
  return false;
}
std::vector<AchievementData> AchievementsController::FindAchievementDatasByFilter(AchievementFilter filter) const {
  std::vector<AchievementData> found;
  for (const AchievementData& data : _achievements)
    if (IsAchievementMatchingFilter(data, filter)) found.push_back(data);
  return found;
}
bool AchievementsController::HasReadyToClaimAchievements(AchievementFilter filter) const {
  return IsAnyAchievementMatchingFilter(_achievements, filter);
}

}  // namespace Kelto::AchievementsSystem
