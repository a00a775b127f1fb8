#include "level/quests/quest_guide.h"

#include <algorithm>

#include "data/player_data.h"
#include "level/level_manager.h"
#include "level/level_places.h"
#include "level/map/routes.h"
#include "level/quests/map_quest_points.h"
#include "level/stations.h"
#include "level/world/triggers.h"
#include "quests/goal_price.h"
#include "vehicle_sim/car_controller.h"

namespace Kelto::QuestSystem {

using Drav::Gameplay::LevelPlaces;
using Drav::Gameplay::Environment::Environment;
using Drav::Gameplay::Minimap::Navigation::MinimapNavigationControler;

DESCRIBE(QuestGuide::Step) { FIELDS(goal, place, around); }
DESCRIBE(QuestGuide) { FIELDS(m_Steps, m_Color); }

// Nobody is led to an express job whose speed his car won't reach, or to slides that it can't count.
static bool SuitsCar(const MapQuestConfig& job) {
  constexpr float reached = 0.57f;  // of the speed at which an engine gives up
  const Kiv::CarController& car = *Drav::EntryPoint::Get<Drav::LevelManager>()->SelectedVehicle->CarController;
  const float top = car.Engine().SpeedLimitKilometersPerHour * reached;
  return std::ranges::none_of(job.MultiQuest()->Quests(), [&](const auto& goal) {
    if (goal->WantsDrifts()) return !car.CanUsePhysicsDrift();
    return goal->MessageRule().ReceivingType() == QuestMessageType::MaxSpeed && float(goal->TargetValue()) > top;
  });
}

// The nearest that is on offer, or the one that is wanted. The way follows the streets, and on it another may come
// closer as the crow flies: without some loyalty to where it leads, the line would turn him back and forth.
static const engine::SceneObject* FindJob(const engine::Vec3& from, const std::string& wanted) {
  constexpr float loyalty = 100;  // metres
  const engine::Ref routes = Drav::EntryPoint::Get<MinimapNavigationControler>();
  const engine::Vec3* shown = routes->Destination(QuestGuide::DESTINATION_UNIQUE_ID);
  auto away = [&](const engine::SceneObject& ring) {
    return Distance(ring.Position(), from) - (shown && ring.Position() == *shown ? loyalty : 0);
  };
  const engine::SceneObject* nearest = nullptr;
  for (auto* job : engine::world.FindAll<MapQuestEntryPoint>()) {
    if (!job->IsActivated() || (wanted.empty() ? !SuitsCar(*job->Config()) : job->Config()->UniqueID() != wanted))
      continue;
    if (!nearest || away(job->Object()) < away(*nearest)) nearest = &job->Object();
  }
  return nearest;
}

bool QuestGuide::IsReachedAnywhere(QuestMessageType type) {
  using enum QuestMessageType;
  return type == Distance || type == MaxSpeed || type == Drift || type == DriftTotal || type == TookDamage ||
         type == PropKnockdown;
}

std::optional<engine::Vec3> QuestGuide::PlaceOf(const SingleQuestConfig& goal, const engine::Vec3& from) const {
  for (const Step& step : m_Steps)
    if (step.goal == &goal) return Distance(step.place, from) < step.around ? std::nullopt : std::optional(step.place);
  const engine::Ref level = Drav::EntryPoint::Get<Drav::LevelManager>();
  const engine::SceneObject* place = nullptr;
  switch (goal.MessageRule().ReceivingType()) {
    using enum QuestMessageType;
    case MapQuestCompleted: place = FindJob(from, goal.TargetString()); break;
    case EarnedSoft: place = FindJob(from, ""); break;
    case Refual: place = Drav::Gameplay::VehicleManagment::FuelStations::FindStation(*level->SelectedVehicle); break;
    case RepairCar: place = LevelPlaces::FindNearest("repair", from); break;
    case Lowrider:
    case LowriderTotal: place = LevelPlaces::FindNearest("lowrider", from); break;
    case SurviveOnDerby:
    case SurviveOnDerbyTotal: {  // anywhere in the yard; the test ground has none
      const auto& yard = engine::Ref(Drav::EntryPoint::Get<Environment>())->DerbyTrigger;
      if (yard && !yard->InDerby(&level->SelectedVehicle->Object())) place = LevelPlaces::FindNearest("derby", from);
      break;
    }
    case OwnsVehiclesTotal:  // leads to a job until he can pay; then nowhere, as no place in town sells cars
      if (!Drav::PlayerData::Money().EnoughValue(GoalPrice(goal))) place = FindJob(from, "");
      break;
    case UpgradeVehicleAnyStats:
      place = Drav::PlayerData::Money().EnoughValue(GoalPrice(goal)) ? LevelPlaces::FindNearest("garage", from)
                                                                     : FindJob(from, "");
      break;
    case InstalledAnyTuningOnVehicles: place = LevelPlaces::FindNearest("garage", from); break;
    default: break;
  }
  return place ? std::optional(place->Position()) : std::nullopt;
}

std::optional<engine::Vec3> QuestGuide::Target() const {
  const engine::Ref quests = engine::world.FindFirst<QuestController>();
  const engine::Ref level = Drav::EntryPoint::Get<Drav::LevelManager>();
  QuestInstance* shown = quests->FindQuestWithHighestPriority(true, true);
  const SingleQuestConfig* goal = shown ? shown->CurrentGoalConfig() : nullptr;
  if (!goal || !level->SelectedVehicle) return {};
  return PlaceOf(*goal, level->SelectedVehicle->Object().Position());
}

void QuestGuide::OnUpdate() {
  if ((m_NextLook -= engine::loop.Time.Delta) > 0) return;
  m_NextLook = 1;
  const engine::Ref routes = Drav::EntryPoint::Get<MinimapNavigationControler>();
  routes->KeepDestination(DESTINATION_UNIQUE_ID, Target(), -1, m_Color);
}

}  // namespace Kelto::QuestSystem
