/*
 * Drives the panels and the current event through the phases of a room's event. Each Enter reads
 * the present values from the sync handler. The countdown and gameplay phases then listen for
 * changes, and their Exit drops those listeners. The current event lives in the shared Context: it
 * is set by StateStart, or by StateGameplay if it is missing or another one, and released by
 * StateEnd.
 */
#include "level/events/event_states.h"

#include "economy/privileges.h"
#include "level/events/event_manager.h"
#include "level/events/event_provider.h"

namespace Drav::Multiplayer::Client::GameEvents {

void CountdownState::CreateStartPanel(const ClientBaseEvent* event, int time, engine::Event<int>& onTimeChanged) {
  m_StartPanel = event ? Context->GetStartPanel() : nullptr;
  if (!m_StartPanel) return;  // a newer server may run events that this client doesn't know
  // Kept as a lambda because the texts are needed again whenever the language changes.
  auto describe = [this, event] { m_StartPanel->SetInfoEvent(event->EventName(), event->EventDescription()); };
  describe();
  m_Listeners += engine::localization.OnLanguageChanged.Add(m_StartPanel.get(), describe);
  m_StartPanel->SetTime(time);
  m_Listeners += onTimeChanged.Add(m_StartPanel.get(), &BaseGameEventsEventInfoPanel::SetTime);
}
// The listeners go first, so that no change reaches a panel that has been released.
void CountdownState::Exit() {
  m_Listeners.Clear();
  Context->ReleaseStartPanel();
}

void StateWaiting::Enter() {
  EventsSyncHandler& sync = Context->SyncHandler;
  CreateStartPanel(EventProvider::Provide(sync.NextUniqueEventId), sync.WaitRemainingTime,
                   sync.OnWaitRemainingTimeChanged);
  // The panel's predicate is asked again when the last event leaves the screen, which lets a panel
  // that was held back appear.
  if (m_StartPanel)
    m_Listeners += ClientGameEvents::OnUIEventEnded.Add(m_StartPanel.get(), &BaseGameEventPanel::UpdateVisble);
  ClientGameEvents::OnUIEventStarted();
}

void StateStart::Enter() {
  EventsSyncHandler& sync = Context->SyncHandler;
  Context->SetCurrentEvent(EventProvider::Provide(sync.UniqueEventId));
  // The last event's score may still be on the screen, since StateGameplay::Exit doesn't release
  // its panel.
  Context->ReleaseGameplayPanel();
  CreateStartPanel(Context->CurrentEvent, sync.StartRemainingTime, sync.OnStartRemainingTimeChanged);
  ClientGameEvents::OnUIEventStarted();
}

void StateGameplay::Enter() {
  EventsSyncHandler& sync = Context->SyncHandler;
  // A player who enters the room during an event has seen no countdown.
  if (!Context->CurrentEvent || Context->CurrentEvent->UniqueEventId() != sync.UniqueEventId)
    Context->SetCurrentEvent(EventProvider::Provide(sync.UniqueEventId));
  if (!Context->CurrentEvent) return;

  // Three cases: without an answer the event is shown and announced, after true it is shown
  // without the announcement, and after false ShowEvent gets false.
  const std::optional<bool> answer = Context->Answer();
  Context->ShowEvent(answer.value_or(true));
  GameplayPanel = Context->GetGameplayPanel();
  Context->ReleaseStartedInfoPanel();
  Context->ReleaseEndedInfoPanel();
  // Comes after the release above, which would otherwise put the new announcement away again.
  if (!answer) Context->GetStartedInfoPanel();
  ShowResults();
  Context->CurrentEvent->StartEvent();
  if (Context->Begin()) ClientGameEvents::OnEventStarted();
}

void StateGameplay::ShowResults() {
  EventsSyncHandler& sync = Context->SyncHandler;
  GameEventsGameplayPanel* panel = GameplayPanel.get();
  panel->SetEventInfo(Context->CurrentEvent->EventName());
  panel->AddInfoCallback([this] {  // nothing happens after the event, while its score is still shown
    if (Context->CurrentEvent) Context->GetStartedInfoPanel(true);
  });

  // Shows the present value at once and then each change. A player who enters with rank 3 sees it
  // without waiting for the next change.
  auto follow = [&](auto& changed, auto show, const auto&... now) {
    show(now...);
    m_Listeners += changed.Add(panel, show);
  };
  follow(sync.OnEndRemainingTimeChanged, [panel](int time) { panel->SetRemainingTime(time); }, sync.EndRemainingTime);
  follow(sync.OnRankChanged, [panel](int rank) { panel->SetRank(EventManager::GetDescRank(rank)); }, sync.Rank);
  // Scoring counts as taking part, even without an answer. A score of 0 doesn't, so the first call
  // at the start of an event changes nothing.
  auto showScore = [this, panel](int score) {
    panel->SetResult(Context->GetDescScore(score));
    if (score > 0) Context->TakePart(true);
  };
  follow(sync.OnScoreChanged, showScore, sync.Score);
  auto showReward = [panel](EventRewardType type, int value) {
    panel->SetRewardByRank(EventManager::GetDescReward(type, value));
  };
  follow(sync.OnRewardChanged, showReward, sync.RewardType, sync.RewardValue);
  // This signal carries no reward, so the last one is read again from the handler and its text
  // made anew.
  m_Listeners += PrivilegeManager::OnPrivilegesChanged.Add(
      panel, [showReward, &sync] { showReward(sync.RewardType, sync.RewardValue); });
  // Relies on the first member being the best one. An empty list shows the text for a score of 0.
  auto showBest = [this, panel](const std::vector<Common::GameEvents::EventMember>& members) {
    panel->SetBestPlayerResult(Context->GetDescScore(members.empty() ? 0 : members[0].ScoreValue));
  };
  follow(sync.OnMembersChanged, showBest, sync.Members);
}

void StateGameplay::UpdateState() {
  if (Context->CurrentEvent) Context->CurrentEvent->UpdateEvent();
}

// After an unknown event there is no panel and no current event, hence both checks.
void StateGameplay::Exit() {
  m_Listeners.Clear();
  if (GameplayPanel) std::exchange(GameplayPanel, nullptr)->ToEndState();
  Context->ShowEndState();
  if (Context->CurrentEvent) Context->CurrentEvent->EndEvent();
}

void StateEnd::Enter() {
  if (Context->CurrentEvent) Context->GetEndedInfoPanel();  // comes first, because it shows the current event
  Context->ReleaseStartedInfoPanel();
  Context->RealeseCurrentEvent();
  // The answer belongs to the event that has just ended and must not count for the next one.
  Context->LevelRoomManager->Net().ClientGameEvents.Answer = {};
}

}  // namespace Drav::Multiplayer::Client::GameEvents
