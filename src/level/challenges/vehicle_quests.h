#pragma once
// Cars that can't be bought. The player gets one by finishing a long challenge, such as a hundred rams. The save has
// one number for each challenge; whether it is finished follows from that number and from owning the car.
#include <memory>

#include "app/entry_point.h"
#include "foundation/singletons.h"
#include "level/level_manager.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::QuestSystem {

class MapQuestController;

}  // namespace Kelto::QuestSystem

namespace TesselChat::Modules::Friends {

class FriendsModule;

}  // namespace TesselChat::Modules::Friends

namespace Drav::Gameplay::Quests {

using Drav::VehicleManagment::VehicleCofiguraton;
using Drav::VehicleManagment::Vehicles;

struct IQuestConfig {
  int Target;
  Vehicles Vehicle;
  const char* FormattedGarageDescTerm;  // {0}: progress, {1}: target
  const char* StatwellEventName;        // sent when the car is unlocked
};
extern const IQuestConfig BusQuestData, ChernobogQuestData, Formula1QuestData, GazelleQuestData;

class QuestData {
 public:
  explicit QuestData(const IQuestConfig& config) : Config(config) {}
  const IQuestConfig& Config;
  std::string Id() const;  // in the save
  std::string DescriptionOnGarage() const;
  int Progress() const;
  void AddProgress(int value) const { SetProgress(Progress() + value); }
  void SetProgress(int value) const;
  bool IsTargetReached() const { return Progress() >= Config.Target; }
  engine::Task<bool> IsClaimed(engine::CancelToken token) const;
};

// The garage's text for a car that a challenge unlocks. For any other car it is "", and the log has an error.
std::string DescriptionOnGarage(Vehicles vehicle);

class IQuestHandler {
 public:
  virtual ~IQuestHandler() = default;
  virtual engine::Task<void> ActivateAsync() = 0;
  virtual void Deactivate() = 0;
};

// Counts one kind of happening, and reports when the target is reached and the car isn't owned yet.
class BaseHandler : public engine::Living, public IQuestHandler {
 public:
  using OnComplete = std::function<void(const IQuestConfig&)>;
  BaseHandler(const IQuestConfig& config, OnComplete onComplete)
      : m_Data(config), m_OnComplete(std::move(onComplete)) {}
  ~BaseHandler() override { EndLife(); }
  bool IsCompleted = false, IsActive = false;

  engine::Task<void> ActivateAsync() override;
  engine::Task<void> CheckAsync();
  void Deactivate() override;

 protected:
  virtual void OnActivate() = 0;
  virtual void OnDeactivate() {}
  void Count(int progress);  // the new value

  const QuestData m_Data;
  engine::Connections m_Subscriptions;

 private:
  OnComplete m_OnComplete;
  engine::CancelSource m_ActiveCts;
};

// Shows the player a car that he has just been given.
void ShowUnlockedVehicle(VehicleCofiguraton& config);

class BaseQuestManager : public engine::Component {
  CLASS(BaseQuestManager, engine::Component)
 public:
  void ActivateQuests();
  void DeactivateQuests();
  void CompleteQuest(const IQuestConfig& questConfig) { UnlockVehicle(questConfig).Detach(); }
  engine::Task<void> UnlockVehicle(IQuestConfig questConfig);

 protected:
  void OnDestroy() override { DeactivateQuests(); }
  template <class Handler> void Add(const IQuestConfig& config) {
    m_Quests.push_back(
        std::make_unique<Handler>(config, [this](const IQuestConfig& completed) { CompleteQuest(completed); }));
  }
  std::vector<std::unique_ptr<IQuestHandler>> m_Quests;
};

class GameplayQuestManager : public BaseQuestManager, public IInitializable {  // of a level
  CLASS(GameplayQuestManager, BaseQuestManager)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
};

}  // namespace Drav::Gameplay::Quests

namespace Drav::Quests::Common {

class CommonQuestManager : public Gameplay::Quests::BaseQuestManager {  // for the whole run of the program
  CLASS(CommonQuestManager, Gameplay::Quests::BaseQuestManager)
 protected:
  void OnCreate() override;

 private:
  engine::Task<void> InitilizeAsync();
};

}  // namespace Drav::Quests::Common
