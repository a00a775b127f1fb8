#pragma once
// Where happenings of the game become quest messages, tournament scores and analytics events. Each bridge listens to
// one kind of happening; the controller keeps those that its scene needs.
#include <string_view>

#include "engine/scene/scene.h"

namespace Kelto::QuestSystem {
class MapQuestController;
class QuestController;
struct QuestMessage;
}  // namespace Kelto::QuestSystem
namespace Drav::Gameplay::VehicleManagment {
class LevelManager;
}

namespace Kelto::EventBridges {

class EventBridgeController;

class EventBridge : public engine::Living {
 public:
  ~EventBridge() override { EndLife(); }
  virtual void Initialize(EventBridgeController& controller);
  virtual void Dispose() { UnsubscribeEvents(); }

 protected:
  virtual void SubscribeEvents() = 0;
  void UnsubscribeEvents() { m_Subscriptions.Clear(); }
  void Send(const Kelto::QuestSystem::QuestMessage& message) const;
  EventBridgeController* _controller = nullptr;
  engine::Connections m_Subscriptions;
};

// The scores of player tournaments, by the names of their types. Whoever runs tournaments connects these.
struct TournamentScores {
  static inline std::function<void(std::string_view type, int64_t value)> IncreaseScore = [](std::string_view,
                                                                                             int64_t) {};
  static inline std::function<void(std::string_view type, int64_t value)> TrySetMaxScore = [](std::string_view,
                                                                                              int64_t) {};
};

class EventBridgeController : public engine::Component {
  CLASS(EventBridgeController, engine::Component)
 public:
  Kelto::QuestSystem::QuestController* QuestController() const { return _questController.get(); }
  Kelto::QuestSystem::MapQuestController* MapQuestController() const { return _mapQuestController.get(); }
  Drav::Gameplay::VehicleManagment::LevelManager* LevelManager() const { return _levelManager.get(); }
  const std::vector<std::unique_ptr<EventBridge>>& Bridges() const { return _bridges; }

 protected:
  void OnStart() override { WaitForQuests().Detach(); }
  void OnDestroy() override { DisposeBridges(); }

 private:
  engine::Task<void> WaitForQuests();
  void CreateBridges();
  void DisposeBridges();
  std::vector<std::unique_ptr<EventBridge>> _bridges;
  engine::Ref<Kelto::QuestSystem::QuestController> _questController;
  engine::Ref<Kelto::QuestSystem::MapQuestController> _mapQuestController;
  engine::Ref<Drav::Gameplay::VehicleManagment::LevelManager> _levelManager;
  engine::Connections m_Regions;
};

// In the order in which they are made.
std::vector<std::unique_ptr<EventBridge>> CreateGameplayBridges();  // for levels
std::vector<std::unique_ptr<EventBridge>> CreateEconomyBridges();   // for every scene

}  // namespace Kelto::EventBridges
