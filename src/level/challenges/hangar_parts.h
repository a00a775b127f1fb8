#pragma once
// Ten parts of a car are scattered over the town. A player who has driven to all of them gets the car.
#include "app/entry_point.h"
#include "engine/loop/tween.h"
#include "engine/scene/address.h"
#include "level/level_manager.h"
#include "quests/quest_controller.h"
#include "records/save_keys.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::Gameplay::Quests {

inline constexpr int QUEST_TARGET_RUMP_BUGGY = 10;

struct RumpBuggyQuestData {
  // The save key of the progress. With a part's index behind it, it says whether the player has that part.
  static constexpr const char* Id = GameConstants::QUEST_SAVE_KEY_COLLECTING_RUMP_BUGGY_TRIGGER;
  static constexpr int Target = QUEST_TARGET_RUMP_BUGGY;
  static constexpr auto Vehicle = Drav::VehicleManagment::Vehicles::vehicle_rump_buggy;
  static std::string DescriptionOnGarage();
  static int Progress();
  static void AddProgress(int value);
  static bool IsTargetReached() { return Progress() >= Target; }
};

class RumpBuggyQuest;

class RumpBaggyQuestTrigger : public engine::Component {
  CLASS(RumpBaggyQuestTrigger, engine::Component)
 public:
  bool CanDublicate = false;  // its template may be placed several times
  int MaxCount = -1;          // -1: any number
  bool IsClaimed = false;
  int Index = 0;
  void Init(int i, RumpBuggyQuest& quest, LevelManager& levelManager);
  void Claim();
  void Release();

 protected:
  void OnStart() override;
  void OnUpdate() override;

 private:
  float m_TurnSpeed = 60;  // degrees a second, so that it is noticed
  float m_Turn = 0;
  engine::Tween m_Scaler;  // it shrinks when it is taken
  engine::Ref<RumpBuggyQuest> m_Quest;
  engine::Ref<LevelManager> m_LevelManager;
};

class RumpBuggyQuest : public engine::Component, public IInitializable {
  CLASS(RumpBuggyQuest, engine::Component)
 public:
  std::vector<engine::Address> Protoforms;
  std::vector<engine::Vec3> AvailablePositions;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void TriggerEnter(RumpBaggyQuestTrigger& trigger);
  static bool IsClaimed(int index);
  static void MarkClaimed(int index);
  const std::vector<engine::Ref<RumpBaggyQuestTrigger>>& CreatedTriggers() const { return m_CreatedTriggers; }
  // The template to place once more, or none.
  static RumpBaggyQuestTrigger* GetRandomDuplicates(const std::vector<RumpBaggyQuestTrigger*>& list);

 private:
  engine::Task<void> StartQuest();
  engine::Task<void> EvaluateClaimedParts(engine::CancelToken token);
  void IncreaseProgress();
  void UnlockCar();
  std::vector<engine::Ref<RumpBaggyQuestTrigger>> m_CreatedTriggers;
  engine::Ref<LevelManager> m_LevelManager;
  engine::Ref<QuestController> m_QuestController;
  engine::CancelSource m_ctsEvaluateClaimedParts;
};

}  // namespace Drav::Gameplay::Quests
