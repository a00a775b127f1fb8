#pragma once
// Numbers the weeks of a year for weekly events. Weeks begin on Monday, and week 1 is the one that holds 1 January,
// also when it began in the year before: these are not ISO weeks. Event ids are made from the numbers.
#include <string>
#include <vector>

#include "engine/text/date.h"

namespace Drav {

struct CalendarWeeks {
  struct Week {
    int WeekNumber;
    engine::DateTime Start, End;  // Monday 00:00:00 to Sunday 23:59:59
  };
  static engine::DateTime GetMondayOfWeek(const engine::DateTime& date);
  static int GetWeeksInYear(int year);  // 53 at most
  static int GetWeekOfYear(const engine::DateTime& date);
  static engine::DateTime GetWeekStart(int year, int weekNumber);  // throws std::out_of_range
  static engine::DateTime GetWeekEnd(int year, int weekNumber);    // throws std::out_of_range
  static std::vector<Week> EnumerateWeeks(int year);
  static std::string GetDebugInfo(const engine::DateTime& date);
};

}  // namespace Drav
