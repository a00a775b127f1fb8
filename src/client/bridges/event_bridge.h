#pragma once
// Turns events of the game into quest messages, tournament scores and analytics events. Each bridge listens to one kind
// of event; the controller keeps the bridges that its scene needs.
#include "engine/scene/scene.h"

namespace Kelto::QuestSystem {
class MapQuestController;
class QuestController;
struct QuestMessage;
}  // namespace Kelto::QuestSystem
namespace Kelto::TournamentsSystem {
class TournamentsController;
enum class TournamentType : int32_t;
}  // namespace Kelto::TournamentsSystem
namespace Drav::Gameplay::VehicleManagment {
class LevelManager;
}

namespace Kelto::EventBridges {

using TournamentsSystem::TournamentType;
class EventBridgeController;

class EventBridge : public engine::Living {
 public:
  ~EventBridge() override { EndLife(); }
  virtual void Initialize(EventBridgeController& controller);
  virtual void Dispose() { UnsubscribeEvents(); }

 protected:
  virtual void SubscribeEvents() = 0;
  void UnsubscribeEvents() { _subscriptions.Clear(); }
  void Send(const Kelto::QuestSystem::QuestMessage& message) const;
  void IncreaseScore(TournamentType type, int64_t value) const;
  void TrySetMaxScore(TournamentType type, int64_t value) const;
  EventBridgeController* _controller = nullptr;
  engine::Connections _subscriptions;
};

class EventBridgeController : public engine::Component {
  CLASS(EventBridgeController, engine::Component)
 public:
  Kelto::QuestSystem::QuestController* QuestController() const { return _questController.get(); }
  Kelto::QuestSystem::MapQuestController* MapQuestController() const { return _mapQuestController.get(); }
  Drav::Gameplay::VehicleManagment::LevelManager* LevelManager() const { return _levelManager.get(); }
  TournamentsSystem::TournamentsController* TournamentsController() const { return _tournamentsController.get(); }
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
  engine::Ref<TournamentsSystem::TournamentsController> _tournamentsController;
  engine::Connections _regions;
};

// These return the bridges in the order in which they are made.
std::vector<std::unique_ptr<EventBridge>> CreateGameplayBridges();  // for levels
std::vector<std::unique_ptr<EventBridge>> CreateEconomyBridges();   // for every scene

}  // namespace Kelto::EventBridges
