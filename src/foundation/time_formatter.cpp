/*
 * Turns seconds into texts in two ways. FormatTime splits them into the allowed units, lets
 * Compress choose which parts to show, and joins each number with a translated unit name from a
 * cache. TimeHelper builds clocks and rough durations by plain division, without translation.
 * DurationPreset goes between separate calendar-like parts and a total in seconds, using fixed
 * lengths for months and years.
 */
#include "foundation/time_formatter.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/text/format.h"
#include "engine/text/localization.h"

namespace Kelto::Utils {

namespace {

using TimeComponents = TimeFormatter::TimeComponents;
// Marks a gap, which FormatTime prints as "<1". A real count can't equal it, as SplitTime raises
// negative input to zero.
constexpr int64_t LessThanOne = -1;

struct TimeComponentData {
  int64_t value;
  const char* unitType;
  TimeComponents componentType;
};

bool Has(TimeComponents mask, TimeComponents component) { return int(mask) & int(component); }

std::vector<TimeComponentData> SplitTime(int64_t seconds, TimeComponents components) {
  seconds = std::max<int64_t>(seconds, 0);
  int64_t days = seconds / 86400, hours = seconds / 3600 % 24, minutes = seconds / 60 % 60;
  seconds %= 60;
  // A unit that isn't allowed passes its amount to the next smaller one. The order from large to
  // small lets days reach the minutes: 90061 seconds in minutes alone become 25 hours, then 1501
  // minutes.
  if (!Has(components, TimeComponents::Days)) hours += days * 24;
  if (!Has(components, TimeComponents::Hours)) minutes += hours * 60;
  if (!Has(components, TimeComponents::Minutes)) seconds += minutes * 60;
  // Without seconds, minutes are rounded to the nearest, and nothing is carried upwards: 3599
  // seconds give 60 minutes, not 1 hour. Hours and days are cut off instead.
  if (!Has(components, TimeComponents::Seconds) && seconds >= 30) ++minutes;

  std::vector<TimeComponentData> present;
  for (const TimeComponentData& part : {TimeComponentData{days, "day", TimeComponents::Days},
                                        {hours, "hour", TimeComponents::Hours},
                                        {minutes, "minute", TimeComponents::Minutes},
                                        {seconds, "second", TimeComponents::Seconds}})
    if (Has(components, part.componentType)) present.push_back(part);
  return present;
}

// Expects the parts from large to small, as SplitTime returns them. May return nothing when all
// are zero, which FormatTime then handles.
std::vector<TimeComponentData> Compress(const std::vector<TimeComponentData>& parts, size_t most,
                                        TimeComponents zeros) {
  std::vector<TimeComponentData> kept;
  auto keptZero = [&](const TimeComponentData& part) { return Has(zeros, part.componentType); };
  // Without a limit, zeros are simply dropped or kept by the mask, and gaps get no mark.
  if (most == INT32_MAX) {
    for (const TimeComponentData& part : parts)
      if (part.value > 0 || keptZero(part)) kept.push_back(part);
    return kept;
  }
  auto first = std::find_if(parts.begin(), parts.end(), [](auto& part) { return part.value > 0; });
  if (first == parts.end()) {
    std::copy_if(parts.begin(), parts.begin() + long(std::min(most, parts.size())), std::back_inserter(kept), keptZero);
    return kept;
  }
  // Zeros before the first part with a value are never shown, even if the mask has them: 300
  // seconds give "5m", not "0h 5m".
  kept.push_back(*first);
  auto last = first;
  for (auto part = first + 1; part != parts.end() && kept.size() < most; ++part) {
    bool follows = part == last + 1;
    // A zero is kept only directly after the last part shown. Otherwise it is passed over, and
    // becomes a gap if a later part has a value.
    if (part->value == 0 && !(follows && keptZero(*part))) continue;
    if (!follows) {
      // The mark names the largest unit skipped and uses up a place. For 1 day and 5 minutes, a
      // limit of two ends with "1d <1h", and three leaves room for "5m".
      kept.push_back({LessThanOne, (last + 1)->unitType, (last + 1)->componentType});
      if (kept.size() == most) break;
    }
    kept.push_back(*part);
    last = part;
  }
  return kept;
}

const std::string& UnitText(TimeFormatter::Format format, const char* unit, TimeFormatter::Declension form) {
  static std::unordered_map<int, std::string> cachedFormats;  // countdowns ask for them every second
  static std::string lastLanguage;
  // Must come before the lookup, or units would stay in the previous language. It also ends the
  // life of references returned earlier, so callers should copy the text at once, as FormatTime
  // does.
  if (const std::string& language = engine::localization.Current().Code; language != lastLanguage) {
    cachedFormats.clear();
    lastLanguage = language;
  }
  // The four units start with different letters, and format and form are both below 4, so ids
  // don't collide: "day" in Full with Form2 is 100 * 16 + 0 + 1 = 1601.
  int id = unit[0] * 16 + int(format) * 4 + int(form);
  auto [entry, fresh] = cachedFormats.try_emplace(id);
  if (fresh) {
    std::string key = format == TimeFormatter::Format::ShortDot ? "key_time_formatter_shortdot_"
                      : format == TimeFormatter::Format::Short  ? "key_time_formatter_short_"
                                                                : "key_time_formatter_full_";
    key += unit;
    if (format == TimeFormatter::Format::Full) key += fmt::format("_{}", int(form) + 1);
    const std::string& text = engine::Translate(key);
    // An empty translation shows the key itself rather than a number without a unit.
    entry->second = text.empty() ? key : text;
  }
  return entry->second;
}

}  // namespace

int TimeFormatter::GetMaxComponents(CompressionLevel compression) {
  return compression == CompressionLevel::Strong ? 2 : compression == CompressionLevel::Medium ? 3 : INT32_MAX;
}

TimeComponents TimeFormatter::GetSmallestComponentType(TimeComponents components) {
  for (TimeComponents one :
       {TimeComponents::Seconds, TimeComponents::Minutes, TimeComponents::Hours, TimeComponents::Days})
    if (Has(components, one)) return one;
  return TimeComponents::Seconds;
}
const char* TimeFormatter::GetSmallestComponent(TimeComponents components) {
  // The mask holds exactly one unit here, so the list has one entry and front() is valid.
  return SplitTime(0, GetSmallestComponentType(components)).front().unitType;
}

TimeFormatter::Declension TimeFormatter::GetDeclension(int64_t value) {
  // Comes first because the last digit would mislead: 12 would get Form2, and 111 would get Form1.
  if (value % 100 >= 11 && value % 100 <= 19) return Declension::Form3;
  if (value % 10 == 1) return Declension::Form1;
  return value % 10 >= 2 && value % 10 <= 4 ? Declension::Form2 : Declension::Form3;
}

std::string TimeFormatter::FormatTime(int64_t seconds, Format format, TimeComponents components,
                                      TimeComponents showZeroComponents, CompressionLevel compression) {
  std::vector<TimeComponentData> parts = SplitTime(seconds, components);
  std::vector<TimeComponentData> kept = Compress(parts, size_t(GetMaxComponents(compression)), showZeroComponents);
  // Ensures that a countdown at zero still shows something, in the smallest allowed unit: "0h" for
  // days and hours.
  if (kept.empty()) kept.push_back({0, GetSmallestComponent(components), GetSmallestComponentType(components)});

  std::string text;
  for (const TimeComponentData& part : kept) {
    if (!text.empty()) text += ' ';
    text += part.value == LessThanOne ? "<1" : std::to_string(part.value);
    text += format == Format::Full ? " " : engine::Translate("time_unit_gap");
    // The absolute value turns the gap mark -1 into 1, so "<1" takes the form for one.
    Declension form = format == Format::Full ? GetDeclension(std::abs(part.value)) : Declension::Form1;
    text += UnitText(format, part.unitType, form);
  }
  return text;
}

std::string TimeHelper::ValueToTime(double seconds) {
  int64_t whole = int64_t(std::floor(seconds));
  int64_t days = whole / 86400, hours = whole / 3600 % 24, minutes = whole / 60 % 60, rest = whole % 60;
  if (whole < 60) return fmt::format("{:02}", rest);
  if (whole < 3600) return fmt::format("{:02}:{:02}", minutes, rest);
  if (whole < 86400) return fmt::format("{:02}:{:02}:{:02}", hours, minutes, rest);
  return fmt::format("{:02}:{:02}:{:02}:{:02}", days, hours, minutes, rest);
}
// Below a minute ValueToTime gives seconds alone, so the minutes are put in front; from 60 on it
// writes them itself.
std::string TimeHelper::ValueToTimeWithLeadingMinutes(double seconds) {
  return (std::floor(seconds) < 60 ? "00:" : "") + ValueToTime(seconds);
}
std::string TimeHelper::ValueToTimeFullHour(double seconds) {
  int64_t whole = int64_t(std::floor(seconds));
  return fmt::format("{:02}:{:02}:{:02}", whole / 3600 % 24, whole / 60 % 60, whole % 60);
}
std::string TimeHelper::ValueToTimeSeparateFullHour(double seconds) {
  int64_t whole = int64_t(std::floor(seconds));
  if (whole < 3600) return fmt::format("{:02}:{:02}", whole / 60, whole % 60);
  return fmt::format("{:02}:{:02}:{:02}", whole / 3600, whole / 60 % 60, whole % 60);
}
std::string TimeHelper::ValueToTimeSeparateFullHourWithZero(float seconds) {
  // The pattern ".#" leaves out the leading zero and keeps one decimal, so 0.5 gives ".5".
  if (seconds < 1) return engine::FormatValue(seconds).Text(".#");
  return ValueToTimeSeparateFullHour(seconds);
}
std::string TimeHelper::ValueToApproxTime(int64_t seconds) {
  if (seconds < 1) return "0";
  if (seconds < 3600) return "<1h";
  if (seconds < 86400) return fmt::format("{}h", seconds / 3600);
  int64_t days = seconds / 86400, hours = seconds / 3600 % 24;
  return hours ? fmt::format("{}d {}h", days, hours) : fmt::format("{}d", days);
}

// Minutes use "min" because "m" already stands for months.
DESCRIBE(DurationPreset) {
  FIELD(_years).As("y");
  FIELD(_months).As("m");
  FIELD(_days).As("d");
  FIELD(_hours).As("h");
  FIELD(_minutes).As("min");
  FIELD(_seconds).As("s");
}

DurationPreset::DurationPreset(int years, int months, int days, int hours, int minutes, int seconds)
    : _years(years), _months(months), _days(days), _hours(hours), _minutes(minutes), _seconds(seconds) {
  Clamp();
}
// Takes the units from large to small, each leaving its remainder to the next. As 12 months make
// only 360 days, 360 to 364 days become 0 years and 12 months. A negative duration ends up with
// all parts zero.
DurationPreset::DurationPreset(int64_t seconds) {
  auto take = [&](int64_t unit) {
    int64_t count = seconds / unit;
    seconds %= unit;
    return int(std::clamp<int64_t>(count, 0, INT32_MAX));
  };
  _years = take(SECONDS_IN_YEAR);
  _months = take(SECONDS_IN_MOUTH);
  _days = take(SECONDS_IN_DAY);
  _hours = take(SECONDS_IN_HOUR);
  _minutes = take(SECONDS_IN_MINUTE);
  _seconds = take(1);
}
int64_t DurationPreset::TotalSeconds() const {
  // The unit constants are 64-bit, so each product is too, and many years don't overflow an int.
  return _years * SECONDS_IN_YEAR + _months * SECONDS_IN_MOUTH + _days * SECONDS_IN_DAY + _hours * SECONDS_IN_HOUR +
         _minutes * SECONDS_IN_MINUTE + _seconds;
}
// Corrects only the sign and carries nothing over: 90 seconds stay 90, so they don't equal 1
// minute 30 although the totals agree.
void DurationPreset::Clamp() {
  for (int* part : {&_years, &_months, &_days, &_hours, &_minutes, &_seconds}) *part = std::max(*part, 0);
}

}  // namespace Kelto::Utils
