#pragma once
// Tasks and routines: functions that wait with co_await and go on in a later frame. Main thread only, except Background
// and Loop::Post.
//
// A Task starts at once and runs to its first wait. As a member function of a component it ends with the component;
// a free function that takes a Ref outlives it. A Routine belongs to a component and ends when its object is switched
// off.
#include <coroutine>
#include <exception>
#include <optional>

#include "engine/loop/cancel.h"

namespace engine {

enum class Clock : uint8_t { Game, Unscaled, Real };
enum class Phase : uint8_t { Update, Physics, EndOfFrame };

struct RoutineState;

struct PromiseBase : Link {  // a task is listed in Loop::m_Running
  std::coroutine_handle<> Self;
  Shared<CancelState> Life;      // of the object whose member function this is
  RoutineState* Host = nullptr;  // set for routines
};

// Base of everything that can be awaited. It lives in the coroutine's frame, so waiting allocates nothing, and unlinks
// itself when that frame is destroyed.
class Wait : public Link {
 public:
  virtual ~Wait() = default;
  virtual bool Ready() { return true; }  // asked once in each turn of the phase
  void Resume();

 protected:
  explicit Wait(CancelToken token) : m_Token(std::move(token)) {}
  Wait(const Wait&) = delete;
  template <class P> bool Suspend(std::coroutine_handle<P> coroutine, Link& list) {
    return Suspend(coroutine, coroutine.promise(), list);
  }
  void ThrowIfFailed() const {
    if (m_Cancelled) throw Cancelled{};
    if (m_Error) std::rethrow_exception(m_Error);
  }

 private:
  struct Tie final : CancelNode {
    Wait* Waiting = nullptr;
    void OnCancelled() override;
  };
  bool Suspend(std::coroutine_handle<> coroutine, PromiseBase& promise, Link& list);
  bool Bind(Tie& tie, CancelState* state);  // true: already cancelled

  friend class Loop;
  std::coroutine_handle<> m_Coroutine;
  PromiseBase* m_Promise = nullptr;
  CancelToken m_Token;
  Tie m_Life, m_Wish;  // the end of the coroutine's object, and the token of this wait
  std::exception_ptr m_Error;
  bool m_Cancelled = false;
};

// The result of a task. It stands beside the coroutine's frame, which is gone before anybody learns of the end.
struct OutcomeBase : Counted {
  Link Waits;
  std::exception_ptr Error;
  const char* Function = "";
  int Line = 0;
  bool Done = false, Seen = false;  // Seen: somebody took the result, or it was an error that somebody caught
  bool IsAbandoned = false;         // the task that would have taken it has ended
  void Finish();
  void ReportUnseenError();

