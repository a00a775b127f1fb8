/*
 * Builds and removes quest widgets under a parent object, and shows the time left for a set of
 * quests. ShowQuests sorts the configs and hands each to ShowQuest, which copies a prototype
 * widget and calls ShowQuests again for inner quests that are shown separately. The variant for
 * one source rebuilds its whole list when a quest of that source is created or removed. The
 * components wait for their controllers, so what OnEnable can't do yet is done when the wait ends.
 */
#include "quests/quest_view_lists.h"

#include "foundation/time_formatter.h"

namespace Kelto::QuestSystem {

using engine::LogError;

DESCRIBE(QuestViewUICreator) {
  FIELD(_parentViewsUI).Optional();
  // May be missing, since a config can bring its own widget.
  FIELD(_defaultProtoform).Optional();
  FIELD(_sort);
}
DESCRIBE(QuestViewUICreatorAutoBySource) { FIELD(_source); }
DESCRIBE(TemporaryQuestTimer) {
  FIELD(_config).Optional();  // the panel may set it later
  FIELD(_formatTime);
  FIELD(_textTimer).Optional();
}

engine::Task<void> QuestViewUICreator::AsyncInit() {
  _controller = co_await Drav::Ready<QuestController>();
  co_await engine::Delay(0.1);
  // Must be set before OnEndInit, where the derived class builds its list only if it is true.
  _inited = true;
  OnEndInit();
}

// The list is taken by value, so sorting leaves the caller's order alone. Views that are already
// shown aren't sorted again.
void QuestViewUICreator::ShowQuests(std::vector<engine::Ref<QuestConfig>> configs, bool hideAllCreated,
                                    bool skipIfInstanceMissing) {
  if (hideAllCreated) HideAllQuests();
  if (_sort) QuestHelper::SortConfigs(_controller.get(), configs);
  for (const auto& config : configs) ShowQuest(config.get(), skipIfInstanceMissing);
}

void QuestViewUICreator::ShowQuest(QuestConfig* config, bool skipIfInstanceMissing) {
  if (!config) return;
  if (skipIfInstanceMissing && (!_controller || !_controller->FindAnyQuestInstance(config))) return;
  // A duplicate ends here, before its inner quests are looked at.
  if (ExistCreatedQuestView(config)) return LogError("Quest ({}) has already been displayed!!!", config->UniqueID());
  QuestViewUI* protoform = config->OverrideQuestViewUI() ? config->OverrideQuestViewUI() : _defaultProtoform.get();
  if (protoform) {
    QuestViewUI& view = engine::world.Instantiate(*protoform, _parentViewsUI ? _parentViewsUI.get() : &Object());
    // The prototype may be switched off, so the copy is switched on before it gets its quest.
    view.Object().SetActive(true);
    view.SetupQuest(config);
    _createdViewsUI.push_back(view);
  } else {
    LogError("Error Show Quest View!!! Protoform Quest View UI is Null!!! ID: {}", config->UniqueID());
  }
  // Without a prototype the error is logged, yet the inner quests are still shown.
  std::vector<engine::Ref<QuestConfig>> parts;
  for (const auto& part : QuestHelper::GetChildQuestsIfNeeded(config)) parts.push_back(part);
  // The first false is essential: hiding all views here would destroy the one just made for the
  // outer quest. The second shows inner quests that have no instance yet.
  ShowQuests(parts, false, false);
}

// Quests are matched by ID and not by address. Views that were destroyed elsewhere are skipped.
QuestViewUI* QuestViewUICreator::FindCreatedQuestView(const QuestConfig* config) const {
  if (config)
    for (const auto& view : _createdViewsUI)
      if (view && view->CurrentConfig() && view->CurrentConfig()->UniqueID() == config->UniqueID()) return view.get();
  return nullptr;
}

// Returns false for null and for a view that isn't in this list, and destroys nothing then.
bool QuestViewUICreator::HideQuest(QuestViewUI* createdQuestView) {
  if (!createdQuestView || !std::erase_if(_createdViewsUI, [=](const auto& view) { return view == createdQuestView; }))
    return false;
  engine::world.Destroy(&createdQuestView->Object());
  return true;
}
void QuestViewUICreator::HideQuest(const QuestConfig* config) {
  if (!config) return;
  if (!HideQuest(FindCreatedQuestView(config)))
    engine::LogInfo("Error Hide Quest View!!! Config: {} - Quest View not finded!!!", config->UniqueID());
  for (const auto& part : QuestHelper::GetChildQuestsIfNeeded(config)) HideQuest(part.get());
}
// The list is emptied before the first view is destroyed, so it holds no views that are about to
// go.
void QuestViewUICreator::HideAllQuests() {
  for (const auto& view : std::exchange(_createdViewsUI, {}))
    if (view) engine::world.Destroy(&view->Object());
}

// At the first enabling the controller is usually still awaited; OnEndInit then builds the list
// and subscribes.
void QuestViewUICreatorAutoBySource::OnEnable() {
  if (_inited) CreateBySource();
  TrySubscribeEvents();
}
void QuestViewUICreatorAutoBySource::OnEndInit() {
  if (Object().ActiveSelf()) CreateBySource();
  TrySubscribeEvents();
}
// The views are destroyed and not just hidden; OnEnable builds them again from the current quests.
void QuestViewUICreatorAutoBySource::OnDisable() {
  HideAllQuests();
  if (!std::exchange(_eventsSubscribed, false) || !_controller) return;
  _controller->OnCreateQuest.Remove(this, &QuestViewUICreatorAutoBySource::OnCreateOrRemoveQuest);
  _controller->OnRemoveQuest.Remove(this, &QuestViewUICreatorAutoBySource::OnCreateOrRemoveQuest);
}
void QuestViewUICreatorAutoBySource::TrySubscribeEvents() {
  if (!_inited || !_controller || _eventsSubscribed || !Object().ActiveSelf()) return;
  _controller->OnCreateQuest.Add(this, &QuestViewUICreatorAutoBySource::OnCreateOrRemoveQuest);
  _controller->OnRemoveQuest.Add(this, &QuestViewUICreatorAutoBySource::OnCreateOrRemoveQuest);
  _eventsSubscribed = true;
}
void QuestViewUICreatorAutoBySource::OnCreateOrRemoveQuest(QuestInstance& instance) {
  if (instance.Source() == _source) CreateBySource();
}
void QuestViewUICreatorAutoBySource::CreateBySource() {
  if (!_inited || !_controller || _source.empty()) return;
  HideAllQuests();
  std::vector<engine::Ref<QuestConfig>> configs;
  for (const auto& quest : _controller->FindAllQuestsBySource(_source))
    if (quest->Config()) configs.push_back(quest->Config());
  // The old views are already gone, so they needn't be hidden again.
  ShowQuests(configs, false, true);
}
// Before the start has finished this only stores the source, and OnEndInit uses it later.
void QuestViewUICreatorAutoBySource::ChangeSource(const std::string& source) {
  _source = source;
  CreateBySource();
}

engine::Task<void> TemporaryQuestTimer::WaitForQuests() {
  _controller = co_await Drav::Ready<TemporaryQuestController>();
  // The first OnEnable came too early to subscribe, so it is repeated. An inactive timer waits for
  // its next enabling.
  if (Object().Active()) OnEnable();
}
void TemporaryQuestTimer::OnEnable() {
  if (!_controller) return;
  _whileEnabled.Clear();
  _whileEnabled += _controller->OnUpdateQuestTime.Add(this, &TemporaryQuestTimer::OnUpdateQuestTime);
  ForceSetRemainedTime();
}
void TemporaryQuestTimer::ChangeConfig(TemporaryQuestsConfig* config) {
  _config = config;
  ForceSetRemainedTime();
}
void TemporaryQuestTimer::ForceSetRemainedTime() {
  if (_controller && _config) SetRemainedTime(_controller->GetQuestRemainedTime(_config->UniqueID()));
}
// The event comes with the ID of a set, so times of other sets are ignored.
void TemporaryQuestTimer::OnUpdateQuestTime(const std::string& uniqueID, int64_t seconds) {
  if (_config && _config->UniqueID() == uniqueID) SetRemainedTime(seconds);
}
void TemporaryQuestTimer::SetRemainedTime(int64_t seconds) {
  if (!_textTimer) _textTimer = Get<engine::ui::Text>();
  if (!_textTimer) return;
  // That is 31536000 seconds. Exactly this long is still shown as a time; one second more gives an
  // empty text.
  constexpr int64_t year = 365 * 86400;
  if (seconds > year) return _textTimer->Show("");  // so long means that the set never ends
  _textTimer->Show(_formatTime.Format(Kelto::Utils::TimeFormatter::FormatTime(seconds)));
}

}  // namespace Kelto::QuestSystem
