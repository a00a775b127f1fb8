#include "quests/achievements/achievements_controller.h"

#include "foundation/helpers.h"

namespace Kelto::AchievementsSystem {

using namespace Kelto::QuestSystem;

DESCRIBE(AchievementConfig) {}
DESCRIBE(ListAchievementConfigs) { FIELD(_objects); }
DESCRIBE(AchievementData) {
  FIELD(uniqueID).As("id");
  FIELD(completed).As("c");
}
DESCRIBE_AS(AchievementsController::Data, "AchievementSaves") { FIELD(achievements).As("a"); }
DESCRIBE(AchievementsController) { FIELD(m_AchievementConfigs); }

void AchievementsController::Initialize() { InitializeAsync().Detach(); }

engine::Task<void> AchievementsController::InitializeAsync() {
  m_QuestController = co_await Drav::Ready<QuestController>();
  co_await engine::Delay(0.1, engine::Clock::Real);  // scenes wait for it, also while time stands
  m_AchievementConfigs->FillIfEmpty();
  m_QuestController->OnQuestUpdateStatus.Add(this, &AchievementsController::QuestStatusChanged);
  Data saved;
  if (m_Document.Load(saved)) m_Achievements = std::move(saved.achievements);
  m_IsInitialized = true;
  SynchronizeWithQuests();
  CheckReadyToClaim();
}

void AchievementsController::SaveData() {
  if (!m_IsInitialized) return engine::LogError("Error Save - Achievements Saves!!! Is not Inited!!!");
  m_Document.Save({m_Achievements});
}

const std::vector<engine::Ref<AchievementConfig>>& AchievementsController::AchievementConfigs() const {
  return m_AchievementConfigs->Objects();
}
AchievementConfig* AchievementsController::FindAchievementConfig(const std::string& uniqueID) const {
  return m_AchievementConfigs->Find(uniqueID);
}
AchievementData* AchievementsController::FindData(const std::string& uniqueID) {
  for (AchievementData& data : m_Achievements)
    if (data.uniqueID == uniqueID) return &data;
  return nullptr;
}
const AchievementData* AchievementsController::FindAchievementData(const std::string& uniqueID) const {
  return const_cast<AchievementsController*>(this)->FindData(uniqueID);
}

void AchievementsController::SynchronizeWithQuests() {
  bool changed = false;
  for (const auto& config : AchievementConfigs()) {
    AchievementData* data = FindData(config->UniqueID());
    SingleQuestInstance* quest = m_QuestController->FindSingleQuestInstance(config.get());
    if (quest && !data) {
      bool done = quest->Status() == QuestStatus::Completed;
      m_Achievements.push_back({config->UniqueID(), done, config});
      if (done) m_QuestController->RemoveQuest(config.get(), true);
      changed = true;
    } else if (!quest && !(data && data->completed)) {
      if (!m_QuestController->CreateQuest(static_cast<QuestConfig*>(config.get()), QUESTS_SOURCE, false)) continue;
      if (!data) m_Achievements.push_back({config->UniqueID(), false, config});
      changed = true;
    }
  }
  for (const auto& quest : m_QuestController->FindAllQuestsBySource(QUESTS_SOURCE)) {
    AchievementData* data = FindData(quest->UniqueID());
    if (data && !data->completed) continue;
    m_QuestController->RemoveQuest(quest->Config(), true);
    changed = true;
  }
  std::erase_if(m_Achievements, [this](AchievementData& data) {
    data.config = FindAchievementConfig(data.uniqueID);
    return !data.config;
  });
  if (!changed) return;
  m_QuestController->SaveData();
  SaveData();
  CheckReadyToClaim();
}

void AchievementsController::QuestStatusChanged(QuestInstance& instance) {
  AchievementData* data = FindData(instance.UniqueID());
  if (!data) return;
  if (instance.Status() == QuestStatus::Completed) {
    data->completed = true;
    m_QuestController->RemoveQuest(instance.Config(), true);
    SaveData();
  }
  OnUpdateAchievement(AchievementData(*data));
  CheckReadyToClaim();
}

void AchievementsController::CheckReadyToClaim() {
  bool ready = HasReadyToClaimAchievements(AchievementFilter::ReadyToClaim);
  if (ready == m_LastHasReadyState) return;
  m_LastHasReadyState = ready;
  OnHasReadyToClaimChanged(ready);
}

bool AchievementsController::IsAchievementMatchingFilter(const AchievementData& data, AchievementFilter filter) const {
  QuestInstance* quest = m_QuestController ? m_QuestController->FindSingleQuestInstance(data.uniqueID) : nullptr;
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
  for (const AchievementData& data : m_Achievements)
    if (IsAchievementMatchingFilter(data, filter)) found.push_back(data);
  return found;
}
bool AchievementsController::HasReadyToClaimAchievements(AchievementFilter filter) const {
  return IsAnyAchievementMatchingFilter(m_Achievements, filter);
}

}  // namespace Kelto::AchievementsSystem
