#pragma once
// Advert boards stand about the town, each with a ring, its points, and a dot on the map. One that the player drives
// through breaks at once; the server hears of it afterwards.
#include "level/events/client_base_event.h"
#include "level/events/target_smash_event_obstacle.h"

namespace Drav::Multiplayer::Client::GameEvents {

class TargetSmashEvent final : public ClientBaseEvent {
 public:
  TargetSmashEvent();
  engine::Task<void> InitializeAsync(EventManager& context) override;
  void StartEvent() override;
  void EndEvent() override;

  int GetScoreByLevel(int index, int defaultScore) const;  // of a board with this look

 private:
  void UpdateProps(const std::vector<EventProp>& propData);
  EventMinimapAgent& CreateMinimapAgent(const engine::Pose& pose);
  TargetSmashEventObstacle& CreateObstacle(int propId, const engine::Pose& pose);
  EventTrigger& CreateVisualOnlyTrigger(const TargetSmashEventObstacle& obstacle);
  void OnCollect(const TargetSmashEventObstacle& obstacle, bool isLocalPlayer);

  struct Target {
    engine::Ref<TargetSmashEventObstacle> Obstacle;
    engine::Ref<EventTrigger> VisualOnlyTrigger;
    EventMinimapAgent* MinimapAgent = nullptr;
  };
  void ReleaseMarks(Target& target);

  engine::Ref<const TargetSmashEventObstacle> m_ProtoformObstacle;
  engine::Ref<const EventTrigger> m_ProtoformEventTrigger;
  engine::Ref<const Common::GameEvents::EventPoseContainer> m_Poses;
  int m_PointPerFirstLevel = 0, m_PointPerSecondLevel = 0, m_PointPerThirdLevel = 0;
  std::map<int, Target> m_Targets;  // by their ids, which are the numbers of their poses
};

}  // namespace Drav::Multiplayer::Client::GameEvents
