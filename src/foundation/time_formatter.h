#pragma once
// Durations as texts: "2d 5h" in the player's language for countdowns, and clocks such as 01:30.
#include <string>

#include "engine/types/type.h"

namespace Kelto::Utils {

class TimeFormatter {
 public:
  enum class Format : int32_t { Full = 0, Short = 1, ShortDot = 2 };
  enum class TimeComponents : int32_t { None = 0, Seconds = 1, Minutes = 2, Hours = 4, Days = 8, All = 15 };
  enum class CompressionLevel : int32_t { None = 0, Medium = 1, Strong = 2 };  // all, three or two components
  enum class Declension : int32_t { Form1 = 0, Form2 = 1, Form3 = 2 };

  // "<1h" stands for components that were left out between others.
  static std::string FormatTime(int64_t seconds, Format format = Format::Short,
                                TimeComponents components = TimeComponents::All,
                                TimeComponents showZeroComponents = TimeComponents::None,
                                CompressionLevel compression = CompressionLevel::Strong);
  static int GetMaxComponents(CompressionLevel compression);
  static TimeComponents GetSmallestComponentType(TimeComponents components);  // seconds when there is none
  static const char* GetSmallestComponent(TimeComponents components);         // its name, such as "minute"
  static Declension GetDeclension(int64_t value);  // 1 day, 2 days, 5 days: three forms in Slavic languages
};

struct TimeHelper {                                // parts of two digits; fractions of a second are cut off
  static std::string ValueToTime(double seconds);  // 05, 01:05, 02:01:05, 01:02:01:05
  static std::string ValueToTimeWithLeadingMinutes(double seconds);       // 00:05
  static std::string ValueToTimeFullHour(double seconds);                 // 00:01:05, without whole days
  static std::string ValueToTimeSeparateFullHour(double seconds);         // 01:05, 26:01:05
  static std::string ValueToTimeSeparateFullHourWithZero(float seconds);  // below a second .5
  static std::string ValueToApproxTime(int64_t seconds);                  // 0, <1h, 5h, 2d, 2d 5h
};

// A length of time that designers set. Months have 30 days, years 365.
class DurationPreset {
  CLASS(DurationPreset, void)
 public:
  static constexpr int64_t SECONDS_IN_MINUTE = 60, SECONDS_IN_HOUR = 3600, SECONDS_IN_DAY = 86400,
                           SECONDS_IN_MOUTH = 2592000, SECONDS_IN_YEAR = 31536000;
  DurationPreset() = default;
  DurationPreset(int years, int months, int days, int hours, int minutes, int seconds);
  explicit DurationPreset(int64_t seconds);

  int Years() const { return _years; }
  int Months() const { return _months; }
  int Days() const { return _days; }
  int Hours() const { return _hours; }
  int Minutes() const { return _minutes; }
  int Seconds() const { return _seconds; }
  int64_t TotalSeconds() const;
  int64_t CalculateTotalSeconds() const { return TotalSeconds(); }
  void Clamp();  // negative parts count as none
  std::string ToString() const { return TimeHelper::ValueToTime(double(TotalSeconds())); }
  friend bool operator==(const DurationPreset&, const DurationPreset&) = default;

 private:
  int _years = 0, _months = 0, _days = 0, _hours = 0, _minutes = 0, _seconds = 0;
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::DurationPreset;
using Kelto::Utils::TimeFormatter;
using Kelto::Utils::TimeHelper;
}  // namespace Drav
