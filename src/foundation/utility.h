#pragma once
// Stateless operations that game code shares: clock texts, days of the week, cooldowns, rich text and links, prices in
// crystals, points along lines, searches by name.
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/text/date.h"
#include "foundation/extensions.h"

namespace Drav {

struct Utility {
  // Time texts
  static std::string FormatTimeCompact(int64_t seconds, bool useSymbols = true);  // "5s", "1m 30s", "2h 5m", "3d 4h"
  static std::string ConvertSecondsToMiutesFormat(int seconds);                   // 75:05
  static std::string ConvertMillisecondsToMiutesAndMillisecondsFormat(int milliseconds);  // 01:01.005
  static std::string ConvertSecondsToHoursFormat(int64_t seconds);                        // 100:00:00
  static std::string FormattingSeconds(float seconds, bool useSymbol = true);             // "0.5 s", "12 s", "3 min"

  // Time arithmetic. Days of the week count from Sunday, 0; offsets are whole hours.
  static int64_t GetTimeRemaining(int64_t timestampInSeconds, int timeZoneOffset, int targetHour, int targetMinute);
  static engine::DateTime GetNextTargetDay(const engine::DateTime& from, int targetDay, int hour, int minute,
                                           bool moveToNextWeek);
  static int64_t GetSecondsUntilDay(int targetDay, int hour, int minute, int timeZoneOffset, bool moveToNextWeek);
  static int64_t GetTimestampForDay(int targetDay, int hour, int minute, int timeZoneOffset, bool moveToNextWeek);
  static int64_t GetCurrentTimestamp() { return engine::DateTime::UtcNow().ToUnix(); }
  // True for the first call with a key, and again when more than `cooldown` seconds have passed since the last true.
  static bool IsCooldownPassed(const std::string& actionKey, float cooldown, bool useTimeScale = true);

  // Texts
  static char32_t Validate(std::string_view text, int charIndex, char32_t addedChar, std::string_view pattern);
  static std::string BrToN(std::string str);
  static std::string NToBr(std::string str);
  static std::string RichTextColorize(std::string_view str, const engine::Color& color);
  static constexpr const char *PLATFORM_NAME_DISCORD = "Discord", *PLATFORM_NAME_TELEGRAM = "Telegram";
  static std::string GetPlatformFromUrl(std::string_view url);  // one of these, or ""
  static std::string GetSizeUnits(int64_t bytes);
  static std::string GetHumanReadableSize(int64_t bytes, bool addUnits = true);  // "1.5 KB"
  static std::string GenerateGUID();                                             // 32 digits

  // The price in crystals of skipping a wait, or of missing money; at least one.
  static int SecondsToCrystals(int64_t seconds);
  static int MoneyToCrystals(int money);

  // Numbers and places
  static float Map(float value, float fromMin, float fromMax, float toMin, float toMax);
  static float InverseLerp(float a, float b, float value, float minOutput, float maxOutput);
  static float CalculatePercentage(float number, float percentage) { return percentage / 100 * number; }
  static engine::Vec2 CalculateCenteredAnchoredPosition(engine::Vec2 position, engine::Vec2 sizeDelta) {
    return position - sizeDelta * 0.5f;
  }
  static std::vector<engine::Vec3> GetPointsOnCircle(int numberOfPoints, float radius, float offsetDegrees = 0);
  static engine::Vec3 GetPointOnCircle(const engine::Vec3& position, float radius, float t);
  // Walks along a line of points. Each segment takes a part of t in proportion to the square of its length.
  static engine::Vec3 InterpolatePointsByLenght(std::span<const engine::Vec3> points, float t);
  static engine::Color GetRandomSoftColor();
};

struct VectorExtension {
  static float Max(const engine::Vec3& v) { return std::max({v.x, v.y, v.z}); }
  static engine::Vec2 ToVector2XZ(const engine::Vec3& v) { return {v.x, v.z}; }
  static engine::Vec2 ToVector2(const engine::Vec3& v) { return {v.x, v.y}; }
  static std::array<int, 2> RoundToVector2IntXZ(const engine::Vec3& v) {
    return {engine::RoundToInt(v.x), engine::RoundToInt(v.z)};
  }
};

struct TransformExtension {
  using Names = std::vector<std::string>;
  // Depth first through the whole tree.
  static engine::SceneObject* FindChildByName(const engine::SceneObject& tr, std::string_view name, MatchingMode mode);
  // Only among direct children.
  static engine::SceneObject* FindChildByName(const engine::SceneObject& tr, const Names& names, MatchingMode mode);
  static std::vector<engine::SceneObject*> FindChildsByName(const engine::SceneObject& tr, const Names& names,
                                                            MatchingMode mode);
  static std::vector<engine::SceneObject*> FindChildsByName(const engine::SceneObject& tr, std::string_view name,
                                                            MatchingMode mode) {
    return name.empty() ? std::vector<engine::SceneObject*>() : FindChildsByName(tr, Names{std::string(name)}, mode);
  }
  static void FindChildsByNameRecursive(const engine::SceneObject& parent, const Names& names, MatchingMode mode,
                                        std::vector<engine::SceneObject*>& results);
  static void Reset(engine::SceneObject& transform, bool worldSpace = false);
  static engine::Pose WorldToPose(const engine::SceneObject& transform, bool ignoreRotation = false);
};

// The place of an object within its parent, to be put back later.
struct TransformLocalData {
  engine::Vec3 LocalPosition, LocalRotation;  // degrees
  TransformLocalData() = default;
  TransformLocalData(const engine::SceneObject& transform)
      : LocalPosition(transform.LocalPosition()), LocalRotation(EulerAngles(transform.LocalRotation())) {}
  void ApplyTo(engine::SceneObject& transform) const {
    transform.SetLocalPosition(LocalPosition);
    transform.SetLocalRotation(engine::Quat::Euler(LocalRotation));
  }
};

}  // namespace Drav