 protected:
  ~OutcomeBase() {
    if (Error && !Seen) ReportUnseenError();
  }
};
struct Nothing {};
template <class T> struct Outcome final : OutcomeBase {
  std::optional<std::conditional_t<std::is_void_v<T>, Nothing, T>> Value;
};

// A handle to a running function: copyable, any number may await it. Dropping it lets the function run on.
template <class T = void> class Task {
 public:
  struct promise_type;
  Task() : m_Outcome(new Outcome<T>) {  // already finished, without a value
    m_Outcome->Done = true;
  }
  explicit Task(Shared<Outcome<T>> outcome) : m_Outcome(std::move(outcome)) {}

  bool Done() const { return m_Outcome->Done; }
  bool Failed() const { return m_Outcome->Done && m_Outcome->Error; }
  void Detach() const {}  // says that nobody waits

  class Awaiter : public Wait {
   public:
    Awaiter(Shared<Outcome<T>> outcome, CancelToken token) : Wait(std::move(token)), m_Outcome(std::move(outcome)) {}
    ~Awaiter() override { m_Outcome->IsAbandoned |= !m_Outcome->Done; }
    bool await_ready() const { return m_Outcome->Done; }
    template <class P> bool await_suspend(std::coroutine_handle<P> coroutine) {
      return Suspend(coroutine, m_Outcome->Waits);
    }
    T await_resume() {
      ThrowIfFailed();
      m_Outcome->Seen = true;
      if (m_Outcome->Error) std::rethrow_exception(m_Outcome->Error);
      if constexpr (!std::is_void_v<T>) {
        if constexpr (std::is_copy_constructible_v<T>)
          if (m_Outcome->References > 1) return *m_Outcome->Value;  // others may ask too
        return std::move(*m_Outcome->Value);
      }
    }

   private:
    Shared<Outcome<T>> m_Outcome;
  };
  Awaiter operator co_await() const& { return {m_Outcome, {}}; }
  Awaiter operator co_await() && { return {std::move(m_Outcome), {}}; }
  Awaiter With(CancelToken token) const { return {m_Outcome, std::move(token)}; }  // ends the wait, not the task

 private:
  Shared<Outcome<T>> m_Outcome;
};

// A result that somebody sets by hand.
template <class T = void> class Completion {
 public:
  Completion() : m_Outcome(new Outcome<T>) {}
  template <class... V> bool Set(V&&... value) const {  // false: it was set before
    if (m_Outcome->Done) return false;
    auto outcome = m_Outcome;
    outcome->Value.emplace(std::forward<V>(value)...);
    outcome->Finish();
    return true;
  }
  void Fail(std::exception_ptr error) const {
    if (m_Outcome->Done) return;
    auto outcome = m_Outcome;
    outcome->Error = std::move(error);
    outcome->Finish();
  }
  bool Done() const { return m_Outcome->Done; }
  Task<T> Get() const { return Task<T>(m_Outcome); }

 private:
  Shared<Outcome<T>> m_Outcome;
};

template <class T>
concept LivingReference =
    std::is_class_v<std::remove_cvref_t<T>> && std::is_convertible_v<std::remove_cvref_t<T>*, const Living*>;
template <class T>
concept LivingPointer = std::is_pointer_v<std::remove_cvref_t<T>> && std::is_convertible_v<T, const Living*>;

template <class T> struct TaskPromise : PromiseBase {
  Shared<Outcome<T>> Result{new Outcome<T>};

  TaskPromise();
  // The compiler offers *this, except for lambdas, then the arguments. A task is bound to the first of them if that is
  // a Living or points to one, else to the second if that points to one.
  template <LivingReference Owner, class... A> explicit TaskPromise(Owner& owner, A&...) : TaskPromise() {
    BindTo(&owner);
  }
  template <LivingPointer Owner, class... A> explicit TaskPromise(Owner& owner, A&...) : TaskPromise() {
    BindTo(owner);
  }
  template <class Closure, LivingPointer Owner, class... A>
    requires(!LivingReference<Closure> && !LivingPointer<Closure>)
  explicit TaskPromise(const Closure&, Owner& owner, A&...) : TaskPromise() {
    BindTo(owner);
  }

  std::suspend_never initial_suspend(const char* function = __builtin_FUNCTION(),
                                     int line = __builtin_LINE()) noexcept {
    Result->Function = function;
    Result->Line = line;
    return {};
  }
  void unhandled_exception() noexcept { Result->Error = std::current_exception(); }

  struct Final {  // locals and arguments are gone before the awaiters go on
    bool await_ready() noexcept { return false; }
    template <class P> void await_suspend(std::coroutine_handle<P> coroutine) noexcept {
      auto result = coroutine.promise().Result;
      coroutine.destroy();
      result->Finish();
    }
    void await_resume() noexcept {}
  };
  Final final_suspend() noexcept { return {}; }

 private:
  void BindTo(const Living* owner) {
    if (owner) Life = Shared<CancelState>(const_cast<Living*>(owner)->LifeToken().State());
  }
};
template <class T> struct Task<T>::promise_type : TaskPromise<T> {
  using TaskPromise<T>::TaskPromise;
  Task get_return_object() {
    this->Self = std::coroutine_handle<promise_type>::from_promise(*this);
    return Task(this->Result);
  }
  void return_value(T value) { this->Result->Value.emplace(std::move(value)); }
};
template <> struct Task<void>::promise_type : TaskPromise<void> {
  using TaskPromise<void>::TaskPromise;
  Task get_return_object() {
    Self = std::coroutine_handle<promise_type>::from_promise(*this);
    return Task(Result);
  }
  void return_void() {}
};

struct RoutineState : Counted, Link {  // listed in its component
  std::coroutine_handle<> Frame;
  Link Waits;
  Shared<RoutineState> Self;  // until the end
  int Depth = 0;
  bool Stopping = false;
  void Run(std::coroutine_handle<> coroutine);
  void End();  // destroys the frame and its locals; one that ends itself runs on to its next wait
};

class RoutineHandle {
 public:
  RoutineHandle() = default;
  explicit RoutineHandle(Shared<RoutineState> state) : m_State(std::move(state)) {}
  bool Running() const { return m_State && m_State->Frame && !m_State->Stopping; }
  explicit operator bool() const { return bool(m_State); }  // stays true after the end
  void Stop() const {
    if (m_State) m_State->End();
  }

  class Awaiter : public Wait {
   public:
    explicit Awaiter(Shared<RoutineState> state) : Wait({}), m_State(std::move(state)) {}
    bool await_ready() const { return !m_State || !m_State->Frame; }
    template <class P> bool await_suspend(std::coroutine_handle<P> coroutine) {
      return Suspend(coroutine, m_State->Waits);
    }
    void await_resume() const { ThrowIfFailed(); }

   private:
    Shared<RoutineState> m_State;
  };
  Awaiter operator co_await() const { return Awaiter(m_State); }

