#pragma once
// A state machine, for code that goes through a few phases. The machine doesn't own its states.

namespace Nox::StateMachine {

template <class T> struct IState {
  virtual ~IState() = default;
  T* Context = nullptr;
  virtual void Enter() {}
  virtual void UpdateState() {}
  virtual void Exit() {}
  virtual void Dispose() {}
};
template <class T> struct IStateMachine {
  virtual ~IStateMachine() = default;
  IState<T>* CurrentState = nullptr;
  virtual void ChangeState(IState<T>& newState) {
    if (CurrentState) CurrentState->Exit();
    CurrentState = &newState;
    newState.Enter();
  }
};

}  // namespace Nox::StateMachine
