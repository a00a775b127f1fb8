#include "level/events/target_smash_event.h"

#include "foundation/object_pool_system.h"
#include "level/events/event_manager.h"
#include "platform/bridge/remote_config.h"

namespace Drav::Multiplayer::Client::GameEvents {

TargetSmashEvent::TargetSmashEvent()
    : ClientBaseEvent(
          {Const::UNQUIE_ID_EVENT_TARGET_SMASH, "key_big_smash", "key_big_smash_description", ChVariant::Andy}) {}

engine::Task<void> TargetSmashEvent::InitializeAsync(EventManager& context) {
  m_PointPerFirstLevel = RemoteConfig::Get(Const::RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_FIRST_LEVEL,
                                           Const::RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_FIRST_LEVEL);
  m_PointPerSecondLevel = RemoteConfig::Get(Const::RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_SECOND_LEVEL,
                                            Const::RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_SECOND_LEVEL);
  m_PointPerThirdLevel = RemoteConfig::Get(Const::RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_THIRD_LEVEL,
                                           Const::RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_THIRD_LEVEL);
  m_ProtoformObstacle = LoadProtoform<TargetSmashEventObstacle>(Const::RESOURCE_NAME_TARGET_SMASH_EVENT_OBSTACLE);
  m_ProtoformEventTrigger = LoadProtoform<EventTrigger>(Const::RESOURCE_NAME_EVENT_TRIGGER);
  m_Poses = engine::content.Find<Common::GameEvents::EventPoseContainer>(Const::RESOURCE_NAME_TARGET_SMASH_EVENT_POSES);
  return ClientBaseEvent::InitializeAsync(context);
}

void TargetSmashEvent::StartEvent() {
  ClientBaseEvent::StartEvent();
  UpdateProps(Context->SyncHandler.Props);
  m_WhileActive +=
      Context->SyncHandler.OnPropsChanged.Add([this](const std::vector<EventProp>& props) { UpdateProps(props); });
}

void TargetSmashEvent::EndEvent() {
  ClientBaseEvent::EndEvent();
  for (auto& [id, target] : std::exchange(m_Targets, {})) {
    ReleaseMarks(target);
    target.Obstacle->Release();
    ObjectPoolSystem::Disable(target.Obstacle.get());
  }
}

int TargetSmashEvent::GetScoreByLevel(int index, int defaultScore) const {
  if (index < 0) return defaultScore;
  return index == 1 ? m_PointPerSecondLevel : index == 2 ? m_PointPerThirdLevel : m_PointPerFirstLevel;
}

void TargetSmashEvent::UpdateProps(const std::vector<EventProp>& propData) {
  if (propData.empty()) return;
  if (!m_ProtoformObstacle || !m_ProtoformEventTrigger || !m_Poses) return LogMissingContent();
  for (const EventProp& prop : propData) {
    const int id = prop.UniquePropId;
    if (!m_Targets.contains(id)) {
      std::optional<engine::Pose> pose = m_Poses->FindPose(id);
      if (!pose) continue;
      TargetSmashEventObstacle& obstacle = CreateObstacle(id, *pose);
      m_Targets[id] = {obstacle, CreateVisualOnlyTrigger(obstacle), &CreateMinimapAgent(*pose)};
    }
    m_Targets[id].Obstacle->UpdateState(prop);
  }
}

EventMinimapAgent& TargetSmashEvent::CreateMinimapAgent(const engine::Pose& pose) {
  return Context->GetMinimapAgent(true)
      .SetPose(pose)
      .SetName(engine::Translate("key_big_smash_prop_name"))
      .SetCollapseInList(true)
      .Show();
}

TargetSmashEventObstacle& TargetSmashEvent::CreateObstacle(int propId, const engine::Pose& pose) {
  auto& obstacle = ObjectPoolSystem::Instantiate(*m_ProtoformObstacle, &Context->Object());
  obstacle.Init(
      propId, [this](engine::Collider& other) { return IsPlayersCar(other); },
      [this](TargetSmashEventObstacle& broken, bool isLocalPlayer) { OnCollect(broken, isLocalPlayer); },
      [](TargetSmashEventObstacle& gone) { ObjectPoolSystem::Disable(&gone); });
  obstacle.SetScore(
      GetScoreByLevel(obstacle.IndexVariant, obstacle.GetDefaultScoreByIndexVariant(obstacle.IndexVariant)));
  obstacle.SetPose(pose);
  return obstacle;
}

EventTrigger& TargetSmashEvent::CreateVisualOnlyTrigger(const TargetSmashEventObstacle& obstacle) {
  return EventTrigger::Take(*m_ProtoformEventTrigger, Context->Object(), obstacle.Object().Position())
      .Initialize()
      .SetIgnoreContacts(true)
      .SetColor(Const::DEFAULT_TRIGGER_TARGET_COLOR)
      .SetTextTitle(engine::Translate("key_smash"))
      .SetTextDesc(PlusPoints(obstacle.Score));
}

void TargetSmashEvent::OnCollect(const TargetSmashEventObstacle& obstacle, bool isLocalPlayer) {
  if (isLocalPlayer) {
    SetPayload(EventClientDataFlags::AddScore, int32_t(obstacle.Score));
    SetPayload(EventClientDataFlags::DestroyProp, int32_t(obstacle.Id));
    TrySendPayload();
    ToastPoints("key_ad_removed", obstacle.Score);
  }
  ReleaseMarks(m_Targets[obstacle.Id]);
}

void TargetSmashEvent::ReleaseMarks(Target& target) {
  Context->ReleaseMinimapAgent(target.MinimapAgent);
  EventTrigger::GiveBack(target.VisualOnlyTrigger);
}

}  // namespace Drav::Multiplayer::Client::GameEvents
