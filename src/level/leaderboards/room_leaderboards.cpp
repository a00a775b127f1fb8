#include "level/leaderboards/room_leaderboards.h"

#include "app/data_transfer.h"
#include "engine/text/unicode.h"
#include "foundation/extensions.h"
#include "foundation/object_pool_system.h"
#include "level/level_manager.h"
#include "records/leaderboard_rules.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/lowrider_events.h"

namespace Drav::Gameplay::Multiplayer::Leaderboard {

DESCRIBE(RoomLeaderboardModule) {}

using GameConstants::RoomLeaderboard;

LowriderLeaderboardHandler::LowriderLeaderboardHandler()
    : BaseLeaderboardHandler(GameConstants::MP_LEADERBOARD_ID_LOWRIDER_GAME,
                             LowriderGame::LowriderEvents::OnWriteLeaderboardScore) {}

DriftLeaderboardHandler::DriftLeaderboardHandler()
    : BaseLeaderboardHandler(GameConstants::MP_LEADERBOARD_ID_DRIFT, Events::GameplayEvents::OnLeaderboardDriftScore) {}

engine::Task<void> BaseLeaderboardHandler::InitializeAsync(RoomLeaderboardModule& module) {
  m_Listening = m_BestScores.Add(&module, [this, &module](int score) {
    if (score > m_Best && std::exchange(m_Best, score) == 0) Write(module).Detach();
  });
  co_return;
}

// Writes the best score. Scores that come sooner than the pause after the last write wait for its end.
engine::Task<void> BaseLeaderboardHandler::Write(RoomLeaderboardModule& module) {
  const double pause = m_WrittenAt + GameConstants::LEADERBOARD_WRITE_DELAY - engine::loop.Time.Real;
  if (pause > 0) co_await engine::Delay(pause, engine::Clock::Real, module.LifeToken());
  m_WrittenAt = engine::loop.Time.Real;
  const int score = std::exchange(m_Best, 0);
  if (auto* player = module.LevelRoomManager->LocalPlayer())
    module.WriteEntry(m_LeaderboardId, player->UserId, player->Name, score);
}

engine::Task<void> RoomLeaderboardModule::InitializeAsync(Leaderboard::LevelRoomManager& manager) {
  LevelRoomManager = manager;
  m_LeaderboardHandlers.push_back(std::make_unique<LowriderLeaderboardHandler>());
  m_LeaderboardHandlers.push_back(std::make_unique<DriftLeaderboardHandler>());
  for (auto& handler : m_LeaderboardHandlers) co_await handler->InitializeAsync(*this);
  manager.Net().ClientRoomEvents.OnRoomPropertiesChanged.Add(this, [this](auto&&) { TellChanges(); });
  TellChanges();
}

void RoomLeaderboardModule::TellChanges() {
  for (const auto& known : GameConstants::MP_LEADERBOARDS) {
    std::optional<LeaderboardTable> table = TryGetLeaderboard(known.id);
    if (table && std::exchange(m_Shown[known.id], table->Entries) != table->Entries) OnLeaderboardUpdated(known.id);
  }
}

std::optional<LeaderboardTable> RoomLeaderboardModule::TryGetLeaderboard(const std::string& leaderboardId) const {
  auto* room = LevelRoomManager ? LevelRoomManager->CurrentRoom() : nullptr;
  const auto known = std::ranges::find(GameConstants::MP_LEADERBOARDS, leaderboardId, &RoomLeaderboard::id);
  if (!room || known == std::end(GameConstants::MP_LEADERBOARDS)) return {};
  // On an older server the members write the whole table, so the known rules hold, whatever the table says.
  auto table = room->CustomProperties.GetPropertyOr<LeaderboardTable>(leaderboardId);
  table = {known->id, known->sortType, known->maxEntries, std::move(table.Entries), 0, known->updateRule};
  if (std::ssize(table.Entries) > known->maxEntries) table.Entries.resize(size_t(known->maxEntries));
  constexpr size_t longestName = 32;
  for (auto& entry : table.Entries) entry.Username.resize(engine::FirstUnits(entry.Username, longestName).size());
  return table;
}

void RoomLeaderboardModule::PushLeaderboard(const LeaderboardTable& table) {
  if (auto* room = LevelRoomManager->CurrentRoom()) room->CustomProperties.SetProperty(table.LeaderboardId, table);
}

void RoomLeaderboardModule::WriteEntry(const std::string& leaderboardId, const std::string& userId,
                                       const std::string& name, int score) {
  std::optional<LeaderboardTable> table = TryGetLeaderboard(leaderboardId);
  if (!table) return;
  table->Compete(userId, name, score);
  PushLeaderboard(*table);
}

}  // namespace Drav::Gameplay::Multiplayer::Leaderboard

namespace Drav::Gameplay::Multiplayer::Leaderboard::Env {

DESCRIBE(RoomLeaderboardObject) { FIELDS(m_LeaderboardId, m_ViewPanel); }

engine::Task<void> RoomLeaderboardObject::Show() {
  m_ViewPanel->EntryTemplate->Object().SetActive(false);
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  if (DataTransfer::CurrentMode() == SceneMode::Multiplayer)
    m_RoomLeaderboardModule = co_await level->GetMultiplayerModuleAsync<RoomLeaderboardModule>();
  if (!m_RoomLeaderboardModule) co_return Object().SetActive(false);  // nobody to compete with
  UpdateTableHandler(m_LeaderboardId);
  m_RoomLeaderboardModule->OnLeaderboardUpdated.Add(this, &RoomLeaderboardObject::UpdateTableHandler);
}

void RoomLeaderboardObject::UpdateTableHandler(const std::string& leaderboardId) {
  if (leaderboardId != m_LeaderboardId) return;
  for (auto& item : m_EntryItems) ObjectPoolSystem::Disable(item.get());
  m_EntryItems.clear();
  std::optional<LeaderboardTable> table = m_RoomLeaderboardModule->TryGetLeaderboard(m_LeaderboardId);
  if (!table) return;
  for (const auto& entry : table->Entries) {
    auto& row = ObjectPoolSystem::Instantiate(*m_ViewPanel->EntryTemplate, m_ViewPanel->ContainerEntry.get());
    row.SetTextName(entry.Username).SetTextScore(IntExtensions::ToNumberString(entry.Score));
    row.Object().SetSiblingIndex(m_ViewPanel->ContainerEntry->ChildCount() - 1);
    m_EntryItems.emplace_back(row.Object());
  }
}

}  // namespace Drav::Gameplay::Multiplayer::Leaderboard::Env
