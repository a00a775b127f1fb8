#pragma once
// The running mission: it watches one kind of play, feeds the measurement into its level and tells when that is
// reached.
#include <memory>
#include <unordered_set>

#include "level/level_manager.h"
#include "level/missions/mission_targets.h"

namespace Drav::Gameplay::Environment {
class BaseProp;
}

namespace Drav::Gameplay::Missions {

enum class State : uint8_t { None, Started, InProgress, Completed };
ENUM(State, None, Started, InProgress, Completed)

class BaseHandler {
 public:
  virtual ~BaseHandler() = default;
  Missions::State State = Missions::State::None;
  engine::Event<Missions::State> OnChangeState;
  engine::Event<> OnStart, OnComplete;

  virtual const char* GetKey() const = 0;
  virtual void Initialize();
  virtual void Dispose();
  virtual void Tick() {}  // in each frame while it is in progress
  void ChangeState(Missions::State newState);

  Missions::Target* Target() const { return m_Target; }
  virtual std::string Description() const = 0;  // what is to be done
  virtual std::string ProgressText() const = 0;
  virtual float Progress() const;  // 0 to 1

 protected:
  explicit BaseHandler(Missions::Target& target);
  virtual void InStart() { ChangeState(Missions::State::InProgress); }
  virtual void InProgress();
  virtual void InCompleted();
  virtual void Subscribe() {}

  Missions::Target* m_Target;  // of a list that outlives the mission
  engine::Connections m_Subscriptions;
  engine::Ref<LevelManager> m_LevelManager;
};

class DistanceHandler final : public BaseHandler {
 public:
  explicit DistanceHandler(Missions::Target& target) : BaseHandler(target) {}
  const char* GetKey() const override;
  std::string Description() const override;
  std::string ProgressText() const override;

 private:
  void InStart() override;
  void Subscribe() override;
  float TotalDistance = 0;  // on the tracker at the start
  engine::Ref<Drav::VehicleManagment::Telemetry::VehicleDistanceTracker> DistanceTracker;
};

class DamageHandler final : public BaseHandler {  // dealt or taken
 public:
  explicit DamageHandler(Missions::Target& target) : BaseHandler(target) {}
  const char* GetKey() const override;
  std::string Description() const override;
  std::string ProgressText() const override;

 private:
  void Subscribe() override;
  float TotalDamage = 0;
};

class TimeSpeedHandler final : public BaseHandler {  // total seconds at or above a speed, in one go or several
 public:
  explicit TimeSpeedHandler(TimeTarget& target) : BaseHandler(target), m_TimeTarget(target) {}
  const char* GetKey() const override;
  void Tick() override;
  std::string Description() const override;
  std::string ProgressText() const override;
  float Progress() const override;

 private:
  TimeTarget& m_TimeTarget;
  float TotalDuration = 0;
};

class KnockDownPropsHandler final : public BaseHandler {
 public:
  explicit KnockDownPropsHandler(Missions::Target& target) : BaseHandler(target) {}
  const char* GetKey() const override;
  std::string Description() const override;
  std::string ProgressText() const override;

 private:
  void Subscribe() override;
  std::unordered_set<engine::Ref<Environment::BaseProp>> m_KnockDownProps;  // each counts once
};

class SurviveOnDerbyHandler final : public BaseHandler {
 public:
  explicit SurviveOnDerbyHandler(Missions::Target& target) : BaseHandler(target) {}
  const char* GetKey() const override;
  void Tick() override;
  std::string Description() const override;
  std::string ProgressText() const override;

 private:
  void Subscribe() override;
  void InCompleted() override;
  float TotalTime = 0;
  bool m_IsInDerbyArena = false;
};

}  // namespace Drav::Gameplay::Missions
