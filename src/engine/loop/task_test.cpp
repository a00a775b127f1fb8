/*
 * Runs the tasks, events, cancellation and background work of the one global loop without real
 * frames. The tests play the frame loop themselves: Turn moves the clocks and lets the loop resume
 * what is due, so a task that waits for a frame goes on inside Turn, on the test's own thread.
 * Thing is an object whose life bounds its handlers and coroutines. The loop and its clocks carry
 * over from one test case to the next, so the tests count steps, not absolute times.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <stdexcept>
#include <string>
#include <thread>

#include "engine/core/event.h"
#include "engine/core/log.h"
#include "engine/loop/task.h"

using namespace engine;

namespace {

struct Thing : Living {
  // The body runs before the members are destroyed, so life ends while OnHit still exists. After a
  // call of End by hand, life is ended a second time here.
  ~Thing() override { End(); }
  void End() { EndLife(); }
  Event<int> OnHit;
  int Hits = 0;
  void Hit(int strength) { Hits += strength; }
  Task<void> Count(int& counter) {
    for (;;) {
      ++counter;
      co_await NextFrame();
    }
  }
};

// The clocks move first, so that tasks polled in this step read the new time. Only game time
// follows Scale.
void Turn(double seconds = 0.1) {
  ++loop.Time.Frame;
  loop.Time.Game += seconds * loop.Time.Scale;
  loop.Time.Unscaled += seconds;
  loop.Time.Real += seconds;
  loop.RunPosted();
  loop.Poll(Phase::Update);
  loop.UnwindCancelled();
}

}  // namespace

TEST_CASE("references and events end with their objects") {
  auto thing = std::make_unique<Thing>();
  auto other = std::make_unique<Thing>();
  Ref<Thing> ref = thing.get();
  thing->OnHit.Add(other.get(), &Thing::Hit);
  thing->OnHit.Add(other.get(), [&](int) { other.reset(); });  // the last handler that this owner sees
  thing->OnHit.Add(other.get(), [](int) { FAIL("its owner is gone"); });
  int total = 0;
  Connection kept = thing->OnHit.Add([&](int strength) { total += strength; });
  thing->OnHit(2);
  CHECK(!other);
  CHECK(total == 2);
  kept.Disconnect();
  thing->OnHit(2);
  CHECK(total == 2);
  thing->OnHit.Add([&](int) { thing.reset(); });  // an event may die while it is raised
  thing->OnHit(1);
  CHECK(!ref);
  CHECK(ref == nullptr);
}

TEST_CASE("tasks wait, answer, fail and end with their object") {
  LogCapture log;
  auto thing = std::make_unique<Thing>();
  int counter = 0;
  // Count runs to its first wait within the call, which gives 1, and the turn makes it 2. Its loop
  // has no end of its own; the death of thing has to stop it.
  thing->Count(counter).Detach();
  Turn();
  CHECK(counter == 2);
  thing.reset();
  Turn();
  CHECK(counter == 2);

  std::string order;
  Completion<int> answer;
  auto ask = [](Completion<int> from, std::string& to, char name) -> Task<int> {
    int value = co_await from.Get();
    to += name;
    co_return value + 1;
  };
  Task<int> first = ask(answer, order, 'a'), second = ask(answer, order, 'b');
  // Set resumes both waiters before it returns, in the order in which they began to wait.
  answer.Set(4);
  CHECK(order == "ab");
  CHECK(first.Done());

  auto fail = []() -> Task<void> {
    co_await NextFrame();
    throw std::runtime_error("broken pipe");
  };
  fail().Detach();
  Turn();
  CHECK(log.Contains("broken pipe"));
  auto guard = [](Task<void> task, std::string& to) -> Task<void> {
    try {
      co_await task;
    } catch (const std::exception& error) {
      to = error.what();
    }
  };
  int lines = int(log.Lines.size());
  // The exception now reaches an awaiting coroutine, so the log must not grow.
  guard(fail(), order).Detach();
  Turn();
  CHECK(order == "broken pipe");
  CHECK(int(log.Lines.size()) == lines);

  // It is no fault when the window that asked is closed.
  const size_t errors = log.Count(LogLevel::Error);
  Thing window;
  // The unnamed Thing& is the only link between this coroutine and window. When window ends, show
  // is unwound, but the inner task still throws on the next turn.
  auto show = [](Thing&, Task<void> task) -> Task<void> { co_await task; };
  show(window, fail()).Detach();
  window.End();
  loop.UnwindCancelled();
  Turn();
  CHECK(log.Contains("nobody waited any more: broken pipe"));
  CHECK(log.Count(LogLevel::Error) == errors);
  loop.Shutdown();
}

TEST_CASE("a restartable job cancels the run before it") {
  CancelSource job;
  std::string done;
  auto run = [](CancelToken token, std::string& to, char name) -> Task<void> {
    // With Scale at 1, 'a' would be due on the second turn and 'b' on the third, so without the
    // cancel in Restart the result would be "ab".
    co_await Delay(0.15, Clock::Game, token);
    to += name;
  };
  run(job.Restart(), done, 'a').Detach();
  Turn();
  run(job.Restart(), done, 'b').Detach();
  for (int i = 0; i < 4; ++i) Turn();
  CHECK(done == "b");

  CancelSource parent;
  CancelSource child(parent.Token());
  CancelToken token = child.Token();
  parent.Cancel();
  CHECK(token.Cancelled());
  bool inTime = true;
  // Nothing sets this completion, so the limit of 0.2 decides; four turns make 0.4.
  auto race = [](bool& result) -> Task<void> { result = co_await FinishedWithin(Completion<void>().Get(), 0.2); };
  race(inTime).Detach();
  for (int i = 0; i < 4; ++i) Turn();
  CHECK(!inTime);
  loop.Shutdown();
}

TEST_CASE("work in the background comes back to the frame") {
  std::thread::id worker, back;
  auto run = [](std::thread::id& there, std::thread::id& here) -> Task<void> {
    co_await Background([&] { there = std::this_thread::get_id(); });
    here = std::this_thread::get_id();
  };
  Task<void> task = run(worker, back);
  // The worker needs real time, hence the sleep. The limit lets a lost task fail the test instead
  // of hanging it.
  for (int i = 0; i < 1000 && !task.Done(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Turn();
  }
  CHECK(back == std::this_thread::get_id());
  CHECK(worker != back);
}

TEST_CASE("shutting down waits for the workers") {
  static std::atomic<bool> began, ended;
  Background([] {
    began = true;
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    ended = true;
  }).Detach();
  while (!began) std::this_thread::yield();
  // The job is known to be running, not just queued, and its sleep gives a Shutdown that doesn't
  // wait time to return before ended is set.
  loop.Shutdown();
  CHECK(ended);
}
