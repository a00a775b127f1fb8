#include "level/quests/quest_triggers.h"

#include "foundation/helpers.h"

namespace Kelto::QuestSystem {

DESCRIBE(AutoSendMessageEnterScene) {}
DESCRIBE(QuestMessageTrigger) { FIELD(_questMessages); }
DESCRIBE(QuestWorldAction) {}
DESCRIBE(QuestWorldReaction) { FIELDS(_objectsToActivate, _objectsToDeactivate, _onActivate, _onDeactivate); }
DESCRIBE(QuestWorldActionFlags) { FIELDS(_requiredFlags, _reaction); }
DESCRIBE(QuestWorldActionResponseVariant) { FIELDS(_typeChecked, _configs, _sources, _targetStatus); }
DESCRIBE(QuestWorldActionResponse) { FIELD(_variants); }
DESCRIBE(QuestWorldActionResponseSet) { FIELD(_responses); }

engine::Task<void> AutoSendMessageEnterScene::WaitForQuests() {
  _controller = co_await Drav::Ready<QuestController>();
  _controller->OnUpdateUsedMessageTypes.Add(this, &AutoSendMessageEnterScene::OnUpdateUsedMessageTypes);
  co_await engine::Delay(2, engine::Clock::Real);
  SendMessageScene();
}
void AutoSendMessageEnterScene::SendMessageScene() {
  if (_controller)
    _controller->SendMessage(QuestMessage(QuestMessageType::EnteredScene, engine::content.ActiveScene()));
}
void AutoSendMessageEnterScene::OnUpdateUsedMessageTypes(const std::set<QuestMessageType>& types) {
  if (types.contains(QuestMessageType::EnteredScene)) SendMessageScene();
}

engine::Task<void> QuestMessageTrigger::WaitForQuests() {
  _controller = co_await Drav::Ready<QuestController>();
  _levelManager = Drav::EntryPoint::Get<Drav::LevelManager>();
  _inited = true;
  engine::Ref(Get<engine::Collider>())->OnTriggerEnter.Add(this, [this](engine::Collider& other) {
    if (IsPlayer(other)) SendMessage();
  });
}
bool QuestMessageTrigger::IsPlayer(const engine::Collider& collider) const {
  return _levelManager && _levelManager->IsPlayerVehicle(&collider);
}
void QuestMessageTrigger::SendMessage() {
  if (!_inited) return;
  for (const QuestMessage& message : _questMessages) _controller->SendMessage(message);
}

engine::Task<void> QuestWorldAction::WaitForQuests() {
  _controller = co_await Drav::Ready<QuestController>();
  _inited = true;
  TrySubscribeEvent();
  OnSuccessInited();
}
void QuestWorldAction::TrySubscribeEvent() {
  if (!_inited || _eventsSubscribed || !Object().Active()) return;
  _eventsSubscribed = true;
  SubscribeEvents();
}
void QuestWorldAction::TryUnsubscribeEvent() {
  _subscriptions.Clear();
  _eventsSubscribed = false;
}

void QuestWorldReaction::Apply(bool condition) {
  if (condition == _isActive && !_firstEvaluate) return;
  _isActive = condition;
  _firstEvaluate = false;
  ObjectsSetActive(condition ? _objectsToActivate : _objectsToDeactivate, condition);
  if (condition)
    _onActivate();
  else
    _onDeactivate();
}
void QuestWorldReaction::ObjectsSetActive(const std::vector<engine::Ref<engine::SceneObject>>& objects,
                                          bool active) const {
  for (const auto& object : objects)
    if (object) object->SetActive(active);
}

void QuestWorldActionFlags::SubscribeEvents() {
  _subscriptions += _controller->OnUpdateUsedMessageTypes.Add(this, &QuestWorldActionFlags::Evaluate);
}
void QuestWorldActionFlags::Evaluate(const std::set<QuestMessageType>& usedFlags) {
  _reaction.Apply(std::ranges::all_of(_requiredFlags, [&](QuestMessageType type) { return usedFlags.contains(type); }));
}

bool QuestWorldActionResponseVariant::Fits(QuestStatus status) const {
  return std::ranges::find(_targetStatus, status) != _targetStatus.end();
}
bool QuestWorldActionResponseVariant::Match(const QuestController& controller) const {
  return _typeChecked == TypeChecked::Configs ? MatchConfigs(controller) : MatchSources(controller);
}
bool QuestWorldActionResponseVariant::MatchConfigs(const QuestController& controller) const {
  return std::ranges::any_of(_configs, [&](const auto& config) {
    QuestInstance* instance = controller.FindAnyQuestInstance(config.get());
    return Fits(instance ? instance->Status() : QuestStatus::Inactive);
  });
}
bool QuestWorldActionResponseVariant::MatchSources(const QuestController& controller) const {
  for (const std::string& source : _sources)
    for (const auto& quest : controller.FindAllQuestsBySource(source)) {
      if (Fits(quest->Status())) return true;
      auto* multi = dynamic_cast<MultiQuestInstance*>(quest.get());
      if (multi && std::ranges::any_of(multi->SingleQuests(), [&](const auto& part) { return Fits(part->Status()); }))
        return true;
    }
  return false;
}

void QuestWorldActionResponse::Evaluate(const QuestController& controller) {
  Apply(std::ranges::any_of(_variants, [&](const auto& variant) { return variant.Match(controller); }));
}

void QuestWorldActionResponse::ObjectsSetActive(const std::vector<engine::Ref<engine::SceneObject>>& objects,
                                                bool active) const {
  QuestWorldReaction::ObjectsSetActive(objects, active);
  for (size_t i = 0; i < objects.size(); ++i)
    if (!objects[i])
      engine::LogError("Error Objects Set Active!!! Object ({}) is Null!!! From - QuestWorldActionResponse", i);
}

void QuestWorldActionResponseSet::OnEnable() {
  QuestWorldAction::OnEnable();
  Evaluate();
}
void QuestWorldActionResponseSet::SubscribeEvents() {
  for (auto* change : {&_controller->OnCreateQuest, &_controller->OnRemoveQuest, &_controller->OnQuestUpdateStatus})
    _subscriptions += change->Add(this, &QuestWorldActionResponseSet::OnQuestChanged);
}
void QuestWorldActionResponseSet::Evaluate() {
  if (!_inited) return;
  for (QuestWorldActionResponse& response : _responses) response.Evaluate(*_controller);
}

}  // namespace Kelto::QuestSystem