 private:
  Shared<RoutineState> m_State;
};

class [[nodiscard]] Routine {  // does nothing until Component::StartRoutine
 public:
  struct promise_type : PromiseBase {
    Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept {
      Host->Stopping = true;
      return {};
    }
    void unhandled_exception() noexcept;
    void return_void() {}
  };
  Routine(Routine&& other) noexcept : m_Frame(std::exchange(other.m_Frame, nullptr)) {}
  ~Routine() {
    if (m_Frame) m_Frame.destroy();
  }
  RoutineHandle Start(Link& host);  // its first step runs inside

 private:
  explicit Routine(std::coroutine_handle<promise_type> frame) : m_Frame(frame) {}
  std::coroutine_handle<promise_type> m_Frame;
};

struct FrameTime {
  double Game = 0, Unscaled = 0, Real = 0;  // seconds since the program started
  float Delta = 0, UnscaledDelta = 0, Scale = 1;
  float FixedStep = 0.02f, MaxDelta = 0.333f;
  uint64_t Frame = 0;
  double Now(Clock clock) const { return clock == Clock::Game ? Game : clock == Clock::Unscaled ? Unscaled : Real; }
};

class Loop {
 public:
  FrameTime Time;

  void Post(std::function<void()> call);  // from any thread; runs in the next update phase

  // For the frame.
  void RunPosted();
  void Poll(Phase phase);  // asks every wait of the phase once; those that are ready go on inside
  void UnwindCancelled();
  void Shutdown();  // destroys whatever still waits

 private:
  template <class T> friend struct TaskPromise;
  friend class Wait;
  friend Link& WaitsOf(Phase phase);
  Link m_Waits[3], m_Cancelled, m_Running;
};
extern Loop loop;
inline Link& WaitsOf(Phase phase) { return loop.m_Waits[int(phase)]; }

template <class T> TaskPromise<T>::TaskPromise() { loop.m_Running.Append(*this); }

template <class F> class UntilWait : public Wait {
 public:
  UntilWait(F test, Phase phase, CancelToken token) : Wait(std::move(token)), m_Test(std::move(test)), m_Phase(phase) {}
  bool await_ready() { return m_Test(); }
  template <class P> bool await_suspend(std::coroutine_handle<P> coroutine) {
    return Suspend(coroutine, WaitsOf(m_Phase));
  }
  void await_resume() const { ThrowIfFailed(); }
  bool Ready() override { return m_Test(); }

 private:
  F m_Test;
  Phase m_Phase;
};
// Asked at once (a condition that holds costs no frame), then once in each frame or physics step.
template <class F> UntilWait<std::decay_t<F>> Until(F&& test, CancelToken token = {}, Phase phase = Phase::Update) {
  return {std::forward<F>(test), phase, std::move(token)};
}

class DelayWait : public Wait {
 public:
  DelayWait(double due, uint64_t frame, Clock clock, Phase phase, CancelToken token)
      : Wait(std::move(token)), m_Due(due), m_Frame(frame), m_Clock(clock), m_Phase(phase) {}
  bool await_ready() const { return false; }
  template <class P> bool await_suspend(std::coroutine_handle<P> coroutine) {
    return Suspend(coroutine, WaitsOf(m_Phase));
  }
  void await_resume() const { ThrowIfFailed(); }
  bool Ready() override { return loop.Time.Frame >= m_Frame && loop.Time.Now(m_Clock) >= m_Due; }

 private:
  double m_Due;
  uint64_t m_Frame;
  Clock m_Clock;
  Phase m_Phase;
};
inline DelayWait Frames(int count, CancelToken token = {}) {
  return {0, loop.Time.Frame + uint64_t(count), Clock::Real, Phase::Update, std::move(token)};
}
inline DelayWait NextFrame(CancelToken token = {}) { return Frames(1, std::move(token)); }
inline DelayWait Delay(double seconds, Clock clock = Clock::Game, CancelToken token = {}) {
  return {loop.Time.Now(clock) + seconds, loop.Time.Frame + 1, clock, Phase::Update, std::move(token)};
}
inline DelayWait PhysicsStep(CancelToken token = {}) { return {0, 0, Clock::Real, Phase::Physics, std::move(token)}; }
inline DelayWait EndOfFrame(CancelToken token = {}) { return {0, 0, Clock::Real, Phase::EndOfFrame, std::move(token)}; }

Task<void> WhenAll(std::vector<Task<void>> tasks);  // waits for all, then rethrows the first error
template <class... T> Task<void> WhenAll(Task<void> first, T... rest) {
  return WhenAll(std::vector<Task<void>>{std::move(first), std::move(rest)...});
}
Task<bool> FinishedWithin(Task<void> task, double seconds, Clock clock = Clock::Unscaled);  // false: the task goes on

// Runs on a worker thread. A task that awaits it continues in the update phase. The function touches nothing of the
// scene.
Task<void> Background(std::function<void()> work);

}  // namespace engine
