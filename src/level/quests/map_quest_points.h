#pragma once
// Places in the town that belong to quests: where one is taken, and where its goals are. They are seen only while they
// matter.
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"
#include "level/interaction.h"
#include "level/level_manager.h"
#include "level/quests/map_quests.h"

namespace Drav::Gameplay::Minimap {
class DynamicMinimapObject;
}

namespace Kelto::QuestSystem {

void PutOnGround(engine::SceneObject& place);  // the place's height is measured from the ground

class MapQuestWorldBase : public engine::Component {
  CLASS(MapQuestWorldBase, engine::Component)
 public:
  bool IsActivated() const { return _activated; }

 protected:
  void OnCreate() override;  // stands on the ground
  void OnStart() override { WaitForQuests().Detach(); }
  void OnEnable() override { TrySubscribeEvents(); }
  void OnDisable() override;
  virtual void EndInit() { TrySubscribeEvents(); }
  virtual void SubscribeEvents() = 0;
  virtual void UnsubscribeEvents() = 0;
  virtual bool Activate(bool activate);  // false: it was so before
  void UpdateMinimapObject(const QuestConfig& quest, const std::string& name);
  void TrySubscribeEvents();
  void TryUnsubscribeEvents();

  bool _inited = false;
  engine::Ref<QuestController> _questController;
  engine::Ref<MapQuestController> _mapQuestController;
  engine::Ref<Drav::LevelManager> _levelManager;

 private:
  engine::Task<void> WaitForQuests();
  void ObjectsSetActive(const std::vector<engine::Ref<engine::SceneObject>>& objects, bool active) const;
  std::vector<engine::Ref<engine::SceneObject>> _objectsToActivate, _objectsToDeactivate;
  engine::Wiring _onActivate, _onDeactivate;
  engine::Ref<Drav::Gameplay::Minimap::DynamicMinimapObject> _minimapObject;  // its mark on the map, if any
  bool _eventsSubscribed = false, _activated = false, _firstActivate = true;
};

class MapQuestEntryPoint : public MapQuestWorldBase, public Kelto::InteractionSystem::IInteraction {
  CLASS(MapQuestEntryPoint, MapQuestWorldBase)
 public:
  bool TryStartQuest();
  MapQuestConfig* Config() const { return _mapQuestConfig.get(); }
  void OverrideQuest(MapQuestConfig* newQuest) { _mapQuestConfig = newQuest; }
  Kelto::InteractionSystem::InteractionOptionalViewData GetOptionalInteractionViewData() override;
  bool PrepareInteraction(engine::Collider& playerCollider) override;
  Kelto::InteractionSystem::InteractionData Interact(engine::Collider& playerCollider, bool success) override;

 protected:
  void OnEnable() override;
  void EndInit() override;
  void SubscribeEvents() override;
  void UnsubscribeEvents() override;

 private:
  const QuestConfig* Quest() const { return _mapQuestConfig->MultiQuest(); }
  void UpdateEntryPoint();
  void UpdateVisual();
  engine::Ref<MapQuestConfig> _mapQuestConfig;
  engine::Ref<engine::ui::Text> _textQuestName, _textReward;
  engine::Ref<engine::ui::Image> _spriteRendererResizers;  // the quest's picture
};

// Leads the player here while the point is on.
class QuestMinimapAutoNavigation : public engine::Component {
  CLASS(QuestMinimapAutoNavigation, engine::Component)
 public:
  void SetDestination();

 private:
  bool _overrideColor = true;
  engine::Color _overridedColor{1, 1, 1, 1};
};

class MapQuestTriggerPoint : public MapQuestWorldBase {
  CLASS(MapQuestTriggerPoint, MapQuestWorldBase)
 public:
  SingleQuestConfig* Quest() const { return _quest.get(); }
  void OverrideQuest(SingleQuestConfig* newQuest) { _quest = newQuest; }

 protected:
  void OnEnable() override;
  void EndInit() override;
  void SubscribeEvents() override;
  void UnsubscribeEvents() override;

 private:
  void QuestUpdated(QuestInstance&, const QuestUpdateResult&) { UpdateTriggerPoint(); }
  void QuestCame(QuestInstance&, QuestLifecycleType) { UpdateTriggerPoint(); }
  void UpdateTriggerPoint();
  void UpdateVisual();
  void TriggerEnter(engine::Collider& other);
  engine::Ref<SingleQuestConfig> _quest;
  engine::Ref<QuestMinimapAutoNavigation> _autoNavigation;
  engine::Ref<engine::ui::Text> _textTarget;
  engine::Ref<engine::ui::Image> _icon;
  bool _leads = false;  // the route was laid to here
};

// A sign that always faces the camera, and stays readable from afar.
class QuestWorldSign : public engine::Component {
  CLASS(QuestWorldSign, engine::Component)
 protected:
  void OnLateUpdate() override;

 private:
  float m_NearDistance = 22;  // metres; from there on it grows with the distance
  float m_MostScale = 6;
};

}  // namespace Kelto::QuestSystem
