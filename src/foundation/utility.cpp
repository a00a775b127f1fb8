/*
 * Turns plain numbers, strings and scene objects into texts, times, points and matches. Between
 * calls only the cooldown tables and one compiled pattern are kept. The time functions shift a UTC
 * timestamp by the zone offset, do the calendar work on the shifted value and shift back where a
 * timestamp is returned. The searches by name share one matcher and walk the scene tree by first
 * child and next sibling.
 */
#include "foundation/utility.h"

#include <fmt/format.h>

#include <cmath>
#include <unordered_map>

#include "engine/core/random.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "records/prices.h"

namespace Drav {

using engine::DateTime;
using engine::Vec3;

// Shows the largest unit that fits and the next smaller one, cutting off the rest: 9000 seconds
// are 2 hours, and 9000 % 3600 / 60 gives 30 minutes. A second part of zero is left out, so 3605
// seconds show just the hour.
std::string Utility::FormatTimeCompact(int64_t seconds, bool useSymbols) {
  struct Unit {
    int64_t Seconds;
    const char* Symbol;
  };
  constexpr Unit units[] = {
      {86400, "key_symbol_day"}, {3600, "key_symbol_hour"}, {60, "key_symbol_minute_short"}, {1, "key_symbol_second"}};
  auto part = [&](int64_t value, const Unit& unit) {
    if (!useSymbols) return std::to_string(value);
    return fmt::format("{}{}{}", value, engine::Translate("time_unit_gap"), engine::Translate(unit.Symbol));
  };
  size_t i = 0;
  while (i < 3 && seconds < units[i].Seconds) ++i;
  std::string text = part(seconds / units[i].Seconds, units[i]);
  int64_t rest = i < 3 ? seconds % units[i].Seconds / units[i + 1].Seconds : 0;
  return rest ? text + " " + part(rest, units[i + 1]) : text;
}
std::string Utility::ConvertSecondsToMiutesFormat(int seconds) {
  return fmt::format("{:02}:{:02}", seconds / 60, seconds % 60);
}
std::string Utility::ConvertMillisecondsToMiutesAndMillisecondsFormat(int milliseconds) {
  return fmt::format("{:02}:{:02}.{:03}", milliseconds / 60000, milliseconds % 60000 / 1000, milliseconds % 1000);
}
std::string Utility::ConvertSecondsToHoursFormat(int64_t seconds) {
  return fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds % 3600 / 60, seconds % 60);
}
std::string Utility::FormattingSeconds(float seconds, bool useSymbol) {
  // The unit is chosen before rounding: 200 seconds become 3.33 and show as 3 minutes. Below one
  // second a single decimal is kept.
  bool minutes = seconds >= 60;
  std::string text = engine::FormatNumber(minutes ? seconds / 60 : seconds, seconds < 1 ? "0.#" : "F0", {});
  if (useSymbol) text += " " + engine::Translate(minutes ? "key_symbol_minute" : "key_symbol_second");
  return text;
}

int64_t Utility::GetTimeRemaining(int64_t timestampInSeconds, int timeZoneOffset, int targetHour, int targetMinute) {
  DateTime now = DateTime::FromUnix(timestampInSeconds + timeZoneOffset * 3600);
  int64_t target = DateTime{now.Year, now.Month, now.Day, targetHour, targetMinute}.ToUnix();
  // A target already passed today means tomorrow's: 22:00 to 6:30 gives -55800 + 86400 = 30600
  // seconds. Exactly at the target the answer is 0.
  if (now.ToUnix() > target) target += 86400;
  return target - now.ToUnix();
}
DateTime Utility::GetNextTargetDay(const DateTime& from, int targetDay, int hour, int minute, bool moveToNextWeek) {
  // Adding 7 keeps the remainder from going negative: from Friday, 5, to Monday, 1, is (1 - 5 + 7)
  // % 7 = 3 days.
  int days = (targetDay - from.DayOfWeek() + 7) % 7;
  int64_t midnight = DateTime{from.Year, from.Month, from.Day}.ToUnix();
  int64_t next = midnight + days * 86400 + hour * 3600 + minute * 60;
  // Only a target on the same day can lie in the past. Without moveToNextWeek that past moment is
  // returned as it is, and GetSecondsUntilDay then goes negative.
  if (days == 0 && moveToNextWeek && DateTime::FromUnix(next) < from) next += 7 * 86400;
  return DateTime::FromUnix(next);
}
int64_t Utility::GetTimestampForDay(int targetDay, int hour, int minute, int timeZoneOffset, bool moveToNextWeek) {
  DateTime local = DateTime::FromUnix(GetCurrentTimestamp() + timeZoneOffset * 3600);
  return GetNextTargetDay(local, targetDay, hour, minute, moveToNextWeek).ToUnix() - timeZoneOffset * 3600;
}
int64_t Utility::GetSecondsUntilDay(int targetDay, int hour, int minute, int timeZoneOffset, bool moveToNextWeek) {
  return GetTimestampForDay(targetDay, hour, minute, timeZoneOffset, moveToNextWeek) - GetCurrentTimestamp();
}
bool Utility::IsCooldownPassed(const std::string& actionKey, float cooldown, bool useTimeScale) {
  // One table for each clock, since their times cannot be compared. Keys are shared by the whole
  // program, so unrelated actions need different ones.
  static std::unordered_map<std::string, double> passed[2];
  double now = engine::loop.Time.Now(useTimeScale ? engine::Clock::Game : engine::Clock::Real);
  auto [last, fresh] = passed[useTimeScale].try_emplace(actionKey, now);
  // A refused call leaves the stored time alone, so repeated attempts do not prolong the wait.
  if (!fresh && now - last->second <= cooldown) return false;
  last->second = now;
  return true;
}

