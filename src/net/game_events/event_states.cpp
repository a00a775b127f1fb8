/*
 * Drives a room's events round: pause, check, countdown, play, results. The states move on with
 * Context->ChangeState, often from within their own Enter, so one call can run through several
 * phases. An event passes from NextEvent to CurrentEvent in Preparing and is dropped when End is
 * left.
 */
#include "net/game_events/event_states.h"

#include "net/game_events/event_manager.h"

namespace Drav::Multiplayer::Server::GameEvents {

void CountdownState::Begin(int seconds) {
  RemainingTime = seconds;
  // The state objects are used again each round, so part of a second may be left over.
  m_TimerRemaining = 0;
  Context->SendData();
}
void CountdownState::UpdateState() {
  if (!SecondPassed(m_TimerRemaining, Context->DeltaTime)) return;
  if (RemainingTime > 0) --RemainingTime;
  Context->SendData();
  // Reached only after a second has passed, even with a time of 0. Otherwise Waiting and Preparing
  // could call each other without end while players are missing.
  if (RemainingTime < 1) OnTimeUp();
}

void StateWaiting::Enter() {
  if (!Context->NextEvent) Context->NextEvent = Context->GetRaddomEventForCurrentRoom();
  Begin(Context->Setup.DurationCooldownBetweenEvents);
}
void StateWaiting::OnTimeUp() { Context->ChangeState(State::Preparing); }

void StatePreparing::Enter() {
  const int players = int(Context->RegisteredMembers().size());
  auto& next = Context->NextEvent;
  if (players < Context->Setup.MinPlayers) return Context->ChangeState(State::Waiting);
  if (!next || players < next->MinPlaying()) next = Context->GetRaddomEventForCurrentRoom();
  if (!next || players < next->MinPlayers()) return Context->ChangeState(State::Waiting);  // it stays announced
  Context->CurrentEvent = std::exchange(next, Context->GetRaddomEventForCurrentRoom());
  Context->ChangeState(State::Start);
}

void StateStart::Enter() {
  Context->CurrentEvent->Initialize();
  Begin(Context->CurrentEvent->DurationPreparation());
}
// Counts the members who have lost their connection. They count as players when play begins, so that they have time to
// come back.
static int Absent(const EventManager& context) {
  return int(std::ranges::count_if(context.CurrentEvent->Members(), [&](const EventMemberServer& member) {
    return std::ranges::find(context.CurrentRoom.Players, member.UserId, &PlayerServerView::UserId) ==
           context.CurrentRoom.Players.end();
  }));
}
void StateStart::OnTimeUp() {
  // With 3 needed, 2 registered and 1 absent, play begins.
  if (int(Context->RegisteredMembers().size()) + Absent(*Context) >= Context->CurrentEvent->MinPlayers())
    return Context->ChangeState(State::Gameplay);
  Context->SendNotification(TextType::NotEnoughPlayers);
  Context->ChangeState(State::End);
}

void StateGameplay::Enter() { Context->CurrentEvent->StartEvent(); }
void StateGameplay::UpdateState() {
  ServerBaseEvent& event = *Context->CurrentEvent;
  if (event.IsActive) event.UpdateEvent();
  // Comes last: End drops CurrentEvent on its way to Waiting, so the reference is dead afterwards.
  if (event.IsFinished) Context->ChangeState(State::End);
}
void StateGameplay::Exit() { Context->CurrentEvent->EndEvent(); }

void StateEnd::Enter() {
  // Sent first, because leaving this state destroys the event with its results.
  Context->SendData();
  Context->ChangeState(State::Waiting);
}
void StateEnd::Exit() { Context->CurrentEvent.reset(); }

}  // namespace Drav::Multiplayer::Server::GameEvents
