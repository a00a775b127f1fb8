#include <mutex>

#include "engine/core/log.h"
#include "engine/loop/task.h"

namespace engine {

// Never destroyed, so that what still waits when a program ends stays known to it.
[[clang::no_destroy]] Loop loop;

void StopBackground();  // in background_*.cpp: returns when no worker runs any more, and leaves out what hasn't begun

static void WakeAll(Link& waits) {
  Link batch;
  batch.TakeAll(waits);
  while (batch.Linked()) static_cast<Wait*>(batch.Next)->Resume();
}

void CancelState::Cancel() {
  if (Cancelled) return;
  Cancelled = true;
  Shared<CancelState> keep(this);
  while (Nodes.Linked()) {
    auto* node = static_cast<CancelNode*>(Nodes.Next);
    node->Unlink();
    node->OnCancelled();
  }
}

void CancelToken::OnCancel(std::function<void()> call) const {
  if (!m_State) return;
  if (m_State->Cancelled) return call();
  struct Call final : CancelNode {
    std::function<void()> Function;
    void OnCancelled() override { Function(); }
  };
  auto node = std::make_unique<Call>();
  node->Function = std::move(call);
  m_State->Nodes.Append(*node);
  m_State->Owned.push_back(std::move(node));
}

void CancelSource::Follow(const CancelToken& parent) {
  if (!parent.State()) return;
  CancelState* mine = Token().State();
  if (parent.Cancelled()) return mine->Cancel();
  struct Chain final : CancelNode {
    CancelState* Child = nullptr;
    void OnCancelled() override { Child->Cancel(); }
  };
  auto node = std::make_unique<Chain>();
  node->Child = mine;
  parent.State()->Nodes.Append(*node);
  mine->Owned.push_back(std::move(node));  // unlinked when the child goes first
}

void Living::EndLife() {
  // One cancelled state serves all that never had a task. It outlives the statics that end with the program.
  static const auto& ended = *new Shared<CancelState>([] {
    Shared<CancelState> state(new CancelState);
    state->Cancelled = true;
    return state;
  }());
  Retire();
  if (m_Life)
    m_Life->Cancel();
  else
    m_Life = ended;
}

void Wait::Tie::OnCancelled() {
  Waiting->m_Cancelled = true;
  loop.m_Cancelled.Append(*Waiting);
}

bool Wait::Bind(Tie& tie, CancelState* state) {
  if (!state) return false;
  if (state->Cancelled) return true;
  tie.Waiting = this;
  state->Nodes.Append(tie);
  return false;
}

bool Wait::Suspend(std::coroutine_handle<> coroutine, PromiseBase& promise, Link& list) {
  ExpectMainThread("a wait");
  if (Bind(m_Life, promise.Life.get()) || Bind(m_Wish, m_Token.State())) {
    m_Life.Unlink();
    m_Cancelled = true;
    return false;  // goes on at once and throws
  }
  m_Coroutine = coroutine;
  m_Promise = &promise;
  list.Append(*this);
  return true;
}

void Wait::Resume() {
  Unlink();
  m_Life.Unlink();
  m_Wish.Unlink();
  if (RoutineState* routine = m_Promise->Host)
    routine->Run(m_Coroutine);
  else
    m_Coroutine.resume();
}

void OutcomeBase::Finish() {
  Done = true;
  WakeAll(Waits);
}

void OutcomeBase::ReportUnseenError() {
  try {
    std::rethrow_exception(Error);
  } catch (const Cancelled&) {
    // The usual end of a task whose object is gone.
  } catch (...) {
    if (IsAbandoned)
      return LogInfo("task {}:{} failed when nobody waited any more: {}", Function, Line, CurrentError());
    LogError("unhandled error in task {}:{}: {}", Function, Line, CurrentError());
  }
}

RoutineHandle Routine::Start(Link& host) {
  Shared<RoutineState> state(new RoutineState);
  auto frame = std::exchange(m_Frame, nullptr);
  frame.promise().Host = state.get();
  state->Frame = frame;
  state->Self = state;
  host.Append(*state);
  state->Run(frame);
  return RoutineHandle(state);
}

void Routine::promise_type::unhandled_exception() noexcept {
  try {
    throw;
  } catch (const Cancelled&) {
    // A wait inside was cancelled: the routine ends with it.
  } catch (...) {
    LogError("unhandled error in a routine: {}", CurrentError());
  }
}

void RoutineState::Run(std::coroutine_handle<> coroutine) {
  Shared<RoutineState> keep(this);
  ++Depth;
  coroutine.resume();
  if (--Depth == 0 && Stopping) End();
}

void RoutineState::End() {
  Stopping = true;
  if (Depth > 0 || !Frame) return;
  Shared<RoutineState> keep(this);
  Unlink();
  std::exchange(Frame, nullptr).destroy();
  Self = {};
  WakeAll(Waits);
}

static std::mutex s_PostMutex;
[[clang::no_destroy]] static std::vector<std::function<void()>> s_Posted;

void Loop::Post(std::function<void()> call) {
  std::lock_guard lock(s_PostMutex);
  s_Posted.push_back(std::move(call));
}

void Loop::RunPosted() {
  std::vector<std::function<void()>> now;
  {
    std::lock_guard lock(s_PostMutex);
    now.swap(s_Posted);
  }
  for (auto& call : now) try {
      call();
    } catch (...) {
      LogError("unhandled error in a posted call: {}", CurrentError());
    }
}

void Loop::Poll(Phase phase) {
  Link& waits = m_Waits[int(phase)];
  Link batch;
  batch.TakeAll(waits);
  while (batch.Linked()) {
    Wait& wait = *static_cast<Wait*>(batch.Next);
    waits.Append(wait);
    bool ready;
    try {
      ready = wait.Ready();
    } catch (...) {
      wait.m_Error = std::current_exception();
      ready = true;
    }
    if (ready && !wait.m_Cancelled) wait.Resume();
  }
}

void Loop::UnwindCancelled() {
  while (m_Cancelled.Linked()) WakeAll(m_Cancelled);  // a task that ends may cancel others
}

void Loop::Shutdown() {
  UnwindCancelled();
  while (m_Running.Linked()) {
    auto* promise = static_cast<PromiseBase*>(m_Running.Next);
    promise->Unlink();
    promise->Self.destroy();
  }
  StopBackground();  // what workers read is about to end
}

Task<void> WhenAll(std::vector<Task<void>> tasks) {
  std::exception_ptr first;
  for (Task<void>& task : tasks) {
    try {
      co_await task;
    } catch (...) {
      if (!first) first = std::current_exception();
    }
  }
  if (first) std::rethrow_exception(first);
}

static Task<void> SettleWith(Task<void> task, Completion<bool> completion) {
  std::exception_ptr error;
  try {
    co_await task;
  } catch (...) {
    error = std::current_exception();
  }
  if (error)
    completion.Fail(error);
  else
    completion.Set(true);
}
static Task<void> ExpireAfter(double seconds, Clock clock, Completion<bool> completion, CancelToken stop) {
  co_await Delay(seconds, clock, stop);
  completion.Set(false);
}
Task<bool> FinishedWithin(Task<void> task, double seconds, Clock clock) {
  Completion<bool> completion;
  CancelSource timer;
  SettleWith(task, completion).Detach();
  ExpireAfter(seconds, clock, completion, timer.Token()).Detach();
  bool inTime = co_await completion.Get();
  timer.Cancel();
  co_return inTime;
}

}  // namespace engine
