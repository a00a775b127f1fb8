/*
 * Shows and hides the places in the town that belong to quests, and passes the player's arrival
 * there on to the quest controllers. A place first waits for both controllers; then EndInit
 * subscribes it and reads the quest's state. Later quest events only prompt it to ask the
 * controller again and hand the answer to Activate, which switches objects, wiring and the map
 * mark. Disabling a place drops its subscriptions and its activation, so enabling it repeats the
 * reading. An entry point starts a quest through MapQuestController, while a trigger point sends
 * QuestController a message.
 */
#include "level/quests/map_quest_points.h"

#include <algorithm>

#include "economy/privileges.h"
#include "engine/text/localization.h"
#include "foundation/helpers.h"
#include "foundation/ui/toast.h"
#include "level/map/agents.h"
#include "level/map/routes.h"
#include "recipes/town.h"
#include "vehicle_sim/car_controller.h"

namespace Kelto::QuestSystem {

using Drav::Gameplay::Minimap::DynamicMinimapObject;
using Drav::Gameplay::Minimap::Navigation::MinimapNavigationControler;
using engine::LogError;

DESCRIBE(MapQuestWorldBase) { FIELDS(_objectsToActivate, _objectsToDeactivate, _onActivate, _onDeactivate); }
DESCRIBE(MapQuestEntryPoint) {
  FIELD(_mapQuestConfig);
  FIELD(_textQuestName).Optional();
  FIELD(_textReward).Optional();
  FIELD(_spriteRendererResizers).Optional();
}
DESCRIBE(QuestMinimapAutoNavigation) { FIELDS(_overrideColor, _overridedColor); }
DESCRIBE(MapQuestTriggerPoint) {
  FIELD(_quest);
  FIELD(_autoNavigation).Optional();
  FIELD(_textTarget).Optional();
  FIELD(_icon).Optional();
}
DESCRIBE(QuestWorldSign) { FIELDS(m_NearDistance, m_MostScale); }

static std::string NameAndPosition(const engine::SceneObject& place) {
  engine::Vec3 at = place.Position();
  return fmt::format("Name: {}; Position: ({}, {}, {})", place.Name, at.x, at.y, at.z);
}

// The ground height is added to the height the place already has: at y = 2 over ground of 15 it
// ends at 17. A second call would add the 15 again.
void PutOnGround(engine::SceneObject& place) {
  engine::Vec3 at = place.Position();
  at.y += engine::Ref(engine::world.FindFirst<engine::Town>())->Height(at);
  place.SetPosition(at);
}
void MapQuestWorldBase::OnCreate() {
  PutOnGround(Object());
  _minimapObject = Get<DynamicMinimapObject>();
}

engine::Task<void> MapQuestWorldBase::WaitForQuests() {
  _questController = co_await Drav::Ready<QuestController>();
  _mapQuestController = co_await Drav::Ready<MapQuestController>();
  _levelManager = Drav::EntryPoint::Get<Drav::LevelManager>();
  _inited = true;
  EndInit();
}

void MapQuestWorldBase::TrySubscribeEvents() {
  // OnEnable and EndInit both come here, and whichever comes last does the work. If the wait ends
  // while the place is switched off, nothing is subscribed until the next OnEnable.
  if (!_inited || _eventsSubscribed || !Object().Active()) return;
  _eventsSubscribed = true;
  SubscribeEvents();
}
void MapQuestWorldBase::TryUnsubscribeEvents() {
  if (!std::exchange(_eventsSubscribed, false)) return;
  if (_mapQuestController && _questController) UnsubscribeEvents();  // they may go first when the level ends
}

void MapQuestWorldBase::ObjectsSetActive(const std::vector<engine::Ref<engine::SceneObject>>& objects,
                                         bool active) const {
  for (size_t i = 0; i < objects.size(); ++i) {
    if (objects[i])
      objects[i]->SetActive(active);
    else
      LogError("Error Objects Set Active!!! Object ({}) is Null!!! {}", i, NameAndPosition(Object()));
  }
}

bool MapQuestWorldBase::Activate(bool activate) {
  // The first call after creation or OnDisable goes through even if nothing changed:
  // Activate(false) on a fresh place still switches off _objectsToDeactivate. The two lists are
  // separate, so an object that is to appear and vanish has to stand in both.
  if (!_inited || (activate == _activated && !_firstActivate)) return false;
  if (activate) {
    ObjectsSetActive(_objectsToActivate, true);
    _onActivate();
    if (_minimapObject) _minimapObject->TryRegister();
  } else {
    ObjectsSetActive(_objectsToDeactivate, false);
    _onDeactivate();
    if (_minimapObject) _minimapObject->TryUnregister();
  }
  _activated = activate;
  _firstActivate = false;
  return true;
}

// The mark may be changed while the place is off. It is registered here only if the place is
// activated, so a change of language can't bring a hidden place back onto the map.
void MapQuestWorldBase::UpdateMinimapObject(const QuestConfig& quest, const std::string& name) {
  if (!_minimapObject) return;
  _minimapObject->ChangeIcon(quest.IconMinimap(), false);
  _minimapObject->ChangeColor(quest.ColorMinimap(), false);
  _minimapObject->ChangeName(name, false);
  _minimapObject->TryAutoUpdate();
  if (_activated) _minimapObject->TryRegister();
}

// A place that was switched off as a whole takes its mark off the map, and looks at its quest anew when it is back.
void MapQuestWorldBase::OnDisable() {
  TryUnsubscribeEvents();
  if (_minimapObject) _minimapObject->TryUnregister();
  _activated = false;
  _firstActivate = true;
}

void MapQuestEntryPoint::OnEnable() {
  MapQuestWorldBase::OnEnable();
  UpdateEntryPoint();
}
void MapQuestEntryPoint::EndInit() {
  MapQuestWorldBase::EndInit();
  engine::localization.OnLanguageChanged.Add(this, &MapQuestEntryPoint::UpdateVisual);
  Drav::PrivilegeManager::OnPrivilegesChanged.Add(this, &MapQuestEntryPoint::UpdateVisual);
  // Comes before UpdateEntryPoint so that the mark has its icon, colour and name by the time
  // Activate registers it.
  UpdateVisual();
  UpdateEntryPoint();
}
void MapQuestEntryPoint::SubscribeEvents() {
  _mapQuestController->OnStartQuestEmpty.Add(this, &MapQuestEntryPoint::UpdateEntryPoint);
  _mapQuestController->OnEndQuestEmpty.Add(this, &MapQuestEntryPoint::UpdateEntryPoint);
  _mapQuestController->OnChangeQuestCooldownEmpty.Add(this, &MapQuestEntryPoint::UpdateEntryPoint);
  _mapQuestController->OnDataLoaded.Add(this, &MapQuestEntryPoint::UpdateEntryPoint);
}
void MapQuestEntryPoint::UnsubscribeEvents() {
  _mapQuestController->OnStartQuestEmpty.Remove(this, &MapQuestEntryPoint::UpdateEntryPoint);
  _mapQuestController->OnEndQuestEmpty.Remove(this, &MapQuestEntryPoint::UpdateEntryPoint);
  _mapQuestController->OnChangeQuestCooldownEmpty.Remove(this, &MapQuestEntryPoint::UpdateEntryPoint);
  _mapQuestController->OnDataLoaded.Remove(this, &MapQuestEntryPoint::UpdateEntryPoint);
}
// CanStartQuest is false for every quest while one is running, so a start at one entry point makes
// the others vanish too, through OnStartQuestEmpty.
void MapQuestEntryPoint::UpdateEntryPoint() {
  if (!_inited) return;
  const bool isOffered = _mapQuestController->CanStartQuest(_mapQuestConfig.get());
  Activate(isOffered);
  engine::Ref(Get<engine::Collider>())->SetEnabled(isOffered);  // a player who already stands in it is asked, too
}
void MapQuestEntryPoint::UpdateVisual() {
  const QuestConfig* quest = Quest();
  UpdateMinimapObject(*quest, quest->Name());
  if (_textQuestName) _textQuestName->Show(quest->Name());
  // A quest with rivals can't be started in multiplayer, so there a notice replaces the reward.
  // The place itself stays visible, as CanStartQuest doesn't look at StartsHere.
  if (_textReward)
    _textReward->Show(_mapQuestConfig->StartsHere() ? quest->GetRewardText(true) : engine::Translate("garage_alone"));
  if (_spriteRendererResizers) {
    _spriteRendererResizers->Show(quest->IconWorld());
    _spriteRendererResizers->SetColor(engine::ui::Tint(quest->ColorWorld()));
  }
}

bool MapQuestEntryPoint::TryStartQuest() {
  return _inited && _mapQuestController->TryStartQuest(_mapQuestConfig.get());
}
// The offer is checked again, as it may have changed since the collider was switched on. A vehicle
// that can't drift only brings up a toast; the interaction goes on.
bool MapQuestEntryPoint::PrepareInteraction(engine::Collider&) {
  if (!_inited || !_mapQuestController->CanStartQuest(_mapQuestConfig.get())) return false;
  const auto& goals = _mapQuestConfig->MultiQuest()->Quests();
  const bool wantsDrifts = std::ranges::any_of(goals, [](const auto& goal) { return goal->WantsDrifts(); });
  if (wantsDrifts && !_levelManager->SelectedVehicle->CarController->CanUsePhysicsDrift())
    Drav::Toast::Show(Quest()->Name(), engine::Translate("quest_needs_drift"), 5.f);
  return true;
}
Kelto::InteractionSystem::InteractionData MapQuestEntryPoint::Interact(engine::Collider&, bool success) {
  return {.successInteract = success && TryStartQuest(), .endInteraction = true};
}
Kelto::InteractionSystem::InteractionOptionalViewData MapQuestEntryPoint::GetOptionalInteractionViewData() {
  const QuestConfig* quest = Quest();
  return {.descriptionArgs = {quest->GetRewardText(true)}, .overrideTitle = quest->Name()};
}

void QuestMinimapAutoNavigation::SetDestination() {
  const engine::Ref routes = Drav::EntryPoint::Get<MinimapNavigationControler>();
  // One id serves all the places, so the route can be cleared without knowing which of them laid
  // it.
  const char* id = MapQuestController::DESTINATION_UNIQUE_ID;
  if (_overrideColor)
    routes->SetDestination(id, Object().Position(), 1000, _overridedColor);
  else
    routes->SetDestination(id, Object().Position());
}

void MapQuestTriggerPoint::OnEnable() {
  MapQuestWorldBase::OnEnable();
  // Forgetting the route makes UpdateTriggerPoint lay it again if this place still leads.
  _leads = false;
  UpdateTriggerPoint();
}
void MapQuestTriggerPoint::EndInit() {
  if (!_autoNavigation) _autoNavigation = Get<QuestMinimapAutoNavigation>();
  engine::Ref(Get<engine::Collider>())->OnTriggerEnter.Add(this, &MapQuestTriggerPoint::TriggerEnter);
  if (!_quest->IsMessageValid(_quest->GetMessageForComplete()))
    engine::LogWarning("{}: driving here can't complete the quest {}", Object().Name, _quest->UniqueID());
  MapQuestWorldBase::EndInit();
  engine::localization.OnLanguageChanged.Add(this, &MapQuestTriggerPoint::UpdateVisual);
  UpdateVisual();
  UpdateTriggerPoint();
}
void MapQuestTriggerPoint::UpdateVisual() {
  if (_textTarget) _textTarget->Show(_quest->Target());
  if (_icon) _icon->Show(_quest->IconWorld());
  UpdateMinimapObject(*_quest, _quest->Target());
}
void MapQuestTriggerPoint::SubscribeEvents() {
  // Listens to the goal and to the job that holds it, since a step in the job can change which
  // goal leads. The casts give both pointers one type, which a braced list in a loop needs.
  // UnsubscribeEvents must name the same pairs.
  for (const QuestConfig* quest :
       {static_cast<const QuestConfig*>(_quest.get()), static_cast<const QuestConfig*>(_quest->UsedInMulti())}) {
    _questController->SubscribeQuestLifecycle(quest, this, &MapQuestTriggerPoint::QuestCame);
    _questController->SubscribeQuestUpdate(quest, this, &MapQuestTriggerPoint::QuestUpdated);
  }
}
void MapQuestTriggerPoint::UnsubscribeEvents() {
  for (const QuestConfig* quest :
       {static_cast<const QuestConfig*>(_quest.get()), static_cast<const QuestConfig*>(_quest->UsedInMulti())}) {
    _questController->UnsubscribeQuestLifecycle(quest, this, &MapQuestTriggerPoint::QuestCame);
    _questController->UnsubscribeQuestUpdate(quest, this, &MapQuestTriggerPoint::QuestUpdated);
  }
}
// If goals A and B of one job are both active, both places show, but the route goes to the one
// that CurrentGoalInstance returns, say A. Once that is B, B's next update finds leads true and
// _leads false, and lays its route. Further updates leave the route alone.
void MapQuestTriggerPoint::UpdateTriggerPoint() {
  if (!_inited) return;
  MultiQuestInstance* job = nullptr;
  QuestInstance* instance = _questController->FindAnyQuestInstance(_quest.get(), &job);
  bool active = instance && instance->Status() == QuestStatus::Active;
  Activate(active);
  engine::Ref(Get<engine::Collider>())->SetEnabled(active);  // a player who already stands in it has reached it
  // Where several places are open at once, the route leads to the one that the player reads about.
  bool leads = active && (!job || job->CurrentGoalInstance() == instance);
  if (leads && !_leads && _autoNavigation) _autoNavigation->SetDestination();
  _leads = leads;
}
void MapQuestTriggerPoint::TriggerEnter(engine::Collider& other) {
  if (!_levelManager->IsPlayerVehicle(&other)) return;
  // The next goal may be reached anywhere, and lay no line of its own.
  if (_leads)
    engine::Ref(Drav::EntryPoint::Get<MinimapNavigationControler>())
        ->ClearDestination(MapQuestController::DESTINATION_UNIQUE_ID);
  // Sent after the clearing: if the message opens the next goal at once, its place lays a route
  // under the same id, and clearing later would wipe that out.
  _questController->SendMessage(_quest->GetMessageForComplete());
}

void QuestWorldSign::OnLateUpdate() {
  engine::Camera* camera = engine::Camera::Main();
  if (!camera) return;
  engine::Vec3 away = Object().Position() - camera->Object().Position();
  float distance = Length(away);
  if (distance < 0.1f) return;
  Object().SetRotation(engine::Quat::Look(away));
  // With the defaults of 22 and 6 the sign has scale 1 up to 22 metres, 2 at 44, and stays at 6
  // from 132 on. m_MostScale must not be below 1, as clamp needs ordered bounds.
  Object().SetLocalScale(engine::Vec3::One * std::clamp(distance / m_NearDistance, 1.f, m_MostScale));
}

}  // namespace Kelto::QuestSystem