char32_t Utility::Validate(std::string_view, int, char32_t addedChar, std::string_view pattern) {
  std::string added;
  engine::AppendCharacter(added, addedChar);
  return engine::Pattern(pattern).Matches(added) ? addedChar : 0;
}
static std::string ReplaceAll(std::string text, std::string_view what, std::string_view with) {
  // The search goes on behind the inserted text, so a replacement that contains the searched text
  // cannot loop. The searched text must not be empty, since find would match forever.
  for (size_t at = text.find(what); at != std::string::npos; at = text.find(what, at + with.size()))
    text.replace(at, what.size(), with);
  return text;
}
std::string Utility::BrToN(std::string str) { return ReplaceAll(std::move(str), "<br>", "\n"); }
std::string Utility::NToBr(std::string str) { return ReplaceAll(std::move(str), "\n", "<br>"); }
std::string Utility::RichTextColorize(std::string_view str, const engine::Color& color) {
  auto byte = [](float channel) { return engine::RoundToInt(engine::Clamp01(channel) * 255); };
  return fmt::format("<color=#{:02X}{:02X}{:02X}>{}</color>", byte(color.r), byte(color.g), byte(color.b), str);
}
std::string Utility::GetPlatformFromUrl(std::string_view url) {
  struct Host {
    std::string_view Name, Platform;
  };
  constexpr Host hosts[] = {{"discord.gg", PLATFORM_NAME_DISCORD},
                            {"discord.com", PLATFORM_NAME_DISCORD},
                            {"t.me", PLATFORM_NAME_TELEGRAM},
                            {"telegram.org", PLATFORM_NAME_TELEGRAM}};
  if (engine::IsBlank(url)) return {};
  static const engine::Pattern address(R"(^[a-z][a-z0-9+.-]*://([^/?#:@]+@)?[^/?#:@]+)", true);
  auto found = address.Find(url);
  if (found.empty()) {
    engine::LogError("[GetPlatformFromUrl] Invalid URL: {}", url);
    return {};
  }
  std::string host = engine::ToLower(url.substr(0, found[0].End));
  // Drops the scheme and a user name, leaving the bare host. The comparison below is exact, so a
  // subdomain of a known host gives an empty result.
  host = host.substr(host.find_last_of("/@") + 1);
  for (const Host& known : hosts)
    if (host == known.Name) return std::string(known.Platform);
  return {};
}

static int SizeSteps(int64_t bytes) {
  int steps = 0;
  for (; bytes > 1023 && steps < 4; bytes /= 1024) ++steps;
  return steps;
}
std::string Utility::GetSizeUnits(int64_t bytes) {
  constexpr const char* units[] = {"B", "KB", "MB", "GB", "TB"};
  return units[SizeSteps(bytes)];
}
std::string Utility::GetHumanReadableSize(int64_t bytes, bool addUnits) {
  std::string text = engine::FormatValue(double(bytes) / std::pow(1024.0, SizeSteps(bytes))).Text("0.##");
  return addUnits ? text + " " + GetSizeUnits(bytes) : text;
}
std::string Utility::GenerateGUID() {
  std::string guid = engine::random.Guid();
  std::erase(guid, '-');
  return guid;
}

int Utility::SecondsToCrystals(int64_t seconds) {
  // The conversion to float keeps the fraction for rounding up, so a started unit is paid in full.
  // Zero or less still costs one.
  return std::max(1, int(std::ceil(float(seconds) / GameConstants::EXCHANGE_RATE_SECONDS_TO_CRYSTALS)));
}
int Utility::MoneyToCrystals(int money) {
  return std::max(1, int(std::ceil(float(money) / GameConstants::EXCHANGE_RATE_MONEY_TO_CRYSTALS)));
}

