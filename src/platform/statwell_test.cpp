/*
 * Records one event under each of three limits, then asks again in the same scene, in another
 * scene and for another event.
 */
#include "platform/statwell.h"

#include <doctest/doctest.h>

namespace Kelto::Statwell {

TEST_CASE("an event with a limit is let through once a run, or once in each scene") {
  using enum EventSendLimit;
  struct Case {
    EventSendLimit Limit;
    bool InTheSameScene, InAnotherScene;
  };
  for (const Case& again : {Case{None, true, true}, {PerSession, false, false}, {PerSceneSession, false, true}}) {
    CAPTURE(int(again.Limit));
    // New for each case, since a record left by the previous limit would change the answers.
    StatwellSender::EventLimits limits;
    CHECK(limits.CanSendEvent("opened", again.Limit, "garage"));
    limits.AddEventToLimits("opened", again.Limit, "garage");
    CHECK(limits.CanSendEvent("opened", again.Limit, "garage") == again.InTheSameScene);
    CHECK(limits.CanSendEvent("opened", again.Limit, "town") == again.InAnotherScene);
    // Records go by event name, so "opened" doesn't hold back "closed".
    CHECK(limits.CanSendEvent("closed", again.Limit, "garage"));
  }
}

}  // namespace Kelto::Statwell
