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
  m_QuestController = engine::world.FindFirst<QuestSystem::QuestController>();
  m_MapQuestController = engine::world.FindFirst<QuestSystem::MapQuestController>();
  m_LevelManager = engine::world.FindFirst<Drav::LevelManager>();
  m_TournamentsController = engine::world.FindFirst<TournamentsSystem::TournamentsController>();
  if (!m_QuestController) co_return;
  co_await engine::Until([this] { return m_QuestController && m_QuestController->IsInitialized(); });
  co_await engine::Delay(0.1);
  CreateBridges();
}

void EventBridgeController::CreateBridges() {
  if (!m_QuestController) return;
  DisposeBridges();
  if (m_LevelManager) m_Bridges = CreateGameplayBridges();
  for (auto& bridge : CreateEconomyBridges()) m_Bridges.push_back(std::move(bridge));
  for (auto& bridge : m_Bridges) bridge->Initialize(*this);
  if (m_LevelManager)  // regions know nothing of quests
    m_Regions += RegionManager::OnVisitedRegionsTotal.Add(this, [this](int count) {
      if (m_QuestController) m_QuestController->SendMessage(QuestMessage(QuestMessageType::VisitedRegionsTotal, count));
    });
}
void EventBridgeController::DisposeBridges() {
  m_Regions.Clear();
  for (auto& bridge : std::exchange(m_Bridges, {})) bridge->Dispose();
}

}  // namespace Kelto::EventBridges
