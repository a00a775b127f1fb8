/*
 * Runs the quest page of the in-game phone. The controller waits for both quest controllers,
 * initialises its panels and buttons, then turns quest events into talks on panel 0, or into a
 * request to open the phone through ClearRoad. News waits in _untold until TellNews gets it shown.
 * Panels subscribe only once they are both initialised and active, and each builds its content
 * when selected. The job panel follows the started job and saves which story talks were told,
 * while the temporary panel swaps pooled quest views for closing words once its set is complete.
 */
#include "level/quests/phone_quests.h"

#include "engine/ui/meaning.h"
#include "foundation/helpers.h"
#include "foundation/object_pool_system.h"
#include "level/clear_road.h"
#include "level/ui/game_phone.h"

namespace Kelto::GamePhoneSystem {

using engine::Ease;
using Kelto::DialogueSystem::DialogueSession;
using Kelto::QuestSystem::MultiQuestInstance;
using Kelto::QuestSystem::QuestConfig;
using Kelto::QuestSystem::QuestHelper;
using Kelto::QuestSystem::QuestInstance;
using Kelto::QuestSystem::QuestStatus;
using Kelto::QuestSystem::TemporaryQuestController;

DESCRIBE(GamePhoneQuestsButtonSource) { FIELDS(_defaultScale, _selectedScale); }
DESCRIBE(GamePhoneQuestsPanel) {
  FIELDS(_objectPanel, _canvasGroup, _mainQuestView);
  FIELD(_messenger).Optional();
}
DESCRIBE(GamePhoneQuestsMapPanel) {
  FIELD(_dialogueWithoutQuest).Optional();
  FIELD(_dialogueCompletedQuest).Optional();
  FIELDS(_story, _messengerHeightWithQuest, _messengerHeightWithoutQuest);
}
DESCRIBE(GamePhoneQuestsTemporaryPanel) {
  FIELD(_temporaryQuestsConfig);
  FIELD(_timer).Optional();
  FIELDS(_defaultProtoform, _parentViewsUI, _parentPoolDisabledObjects);
  FIELD(_dialogueQuestCompleted).Optional();
}
DESCRIBE_AS(GamePhoneQuestsController::QuestsSourceConfig, "QuestsSourceConfig") { FIELDS(panel, button); }
DESCRIBE(GamePhoneQuestsController) { FIELDS(_briefingSeconds, _windowsGroupType, _configs); }

engine::Task<void> GamePhoneQuestsController::WaitForQuests() {
  auto& quests = *co_await Drav::Ready<QuestController>();
  auto& jobs = *co_await Drav::Ready<MapQuestController>();
  // Init comes before Select because it hands each panel its controllers. This first Select(false)
  // hides the panel at once, without a fade.
  for (size_t i = 0; i < _configs.size(); ++i) {
    _configs[i].panel->Init(*this, quests);
    _configs[i].panel->Select(false);
    _configs[i].button->Init(*this, int(i));
  }
  jobs.OnStartQuestEmpty.Add(this, [this] {
    // Ending the talk drops the session, so the next non-forced setup can't mistake it for one
    // already running and skip it.
    _configs.at(0).panel->EndTalk();  // also that of the same job, when he had it before
    if (_isOpened) return Select(0);
    OpenAtNextStop(_briefingSeconds);
  });
  quests.OnQuestUpdateStatus.Add(this, [this](QuestInstance& quest) {
    const QuestConfig* config = quest.Config();
    // Reacts in the stretch between completion and the claimed reward; updates after the claim are
    // ignored, so they don't queue the farewell again.
    if (!config || !quest.IsCompleted() || quest.IsRewardClaimed()) return;
    // A comment goes into the job's talk straight away, while a farewell queues in _untold until
    // no job is on.
    if (config->Comment()) _configs.at(0).panel->Hear(*config->Comment());
    if (config->Farewell()) _untold.push_back(config->Farewell());
  });
  jobs.OnPreEndQuestEmpty.Add(this, [this] {
    if (!_isOpened) TryOpenMapQuestsDeley().Detach();
  });
  // Needs the panel's Init above, which loads the ids of the talks already told. Farewells from
  // earlier sessions thus enter the queue ahead of those completed from now on.
  _untold = _configs.at(0).panel->Missed();
  _inited = true;
  // The page may have been opened during the waits above; AutoSelect did nothing then, so it is
  // repeated now that _inited is set.
  if (_isOpened) AutoSelect();
  TellNews().Detach();
}

void GamePhoneQuestsController::OnOpen() {
  _isOpened = true;
  AutoSelect();
}
void GamePhoneQuestsController::AutoSelect() {
  if (!_inited) return;
  auto busy = std::ranges::find_if(_configs, [](const auto& source) { return source.panel->HasActiveQuests(); });
  // Untold news wins over a busy panel, and 0 is also the fallback when none is busy. With no
  // news, panel 0 idle and panel 1 busy, the result is 1.
  Select(!_untold.empty() || busy == _configs.end() ? 0 : int(busy - _configs.begin()));
}
void GamePhoneQuestsController::Select(int index) {
  // An index outside the list, such as -1 or the list's size, changes nothing, and neither does a
  // call before the setup is done.
  if (!_inited || index < 0 || index >= int(_configs.size())) return;
  for (int i = 0; i < int(_configs.size()); ++i) {
    if (i == index) continue;
    _configs[size_t(i)].button->Select(false);
    _configs[size_t(i)].panel->Select(false);
  }
  _configs[size_t(index)].button->Select(true);
  _configs[size_t(index)].panel->Select(true);
}

void GamePhoneQuestsController::TryOpenMapQuests() {
  if (!_isOpened) {
    const engine::Ref phone = Object().GetInParents<GamePhoneController>();
    phone->Open();
    phone->Object().GetOrAdd<engine::ui::Meaning>().Change();
    phone->PhoneWindowsController()->Display(_windowsGroupType);
    // Stays false if the display didn't lead to OnOpen. A page that was open beforehand skips this
    // block, so it doesn't count as opened by itself and IsOpen below won't report it.
    _openedItself = _isOpened;
  }
  Select(0);
}
void GamePhoneQuestsController::Close() { engine::Ref(Object().GetInParents<GamePhoneController>())->Close(); }
// A player who is at work needs no briefing any more.
static bool HasBegun(const Kelto::QuestSystem::MapQuestConfig* job) {
  auto* quests = engine::world.FindFirst<QuestController>();
  // No job, or a job without a running instance, counts as not begun.
  auto* steps = job ? quests->FindMultiQuestInstance(job->MultiQuest()) : nullptr;
  return steps && steps->GetQuantityCompletedQuests() > 0;
}
void GamePhoneQuestsController::OpenAtNextStop(float reading, std::function<void()> then) {
  auto* jobs = engine::world.FindFirst<MapQuestController>();
  // Remembers the job at the time of the request. IsWanted turns false once another job replaces
  // it or its first step is done. With no job it stays true until one starts.
  const auto* job = jobs->CurrentStartedQuest();
  Drav::Gameplay::ClearRoad::Show(
      {.Owner = this,
       .Open =
           [this, then] {
             // Selecting panel 0 sets up its usual talk, so `then` has to run afterwards for its
             // own talk to replace that one.
             TryOpenMapQuests();
             if (then) then();
           },
       .IsOpen = [this] { return _openedItself; },
       .PutAway = [this] { Close(); },
       .IsWanted = [jobs, job] { return jobs->CurrentStartedQuest() == job && !HasBegun(job); },
       .Reading = reading});
}
engine::Task<void> GamePhoneQuestsController::TryOpenMapQuestsDeley() {
  // Gives the completion panel a frame to appear; if it isn't shown by then, nothing is asked.
  co_await engine::NextFrame();
  if (!engine::Ref(engine::world.FindFirst<Kelto::QuestSystem::ICompletionPanel>())->IsShown()) co_return;
  co_await Kelto::QuestSystem::ICompletionPanel::Closed();
  // Pending news takes precedence, as TellNews makes its own request to open the phone.
  if (!_isOpened && _untold.empty()) OpenAtNextStop(0, [this] { _configs.at(0).panel->AskAfterJob(); });
}
// One after another, between jobs. What a driver didn't stop for waits until his next job is done, too.
engine::Task<void> GamePhoneQuestsController::TellNews() {
  GamePhoneQuestsPanel& jobs = *_configs.at(0).panel;
  for (;;) {
    co_await engine::Until([this, &jobs] { return !_untold.empty() && !jobs.HasActiveQuests(); });
    co_await Kelto::QuestSystem::ICompletionPanel::Closed();
    // A copy, since the entry is erased from the queue before the talk is handed to the panel.
    engine::Ref<DialogueConfig> news = _untold.front();
    auto isTold = [this, news] { return _untold.empty() || _untold.front() != news; };
    OpenAtNextStop(_briefingSeconds, [this, &jobs, news, isTold] {
      // Erases the front only while it is still this talk, so a second run of the callback can't
      // drop the next one.
      if (!isTold()) _untold.erase(_untold.begin());
      jobs.Tell(*news);
    });
    // A job that starts first also ends this wait. The talk then stays at the front, and the loop
    // offers it again once no job is on.
    co_await engine::Until([&jobs, isTold] { return isTold() || jobs.HasActiveQuests(); });
  }
}

void GamePhoneQuestsButtonSource::Init(GamePhoneQuestsController& controller, int index) {
  _index = index;
  _button = Get<engine::ui::Button>();
  _button->OnClick.Add(&controller, [&controller, index] { controller.Select(index); });
}
void GamePhoneQuestsButtonSource::Select(bool selected) {
  _isSelected = selected;
  // The chosen button can't be clicked again, so its panel isn't selected and faded in anew.
  _button->SetInteractable(!selected);
  _button->SetSelected(selected);
  AnimateScale();
}
void GamePhoneQuestsButtonSource::AnimateScale() {
  auto* area = Get<engine::ui::RectTransform>();
  _scale.Stop();
  _scale = engine::Tween(this);
  // Starts from the present scale, so a change of choice in mid-animation doesn't jump.
  _scale.Then(0.1f, Ease::EaseInQuart, area->Scale().x, _isSelected ? _selectedScale : _defaultScale,
              [area](float scale) { area->SetScale(scale); });
  _scale.Play();
}

void GamePhoneQuestsPanel::Init(GamePhoneQuestsController& controller, QuestController& questController) {
  _controller = controller;
  _questController = questController;
  _inited = true;
  TrySubscribeEvents();
}
void GamePhoneQuestsPanel::TrySubscribeEvents() {
  // OnEnable may come before Init or after it. Whichever is last subscribes, and the flag keeps a
  // repeated call from subscribing twice.
  if (!_inited || _eventsSubscribed || !Object().Active()) return;
  _eventsSubscribed = true;
  SubscribeEvents();
}
void GamePhoneQuestsPanel::TryUnsubscribeEvents() {
  if (!std::exchange(_eventsSubscribed, false)) return;
  if (_questController) UnsubscribeEvents();  // it may go first when the level ends
}

void GamePhoneQuestsPanel::Select(bool selected) {
  _isSelected = selected;
  // Without this, a fade-out still under way could switch the panel off just after it was chosen
  // again.
  _fade.Stop();
  auto fade = [this](float alpha) { _canvasGroup->SetAlpha(alpha); };
  if (selected) {
    _objectPanel->SetActive(true);
    (_fade = engine::Tween(this)).Then(0.25f, Ease::EaseInQuart, 0.f, 1.f, fade).Play();
  } else if (_isFirstSelect) {
    fade(0);
    // Before the first selection there is nothing on view to fade, so the panel goes at once.
    // Later it is switched off only when the fade has ended.
    _objectPanel->SetActive(false);
  } else {
    _fade = engine::Tween(this);
    _fade.Then(0.05f, Ease::EaseInQuart, _canvasGroup->Alpha(), 0.f, fade)
        .Call([this] { _objectPanel->SetActive(false); })
        .Play();
  }
  _isFirstSelect = false;
}

void GamePhoneQuestsPanel::SetupMainViewUI(QuestConfig* config) {
  _mainQuestView->Object().SetActive(config);
  if (config) _mainQuestView->SetupQuest(config);
}
void GamePhoneQuestsPanel::SetupDialogueSession(DialogueConfig* dialogueConfig, bool force, bool missed) {
  // Without force, a talk from the same config goes on where it is, so looking at the panel again
  // doesn't restart it.
  if (!_messenger || (!force && _dialogueSession && _dialogueSession->Config() == dialogueConfig)) return;
  _answers.Clear();
  if (_dialogueSession) _dialogueSession->Dispose();
  _dialogueSession = dialogueConfig ? std::make_shared<DialogueSession>(dialogueConfig) : nullptr;
  // Runs through the talk before the messenger is given the session, up to the point where
  // Continue returns false.
  if (missed && _dialogueSession) {
    _dialogueSession->Start();
    while (_dialogueSession->Continue()) continue;
  }
  _messenger->SetupDialogueSession(_dialogueSession);
  if (!_dialogueSession) return;
  // Connected before Start, so that no answer can come before there is a listener. _answers is
  // cleared with every new session.
  _answers += _dialogueSession->OnSelectResponseMessage.Add(this, &GamePhoneQuestsPanel::OnDialogueSelectResponse);
  _dialogueSession->Start();
}

void GamePhoneQuestsMapPanel::Init(GamePhoneQuestsController& controller, QuestController& questController) {
  // Must be set before the base Init, which may subscribe at once and uses this pointer.
  // StorySoFar in turn needs the _questController that the base Init stores.
  _mapQuestController = engine::world.FindFirst<MapQuestController>();
  GamePhoneQuestsPanel::Init(controller, questController);
  if (_document.Load(_told)) return;
  for (const auto& talk : StorySoFar()) _told.push_back(talk->UniqueID());  // without a saved list, nothing is news
  _document.Save(_told);
}
GamePhoneQuestsMapPanel::Talks GamePhoneQuestsMapPanel::StorySoFar() const {
  Talks talks;
  // Talks come in the order of the steps. Three completed steps of which the second has no
  // farewell give two talks, and a story without an instance gives none.
  if (auto* story = _questController->FindMultiQuestInstance(_story.get()))
    for (const auto& step : story->SingleQuests())
      if (step->IsCompleted() && step->Config()->Farewell()) talks.push_back(step->Config()->Farewell());
  return talks;
}
void GamePhoneQuestsMapPanel::SubscribeEvents() {
  _subscriptions += _mapQuestController->OnEndQuestSuccess.Add(this, &GamePhoneQuestsMapPanel::OnEndQuestSuccess);
}
void GamePhoneQuestsMapPanel::UpdateMessengerSize() {
  // The quest view is shown only during a job, so the messenger is lower then: by default 450
  // instead of 550.
  float height = HasActiveQuests() ? _messengerHeightWithQuest : _messengerHeightWithoutQuest;
  _messenger->OverrideDefaultMessagesHeight(height);
  _messenger->Get<engine::ui::RectTransform>()->SetSize(0, height);
}
void GamePhoneQuestsMapPanel::SetupCurrentMapQuest() {
  auto* job = _mapQuestController->CurrentStartedQuest();
  SetupMainViewUI(job ? job->MultiQuest() : nullptr);
  UpdateMessengerSize();
}
void GamePhoneQuestsMapPanel::SetupDialogueSession(bool force) {
  auto* job = _mapQuestController->CurrentStartedQuest();
  // Without a job and without _dialogueWithoutQuest this passes null, which ends the talk.
  SetupDialogueSession(job ? job->Dialogue() : _dialogueWithoutQuest.get(), force);
}
void GamePhoneQuestsMapPanel::OnEndQuestSuccess(bool success) {
  SetupCurrentMapQuest();
  // After a failure only the quest view and the messenger's height are renewed; the talk stays as
  // it was.
  if (!success) return;
  if (_dialogueCompletedQuest)
    SetupDialogueSession(_dialogueCompletedQuest.get(), true);
  else
    SetupDialogueSession(false);
}
void GamePhoneQuestsMapPanel::AskAfterJob() {
  if (_dialogueCompletedQuest && !HasActiveQuests()) SetupDialogueSession(_dialogueCompletedQuest.get(), true);
}
GamePhoneQuestsMapPanel::Talks GamePhoneQuestsMapPanel::Missed() const {
  Talks missed = StorySoFar();
  // If the story has yielded talks A, B and C, and A and B are in _told, only C is left.
  std::erase_if(missed, [this](const auto& talk) { return std::ranges::count(_told, talk->UniqueID()) > 0; });
  return missed;
}
void GamePhoneQuestsMapPanel::Tell(DialogueConfig& news) {
  std::erase(_told, news.UniqueID());  // it may be told once more
  _told.push_back(news.UniqueID());
  // Saved before the talk is shown, so it counts as told even if the player doesn't read to its
  // end.
  _document.Save(_told);
  GamePhoneQuestsPanel::SetupDialogueSession(&news, true);
}
void GamePhoneQuestsMapPanel::Hear(Kelto::DialogueSystem::DialoguePhraseConfig& comment) {
  auto* job = _mapQuestController->CurrentStartedQuest();
  if (!job) return;
  // After EndTalk there is no session until the panel is selected. The job's talk is set up first,
  // so that the comment lands behind it and not in an empty messenger.
  if (!IsTalking()) SetupDialogueSession(job->Dialogue(), false, true);
  _messenger->ShowMessage(comment, true, false, true);
}
void GamePhoneQuestsMapPanel::OnDialogueSelectResponse(const std::string& message) {
  if (!HasActiveQuests()) return;
  if (message == "CancelQuest") _mapQuestController->TryCancelCurrentQuest();
  // Each answer given during a job is passed on, "CancelQuest" included.
  _mapQuestController->OnAnswer(message);
}
void GamePhoneQuestsMapPanel::Select(bool selected) {
  GamePhoneQuestsPanel::Select(selected);
  if (!selected) return;
  SetupCurrentMapQuest();
  // Not forced, so a job's talk survives closing and reopening the phone.
  SetupDialogueSession(false);
}

void GamePhoneQuestsTemporaryPanel::Init(GamePhoneQuestsController& controller, QuestController& questController) {
  // Set before the base Init, since that may call SubscribeEvents, which uses it.
  _temporaryQuestController = engine::world.FindFirst<TemporaryQuestController>();
  if (_timer) _timer->ChangeConfig(_temporaryQuestsConfig.get());
  GamePhoneQuestsPanel::Init(controller, questController);
}
void GamePhoneQuestsTemporaryPanel::SubscribeEvents() {
  auto renew = [this] { Renew(); };
  // This subscription isn't held in _subscriptions, so clearing those doesn't end it;
  // UnsubscribeEvents has to name the same set, owner and method.
  _questController->SubscribeQuestLifecycle(_temporaryQuestsConfig->MultiQuest(), this,
                                            &GamePhoneQuestsTemporaryPanel::SetCameOrWent);
  _subscriptions += _temporaryQuestController->OnCreateTemporaryQuests.Add(this, renew);
  _subscriptions += _temporaryQuestController->OnRemoveTemporaryQuests.Add(this, renew);
  _subscriptions += _questController->OnQuestUpdateStatus.Add(this, [this](QuestInstance&) { Refresh(); });
}
void GamePhoneQuestsTemporaryPanel::UnsubscribeEvents() {
  GamePhoneQuestsPanel::UnsubscribeEvents();
  _questController->UnsubscribeQuestLifecycle(_temporaryQuestsConfig->MultiQuest(), this,
                                              &GamePhoneQuestsTemporaryPanel::SetCameOrWent);
}

void GamePhoneQuestsTemporaryPanel::Renew() {
  if (!IsSelected()) return;
  // Emptying the list also makes TryCreateQuestViewsUI see that nothing is shown; otherwise it
  // would keep the old views.
  HideAllQuestViews();  // they show the quests of the set before
  TryCreateQuestViewsUI();
}

MultiQuestInstance* GamePhoneQuestsTemporaryPanel::Set() const {
  return _questController->FindMultiQuestInstance(_temporaryQuestsConfig->MultiQuest());
}
bool GamePhoneQuestsTemporaryPanel::HasActiveQuests() {
  MultiQuestInstance* set = Set();
  // A completed quest whose reward is unclaimed still counts as active, so AutoSelect can lead the
  // player to it.
  return set && (QuestHelper::HasQuestWithStatus(set->SingleQuests(), QuestStatus::CompletedWaitingReward) ||
                 QuestHelper::HasQuestWithStatus(set->SingleQuests(), QuestStatus::Active));
}

void GamePhoneQuestsTemporaryPanel::Refresh() {
  // Sorts only when the views were left as they are, because newly created ones are sorted
  // already.
  if (IsSelected() && !TryCreateQuestViewsUI()) SortViewsUI();
}
bool GamePhoneQuestsTemporaryPanel::TryCreateQuestViewsUI() {
  MultiQuestInstance* set = Set();
  SetupMainViewUI(set ? set->Config() : nullptr);
  if (!set) return false;
  bool done = set->Status() == QuestStatus::Completed &&
              QuestHelper::AllQuestsHaveStatus(set->SingleQuests(), QuestStatus::Completed);
  bool shown = !_createdViewsUI.empty();
  // Comes before the early return, so the closing words also appear when a finished set is opened
  // and there are no views to remove.
  SetupDialogueSession(done, false);
  // Unfinished with views, or finished without, needs no change. Equal values do: both false means
  // the views must be built, both true means they must be hidden.
  if (done != shown) return false;
  if (done) {
    HideAllQuestViews();
    return true;
  }
  for (const auto& quest : set->SingleQuests()) CreateQuestView(quest->Config());
  SortViewsUI();
  return true;
}

void GamePhoneQuestsTemporaryPanel::CreateQuestView(QuestConfig* config) {
  if (!config) return;
  QuestViewUI* protoform = config->OverrideQuestViewUI() ? config->OverrideQuestViewUI() : _defaultProtoform.get();
  QuestViewUI& view = Drav::ObjectPoolSystem::Instantiate(*protoform, _parentPoolDisabledObjects.get());
  // The pool creates the view under its own parent; only here does it join the visible list.
  view.Object().SetParent(_parentViewsUI.get(), false);
  view.SetupQuest(config);
  _createdViewsUI.push_back(view);
}
// Leaves the entry in _createdViewsUI; HideAllQuestViews is what empties that list.
void GamePhoneQuestsTemporaryPanel::HideQuestView(QuestViewUI& view) {
  view.Object().SetParent(_parentPoolDisabledObjects.get(), false);
  Drav::ObjectPoolSystem::Disable(&view);
}

void GamePhoneQuestsTemporaryPanel::HideAllQuestViews() {
  // The list is emptied before the first view is hidden, and views that no longer exist are
  // skipped.
  for (const auto& view : std::exchange(_createdViewsUI, {}))
    if (view) HideQuestView(*view);
}
void GamePhoneQuestsTemporaryPanel::SortViewsUI() {
  using enum QuestHelper::SortPriorityMode;
  QuestHelper::SortQuestViewsUI(_createdViewsUI, _questController.get(), None, None);
}
void GamePhoneQuestsTemporaryPanel::SetupDialogueSession(bool show, bool force) {
  if (!_messenger) return;
  _messenger->Object().SetActive(show);
  // Null ends the session when the words are to be hidden. While they are shown, a call without
  // force leaves a running talk alone, so status updates don't restart it.
  GamePhoneQuestsPanel::SetupDialogueSession(show ? _dialogueQuestCompleted.get() : nullptr, force);
}
void GamePhoneQuestsTemporaryPanel::Select(bool selected) {
  // Has to come first, as Refresh does nothing until the base class has marked the panel as
  // selected.
  GamePhoneQuestsPanel::Select(selected);
  if (selected)
    Refresh();
  else
    HideAllQuestViews();
}

}  // namespace Kelto::GamePhoneSystem
