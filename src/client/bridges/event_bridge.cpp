#include "client/bridges/event_bridge.h"

#include "level/level_manager.h"
#include "level/quests/map_quests.h"
#include "level/world/regions.h"
#include "social/tournaments/tournaments_controller.h"

namespace Kelto::EventBridges {

using Drav::Gameplay::Environment::Regions::RegionManager;
using Kelto::QuestSystem::QuestMessage;
using Kelto::QuestSystem::QuestMessageType;

DESCRIBE(EventBridgeController) {}

void EventBridge::Initialize(EventBridgeController& controller) {
  _controller = &controller;
  SubscribeEvents();
}
void EventBridge::Send(const QuestMessage& message) const {
  if (auto* quests = _controller ? _controller->QuestController() : nullptr) quests->SendMessage(message);
}
void EventBridge::IncreaseScore(TournamentType type, int64_t value) const {
  if (auto* tournaments = _controller->TournamentsController()) tournaments->IncreaseScore(type, value);
}
void EventBridge::TrySetMaxScore(TournamentType type, int64_t value) const {
  if (auto* tournaments = _controller->TournamentsController()) tournaments->TrySetMaxScore(type, value);
}

engine::Task<void> EventBridgeController::WaitForQuests() {
  _questController = engine::world.FindFirst<QuestSystem::QuestController>();
  _mapQuestController = engine::world.FindFirst<QuestSystem::MapQuestController>();
  _levelManager = engine::world.FindFirst<Drav::LevelManager>();
  _tournamentsController = engine::world.FindFirst<TournamentsSystem::TournamentsController>();
  if (!_questController) co_return;
  co_await engine::Until([this] { return _questController && _questController->IsInitialized(); });
  co_await engine::Delay(0.1);
  CreateBridges();
}

void EventBridgeController::CreateBridges() {
  if (!_questController) return;
  DisposeBridges();
  if (_levelManager) _bridges = CreateGameplayBridges();
  for (auto& bridge : CreateEconomyBridges()) _bridges.push_back(std::move(bridge));
  for (auto& bridge : _bridges) bridge->Initialize(*this);
  if (_levelManager)  // regions don't know about quests
    _regions += RegionManager::OnVisitedRegionsTotal.Add(this, [this](int count) {
      if (_questController) _questController->SendMessage(QuestMessage(QuestMessageType::VisitedRegionsTotal, count));
    });
}
void EventBridgeController::DisposeBridges() {
  _regions.Clear();
  for (auto& bridge : std::exchange(_bridges, {})) bridge->Dispose();
}

}  // namespace Kelto::EventBridges
