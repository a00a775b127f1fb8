/*
 * Drives the drift tracker by hand in steps of 0.02 s and compares its flags, its scores and the
 * order of its events. The drift cases share a fixture that records starts and ends in one string,
 * so a missing or repeated event shows up in a single comparison. The last case checks that
 * incomplete interaction objects are logged and don't stop the rest.
 */
#include <doctest/doctest.h>

#include "foundation/game_events.h"
#include "level/drift_tracker.h"
#include "level/interaction.h"
#include "level/quests/quest_triggers.h"

using namespace engine;
using namespace Drav::Gameplay::Drift;

namespace {

struct Slide {
  VehicleDriftTracker& Tracker = world.Create("car").Add<VehicleDriftTracker>();
  DriftConfiguration Rules;
  std::string Told;

  Slide() {
    Tracker.OnDriftStart.Add([this] { Told += "start "; });
    Tracker.OnDriftEnd.Add([this] { Told += "end "; });
  }
  // Quits the world while Told still exists, as members are destroyed after this body: the
  // handlers hold this and may still append to it.
  ~Slide() { world.Quit(); }
  void Steps(int count, DriftReading reading) {
    for (int i = 0; i < count; ++i) Tracker.Step(&reading, Rules, 0.02f);
  }
};

}  // namespace

TEST_CASE("a drift starts only above the least angle, goes on at exactly that angle, and survives a short break") {
  Slide slide;
  VehicleDriftTracker& drift = slide.Tracker;
  slide.Steps(5, {15, 60, true});  // exactly the least angle doesn't start one
  CHECK(!drift.IsDriftingTime);
  slide.Steps(2, {-40, 60, true});
  CHECK(slide.Told == "start ");
  CHECK(drift.DriftDirection == -1);
  slide.Steps(10, {15, 20, true});
  CHECK(drift.IsDrifting);
  float score = drift.CurrentScore;
  slide.Steps(100, {40, 60, false});  // two seconds in the air
  CHECK(!drift.IsDrifting);
  CHECK(drift.IsDriftingTime);
  // The 100 steps used up 2 s and left 0.2 of the allowance, which fits a break of 2.5 s; the 130
  // straight steps below last 2.6 s and end the drift.
  CHECK(drift.DriftTimePercent == doctest::Approx(0.2f).epsilon(0.01));
  slide.Steps(1, {40, 60, true});
  CHECK(drift.IsDrifting);
  CHECK(drift.CurrentScore > score);
  slide.Steps(130, {0, 60, true});
  CHECK(slide.Told == "start end ");
  CHECK(drift.BestScore == drift.TotalScore);
  CHECK(drift.CurrentScore == 0);
}

TEST_CASE("the multiplier rises step by step, and normal handling ends everything") {
  Slide slide;
  VehicleDriftTracker& drift = slide.Tracker;
  slide.Steps(2, {45, 72, true});
  float before = drift.CurrentScore;
  slide.Steps(1, {45, 72, true});
  // One step gives 0.5 * 72 * 0.02 * 3 = 2.16 points.
  CHECK(drift.CurrentScore - before == doctest::Approx(45 / 90.f * 72 * 0.02f * 3));
  slide.Rules.CurveTargetScoreMultiplier = {{1, 150}, {2, 500}, {3, 0}, {4, 2400}};  // 0 means 100
  std::vector<int> risesAt;
  // Rounding down to a multiple of 50 hides how far a step overshoots a target. The third target,
  // 100, has already been passed when the second is reached at 500, so 500 appears twice.
  drift.OnChangeMultiplier.Add([&](float) { risesAt.push_back(int(drift.CurrentScore / 50) * 50); });
  slide.Steps(2000, {45, 72, true});
  CHECK(risesAt == std::vector{150, 500, 500, 2400});
  CHECK(drift.CurrentMultiplier == slide.Rules.MaxMultiplier);
  // A null reading ends the drift at once, without the allowance for a break.
  drift.Step(nullptr, slide.Rules, 0.02f);
  CHECK(slide.Told == "start end ");
  CHECK(drift.CurrentMultiplier == 1);
  CHECK(drift.TotalScore > 1000);
}

TEST_CASE("a drift also counts if the player leaves during it") {
  Slide slide;
  slide.Steps(10, {40, 60, true});
  const float score = slide.Tracker.CurrentScore;
  Drav::Events::GameEvents::InvokeLoadingStart();
  CHECK(slide.Told == "start end ");
  CHECK(slide.Tracker.TotalScore == score);
  CHECK(score > 0);
}

TEST_CASE("the log names the missing parts of a place, and everything else works") {
  using namespace Kelto::InteractionSystem;
  LogCapture log;
  SceneObject& pump = world.Create("pump");
  pump.SetPosition({1, 2, 3});
  pump.Add<InteractionTrigger>();
  world.Frame(0.02);
  CHECK(log.Contains("Missing Trigger Collider!!! Name: pump; Position: (1, 2, 3)"));
  SceneObject& sign = world.Create("sign");
  sign.Add<BoxCollider>();
  sign.Add<InteractionTrigger>();
  world.Create("label").Add<InteractionTriggerInfo>();
  world.Frame(0.02);
  CHECK(log.Contains("IInteraction not found on target Scenode!!! Name: sign; Position: (0, 0, 0); Target: sign"));
  CHECK(log.Contains("Error Init Interaction Trigger Info!!! Trigger is Null!!! Name: label"));

  content.AddFile("gate.json",
                  R"({ "gate": { "object": null, "children": [ { "object chain": null }, { "object lamp": null } ],
    "QuestWorldActionFlags": { "reaction": { "objectsToDeactivate": ["chain", "lamp"], "objectsToActivate": ["chain", "lamp"] } } } })");
  SceneObject& gate = *content.New("gate");
  SceneObject& lamp = *gate.FindChild("lamp");
  lamp.SetActive(false);
  // The destroyed chain stands before the lamp in both lists, so the lamp is reached only if a
  // dead entry doesn't stop the loop.
  world.Destroy(gate.FindChild("chain"));
  world.Frame(0.02);
  gate.Get<Kelto::QuestSystem::QuestWorldActionFlags>()->Evaluate({});
  CHECK(lamp.Active());
  world.Quit();
}
