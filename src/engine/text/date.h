#pragma once
// Dates and times of day, without a time zone of their own.
#include <compare>
#include <cstdint>
#include <optional>

#include "engine/text/culture.h"

namespace engine {

struct DateTime {
  int Year = 1970, Month = 1, Day = 1, Hour = 0, Minute = 0, Second = 0, Millisecond = 0;
  friend auto operator<=>(const DateTime&, const DateTime&) = default;

  static DateTime FromUnix(int64_t seconds);  // in UTC
  static DateTime UtcNow();
  static DateTime Now();  // by the device's clock and time zone
  static DateTime LocalFromUnix(int64_t seconds);
  static int DaysIn(int year, int month);

  int64_t ToUnix() const;                // reads the fields as UTC
  int DayOfWeek() const;                 // 0 is Sunday
  DateTime AddMonths(int months) const;  // the day is cut to the length of the month
};

// Patterns of d dd ddd dddd M MM MMM MMMM yy yyyy H HH h hh m mm s ss f ff fff tt; quoted text and all else stand for
// themselves. A single d, t, T, g or G names the culture's short date, short time, long time, and both together.
std::string FormatDate(const DateTime& date, std::string_view pattern, const Culture& culture = Culture::Current());

// Reads exactly this pattern, made of numbers; nothing for any other text or an impossible date.
std::optional<DateTime> ParseDate(std::string_view text, std::string_view pattern);

}  // namespace engine
