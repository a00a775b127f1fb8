/*
 * Runs countdowns as routines on an owning component, and calls a function after a delay or once a
 * condition holds. Start launches the derived class's routine, which opens with Begin, lowers the
 * value with Count, reports it through SendTimerEvent and finishes with End. IsRunning is the
 * state that the routine and the public methods share: listeners run in the middle of a run and
 * may change it, so it is tested again after events. The countdown to a date stands apart from
 * that base but follows the same pattern.
 */
#include "foundation/timers.h"

#include "engine/core/random.h"
#include "foundation/clock.h"

namespace Drav {

using engine::Clock;
using engine::Routine;

// Any negative id, not just -1, is replaced by a random one that is not negative.
CountdownTimer::CountdownTimer(engine::Component* owner, int id)
    : Id(id < 0 ? engine::random.Range(0, INT32_MAX) : id), m_Owner(owner) {}
// The routine works on this object, and the owner may outlive it, so the routine has to end here.
// No event is sent.
CountdownTimer::~CountdownTimer() { m_Steprun.Stop(); }

void CountdownTimer::Start(int amount, bool useTimeScale) {
  if (IsRunning || !m_Owner) return;
  m_Steprun.Stop();
  UseTimeScale = useTimeScale;
  m_Initial = amount;
  // The routine runs inside this call up to its first wait and reads m_Initial at once, so the
  // amount and the time scale must be set before.
  engine::RoutineHandle started = m_Owner->StartRoutine(TimerUpdateSteprun());
  if (IsRunning) m_Steprun = started;  // it may have ended inside the call
}
void CountdownTimer::Stop(bool reset) {
  if (!IsRunning) return;
  // Cleared before the events go out, so that a Stop from a listener returns at once.
  IsRunning = false;
  m_Steprun.Stop();
  if (reset) {
    m_Current = m_Elapsed = 0;
    SendTimerEvent();
  }
  // A paused timer reports its resume before its stop, and the next run does not begin paused.
  if (std::exchange(IsPaused, false)) OnTimerResume(Id);
  OnTimerStop(Id);
}
void CountdownTimer::Pause() {
  if (!IsRunning || IsPaused) return;
  IsPaused = true;
  OnTimerPause(Id);
}
void CountdownTimer::Resume() {
  if (!IsRunning || !IsPaused) return;
  IsPaused = false;
  OnTimerResume(Id);
}
void CountdownTimer::Restart() {
  if (m_Initial == 0) {
    engine::LogError("TimerSteprun with id {}, Restart(): Failed to restart timer with 0 {}", Id, Unit());
    return;
  }
  // Stop sends events, and a listener may start the timer with another amount, so this one is kept
  // first.
  int amount = m_Initial;
  Stop(true);
  Start(amount, UseTimeScale);
  OnTimerRestart(Id);
}
void CountdownTimer::Reset() {
  // The listeners still hear of the stop; they are forgotten after it.
  Stop(true);
  ForgetListeners();
}
void CountdownTimer::ForgetListeners() {
  for (engine::Event<int>* event :
       {&OnTimerStart, &OnTimerEnd, &OnTimerRestart, &OnTimerPause, &OnTimerResume, &OnTimerStop})
    event->Clear();
}

bool CountdownTimer::Begin(int amount) {
  IsRunning = true;
  // A negative amount becomes 0: Start(-5) sends OnTimerStart and then OnTimerEnd before it
  // returns, and Restart refuses the 0 that is left.
  m_Initial = m_Current = std::max(amount, 0);
  m_Elapsed = 0;
  OnTimerStart(Id);
  return IsRunning;
}
void CountdownTimer::Count(int amount) {
  m_Current -= amount;
  m_Elapsed += amount;
}
void CountdownTimer::End() {
  if (!IsRunning) return;
  IsRunning = IsPaused = false;
  // The handle is dropped before the event, so that a Start from a listener has no hold on this
  // routine, which is still running here.
  m_Steprun = {};
  OnTimerEnd(Id);
}

// After each event a listener may have stopped the timer, or started it anew; this run then does no more.
Routine TimerSteprun::TimerUpdateSteprun() {
  if (!Begin(m_Initial)) co_return;
  // Start(3) reports 2, 1 and 0 seconds left, a second apart, and then ends. The 3 itself is not
  // reported.
  while (m_Current >= 1) {
    co_await engine::Delay(1, UseTimeScale ? Clock::Game : Clock::Real);
    co_await engine::Until([this] { return !IsPaused; });
    Count(1);
    SendTimerEvent();
    if (!IsRunning) co_return;
  }
  End();
}
void TimerSteprun::SendTimerEvent() {
  // Both values are read before the first event, because a listener that stops the timer sets them
  // to 0. The second event then still matches the first.
  int current = m_Current, elapsed = m_Elapsed;
  OnChangeSeconds(Id, current);
  OnChangeElapsedSeconds(Id, elapsed);
}
void TimerSteprun::ForgetListeners() {
  CountdownTimer::ForgetListeners();
  OnChangeSeconds.Clear();
  OnChangeElapsedSeconds.Clear();
}

Routine TimerSteprunMilliseconds::TimerUpdateSteprun() {
  if (!Begin(m_Initial)) co_return;
  while (m_Current >= 1) {
    // The first frame is counted inside Start. With frames of 17 ms, Start(50) reports 33, 16 and
    // -1, and the end follows one frame later. A frame that finds the timer paused is still
    // counted, but its event waits for Resume.
    Count(engine::RoundToInt((UseTimeScale ? engine::loop.Time.Delta : engine::loop.Time.UnscaledDelta) * 1000));
    co_await engine::Until([this] { return !IsPaused; });
    SendTimerEvent();
    if (!IsRunning) co_return;
    co_await engine::NextFrame();
  }
  End();
}
void TimerSteprunMilliseconds::SendTimerEvent() {
  int current = m_Current, elapsed = m_Elapsed;
  OnChangeMilliseconds(Id, current);
  OnChangeElapsedMillseconds(Id, elapsed);
}
void TimerSteprunMilliseconds::ForgetListeners() {
  CountdownTimer::ForgetListeners();
  OnChangeMilliseconds.Clear();
  OnChangeElapsedMillseconds.Clear();
}

void TimerSteprunDateTime::Start(int64_t targetTime, bool useTimeScale) {
  if (IsRunning || !Owner) return;
  // Set before the routine starts, because Timer sends its first OnChanged inside that call and
  // gives up if this is false.
  IsRunning = true;
  m_Steprun.Stop();
  engine::RoutineHandle started =
      Owner->StartRoutine(Timer(targetTime - ServerClock::DeviceTime(), useTimeScale ? Clock::Game : Clock::Real));
  if (IsRunning) m_Steprun = started;
}
void TimerSteprunDateTime::Stop() {
  if (!IsRunning) return;
  m_Steprun.Stop();
  IsRunning = false;
  OnStopped(Id);
}
Routine TimerSteprunDateTime::Timer(int64_t secondsLeft, Clock clock) {
  // With 3 seconds left it reports 3, 2 and 1, then OnEnd without a 0. A date in the past goes
  // straight to OnEnd, still inside Start.
  for (; secondsLeft > 0; --secondsLeft) {
    // The limit applies to the reported number; the loop goes on with the full 64 bits.
    OnChanged(int(std::min<int64_t>(secondsLeft, INT32_MAX)));
    if (!IsRunning) co_return;
    co_await engine::Delay(1, clock);
  }
  IsRunning = false;
  m_Steprun = {};
  OnEnd(Id);
}

// The arguments are taken by value, so the routine keeps its own copies after the caller has
// returned.
static Routine CallAfterDelay(std::function<void()> callback, float seconds, Clock clock) {
  co_await engine::Delay(seconds, clock);
  if (callback) callback();
}
static Routine CallWhen(std::function<void()> callback, std::function<bool()> predicate) {
  co_await engine::Until(predicate);
  if (callback) callback();
}
engine::RoutineHandle InvokeDelay::Delay(engine::Component* behaviour, std::function<void()> callback, float seconds,
                                         bool ignoreTimeScale) {
  return behaviour->StartRoutine(
      CallAfterDelay(std::move(callback), seconds, ignoreTimeScale ? Clock::Real : Clock::Game));
}
engine::RoutineHandle InvokeDelay::Delay(engine::Component* behaviour, std::function<void()> callback,
                                         std::function<bool()> predicate) {
  return behaviour->StartRoutine(CallWhen(std::move(callback), std::move(predicate)));
}
engine::RoutineHandle InvokeDelay::Delay(engine::Component* behaviour, std::function<void()> callback,
                                         engine::Task<void> wait) {
  // The condition holds its own copy of the task and asks it until it is done.
  return Delay(behaviour, std::move(callback), [wait] { return wait.Done(); });
}

}  // namespace Drav