float Utility::Map(float value, float fromMin, float fromMax, float toMin, float toMax) {
  return engine::Remap(value, fromMin, fromMax, toMin, toMax);
}
float Utility::InverseLerp(float a, float b, float value, float minOutput, float maxOutput) {
  return engine::Remap(value, a, b, minOutput, maxOutput);
}
std::vector<Vec3> Utility::GetPointsOnCircle(int numberOfPoints, float radius, float offsetDegrees) {
  std::vector<Vec3> points;
  // The fraction stops short of a full turn, so the last point does not fall on the first; without
  // an offset, four points stand at 0, 0.25, 0.5 and 0.75.
  for (int i = 0; i < numberOfPoints; ++i)
    points.push_back(GetPointOnCircle({}, radius, offsetDegrees / 360 + float(i) / float(numberOfPoints)));
  return points;
}
Vec3 Utility::GetPointOnCircle(const Vec3& position, float radius, float t) {
  float angle = 2 * engine::Pi * t;
  return position + Vec3{std::cos(angle) * radius, 0, std::sin(angle) * radius};
}
Vec3 Utility::InterpolatePointsByLenght(std::span<const Vec3> points, float t) {
  if (points.size() < 2) {
    engine::LogError("Для интерполяции необходимы как минимум две точки.");
    return {};
  }
  // With lengths 1 and 3 the weights are 1 and 9. At t = 0.5 the rest is 5, less 1 for the first
  // segment, so the point lies 4/9 along the second.
  auto weight = [&](size_t i) { return LengthSquared(points[i + 1] - points[i]); };
  float total = 0;
  for (size_t i = 0; i + 1 < points.size(); ++i) total += weight(i);
  float rest = total * t;
  size_t segment = 0;
  // Ends at the last segment even if rounding leaves too much, so segment + 1 stays a valid index.
  for (; segment + 2 < points.size() && rest > weight(segment); ++segment) rest -= weight(segment);
  float length = weight(segment);
  return Lerp(points[segment], points[segment + 1], length > 0 ? rest / length : 0);
}
engine::Color Utility::GetRandomSoftColor() { return engine::Color::FromHsv(engine::random.Value(), 0.5f, 1); }

engine::SceneObject* TransformExtension::FindChildByName(const engine::SceneObject& tr, std::string_view name,
                                                         MatchingMode mode) {
  if (name.empty()) return nullptr;
  // Tests a child, then everything below it, then its next sibling; the starting object itself is
  // not tested.
  for (auto* child = tr.FirstChild(); child; child = child->NextSibling()) {
    if (StringExtension::IsMatching(child->Name, name, mode)) return child;
    if (auto* found = FindChildByName(*child, name, mode)) return found;
  }
  return nullptr;
}
engine::SceneObject* TransformExtension::FindChildByName(const engine::SceneObject& tr, const Names& names,
                                                         MatchingMode mode) {
  for (auto* child = tr.FirstChild(); child; child = child->NextSibling())
    if (StringExtension::IsMatching(child->Name, names, mode)) return child;
  return nullptr;
}
std::vector<engine::SceneObject*> TransformExtension::FindChildsByName(const engine::SceneObject& tr,
                                                                       const Names& names, MatchingMode mode) {
  std::vector<engine::SceneObject*> found;
  FindChildsByNameRecursive(tr, names, mode, found);
  return found;
}
void TransformExtension::FindChildsByNameRecursive(const engine::SceneObject& parent, const Names& names,
                                                   MatchingMode mode, std::vector<engine::SceneObject*>& results) {
  for (auto* child = parent.FirstChild(); child; child = child->NextSibling()) {
    if (StringExtension::IsMatching(child->Name, names, mode)) results.push_back(child);
    // A match does not end the descent, so matches nested in one another are all found, parents
    // first.
    FindChildsByNameRecursive(*child, names, mode, results);
  }
}
void TransformExtension::Reset(engine::SceneObject& transform, bool worldSpace) {
  if (worldSpace) {
    transform.SetPose(Vec3::Zero, {});
  } else {
    transform.SetLocalPosition(Vec3::Zero);
    transform.SetLocalRotation({});
  }
  // Scale is local in both modes.
  transform.SetLocalScale(Vec3::One);
}
engine::Pose TransformExtension::WorldToPose(const engine::SceneObject& transform, bool ignoreRotation) {
  return {transform.Position(), ignoreRotation ? engine::Quat() : transform.Rotation()};
}

}  // namespace Drav
