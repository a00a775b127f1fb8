/*
 * Checks dates on first use and computes the points of a recurring schedule. A point is found by
 * counting the whole periods since the start with StepsUntil and then adding that many to the
 * start with AddInterval. The public getters test IsValid first, because the counting divides by
 * the length of the period. Callers that use CalculateNextPoint or CalculatePreviousPoint directly
 * have to make sure of that themselves.
 */
#include "foundation/schedules.h"

#include <algorithm>

#include "engine/core/log.h"
#include "foundation/clock.h"

namespace Kelto::Utils {

DESCRIBE(CustomDate) { FIELDS(_year, _month, _day, _hour, _minute, _second); }

CustomDate::CustomDate(int year, int month, int day, int hour, int minute, int second)
    : _year(year), _month(month), _day(day), _hour(hour), _minute(minute), _second(second) {
  Valid();
}
CustomDate::CustomDate(const engine::DateTime& date)
    : CustomDate(date.Year, date.Month, date.Day, date.Hour, date.Minute, date.Second) {}

const CustomDate& CustomDate::Valid() const {
  // Runs once for each date, and from const getters, which is why the fields are mutable. A date
  // that wasn't built from numbers, and so skipped the check in the constructor, is checked when
  // it is first read.
  if (_wasValidated) return *this;
  _wasValidated = true;
  auto keep = [](int& value, int low, int high, const std::string& message) {
    if (value >= low && value <= high) return;
    value = std::clamp(value, low, high);
    engine::LogError("{}", message);
  };
  keep(_year, 0, INT32_MAX, "Year is out of range!!! Adjusted to valid year!!!");
  keep(_month, 1, 12, "Month is out of range!!! Adjusted to valid month!!!");
  // Year and month must be in range by now, since the number of days depends on them: 30 February
  // 2025 becomes 28 February.
  keep(_day, 1, GetDaysInMonth(_year, _month),
       fmt::format("Day is out of range for month {}!!! Adjusted to valid day!!!", _month));
  keep(_hour, 0, 23, "Hour is out of range!!! Adjusted to valid hour!!!");
  keep(_minute, 0, 59, "Minute is out of range!!! Adjusted to valid minute!!!");
  keep(_second, 0, 59, "Second is out of range!!! Adjusted to valid second!!!");
  return *this;
}

engine::DateTime CustomDate::ToDateTime() const {
  Valid();
  return {_year, _month, _day, _hour, _minute, _second};
}
// Compares the calendar years alone: 31 December 2024 and 1 January 2025 are one year apart.
int CustomDate::GetDifferenceInYears(const CustomDate& other) const { return std::abs(Year() - other.Year()); }

std::string CustomDate::ToFormattedString(bool, bool includeSeconds) const {
  const engine::Culture& culture = engine::Culture::Current();
  std::string pattern = culture.ShortDate;
  // Shortens a written month to its number by removing one M at a time: "d MMMM yyyy" ends as "d
  // MM yyyy".
  for (size_t at; (at = pattern.find("MMM")) != std::string::npos;) pattern.erase(at, 1);
  // A lower-case h in the culture's time pattern means a twelve-hour clock, which then needs the
  // tt mark at the end, after any seconds.
  bool halfDay = culture.ShortTime.find('h') != std::string::npos;
  pattern += halfDay ? " hh:mm" : " HH:mm";
  if (includeSeconds) pattern += ":ss";
  if (halfDay) pattern += " tt";
  return engine::FormatDate(ToDateTime(), pattern, culture);
}

DESCRIBE(AutoTimeInterval) { FIELDS(_atDate, _intervalMinutes, _intervalHours, _intervalDays, _intervalMonths); }

AutoTimeInterval::AutoTimeInterval(CustomDate start, int months, int days, int hours, int minutes)
    : _atDate(start), _intervalMinutes(minutes), _intervalHours(hours), _intervalDays(days), _intervalMonths(months) {}

int64_t AutoTimeInterval::CurrentUnixTime() { return Drav::ServerClock::Timestamp(); }

int64_t AutoTimeInterval::TotalSecondsInterval() const {
  // A month counts as 30 days here, which is good enough for the test of validity and the first
  // guess in StepsUntil. The casts come before the products, because 829 months in seconds already
  // exceed an int.
  return int64_t(_intervalMonths) * 2592000 + int64_t(_intervalDays) * 86400 + int64_t(_intervalHours) * 3600 +
         int64_t(_intervalMinutes) * 60;
}
bool AutoTimeInterval::IsValid() const {
  if (TotalSecondsInterval() >= 1) return true;
  engine::LogError("Interval is not set!!! Returning 0!!!");
  return false;
}

engine::DateTime AutoTimeInterval::AddInterval(const engine::DateTime& date, int64_t steps) const {
  // What remains are the days, hours and minutes, which have a fixed length; months are moved on
  // the calendar instead. All steps are taken at once from the given date, so a short month leaves
  // no trace: from 31 January 2025, one month gives 28 February and two give 31 March.
  int64_t rest = TotalSecondsInterval() - int64_t(_intervalMonths) * 2592000;
  engine::DateTime moved = date.AddMonths(int(steps * _intervalMonths));
  return engine::DateTime::FromUnix(moved.ToUnix() + steps * rest);
}

// How many whole periods lie between the start and now; -1 before the start. Months differ in length, so a first guess
// is corrected.
int64_t AutoTimeInterval::StepsUntil(const engine::DateTime& start, int64_t currentUnixTime) const {
  constexpr int64_t endOfYear9999 = 253'402'300'799;  // the calendar wraps round some time after it
  // Keeps the search below within the range of the calendar; a later time is treated as the end of
  // the year 9999.
  currentUnixTime = std::min(currentUnixTime, endOfYear9999);
  if (start.ToUnix() > currentUnixTime) return -1;
  // The guess can miss either way. For a monthly schedule from 1 January 2025, 31 January is 30
  // days on and gives 1, which is corrected to 0; 1 March is 59 days on and gives 1, which is
  // corrected to 2.
  int64_t steps = (currentUnixTime - start.ToUnix()) / TotalSecondsInterval();
  while (steps > 0 && AddInterval(start, steps).ToUnix() > currentUnixTime) --steps;
  while (AddInterval(start, steps + 1).ToUnix() <= currentUnixTime) ++steps;
  return steps;
}

engine::DateTime AutoTimeInterval::CalculateNextPoint(int64_t startUnixTime, int64_t currentUnixTime) const {
  auto start = engine::DateTime::FromUnix(startUnixTime);
  // Before the start StepsUntil gives -1, so the sum is 0 and the next point is the start itself.
  return AddInterval(start, StepsUntil(start, currentUnixTime) + 1);
}
engine::DateTime AutoTimeInterval::CalculatePreviousPoint(int64_t startUnixTime, int64_t currentUnixTime) const {
  auto start = engine::DateTime::FromUnix(startUnixTime);
  // The -1 from before the start is raised to 0, which gives the start and not a point ahead of
  // it.
  return AddInterval(start, std::max<int64_t>(StepsUntil(start, currentUnixTime), 0));
}

int64_t AutoTimeInterval::GetTimeNextPoint(int64_t currentUnixTime) const {
  return IsValid() ? CalculateNextPoint(_atDate.ToUnixSeconds(), currentUnixTime).ToUnix() : 0;
}
int64_t AutoTimeInterval::GetTimePrevPoint(int64_t currentUnixTime) const {
  return IsValid() ? CalculatePreviousPoint(_atDate.ToUnixSeconds(), currentUnixTime).ToUnix() : 0;
}

int64_t AutoTimeInterval::GetTimeUntilNextPoint(int64_t currentUnixTime) const {
  int64_t next = GetTimeNextPoint(currentUnixTime);
  // 0 marks an invalid schedule and is passed on; subtracting from it would give a large negative
  // time.
  return next ? next - currentUnixTime : 0;
}
int64_t AutoTimeInterval::GetTimePassedPrevPoint(int64_t currentUnixTime) const {
  int64_t previous = GetTimePrevPoint(currentUnixTime);
  // Negative while the start is still to come, because the previous point is then the start.
  return previous ? currentUnixTime - previous : 0;
}

}  // namespace Kelto::Utils
