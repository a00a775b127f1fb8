/*
 * Checks shared helpers for logging, dates, counters, geometry and conditions against known
 * results. Helpers with several modes get a table of cases run through one loop. Where bad input
 * is reported in the log, a LogCapture made beforehand collects the messages, so the order of
 * calls and checks matters.
 */
#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "foundation/calendar_weeks.h"
#include "foundation/collections.h"
#include "foundation/conditions.h"
#include "foundation/json_helper.h"
#include "foundation/math_e.h"
#include "foundation/schedules.h"
#include "foundation/threshold_counter.h"

using namespace Drav;
using namespace Kelto::Utils;
using engine::DateTime;
using engine::LogCapture;

TEST_CASE("the packer's measurements keep the last ten lines") {
  // Eleven lines go in, 0 to 10, so the text must start at 1 once the oldest is dropped.
  for (int i = 0; i < 11; ++i) JsonPackerLogger::Log(std::to_string(i));
  CHECK(JsonPackerLogger::Instance->Text().starts_with("1\n2\n"));
  int number = 5;
  engine::JsonValue text("x"), seven(7);
  LogCapture log;
  CHECK(JsonHelper::TryConvert(&seven, number));
  CHECK(number == 7);
  // A missing value fails silently, while a value of the wrong type also logs an error, so the
  // empty log has to be checked between the two.
  CHECK(!JsonHelper::TryConvert<int>(nullptr, number));
  CHECK(log.Lines.empty());
  CHECK(!JsonHelper::TryConvert(&text, number));
  CHECK(log.Count(engine::LogLevel::Error) == 1);
  engine::world.Quit();
}

TEST_CASE("schedules repeat from their start, also across short months") {
  auto at = [](int y, int m, int d, int h = 0) { return DateTime{y, m, d, h}.ToUnix(); };
  struct Case {
    AutoTimeInterval Schedule;
    int64_t Now, Previous, Next;
  };
  // The numbers after the start are months and days. Points are counted from the start, not from
  // the last point: from 31 January, February gives the 28th and March the 31st again. The mixed
  // one runs 1 January, 2 February, 3 March, 4 April.
  AutoTimeInterval daily({2025, 1, 1}, 0, 1), monthly({2025, 1, 1}, 1, 0), lastDay({2025, 1, 31}, 1, 0),
      mixed({2025, 1, 1}, 1, 1);
  for (const Case& c : {
           Case{daily, at(2025, 1, 3, 12), at(2025, 1, 3), at(2025, 1, 4)},
           {daily, at(2025, 1, 3), at(2025, 1, 3), at(2025, 1, 4)},
           {daily, at(2024, 1, 3), at(2025, 1, 1), at(2025, 1, 1)},
           {monthly, at(2025, 3, 31), at(2025, 3, 1), at(2025, 4, 1)},
           {lastDay, at(2025, 3, 15), at(2025, 2, 28), at(2025, 3, 31)},
           {mixed, at(2025, 3, 4), at(2025, 3, 3), at(2025, 4, 4)},
           {monthly, at(2065, 12, 31), at(2065, 12, 1), at(2066, 1, 1)},
       }) {
    CAPTURE(c.Now);
    // A moment exactly on a point has that point as previous and the following one as next; before
    // the start both are the start.
    CHECK(c.Schedule.GetTimePrevPoint(c.Now) == c.Previous);
    CHECK(c.Schedule.GetTimeNextPoint(c.Now) == c.Next);
  }
  LogCapture log;
  CHECK(AutoTimeInterval({2025, 1, 1}, 0, 0).GetTimeUntilNextPoint(5) == 0);
  CHECK(log.Contains("Interval is not set!!! Returning 0!!!"));
  CustomDate impossible(2025, 2, 30);
  CHECK(impossible.Day() == 28);
  impossible.EnsureValidDate();
  CHECK(log.Count(engine::LogLevel::Error) == 2);
  // Noon on the 1st minus midnight on the 3rd is -1.5 days, cut toward zero.
  CHECK(CustomDate(2025, 1, 1, 12).GetDifferenceInDays(CustomDate(2025, 1, 3)) == -1);
}

