#include "engine/text/date.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <ctime>

namespace engine {

using std::chrono::days, std::chrono::sys_days, std::chrono::year_month_day;

static year_month_day Calendar(const DateTime& date) { return std::chrono::year(date.Year) / date.Month / date.Day; }

DateTime DateTime::FromUnix(int64_t seconds) {
  int64_t day = seconds / 86400, rest = seconds % 86400;
  if (rest < 0) rest += 86400, --day;
  year_month_day date{sys_days(days(day))};
  return {int(date.year()), int(unsigned(date.month())), int(unsigned(date.day())),
          int(rest / 3600), int(rest / 60 % 60),         int(rest % 60)};
}

int64_t DateTime::ToUnix() const {
  return int64_t(sys_days(Calendar(*this)).time_since_epoch().count()) * 86400 + Hour * 3600 + Minute * 60 + Second;
}

static DateTime WithMilliseconds(DateTime (*convert)(int64_t)) {
  auto now = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch());
  DateTime date = convert(now.count() / 1000);
  date.Millisecond = int(now.count() % 1000);
  return date;
}
DateTime DateTime::UtcNow() { return WithMilliseconds(&FromUnix); }
DateTime DateTime::Now() { return WithMilliseconds(&LocalFromUnix); }

DateTime DateTime::LocalFromUnix(int64_t seconds) {
  time_t time = time_t(seconds);
  tm local{};
  if (!localtime_r(&time, &local)) return FromUnix(seconds);
  return {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
          local.tm_hour,        local.tm_min,     std::min(local.tm_sec, 59)};
}

int DateTime::DaysIn(int year, int month) {
  return int(unsigned((std::chrono::year(year) / month / std::chrono::last).day()));
}
int DateTime::DayOfWeek() const { return int(std::chrono::weekday(sys_days(Calendar(*this))).c_encoding()); }

DateTime DateTime::AddMonths(int months) const {
  int64_t count = int64_t(Year) * 12 + Month - 1 + months;
  DateTime result = *this;
  result.Year = int(count >= 0 ? count / 12 : (count - 11) / 12);
  result.Month = int(count - int64_t(result.Year) * 12) + 1;
  result.Day = std::min(Day, DaysIn(result.Year, result.Month));
  return result;
}

// Cuts the next piece off a pattern: a run of one letter, or a text that stands for itself.
static std::string_view TakePiece(std::string_view& pattern, std::string& literal) {
  literal.clear();
  char first = pattern.front();
  if (first == '\'' || first == '"') {
    size_t end = pattern.find(first, 1);
    literal = pattern.substr(1, end == std::string_view::npos ? end : end - 1);
    pattern.remove_prefix(end == std::string_view::npos ? pattern.size() : end + 1);
    return {};
  }
  if (first == '\\' && pattern.size() > 1) {
    literal = pattern[1];
    pattern.remove_prefix(2);
    return {};
  }
  if (std::string_view("dMyHhmsft").find(first) == std::string_view::npos) {
    literal = first;
    pattern.remove_prefix(1);
    return {};
  }
  size_t length = std::min(pattern.find_first_not_of(first), pattern.size());
  std::string_view piece = pattern.substr(0, length);
  pattern.remove_prefix(length);
  return piece;
}

static std::string NamedPattern(char name, const Culture& culture) {
  switch (name) {
    case 'd': return culture.ShortDate;
    case 't': return culture.ShortTime;
    case 'T': return culture.LongTime;
    case 'g': return culture.ShortDate + " " + culture.ShortTime;
    case 'G': return culture.ShortDate + " " + culture.LongTime;
    default: return std::string(1, name);
  }
}

std::string FormatDate(const DateTime& date, std::string_view pattern, const Culture& culture) {
  std::string named, result, literal;
  if (pattern.size() <= 1) pattern = named = NamedPattern(pattern.empty() ? 'G' : pattern[0], culture);
  while (!pattern.empty()) {
    std::string_view piece = TakePiece(pattern, literal);
    if (piece.empty()) {
      result += literal;
      continue;
    }
    auto number = [&](int value) { result += fmt::format("{:0{}}", value, piece.size()); };
    size_t length = piece.size();
    int month = std::clamp(date.Month, 1, 12) - 1;
    switch (piece[0]) {
      case 'd':
        if (length <= 2)
          number(date.Day);
        else
          result += (length == 3 ? culture.ShortDays : culture.Days)[size_t(date.DayOfWeek())];
        break;
      case 'M':
        if (length <= 2)
          number(date.Month);
        else
          result += (length == 3 ? culture.ShortMonths : culture.Months)[size_t(month)];
        break;
      case 'y': number(length <= 2 ? date.Year % 100 : date.Year); break;
      case 'H': number(date.Hour); break;
      case 'h': number(date.Hour % 12 == 0 ? 12 : date.Hour % 12); break;
      case 'm': number(date.Minute); break;
      case 's': number(date.Second); break;
      case 'f': result += fmt::format("{:03}", date.Millisecond).substr(0, length); break;
      default: result += date.Hour < 12 ? culture.Am : culture.Pm; break;
    }
  }
  return result;
}

std::optional<DateTime> ParseDate(std::string_view text, std::string_view pattern) {
  DateTime date;
  std::string literal;
  while (!pattern.empty()) {
    std::string_view piece = TakePiece(pattern, literal);
    if (piece.empty()) {
      if (!text.starts_with(literal)) return {};
      text.remove_prefix(literal.size());
      continue;
    }
    int value = 0;
    if (text.size() < piece.size()) return {};
    for (char digit : text.substr(0, piece.size())) {
      if (digit < '0' || digit > '9') return {};
      value = value * 10 + (digit - '0');
    }
    text.remove_prefix(piece.size());
    switch (piece[0]) {
      case 'd': date.Day = value; break;
      case 'M': date.Month = value; break;
      case 'y': date.Year = piece.size() <= 2 ? 2000 + value : value; break;
      case 'H': date.Hour = value; break;
      case 'm': date.Minute = value; break;
      case 's': date.Second = value; break;
      case 'f':
        for (size_t digits = piece.size(); digits < 3; ++digits) value *= 10;
        date.Millisecond = value;
        break;
      default: return {};
    }
  }
  bool possible =
      text.empty() && date.Year >= 1 && Calendar(date).ok() && date.Hour < 24 && date.Minute < 60 && date.Second < 60;
  return possible ? std::optional(date) : std::nullopt;
}

}  // namespace engine
