#pragma once
// Components that designers place in scenes so that quests and the world react to each other without code.
#include "engine/physics/collider.h"
#include "engine/scene/wiring.h"
#include "level/level_manager.h"
#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

// Tells quests which scene the player is in.
class AutoSendMessageEnterScene : public engine::Component {
  CLASS(AutoSendMessageEnterScene, engine::Component)
 public:
  void SendMessageScene();

 protected:
  void OnStart() override { WaitForQuests().Detach(); }

 private:
  engine::Task<void> WaitForQuests();
  void OnUpdateUsedMessageTypes(const std::set<QuestMessageType>& types);
  engine::Ref<QuestController> _controller;
};

// Sends its messages whenever the player drives in.
class QuestMessageTrigger : public engine::Component {
  CLASS(QuestMessageTrigger, engine::Component)
 public:
  void SendMessage();
  bool IsPlayer(const engine::Collider& collider) const;

 protected:
  void OnStart() override { WaitForQuests().Detach(); }

 private:
  engine::Task<void> WaitForQuests();
  std::vector<QuestMessage> _questMessages;
  engine::Ref<QuestController> _controller;
  engine::Ref<Drav::LevelManager> _levelManager;
  bool _inited = false;
};

// Switches things on and off while a condition on quests holds.
class QuestWorldAction : public engine::Component {
  CLASS(QuestWorldAction, engine::Component)
 protected:
  void OnStart() override { WaitForQuests().Detach(); }
  void OnEnable() override { TrySubscribeEvent(); }
  void OnDisable() override { TryUnsubscribeEvent(); }
  void TrySubscribeEvent();
  void TryUnsubscribeEvent();
  virtual void SubscribeEvents() = 0;
  virtual void OnSuccessInited() = 0;
  engine::Ref<QuestController> _controller;
  engine::Connections _subscriptions;
  bool _inited = false;

 private:
  engine::Task<void> WaitForQuests();
  bool _eventsSubscribed = false;
};

// Changes the world when a condition changes, and at its first evaluation.
class QuestWorldReaction {
  CLASS(QuestWorldReaction, void)
 public:
  virtual ~QuestWorldReaction() = default;
  void Apply(bool condition);
  bool IsActive() const { return _isActive; }

 protected:
  virtual void ObjectsSetActive(const std::vector<engine::Ref<engine::SceneObject>>& objects, bool active) const;
  std::vector<engine::Ref<engine::SceneObject>> _objectsToActivate, _objectsToDeactivate;
  engine::Wiring _onActivate, _onDeactivate;

 private:
  bool _isActive = false, _firstEvaluate = true;
};

// Reacts while active quests listen to all of these messages.
class QuestWorldActionFlags : public QuestWorldAction {
  CLASS(QuestWorldActionFlags, QuestWorldAction)
 public:
  void Evaluate(const std::set<QuestMessageType>& usedFlags);

 protected:
  void SubscribeEvents() override;
  void OnSuccessInited() override { Evaluate(_controller->UsedMessageTypes()); }

 private:
  std::vector<QuestMessageType> _requiredFlags;
  QuestWorldReaction _reaction;
};

class QuestWorldActionResponseVariant {
  CLASS(QuestWorldActionResponseVariant, void)
 public:
  enum class TypeChecked : int32_t { Configs, Sources };
  bool Match(const QuestController& controller) const;
  bool MatchConfigs(const QuestController& controller) const;
  bool MatchSources(const QuestController& controller) const;

 private:
  bool Fits(QuestStatus status) const;
  TypeChecked _typeChecked = TypeChecked::Configs;
  std::vector<engine::Ref<QuestConfig>> _configs;
  std::vector<std::string> _sources;
  std::vector<QuestStatus> _targetStatus;  // any of these
};
ENUM(QuestWorldActionResponseVariant::TypeChecked, Configs, Sources)

class QuestWorldActionResponse : public QuestWorldReaction {
  CLASS(QuestWorldActionResponse, QuestWorldReaction)
 public:
  void Evaluate(const QuestController& controller);

 private:
  // Names those that are missing.
  void ObjectsSetActive(const std::vector<engine::Ref<engine::SceneObject>>& objects, bool active) const override;
  std::vector<QuestWorldActionResponseVariant> _variants;  // one that matches is enough
};

// Reacts while quests are in certain states.
class QuestWorldActionResponseSet : public QuestWorldAction {
  CLASS(QuestWorldActionResponseSet, QuestWorldAction)
 public:
  void Evaluate();

 protected:
  void OnEnable() override;
  void SubscribeEvents() override;
  void OnSuccessInited() override { Evaluate(); }

 private:
  void OnQuestChanged(QuestInstance&) { Evaluate(); }
  std::vector<QuestWorldActionResponse> _responses;
};

}  // namespace Kelto::QuestSystem
