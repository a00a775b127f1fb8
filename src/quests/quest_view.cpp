/*
 * Turns a quest config into texts, a picture, a progress bar and a claim button, and ranks quests
 * for lists. A view keeps only the config; it asks the controller for the running quest at each
 * redraw, stores the localized texts, then draws the fixed parts and the progress from them. The
 * controller arrives some time after start, so the start, enabling and a new quest all try to
 * subscribe, and the first attempt that finds everything in place succeeds. The claimable variant
 * lets the base class do each step first and then updates its button.
 */
#include "quests/quest_view.h"

#include "economy/privileges.h"
#include "engine/text/localization.h"
#include "engine/ui/events.h"
#include "foundation/helpers.h"

namespace Kelto::QuestSystem {

DESCRIBE(QuestViewStateController) {
  DescribeStates(d);
  FIELD(m_Look);
}
DESCRIBE(QuestRewardUI) {
  FIELD(_panelReward).Optional();
  FIELD(_textRewardFull).Optional();
  FIELD(_textReward).Optional();
  FIELD(_needSpace);
  FIELD(_iconReward).Optional();
}
// The parts marked optional are checked before use, so a layout may leave out what it doesn't
// show.
DESCRIBE(QuestViewUI) {
  FIELD(_ifInstanceNullSimulateStatus);
  FIELD(_icon).Optional();
  FIELD(_textName).Optional();
  FIELD(_textTarget).Optional();
  FIELD(_textProgress).Optional();
  FIELDS(_addProgressToName, _addProgressToTarget, _ifMultiSetDescription, _progressTextFormat);
  FIELD(_sliderProgress).Optional();
  FIELD(_imageFillProgress).Optional();
  FIELD(_rewardUI);
  FIELD(_viewController).Optional();
}
DESCRIBE(ClaimableQuestViewUI) {
  // The button isn't optional: the methods below use it without a check, unlike the two scene
  // objects.
  FIELD(_buttonClaim);
  FIELD(_scenodeNotClaimed).Optional();
  FIELD(_scenodeClaimed).Optional();
}

void QuestViewStateController::Apply(QuestStatus status) {
  ViewStateController::Apply(status);
  m_Look = status;
}

// Without a controller the reward counts as not shown, because the icon comes from the
// controller's additional data.
void QuestRewardUI::Display(const QuestConfig* config, const QuestController* controller) {
  bool shown = config && config->HasReward() && controller;
  if (_panelReward) _panelReward->SetActive(shown);
  if (!shown) return;
  if (_textRewardFull) _textRewardFull->Show(config->GetRewardText(_needSpace));
  if (_textReward) _textReward->Show(std::to_string(config->GetFinalReward()));
  // With no additional data an empty picture is set, so that a reused widget doesn't keep the icon
  // of its previous quest.
  if (_iconReward)
    _iconReward->Show(controller->AdditionalData() ? controller->AdditionalData()->GetIconReward(config->RewardType())
                                                   : engine::ui::Picture());
}
void QuestRewardUI::Clear() {
  if (_textRewardFull) _textRewardFull->Show("");
  if (_textReward) _textReward->Show("");
  if (_iconReward) _iconReward->Show(engine::ui::Picture());
}

void QuestViewUI::OnStart() { WaitForQuests().Detach(); }

// Init is virtual, so this is also where the claimable variant connects its button. SetupQuest may
// have run long before; Init then makes the subscription that was not possible at that time.
engine::Task<void> QuestViewUI::WaitForQuests() {
  _controller = co_await Drav::Ready<QuestController>();
  Init();
  co_await engine::NextFrame();
  if (_currentConfig) Refresh();
}
void QuestViewUI::Init() {
  _inited = true;
  TrySubscribeEvents();
}
// This can run before the controller has arrived; the subscription is then skipped here and made
// in Init. The connections are cleared first so that none is held twice. The redraw catches up
// with changes that the view didn't hear of while it was disabled.
void QuestViewUI::OnEnable() {
  _whileSeen.Clear();
  _whileSeen += engine::localization.OnLanguageChanged.Add(this, &QuestViewUI::Refresh);
  _whileSeen += Drav::PrivilegeManager::OnPrivilegesChanged.Add(this, &QuestViewUI::Refresh);
  TrySubscribeEvents();
  Refresh();
}

// An inactive view stays unsubscribed until OnEnable tries again. The flag makes repeated calls
// harmless, so callers needn't know which of them comes last.
void QuestViewUI::TrySubscribeEvents() {
  if (!_inited || !_currentConfig || !_controller || _eventsSubscribed || !Object().Active()) return;
  _controller->SubscribeQuestUpdate(_currentConfig.get(), this, &QuestViewUI::OnQuestUpdate);
  _controller->SubscribeQuestLifecycle(_currentConfig.get(), this, &QuestViewUI::OnQuestLifestyle);
  _eventsSubscribed = true;
}
void QuestViewUI::TryUnsubscribeEvents() {
  // The flag is read and cleared in one step, so a second call does nothing, and a later
  // subscription is possible even if the controller has gone.
  if (!std::exchange(_eventsSubscribed, false) || !_controller) return;
  _controller->UnsubscribeQuestUpdate(_currentConfig.get(), this, &QuestViewUI::OnQuestUpdate);
  _controller->UnsubscribeQuestLifecycle(_currentConfig.get(), this, &QuestViewUI::OnQuestLifestyle);
}

// The order matters: unsubscribing needs the old config, so it must come before the assignment,
// and subscribing needs the new one. With null the view follows no quest, and both drawing methods
// return early.
void QuestViewUI::SetupQuest(QuestConfig* config) {
  TryUnsubscribeEvents();
  _currentConfig = config;
  _isMulti = config && config->Type() == QuestType::Multi;
  Refresh();
  TrySubscribeEvents();
}

// The texts must be stored before drawing, since both drawing methods read the stored strings and
// don't fetch them.
void QuestViewUI::Refresh() {
  CacheLocalized();
  UpdateAllUI();
}
void QuestViewUI::UpdateAllUI() {
  UpdateStaticUI();
  UpdateDynamicUI();
}
// A change of status can replace the name and target texts and the look, so it needs the full
// redraw, which includes the progress. A change of value alone leaves the stored texts as they
// are.
void QuestViewUI::OnQuestUpdate(QuestInstance&, const QuestUpdateResult& result) {
  if (result.hasStatusChange)
    Refresh();
  else if (result.hasValueChange)
    UpdateDynamicUI();
}
void QuestViewUI::OnQuestLifestyle(QuestInstance&, QuestLifecycleType) { Refresh(); }

// The result isn't kept, so a quest that was created or removed in the meantime is noticed at the
// next redraw.
QuestInstance* QuestViewUI::Instance() const {
  return _controller ? _controller->FindAnyQuestInstance(_currentConfig.get()) : nullptr;
}

QuestStatus QuestViewUI::ShownStatus() const {
  QuestInstance* instance = Instance();
  return instance ? instance->Status() : _ifInstanceNullSimulateStatus;
}

// Everything that characters said about a step: when the player took its job, at its stops, and at the end.
static std::string WhatWasSaid(const QuestConfig& step, const QuestController& quests) {
  std::string text;
  if (step.Briefing()) text = step.Briefing()->StartPhrase()->Transcript() + "\n";
  auto* single = dynamic_cast<const SingleQuestConfig*>(&step);
  // If the step is a single quest whose target string leads to a multi quest, the comments at that
  // quest's stops go between the briefing and the farewell, in the order of the stops.
  if (const MultiQuestConfig* job = single ? quests.FindMultiQuestConfig(single->TargetString()) : nullptr)
    for (const auto& stop : job->Quests())
      if (stop->Comment()) text += stop->Comment()->Transcript() + "\n";
  // The farewell is read without a check, so the caller must make sure that there is one;
  // CacheLocalized does.
  return text + step.Farewell()->StartPhrase()->Transcript();
}

void QuestViewUI::CacheLocalized() {
  // A view can be drawn before WaitForQuests has finished, so the controller is searched for here
  // as well. If none is found, the stored texts stay unchanged.
  if (!_controller) _controller = engine::world.FindFirst<QuestController>();
  if (!_controller) return;
  _cachedName = _currentConfig ? _currentConfig->Name() : "";
  _cachedDescription = _currentConfig ? _currentConfig->Description() : "";
  QuestInstance* instance = Instance();
  SingleQuestConfig* goal = instance ? instance->CurrentGoalConfig() : nullptr;
  // With no current goal, a single quest is its own goal. A multi quest then has none, its target
  // stays empty, and the description is shown in its place.
  if (!goal) goal = dynamic_cast<SingleQuestConfig*>(_currentConfig.get());
  _cachedTarget = goal ? goal->Target() : "";
  if (!instance || !instance->IsCompleted() || !_currentConfig->Farewell()) return;
  // A completed quest with a farewell shows its goal as the name and the conversation as the
  // target. The name must be taken first, because the next line overwrites the target.
  _cachedName = _cachedTarget;
  _cachedTarget = WhatWasSaid(*_currentConfig, *_controller);
}

void QuestViewUI::UpdateStaticUI() {
  if (!_currentConfig) return;
  if (_icon) {
    _icon->Show(_currentConfig->Icon());
    _icon->SetColor(engine::ui::Tint(_currentConfig->Color()));
  }
  // If the progress belongs in the name, UpdateDynamicUI writes both as one text, so the name is
  // left to it.
  if (_textName && !_addProgressToName) _textName->Show(_cachedName);
  // A description is written here even if progress should be added to the target, because
  // UpdateDynamicUI skips the target in that case.
  if (_textTarget && (!_addProgressToTarget || ShowsDescription()))
    _textTarget->Show(_cachedTarget.empty() || ShowsDescription() ? _cachedDescription : _cachedTarget);
  _rewardUI.Display(_currentConfig.get(), _controller.get());
  if (!_viewController) _viewController = Get<QuestViewStateController>();
  if (_viewController) _viewController->Apply(ShownStatus());
}

// The texts for a quest's progress. A quest that the player hasn't taken shows the progress that fits the simulated
// status.
static std::pair<std::string, std::string> ProgressTexts(const QuestInstance* instance, const QuestConfig& config,
                                                         QuestStatus simulated) {
  // For a multi quest of 4 inner quests without an instance, a simulated Completed gives "4" and
  // "4", and Inactive gives "0" and "4". Any other kind of config has an empty target, which hides
  // the counter.
  if (instance) return {instance->ProgressCurrentValue(), instance->ProgressTargetValue()};
  std::string target;
  if (auto* single = dynamic_cast<const SingleQuestConfig*>(&config))
    target = single->GetFormattedProgressValue(single->TargetValue());
  else if (auto* multi = dynamic_cast<const MultiQuestConfig*>(&config))
    target = std::to_string(multi->Quests().size());
  bool done = simulated == QuestStatus::Completed || simulated == QuestStatus::CompletedWaitingReward;
  return {done ? target : "0", target};
}

// Two sets of numbers are used. The name and target texts take those of the whole quest, while the
// counter, slider and fill image may take those of its current goal.
void QuestViewUI::UpdateDynamicUI() {
  if (!_currentConfig || !_controller) return;
  QuestInstance* instance = Instance();
  QuestInstance* source = instance;
  if (instance && _currentConfig->ProgressUseGoalQuest() && !ShowsDescription())
    source = instance->CurrentGoalInstance();
  // If the present goal has no count, this shows the steps of the whole quest. A goal with a reward of its own counts
  // as a separate quest.
  const bool isOwn = source && source->Config() && source->Config()->HasReward();
  // The goal instance can also be null, which leads back to the whole quest. If that is null too,
  // the simulated status decides what is shown.
  if (!source || (source->ProgressTargetValue().empty() && !isOwn)) source = instance;
  auto [current, target] = ProgressTexts(instance, *_currentConfig, _ifInstanceNullSimulateStatus);
  if (_addProgressToName) SetTextWithProgress(_textName, _cachedName, current, target);
  if (_addProgressToTarget && !ShowsDescription())
    SetTextWithProgress(_textTarget, _cachedTarget.empty() ? _cachedDescription : _cachedTarget, current, target);

  auto [sourceCurrent, sourceTarget] = ProgressTexts(source, *_currentConfig, _ifInstanceNullSimulateStatus);
  SetTextWithProgress(_textProgress, "", sourceCurrent, sourceTarget);
  bool simulatesDone = _ifInstanceNullSimulateStatus == QuestStatus::Completed ||
                       _ifInstanceNullSimulateStatus == QuestStatus::CompletedWaitingReward;
  float progress = source ? source->Progress() : simulatesDone ? 1.f : 0.f;
  // A goal with its own reward but no count stays the source, so its empty target hides the
  // counter and slider. The fill image stays visible.
  const bool counts = !sourceTarget.empty();
  if (_textProgress) _textProgress->Object().SetActive(counts);
  if (_sliderProgress) {
    _sliderProgress->Object().SetActive(counts);
    _sliderProgress->Set(progress);
  }
  if (_imageFillProgress) _imageFillProgress->SetFill(progress);
}

// With the default format, the base text "Wood" and the values "2" and "5" give "Wood [2/5]"; an
// empty base gives "[2/5]". If either value is empty, only the base text is shown.
void QuestViewUI::SetTextWithProgress(const engine::Ref<engine::ui::Text>& text, const std::string& baseText,
                                      const std::string& current, const std::string& target) const {
  if (!text) return;
  if (current.empty() || target.empty()) return text->Show(baseText);
  engine::FormatValue values[] = {current, target};
  std::string progress = _progressTextFormat.FormatWithArgs(values);
  text->Show(baseText.empty() ? progress : baseText + " " + progress);
}

void ClaimableQuestViewUI::Init() {
  QuestViewUI::Init();
  _buttonClaim->OnClick.Add(this, &ClaimableQuestViewUI::Claim);
  UpdateButtonState();
}
void ClaimableQuestViewUI::OnEnable() {
  QuestViewUI::OnEnable();
  UpdateButtonState();
}
void ClaimableQuestViewUI::SetupQuest(QuestConfig* config) {
  QuestViewUI::SetupQuest(config);
  UpdateButtonState();
}
void ClaimableQuestViewUI::OnQuestUpdate(QuestInstance& instance, const QuestUpdateResult& result) {
  QuestViewUI::OnQuestUpdate(instance, result);
  UpdateButtonState();
}
void ClaimableQuestViewUI::OnQuestLifestyle(QuestInstance& instance, QuestLifecycleType type) {
  QuestViewUI::OnQuestLifestyle(instance, type);
  UpdateButtonState();
}

void ClaimableQuestViewUI::UpdateButtonState() {
  bool hasReward = _currentConfig && _currentConfig->HasReward();
  _buttonClaim->Object().SetActive(hasReward);
  if (!hasReward) return;
  bool isClaimed = false;
  // The call also reports through the pointer whether the reward was claimed. Without a controller
  // it is skipped, and the button can't be pressed.
  _buttonClaim->SetInteractable(_controller && _controller->CanClaimReward(_currentConfig.get(), &isClaimed));
  isClaimed |= ShownStatus() == QuestStatus::Completed;  // a claimed quest may have been removed already
  if (_scenodeNotClaimed) _scenodeNotClaimed->SetActive(!isClaimed);
  if (_scenodeClaimed) _scenodeClaimed->SetActive(isClaimed);
}

// The button is updated after a failed claim too, and only after the listeners of OnSuccessClaim
// have run, since they may have given the view another quest.
void ClaimableQuestViewUI::Claim() {
  if (_controller && _controller->TryClaimReward(_currentConfig.get(), false)) {
    engine::ui::events.OnSound("interface/buy"_inContent);  // the sound of coins
    OnSuccessClaim();
  }
  UpdateButtonState();
}

// A lower weight comes first. A quest without an instance gets 99 and so stands just before the
// inactive ones, which get 100.
int QuestHelper::GetWeight(const QuestInstance* instance) {
  if (!instance) return 99;
  bool hasReward = instance->Config() && instance->Config()->HasReward();
  switch (instance->Status()) {
    case QuestStatus::CompletedWaitingReward: return 0;
    case QuestStatus::Active: return hasReward ? 1 : 2;
    case QuestStatus::Completed: return hasReward ? 3 : 4;
    case QuestStatus::Inactive: break;
  }
  return 100;
}
int QuestHelper::Compare(const QuestController* controller, const QuestConfig* a, const QuestConfig* b) {
  int first = GetWeight(controller, a), second = GetWeight(controller, b);
  return first < second ? -1 : first > second;
}
// Quests of equal weight keep their order. The weight is worked out anew for each comparison, so
// each one costs lookups in the controller.
void QuestHelper::SortConfigs(const QuestController* controller, std::vector<engine::Ref<QuestConfig>>& configs) {
  std::ranges::stable_sort(configs, {}, [=](const auto& config) { return GetWeight(controller, config.get()); });
}

bool QuestHelper::SortQuestViewsUI(std::vector<engine::Ref<QuestViewUI>>& views, const QuestController* controller,
                                   SortPriorityMode sortPriorityMode, SortPriorityMode sortProgressMode) {
  if (views.size() < 2) return false;
  struct Key {
    int Weight;
    float Progress;
    int Priority;
    // The fields are compared from top to bottom: progress matters only between equal weights, and
    // priority only if the progress is equal too.
    auto operator<=>(const Key&) const = default;
  };
  // None turns each value into 0, so it has no influence. Descending negates: 0.8 and 0.3 become
  // -0.8 and -0.3, which puts 0.8 first.
  auto directed = [](SortPriorityMode mode, auto value) {
    return mode == SortPriorityMode::None ? decltype(value)() : mode == SortPriorityMode::Ascending ? value : -value;
  };
  std::ranges::stable_sort(views, std::less<>(), [&](const engine::Ref<QuestViewUI>& view) {
    QuestConfig* config = view ? view->CurrentConfig() : nullptr;
    // This is above the largest weight, 100, so empty views and views without a quest go last.
    if (!config) return Key{INT32_MAX, 0, 0};
    QuestInstance* instance = controller ? controller->FindAnyQuestInstance(config) : nullptr;
    return Key{GetWeight(instance), directed(sortProgressMode, instance ? instance->Progress() : 0.f),
               directed(sortPriorityMode, config->Priority())};
  });
  for (size_t i = 0; i < views.size(); ++i)
    if (views[i]) views[i]->Object().SetSiblingIndex(int(i));
  return true;
}

// A null config gives an empty list, since the cast of null is null.
std::vector<engine::Ref<SingleQuestConfig>> QuestHelper::GetChildQuestsIfNeeded(const QuestConfig* config) {
  auto* multi = dynamic_cast<const MultiQuestConfig*>(config);
  return multi && multi->DisplayQuestsSeparately() ? multi->Quests() : std::vector<engine::Ref<SingleQuestConfig>>();
}

}  // namespace Kelto::QuestSystem
