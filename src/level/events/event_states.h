#pragma once
// The phases of the room's events on the player's side. The server says which phase comes next; any may follow any
// other.
#include "engine/core/event.h"
#include "foundation/state_machine.h"

namespace Drav::Multiplayer::Client::GameEvents {

class BaseGameEventsEventInfoPanel;
class ClientBaseEvent;
class EventManager;
class GameEventsGameplayPanel;

using EventState = Nox::StateMachine::IState<EventManager>;

// Shows the next event and the time until it begins.
class CountdownState : public EventState {
 public:
  void Exit() override;

 protected:
  // Without an event there is no panel.
  void CreateStartPanel(const ClientBaseEvent* event, int time, engine::Event<int>& onTimeChanged);
  engine::Ref<BaseGameEventsEventInfoPanel> m_StartPanel;
  engine::Connections m_Listeners;
};

class StateWaiting final : public CountdownState {  // waits with its panel until the last event's score is hidden
  void Enter() override;
};
class StateStart final : public CountdownState {  // the countdown of the event
  void Enter() override;
};

class StateGameplay final : public EventState {
  void Enter() override;
  void UpdateState() override;
  void Exit() override;
  void ShowResults();
  engine::Ref<GameEventsGameplayPanel> GameplayPanel;
  engine::Connections m_Listeners;
};

class StateEnd final : public EventState {  // shows the results until the player has read them
  void Enter() override;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
