/*
 * Shows one room's events on screen and lets a developer push them on. Each draw first asks the
 * Ref whether there is a manager, then reads its facts, then offers the buttons, which act on it
 * at once through its public methods.
 */
#include "net/game_events/event_manager_debug_window.h"

namespace Drav::Multiplayer::Server::Debug {

using GameEvents::State;

DESCRIBE(EventManagerDebugWindow) {}

EventManagerDebugWindow& EventManagerDebugWindow::Create(GameEvents::EventManager& eventManager) {
  engine::SceneObject& object = engine::world.Create("EventManager Debug");
  object.Persist();
  auto& window = object.Add<EventManagerDebugWindow>();
  window.EventManager = eventManager;
  return window;
}

void EventManagerDebugWindow::DrawDebug(engine::DebugGui& gui) {
  // Places the window at the first draw only; ResetRect clears the flag, and the next draw places
  // it again.
  if (!std::exchange(m_Placed, true)) gui.MoveTo({10, 10});
  if (!EventManager) return gui.Label("EventManager not found!");
  DrawFacts(gui);
  DrawButtons(gui);
}

void EventManagerDebugWindow::DrawFacts(engine::DebugGui& gui) const {
  const GameEvents::EventManager& manager = *EventManager;
  std::string_view state = engine::EnumText(manager.CurrentStateEnum);
  std::string stateClass = manager.CurrentState ? fmt::format("State{}", state) : "null";
  gui.Label("State: {}", state);
  gui.Label("State Class: {}", stateClass);
  gui.Label("Delta Time: {:.4f}s", manager.DeltaTime);
  gui.Label("Current State:");
  gui.Label(manager.CurrentState ? "   Type: " + stateClass : "   No state");
  // Waiting and Start are the countdowns; in the other phases the cast gives null and no time is
  // shown.
  if (auto* countdown = dynamic_cast<const GameEvents::CountdownState*>(manager.CurrentState))
    gui.Label("      Remaining Time: {:.4f}s", float(countdown->RemainingTime));
  gui.Label("Room: {}", manager.CurrentRoom.Name);
  gui.Label("ID: {}", manager.CurrentRoom.Id);
  gui.Label("Current Event: {}", manager.CurrentEvent ? manager.CurrentEvent->ToDebugString() : "null");
  gui.Label("Next Event: {}", manager.NextEvent ? manager.NextEvent->UniqueEventId() : "null");
  gui.Label("RegisteredMembers: {}", manager.RegisteredMembers().size());
}

void EventManagerDebugWindow::DrawButtons(engine::DebugGui& gui) {
  if (gui.Button("Clear registered members")) EventManager->ClearRegisteredMembers();
  gui.Label("Change State:");
  // None is left out because ChangeState throws for it. Start or Gameplay without an event can end
  // up in Waiting.
  for (State state : {State::Waiting, State::Preparing, State::Start, State::Gameplay, State::End})
    if (gui.Button(std::string(engine::EnumText(state)).c_str())) EventManager->ChangeState(state);
  gui.Space();
  // Comes last, because the buttons above use the Ref that this one empties.
  if (gui.Button("Dispose")) std::exchange(EventManager, nullptr)->Dispose();
}

}  // namespace Drav::Multiplayer::Server::Debug
