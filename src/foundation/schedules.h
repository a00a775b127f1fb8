#pragma once
// Dates and recurring times that designers set: an offer that ends on a day, a quest that renews every week. All in
// UTC, measured on the server's clock.
#include <optional>

#include "engine/text/date.h"
#include "engine/types/type.h"

namespace Kelto::Utils {

class CustomDate {
  CLASS(CustomDate, void)
 public:
  CustomDate() = default;  // 1 January 2025
  CustomDate(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
  explicit CustomDate(int64_t unixSeconds) : CustomDate(engine::DateTime::FromUnix(unixSeconds)) {}
  explicit CustomDate(const engine::DateTime& date);

  int Year() const { return Valid()._year; }
  int Month() const { return Valid()._month; }
  int Day() const { return Valid()._day; }
  int Hour() const { return Valid()._hour; }
  int Minute() const { return Valid()._minute; }
  int Second() const { return Valid()._second; }
  void EnsureValidDate() { Valid(); }  // moves impossible numbers to the nearest possible ones, and says so once

  engine::DateTime ToDateTime() const;
  int64_t ToUnixSeconds() const { return ToDateTime().ToUnix(); }
  int64_t ToTotalSeconds() const { return ToUnixSeconds(); }
  static int GetDaysInMonth(int year, int month) { return engine::DateTime::DaysIn(year, month); }
  int GetDaysInMonthCurrentDate() const { return GetDaysInMonth(Year(), Month()); }
  static bool IsLeapYear(int year) { return GetDaysInMonth(year, 2) == 29; }

  bool Compare(int64_t unixTimeSeconds, bool isEarlier) const {
    return isEarlier ? IsEarlierThan(unixTimeSeconds) : IsLaterThan(unixTimeSeconds);
  }
  bool IsEarlierThan(int64_t unixTimeSeconds) const { return ToUnixSeconds() < unixTimeSeconds; }
  bool IsLaterThan(int64_t unixTimeSeconds) const { return ToUnixSeconds() > unixTimeSeconds; }
  bool IsEarlierThan(const CustomDate& other) const { return IsEarlierThan(other.ToUnixSeconds()); }
  bool IsLaterThan(const CustomDate& other) const { return IsLaterThan(other.ToUnixSeconds()); }
  int64_t GetTimeUntil(int64_t unixTimeSeconds) const { return unixTimeSeconds - ToUnixSeconds(); }
  int64_t GetTimeUntil(const CustomDate& other) const { return GetTimeUntil(other.ToUnixSeconds()); }
  int64_t GetDifferenceInSeconds(const CustomDate& other) const { return -GetTimeUntil(other); }
  int GetDifferenceInDays(const CustomDate& other) const { return int(GetDifferenceInSeconds(other) / 86400); }
  int GetDifferenceInYears(const CustomDate& other) const;
  std::string ToFormattedString(bool includeTimeZone = false, bool includeSeconds = false) const;

 private:
  const CustomDate& Valid() const;
  mutable int _year = 2025, _month = 1, _day = 1, _hour = 0, _minute = 0, _second = 0;
  mutable bool _wasValidated = false;
};

// A start and a period. Each point is the start plus a number of whole periods. In a month without the start's day, it
// is the last day. Times are Unix seconds; 0 means that the schedule isn't valid.
class AutoTimeInterval {
  CLASS(AutoTimeInterval, void)
 public:
  AutoTimeInterval() = default;
  AutoTimeInterval(CustomDate start, int months, int days, int hours = 0, int minutes = 0);

  int64_t TotalSecondsInterval() const;
  bool IsValid() const;
  int64_t GetTimeNextPoint(int64_t currentUnixTime) const;  // after now; the start while that is still to come
  int64_t GetTimePrevPoint(int64_t currentUnixTime) const;  // now or before; the start while that is still to come
  int64_t GetTimeUntilNextPoint(int64_t currentUnixTime) const;
  int64_t GetTimePassedPrevPoint(int64_t currentUnixTime) const;
  int64_t GetTimeNextPoint() const { return GetTimeNextPoint(CurrentUnixTime()); }
  int64_t GetTimePrevPoint() const { return GetTimePrevPoint(CurrentUnixTime()); }
  int64_t GetTimeUntilNextPoint() const { return GetTimeUntilNextPoint(CurrentUnixTime()); }
  int64_t GetTimePassedPrevPoint() const { return GetTimePassedPrevPoint(CurrentUnixTime()); }
  static int64_t CurrentUnixTime();

  // The same for another start. The schedule must be valid.
  engine::DateTime CalculateNextPoint(int64_t startUnixTime, int64_t currentUnixTime) const;
  engine::DateTime CalculatePreviousPoint(int64_t startUnixTime, int64_t currentUnixTime) const;

  engine::DateTime AddInterval(const engine::DateTime& date, int64_t steps = 1) const;
  engine::DateTime SubtractInterval(const engine::DateTime& date, int64_t steps = 1) const {
    return AddInterval(date, -steps);
  }

 private:
  int64_t StepsUntil(const engine::DateTime& start, int64_t currentUnixTime) const;

  CustomDate _atDate{1970, 1, 1};
  int _intervalMinutes = 0, _intervalHours = 0, _intervalDays = 0, _intervalMonths = 0;
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::AutoTimeInterval;
using Kelto::Utils::CustomDate;
}  // namespace Drav
