#pragma once
// The phases that a room's events go through on the server, round and round.
#include "engine/types/type.h"
#include "foundation/state_machine.h"

namespace Drav::Multiplayer::Server::GameEvents {

class EventManager;

enum class State : uint8_t { None, Waiting, Preparing, Start, Gameplay, End };
ENUM(State, None, Waiting, Preparing, Start, Gameplay, End)

using EventState = Nox::StateMachine::IState<EventManager>;

// Counts whole seconds down, and tells the players of each.
class CountdownState : public EventState {
 public:
  int RemainingTime = 0;
  void UpdateState() override;

 protected:
  void Begin(int seconds);
  virtual void OnTimeUp() = 0;

 private:
  float m_TimerRemaining = 0;
};

class StateWaiting final : public CountdownState {  // the pause before each event
  void Enter() override;
  void OnTimeUp() override;
};
class StatePreparing final : public EventState {  // takes no time: the announced event begins, or the pause does again
  void Enter() override;
};
class StateStart final : public CountdownState {  // the countdown, with the members who will play
  void Enter() override;
  void OnTimeUp() override;
};
class StateGameplay final : public EventState {  // pays when it is left
  void Enter() override;
  void UpdateState() override;
  void Exit() override;
};
class StateEnd final : public EventState {  // takes no time: tells the results
  void Enter() override;
  void Exit() override;
};

}  // namespace Drav::Multiplayer::Server::GameEvents
