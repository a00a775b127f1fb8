#pragma once
// Small jobs for money while the player drives, one at a time, until a day's pay is reached.
#include "app/entry_point.h"
#include "engine/scene/debug_window.h"
#include "level/missions/mission_handlers.h"

namespace Drav::Gameplay::Missions {

class MissionsManager : public engine::Component, public IInitializable {
  CLASS(MissionsManager, engine::Component)
 public:
  int MaxDailyReward = 10000;
  bool AcriveButtonClaim = false;  // a finished mission waits until the player takes the money
  bool IsDailyTargetsReached = false;
  int CurrentReceivedReward = 0;  // today
  int CurrentIndexLevel = 0;
  std::string CurrentTypeMission;
  Missions::DistanceContainer DistanceContainer;
  Missions::DamageContainer DamageContainer;
  Missions::TimeSpeedContainer TimeSpeedContainer;
  Missions::KnockDownPropsContainer KnockDownPropsContainer;
  Missions::SurviveOnDerbyArenaContainer SurviveOnDerbyArenaContainer;

  engine::Event<> OnMissionChanged;  // another one, a finished one, or none any more
  engine::Event<int> OnRewarded;     // the money

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  BaseHandler* CurrentHandler() const { return m_CurHandler.get(); }
  void StartMissions();
  void ResetMission(bool resetReceivedReward);
  std::string GetRandomType(const std::string& previousType);  // "" when no kind has levels
  int GetRandomIndex(const std::string& type, int previousIndex);
  std::shared_ptr<BaseHandler> GetHandler(const std::string& key, int index);
  int GetReward(const std::string& type, int index) { return FindContainer(type).At(size_t(index)).Reward; }
  bool IsDayPassed() const;
  void DailyMissionsReached();
  void ProxyHandllerTargetReached();
  void HandelerTargetReached();  // pays, and goes on to the next one
  void TestComplete();

 protected:
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  std::vector<BaseContainer*> Containers();
  BaseContainer& FindContainer(const std::string& type);  // throws std::out_of_range
  engine::Task<void> StartOnceDriving();
  bool DrawNext();
  bool IsCurrentKnown();
  int Pay();  // for the current one, and draws the next
  void SaveMission() const;
  std::shared_ptr<BaseHandler> m_CurHandler;
};

class MissionDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(MissionDebugWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "GameplayDebugWindow"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  std::string datetime;
};

}  // namespace Drav::Gameplay::Missions
