/*
 * Plays tweens by moving the unscaled clock by hand and polling the loop, then compares the values
 * that the setters received. The sequence is rebuilt for each subcase, because doctest runs the
 * test case anew for every one of them.
 */
#include "engine/loop/tween.h"

#include <doctest/doctest.h>

using namespace engine;

namespace {
// Moves only the unscaled clock, which is the default of a Tween.
void TurnFrame(float seconds) {
  ++loop.Time.Frame;
  loop.Time.Unscaled += seconds;
  loop.Poll(Phase::Update);
}
struct TweenOwner : Living {
  void End() { EndLife(), Retire(); }
};
}  // namespace

TEST_CASE("a sequence of movements") {
  float x = -1, alpha = -1;
  int calls = 0;
  Tween tween;
  // On the timeline x moves from 0 to 1, alpha from 0 to 0.5, the pause lasts from 1 to 2, the
  // call falls at 2 and the second movement ends at 3.
  tween.Then(1, Ease::Linear, 0.f, 10.f, [&](float v) { x = v; })
      .With(0.5f, Ease::EaseInQuad, 0.f, 1.f, [&](float v) { alpha = v; })
      .Wait(1)
      .Call([&] { ++calls; })
      .Then(1, Ease::Linear, 10.f, 20.f, [&](float v) { x = v; });
  SUBCASE("plays to its end") {
    Task<void> played = tween.Play();
    CHECK(x == 0);  // at once, so that no frame shows the old place
    TurnFrame(0.25f);
    CHECK(x == 2.5f);
    // Half of its 0.5 seconds is over, and 0.5 squared is 0.25.
    CHECK(alpha == 0.25f);
    TurnFrame(1);
    CHECK(x == 10);
    CHECK(alpha == 1);
    TurnFrame(0.8f);
    CHECK(calls == 1);
    // The time is now 2.05, so one frame has passed the pause and the call and is 0.05 into the
    // second movement.
    CHECK(x == doctest::Approx(10.5));
    CHECK_FALSE(played.Done());
    TurnFrame(5);
    CHECK(x == 20);
    CHECK(calls == 1);
    CHECK(played.Done());
    CHECK_FALSE(tween.Playing());
  }
  SUBCASE("stops where it is") {
    Task<void> played = tween.Play();
    TurnFrame(0.5f);
    tween.Stop();
    // The waiting task notices the stop only when a frame resumes it.
    TurnFrame(0.5f);
    CHECK(x == 5);
    CHECK(played.Done());
    CHECK(calls == 0);
  }
  SUBCASE("jumps to the end") {
    tween.Play().Detach();
    tween.Finish();
    CHECK(x == 20);
    CHECK(alpha == 1);
    CHECK(calls == 1);
    TurnFrame(1);
    CHECK(calls == 1);
  }
}

TEST_CASE("a movement ends with its owner") {
  int steps = 0;
  TweenOwner owner;
  // The Tween is a temporary and gone after this line; the running task keeps the movement alive.
  // Play makes the first step, the frame the second.
  Task<void> played = Tween(&owner).Then(10, Ease::Linear, [&](float) { ++steps; }).Play();
  TurnFrame(1);
  CHECK(steps == 2);
  owner.End();
  TurnFrame(1);
  CHECK(steps == 2);
  CHECK(played.Done());
}