TEST_CASE("weeks of the year") {
  CHECK(CalendarWeeks::GetWeekOfYear({2024, 1, 7}) == 1);  // 2024 began on a Monday
  CHECK(CalendarWeeks::GetWeekOfYear({2024, 1, 8}) == 2);
  CHECK(CalendarWeeks::GetWeekOfYear({2023, 1, 1}) == 1);  // a Sunday
  CHECK(CalendarWeeks::GetWeekOfYear({2023, 1, 2}) == 2);
  CHECK(CalendarWeeks::GetWeeksInYear(2023) == 53);
  CHECK(CalendarWeeks::GetWeekEnd(2023, 53) == DateTime{2023, 12, 31, 23, 59, 59});
  // 2012 began on a Sunday, so 31 December would open week 54; it is counted into 53 instead.
  CHECK(CalendarWeeks::GetWeekOfYear({2012, 12, 31}) == 53);  // a leap year that touches 54 weeks
  CHECK_THROWS_AS(CalendarWeeks::GetWeekStart(2024, 0), std::out_of_range);
  CHECK_THROWS_AS(CalendarWeeks::GetWeekStart(2024, 54), std::out_of_range);
  CHECK(CalendarWeeks::EnumerateWeeks(2024).size() == 53);
}

TEST_CASE("a threshold fires once for each addition and pays whole units") {
  struct Case {
    bool Fixed;
    std::vector<float> Added;
    std::vector<float> Fired;
    int Paid;
    float Left;
  };
  // Fixed fires with the threshold and keeps the remainder, 11 - 10 = 1; otherwise the whole sum
  // is fired and nothing stays. Adding 25 fires once and leaves 15, so adding 0 fires again and
  // leaves 5.
  for (const Case& c :
       {Case{true, {4, 7}, {10}, 11, 1}, {false, {4, 7}, {11}, 11, 0}, {true, {25, 0}, {10, 10}, 25, 5}}) {
    std::vector<float> fired;
    int paid = 0;
    ThresholdCounter counter(10, c.Fixed, [&](float v) { fired.push_back(v); }, [&](int v) { paid += v; });
    for (float value : c.Added) counter.Add(value);
    CHECK(fired == c.Fired);
    CHECK(paid == c.Paid);
    CHECK(counter.Accumulated() == c.Left);
  }
  int paid = 0;
  auto counter = ThresholdCounter::CreateWithIntCallback(10, true, [&](int v) { paid += v; });
  counter.Add(2.7f);
  counter.FlushRemainingValues();
  counter.FlushRemainingValues();
  CHECK(paid == 2);
}

TEST_CASE("nearest points, headings and sums") {
  const engine::Vec2 line[] = {{0, 0}, {10, 0}, {10, 10}};
  int segment = 0;
  CHECK(MathE::GetClosePointAndSegmentIndex<engine::Vec2>(line, {12, 5}, segment) == engine::Vec2{10, 5});
  CHECK(segment == 1);
  CHECK(MathE::GetClosePoint(std::span(line, 1), {5, 5}) == engine::Vec2{});
  CHECK(MathE::GetAngleUp({0, 0, -5}, {}) == 180);
  CHECK(MathE::GetAngleUp({5, 0, 0}, {}) == 90);
  CHECK(MathE::IntSummClamp(INT32_MAX, 1) == INT32_MAX);
  CHECK(MathE::IntSummClamp(INT32_MIN, -1) == INT32_MIN);
  CHECK(EasingFunction::GetEasingFunction(engine::Ease::Linear)(0, 8, 0.25f) == 2);
  CHECK(!EasingFunction::GetEasingFunction(engine::Ease(32)));
}

TEST_CASE("conditions of content") {
  LogCapture log;
  Kelto::ConditionSystem::Conditions conditions;
  CHECK(conditions.Completed());
  REQUIRE(engine::Load(conditions, R"({"conditions": [{}, {"conditionInstance":
      {"$type": "Kelto.ConditionSystem.ConditionPrivilege", "type": 1, "requiredActive": false}}]})",
                       {.Omit = engine::Omit::Defaults}));
  // Even a condition that asks for inactivity is not met while its manager is missing.
  CHECK(!conditions.Completed());
  CHECK(log.Contains("Error Get Completed - ConditionPrivilege - Manager is Null!!!"));
}
