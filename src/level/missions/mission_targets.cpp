/*
 * Holds the goals of the missions, decides when a measurement meets one and fills the lists of
 * levels. Setting a value or a duration runs Evaluate, which latches the result and calls
 * OnTargetReached; further values are then ignored until Reset. A container starts with the
 * targets from content, and its Initialize puts those from remote config in their place if they
 * can be read. A hash kept in the save tells whether the remote levels have changed since they
 * were last taken.
 */
#include "level/missions/mission_targets.h"

#include <cmath>
#include <stdexcept>

#include "data/game_data.h"
#include "engine/core/log.h"
#include "engine/text/format.h"
#include "level/missions/mission_keys.h"
#include "platform/bridge/remote_config.h"
#include "records/remote_settings.h"
#include "records/save_keys.h"

namespace Drav::Gameplay::Missions {

using engine::LogInfo;

DESCRIBE_AS(Target, "MissionTarget") { FIELDS(TargetValue, Reward, ComparisonOperator); }
DESCRIBE(TimeTarget) { FIELD(TargetDuration); }
DESCRIBE(DistanceContainer) { FIELD(Targets); }
DESCRIBE(DamageContainer) { FIELD(Targets); }
DESCRIBE(TimeSpeedContainer) { FIELD(Targets); }
DESCRIBE(KnockDownPropsContainer) { FIELD(Targets); }
DESCRIBE(SurviveOnDerbyArenaContainer) { FIELD(Targets); }

// The tolerance serves Equal and NotEqual alone; the ordered comparisons are exact. It is
// absolute, and near 1000 neighbouring floats lie about 0.00006 apart, so equal there means
// identical.
bool Target::Compare(float current, float target) const {
  bool equal = std::abs(current - target) <= 0.00001f;
  switch (ComparisonOperator) {
    case ComparisonOperator::Equal: return equal;
    case ComparisonOperator::NotEqual: return !equal;
    case ComparisonOperator::GreaterThan: return current > target;
    case ComparisonOperator::LessThan: return current < target;
    case ComparisonOperator::GreaterOrEqual: return current >= target;
    case ComparisonOperator::LessOrEqual: return current <= target;
  }
  throw std::out_of_range(fmt::format("ComparisonOperator: {}", int(ComparisonOperator)));
}
bool Target::CheckIfTargetReached() const { return IsTargetReached || Compare(CurrentValue, TargetValue); }
// The flag is set before the call, so a value set from within the callback is ignored and can't
// call it a second time.
void Target::Evaluate() {
  IsTargetReached = CheckIfTargetReached();
  if (!IsTargetReached || !OnTargetReached) return;
  auto call = OnTargetReached;  // it may take itself away
  call();
}
void Target::SetValue(float value) {
  if (IsTargetReached) return;
  CurrentValue = value;
  Evaluate();
}
// Doesn't evaluate, so a LessThan goal isn't reached by the mere 0. OnTargetReached stays in
// place.
void Target::Reset() {
  CurrentValue = 0;
  IsTargetReached = false;
}
std::string Target::Numbers() const { return engine::NumberText(TargetValue) + std::to_string(Reward); }

// Both must hold together: for a goal of 100 over 30 seconds, 120 with 29 seconds isn't enough.
bool TimeTarget::CheckIfTargetReached() const {
  return IsTargetReached || (Compare(CurrentValue, TargetValue) && Compare(CurrentDuration, TargetDuration));
}
void TimeTarget::SetDuration(float duration) {
  if (IsTargetReached) return;
  CurrentDuration = duration;
  Evaluate();
}
void TimeTarget::Reset() {
  Target::Reset();
  CurrentDuration = 0;
}
std::string TimeTarget::Numbers() const { return engine::NumberText(TargetDuration) + Target::Numbers(); }

DistanceContainer::DistanceContainer()
    : LevelContainer({GameConstants::MISSION_KEY_DISTANCE, GameConstants::RC_NAME_DAILY_DISTANCE_MISSION_LEVEL_FORMAT,
                      ComparisonOperator::GreaterThan}) {}
DamageContainer::DamageContainer()
    : LevelContainer({GameConstants::MISSION_KEY_DAMAGE, GameConstants::RC_NAME_DAILY_DAMAGE_MISSION_LEVEL_FORMAT,
                      ComparisonOperator::GreaterOrEqual}) {}
TimeSpeedContainer::TimeSpeedContainer()
    : LevelContainer({GameConstants::MISSION_KEY_TIME_SPEED,
                      GameConstants::RC_NAME_DAILY_TIME_SPEED_MISSION_LEVEL_FORMAT, ComparisonOperator::GreaterThan}) {}
// Props come in whole numbers, so meeting the goal has to be enough: with GreaterThan, a goal of
// 10 would take 11.
KnockDownPropsContainer::KnockDownPropsContainer()
    : LevelContainer({GameConstants::MISSION_KEY_KNOCK_DOWN_PROPS,
                      GameConstants::RC_NAME_DAILY_KNOCK_DOWN_PROPS_MISSION_LEVEL_FORMAT,
                      ComparisonOperator::GreaterOrEqual}) {}
SurviveOnDerbyArenaContainer::SurviveOnDerbyArenaContainer()
    : LevelContainer({GameConstants::MISSION_KEY_SURVIVE_ON_DERBY_ARENA,
                      GameConstants::RC_NAME_DAILY_SURVIVE_ON_DERBY_ARENA_MISSION_LEVEL_FORMAT,
                      ComparisonOperator::GreaterThan}) {}

// False for a piece that isn't an integer or for a wrong count; level may then hold the numbers
// read so far.
static bool ReadLevel(const std::string& text, size_t numbers, std::vector<int>& level) {
  // The <= lets a separator at the very end yield one more, empty piece. When no separator is
  // left, to becomes the size and from steps past it, which ends the loop.
  for (size_t from = 0; from <= text.size();) {
    size_t to = std::min(text.find(GameConstants::RC_SEPARATOR, from), text.size());
    std::string_view piece = std::string_view(text).substr(from, to - from);
    while (!piece.empty() && piece.front() == ' ') piece.remove_prefix(1);
    while (!piece.empty() && piece.back() == ' ') piece.remove_suffix(1);
    auto number = engine::ParseInteger(piece, INT32_MIN, INT32_MAX);
    if (!number) return false;
    level.push_back(int(*number));
    from = to + 1;
  }
  return level.size() == numbers;
}

// Keys are numbered from 1 and the first empty value ends the list, so with 1, 2 and 4 set just
// two levels are read. One bad level refuses them all.
bool BaseContainer::TryGetTargetsFromRC(size_t numbers, std::vector<std::vector<int>>& levels) const {
  for (int number = 1;; ++number) {
    std::string value = RemoteConfig::Get(engine::FormatText(m_Rules.RemoteKey, number), "");
    if (value.empty()) break;
    std::vector<int> level;
    if (!ReadLevel(value, numbers, level)) {
      LogInfo("MissionManager: Error parsing level, index: {} value: {}, key: {}", number - 1, value,
              m_Rules.RemoteKey);
      return false;
    }
    levels.push_back(std::move(level));
  }
  return !levels.empty();  // else content's own are played
}

template <> bool LevelContainer<Target>::TakeFromRC() {
  std::vector<std::vector<int>> levels;
  if (!TryGetTargetsFromRC(2, levels)) return false;
  // Cleared after the reading has succeeded, so a failure keeps the targets from content.
  Targets.clear();
  for (const auto& level : levels) Targets.emplace_back(float(level[0]), level[1], m_Rules.Operator);
  return true;
}
template <> bool LevelContainer<TimeTarget>::TakeFromRC() {  // duration, value, reward
  std::vector<std::vector<int>> levels;
  if (!TryGetTargetsFromRC(3, levels)) return false;
  Targets.clear();
  // The constructor's order differs from the text's: 30, 100, 50 becomes value 100, reward 50 and
  // duration 30.
  for (const auto& level : levels) Targets.emplace_back(float(level[1]), level[2], float(level[0]), m_Rules.Operator);
  return true;
}

// The numbers themselves in a row, so the order of the levels counts too.
std::string BaseContainer::GetHashTargets() {
  std::string hash;
  for (size_t i = 0; i < Count(); ++i) hash += At(i).Numbers();
  return hash;
}

void BaseContainer::Initialize() {
  if (IsInitialized) return;
  for (size_t i = 0; i < Count(); ++i) At(i).ComparisonOperator = m_Rules.Operator;
  // Taken before TakeFromRC replaces the targets. It stands in while no hash is saved, so remote
  // levels equal to content's are no update, while different ones are saved and flagged.
  std::string own = GetHashTargets();
  if (TakeFromRC()) {
    std::string key = engine::FormatText(GameConstants::SAVE_KEY_FORMATTED_DAILY_MISSION_LEVELS_HASH, m_Rules.Key);
    std::string hash = GetHashTargets();
    if (hash != GameData::Current().GetString(key, own)) {
      GameData::Current().SetString(key, hash);
      IsUpdated = true;
    }
  }
  IsInitialized = true;
}

}  // namespace Drav::Gameplay::Missions
