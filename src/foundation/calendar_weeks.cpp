/*
 * Does the week arithmetic in Unix seconds, counting from the Monday on or before 1 January.
 * GetMondayOfWeek is the base for the rest: numbers come from the distance between two Mondays,
 * and starts and ends from adding whole weeks to the first.
 */
#include "foundation/calendar_weeks.h"

#include <algorithm>
#include <stdexcept>

#include "engine/text/format.h"

namespace Drav {

constexpr int64_t DaySeconds = 86400, WeekSeconds = 7 * DaySeconds;

static int64_t FirstMonday(int year) { return CalendarWeeks::GetMondayOfWeek({year, 1, 1}).ToUnix(); }

engine::DateTime CalendarWeeks::GetMondayOfWeek(const engine::DateTime& date) {
  int64_t midnight = engine::DateTime{date.Year, date.Month, date.Day}.ToUnix();
  // Steps back to Monday: a DayOfWeek of 1 gives 0 days, 3 gives 2, and Sunday's 0 gives 6.
  return engine::DateTime::FromUnix(midnight - (date.DayOfWeek() + 6) % 7 * DaySeconds);
}
int CalendarWeeks::GetWeeksInYear(int year) {
  int64_t last = GetMondayOfWeek({year, 12, 31}).ToUnix();
  // A leap year that begins on a Sunday touches 54 weeks. In 2012 the Mondays run from 26 December
  // 2011 to 31 December 2012, 53 weeks apart, and the cap makes 54 into 53.
  return std::min(int((last - FirstMonday(year)) / WeekSeconds) + 1, 53);
}
int CalendarWeeks::GetWeekOfYear(const engine::DateTime& date) {
  engine::DateTime monday = GetMondayOfWeek(date);
  // The number belongs to the date's own year: Monday 30 December 2024 is in week 53, but
  // Wednesday 1 January 2025, in the same seven days, is in week 1.
  if (monday.Year < date.Year) return 1;
  int week = int((monday.ToUnix() - FirstMonday(date.Year)) / WeekSeconds) + 1;
  return std::min(week, GetWeeksInYear(date.Year));
}
engine::DateTime CalendarWeeks::GetWeekStart(int year, int weekNumber) {
  if (weekNumber < 1 || weekNumber > GetWeeksInYear(year)) throw std::out_of_range("weekNumber");
  return engine::DateTime::FromUnix(FirstMonday(year) + (weekNumber - 1) * WeekSeconds);
}
engine::DateTime CalendarWeeks::GetWeekEnd(int year, int weekNumber) {
  return engine::DateTime::FromUnix(GetWeekStart(year, weekNumber).ToUnix() + WeekSeconds - 1);
}
std::vector<CalendarWeeks::Week> CalendarWeeks::EnumerateWeeks(int year) {
  std::vector<Week> weeks;
  for (int week = 1; week <= GetWeeksInYear(year); ++week)
    weeks.push_back({week, GetWeekStart(year, week), GetWeekEnd(year, week)});
  return weeks;
}

std::string CalendarWeeks::GetDebugInfo(const engine::DateTime& date) {
  int week = GetWeekOfYear(date);
  std::string text = engine::FormatText("Дата: {0:yyyy-MM-dd dddd}\nНеделя: {1}\n", date, week);
  text += engine::FormatText("Начало недели: {0:yyyy-MM-dd dddd}\nКонец недели: {1:yyyy-MM-dd dddd}\n",
                             GetWeekStart(date.Year, week), GetWeekEnd(date.Year, week));
  text += engine::FormatText("Недель в году: {0}\nВсе недели:\n", GetWeeksInYear(date.Year));
  for (const Week& each : EnumerateWeeks(date.Year))
    text +=
        engine::FormatText("{0}: {1:yyyy-MM-dd dddd} - {2:yyyy-MM-dd dddd}\n", each.WeekNumber, each.Start, each.End);
  return text;
}

}  // namespace Drav
