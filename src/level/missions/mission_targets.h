#pragma once
// The levels of daily missions: how far, how hard, how long, and what is paid for it. Remote settings may replace those
// that content holds.
#include <functional>
#include <string>
#include <vector>

#include "engine/types/type.h"

enum class ComparisonOperator : uint8_t { Equal, NotEqual, GreaterThan, LessThan, GreaterOrEqual, LessOrEqual };
ENUM(ComparisonOperator, Equal, NotEqual, GreaterThan, LessThan, GreaterOrEqual, LessOrEqual)

namespace Drav::Gameplay::Missions {

class Target {
  CLASS(Target, void)
 public:
  float TargetValue = 0;
  int32_t Reward = 0;                                                     // money
  ::ComparisonOperator ComparisonOperator = ::ComparisonOperator::Equal;  // how CurrentValue compares with TargetValue
  float CurrentValue = 0;
  bool IsTargetReached = false;           // stays true once the comparison has held
  std::function<void()> OnTargetReached;  // called at that moment

  Target() = default;
  Target(float targetValue, int reward, ::ComparisonOperator comparisonOperator)
      : TargetValue(targetValue), Reward(reward), ComparisonOperator(comparisonOperator) {}
  virtual ~Target() = default;
  virtual bool CheckIfTargetReached() const;
  virtual void SetValue(float value);
  virtual void Reset();
  virtual std::string Numbers() const;  // for GetHashTargets

 protected:
  bool Compare(float current, float target) const;
  void Evaluate();
};

class TimeTarget : public Target {  // a value that must be kept up for some time
  CLASS(TimeTarget, Target)
 public:
  float TargetDuration = 0, CurrentDuration = 0;  // seconds

  TimeTarget() = default;
  TimeTarget(float targetValue, int reward, float targetDuration, ::ComparisonOperator comparisonOperator)
      : Target(targetValue, reward, comparisonOperator), TargetDuration(targetDuration) {}
  bool CheckIfTargetReached() const override;
  void SetDuration(float duration);
  void Reset() override;
  std::string Numbers() const override;
};

struct ContainerRules {
  const char* Key;        // of the kind
  const char* RemoteKey;  // of a level; {0} is its number, from 1
  ::ComparisonOperator Operator;
};

class BaseContainer {
 public:
  virtual ~BaseContainer() = default;
  bool IsUpdated = false;  // remote settings brought other levels than last time
  bool IsInitialized = false;
  const char* GetKey() const { return m_Rules.Key; }
  void Initialize();
  virtual size_t Count() const = 0;
  virtual Target& At(size_t index) = 0;

 protected:
  explicit BaseContainer(const ContainerRules& rules) : m_Rules(rules) {}
  // Reads the numbers of each level. False when there is none or, with a line in the log, when one is broken.
  bool TryGetTargetsFromRC(size_t numbers, std::vector<std::vector<int>>& levels) const;
  virtual bool TakeFromRC() = 0;
  std::string GetHashTargets();
  const ContainerRules m_Rules;
};

template <class T> class LevelContainer : public BaseContainer {
 public:
  std::vector<T> Targets;
  size_t Count() const override { return Targets.size(); }
  Target& At(size_t index) override { return Targets.at(index); }

 protected:
  using BaseContainer::BaseContainer;
  bool TakeFromRC() override;
};

class DistanceContainer : public LevelContainer<Target> {
  CLASS(DistanceContainer, void)
 public:
  DistanceContainer();
};
class DamageContainer : public LevelContainer<Target> {
  CLASS(DamageContainer, void)
 public:
  DamageContainer();
};
class TimeSpeedContainer : public LevelContainer<TimeTarget> {
  CLASS(TimeSpeedContainer, void)
 public:
  TimeSpeedContainer();
};
class KnockDownPropsContainer : public LevelContainer<Target> {
  CLASS(KnockDownPropsContainer, void)
 public:
  KnockDownPropsContainer();
};
class SurviveOnDerbyArenaContainer : public LevelContainer<Target> {
  CLASS(SurviveOnDerbyArenaContainer, void)
 public:
  SurviveOnDerbyArenaContainer();
};

}  // namespace Drav::Gameplay::Missions
