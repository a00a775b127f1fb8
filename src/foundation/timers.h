#pragma once
// Countdowns that a component owns, and calls that come later. They end with their owner's object.
#include <functional>

#include "engine/scene/scene.h"
#include "engine/text/date.h"

namespace Drav {

// The base of the countdowns in seconds and milliseconds. The events carry the timer's id.
class CountdownTimer {
 public:
  CountdownTimer(const CountdownTimer&) = delete;
  virtual ~CountdownTimer();

  int Id;
  bool IsRunning = false, IsPaused = false, UseTimeScale = true;
  engine::Event<int> OnTimerStart, OnTimerEnd, OnTimerRestart, OnTimerPause, OnTimerResume, OnTimerStop;

  void Start(int amount, bool useTimeScale = true);  // does nothing while it runs
  void Stop(bool reset = true);                      // without OnTimerEnd
  void Pause();
  void Resume();
  void Restart();  // with the amount of the last start
  void Reset();    // stops and forgets all listeners

 protected:
  CountdownTimer(engine::Component* owner, int id);
  virtual engine::Routine TimerUpdateSteprun() = 0;
  virtual void SendTimerEvent() = 0;
  virtual void ForgetListeners();
  bool Begin(int amount);  // false: it is over already
  void Count(int amount);
  void End();

  int m_Initial = 0, m_Current = 0, m_Elapsed = 0;

 private:
  virtual const char* Unit() const = 0;
  engine::Ref<engine::Component> m_Owner;
  engine::RoutineHandle m_Steprun;
};

// Counts whole seconds. The running second goes on during a pause, but it is counted only after Resume.
class TimerSteprun final : public CountdownTimer {
 public:
  explicit TimerSteprun(engine::Component* owner, int id = -1) : CountdownTimer(owner, id) {}  // -1: any id
  engine::Event<int, int> OnChangeSeconds, OnChangeElapsedSeconds;
  int InitialSeconds() const { return m_Initial; }
  int CurrentSeconds() const { return m_Current; }
  int ElapsedSeconds() const { return m_Elapsed; }

 private:
  engine::Routine TimerUpdateSteprun() override;
  void SendTimerEvent() override;
  void ForgetListeners() override;
  const char* Unit() const override { return "seconds"; }
};

// Counts the time of each frame. The last value may lie below zero.
class TimerSteprunMilliseconds final : public CountdownTimer {
 public:
  explicit TimerSteprunMilliseconds(engine::Component* owner, int id = -1) : CountdownTimer(owner, id) {}
  engine::Event<int, int> OnChangeMilliseconds, OnChangeElapsedMillseconds;
  int InitialMillseconds() const { return m_Initial; }
  int CurrentMilliseconds() const { return m_Current; }
  int ElapsedMilliseconds() const { return m_Elapsed; }

 private:
  engine::Routine TimerUpdateSteprun() override;
  void SendTimerEvent() override;
  void ForgetListeners() override;
  const char* Unit() const override { return "milliseconds"; }
};

// Counts down to a date once a second. It reads the device's clock only at the start.
class TimerSteprunDateTime {
 public:
  explicit TimerSteprunDateTime(engine::Component* owner, std::string id = {}) : Id(std::move(id)), Owner(owner) {}
  TimerSteprunDateTime(const TimerSteprunDateTime&) = delete;
  ~TimerSteprunDateTime() { m_Steprun.Stop(); }

  std::string Id;
  bool IsRunning = false;
  engine::Event<const std::string&> OnEnd, OnStopped;
  engine::Event<int> OnChanged;                              // seconds left
  void Start(int64_t targetTime, bool useTimeScale = true);  // Unix seconds
  void Stop();

 private:
  engine::Routine Timer(int64_t secondsLeft, engine::Clock clock);
  engine::Ref<engine::Component> Owner;
  engine::RoutineHandle m_Steprun;
};

struct InvokeDelay {  // the handle stops the call
  static engine::RoutineHandle Delay(engine::Component* behaviour, std::function<void()> callback, float seconds,
                                     bool ignoreTimeScale = false);
  static engine::RoutineHandle Delay(engine::Component* behaviour, std::function<void()> callback,
                                     std::function<bool()> predicate);
  static engine::RoutineHandle Delay(engine::Component* behaviour, std::function<void()> callback,
                                     engine::Task<void> wait);
};

}  // namespace Drav
