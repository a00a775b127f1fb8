#include "level/quests/quest_guide.h"

#include "level/level_manager.h"
#include "level/level_places.h"
#include "level/map/routes.h"
#include "level/quests/map_quest_points.h"

namespace Kelto::QuestSystem {

DESCRIBE(QuestGuide::Step) {
  FIELDS(goal, place);
  FIELD(job).Optional();
}
DESCRIBE(QuestGuide) { FIELDS(m_Steps, m_Color); }

static engine::SceneObject* FindJob(const engine::Vec3& from, const MapQuestConfig* wanted) {
  engine::SceneObject* nearest = nullptr;
  for (auto* job : engine::world.FindAll<MapQuestEntryPoint>()) {
    if (!job->IsActivated()) continue;
    if (job->Config() == wanted) return &job->Object();
    if (!nearest || Distance(job->Object().Position(), from) < Distance(nearest->Position(), from))
      nearest = &job->Object();
  }
  return nearest;
}

engine::SceneObject* QuestGuide::Target() const {
  auto* quests = engine::world.FindFirst<QuestController>();
  auto* jobs = engine::world.FindFirst<MapQuestController>();
  auto* level = Drav::EntryPoint::Get<Drav::LevelManager>();
  if (!quests || !jobs || !level || !level->SelectedVehicle) return nullptr;
  const MapQuestConfig* running = jobs->CurrentStartedQuest();
  for (const Step& step : m_Steps) {
    MultiQuestInstance* whole = nullptr;
    const QuestInstance* goal = quests->FindAnyQuestInstance(step.goal.get(), &whole);
    if (!goal || goal->Status() != QuestStatus::Active) continue;
    // A job comes before the story, and leads to what the player has to do now.
    if (running && (!whole || whole->Config() != running->MultiQuest() || whole->CurrentGoalInstance() != goal))
      continue;
    return step.place.empty() ? FindJob(level->SelectedVehicle->Object().Position(), step.job.get())
                              : Drav::Gameplay::LevelPlaces::Find(step.place);
  }
  return nullptr;
}

void QuestGuide::OnUpdate() {
  if ((m_NextLook -= engine::loop.Time.Delta) > 0) return;
  m_NextLook = 1;
  auto* routes = Drav::EntryPoint::Get<Drav::Gameplay::Minimap::Navigation::MinimapNavigationControler>();
  if (!routes) return;
  engine::SceneObject* target = Target();
  if (m_Shown != target) routes->ClearDestination(DESTINATION_UNIQUE_ID);
  m_Shown = target;
  if (target && !routes->HasDestination(DESTINATION_UNIQUE_ID) && routes->CanSetDestination(target->Position()))
    routes->SetDestination(DESTINATION_UNIQUE_ID, target->Position(), -1, m_Color);
}

}  // namespace Kelto::QuestSystem
