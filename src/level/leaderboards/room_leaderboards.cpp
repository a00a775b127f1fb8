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

static LeaderboardTable EmptyTable(const auto& known) {
  return {known.id, known.sortType, known.maxEntries, {}, 0, known.updateRule};
}

LowriderLeaderboardHandler::LowriderLeaderboardHandler()
    : BaseLeaderboardHandler(GameConstants::MP_LEADERBOARD_ID_LOWRIDER_GAME,
                             LowriderGame::LowriderEvents::OnWriteLeaderboardScore) {}

DriftLeaderboardHandler::DriftLeaderboardHandler()
    : BaseLeaderboardHandler(GameConstants::MP_LEADERBOARD_ID_DRIFT, Events::GameplayEvents::OnLeaderboardDriftScore) {}

engine::Task<void> BaseLeaderboardHandler::InitializeAsync(RoomLeaderboardModule& module) {
  m_Listening = m_BestScores.Add(&module, [this, &module](int score) {
    auto* player = module.LevelRoomManager ? module.LevelRoomManager->LocalPlayer() : nullptr;
    if (player && score > 0) module.WriteEntry(m_LeaderboardId, player->UserId, player->Name, score);
  });
  co_return;
}

engine::Task<void> RoomLeaderboardModule::InitializeAsync(Leaderboard::LevelRoomManager& manager) {
  LevelRoomManager = manager;
  for (const auto& known : GameConstants::MP_LEADERBOARDS)  // the first player of a room brings them
    if (!TryGetLeaderboard(known.id)) PushLeaderboard(EmptyTable(known));
  m_LeaderboardHandlers.push_back(std::make_unique<LowriderLeaderboardHandler>());
  m_LeaderboardHandlers.push_back(std::make_unique<DriftLeaderboardHandler>());
  for (auto& handler : m_LeaderboardHandlers) co_await handler->InitializeAsync(*this);
  manager.Net().ClientEvents.OnInPlayingRoomPropertiesChanged.Add(this, [this](const auto& properties) {
    for (const auto& known : GameConstants::MP_LEADERBOARDS) {
      LeaderboardTable table = properties.template GetPropertyOr<LeaderboardTable>(known.id);
      if (table.LeaderboardId != known.id) continue;
      auto [seen, isNew] = m_LeaderboardTimestamps.try_emplace(table.LeaderboardId, table.TimestampLastModified);
      if (isNew || std::exchange(seen->second, table.TimestampLastModified) != table.TimestampLastModified)
        OnLeaderboardUpdated(table.LeaderboardId);
    }
  });
  co_return;
}

std::optional<LeaderboardTable> RoomLeaderboardModule::TryGetLeaderboard(const std::string& leaderboardId) const {
  auto* room = LevelRoomManager ? LevelRoomManager->CurrentRoom() : nullptr;
  if (!room) return {};
  auto table = room->CustomProperties.GetPropertyOr<LeaderboardTable>(leaderboardId);
  if (leaderboardId.empty() || table.LeaderboardId != leaderboardId) return {};
  // Any member may have written it, so its rules are the known ones, whatever it says itself.
  int rows = ::Drav::Multiplayer::Keys::ROOM_MAX_PLAYERS;
  for (const auto& known : GameConstants::MP_LEADERBOARDS) {
    if (known.id != leaderboardId) continue;
    rows = table.MaxEntries = known.maxEntries;
    table.SortType = known.sortType;
    table.UpdateRule = known.updateRule;
  }
  table.Sort();
  if (std::ssize(table.Entries) > rows) table.Entries.resize(size_t(rows));
  constexpr size_t longestName = 32;
  for (auto& entry : table.Entries) entry.Username.resize(engine::FirstUnits(entry.Username, longestName).size());
  return table;
}

void RoomLeaderboardModule::PushLeaderboard(const LeaderboardTable& table) {
  if (auto* room = LevelRoomManager->CurrentRoom()) room->CustomProperties.SetProperty(table.LeaderboardId, table);
}

template <class F> void RoomLeaderboardModule::Change(const std::string& leaderboardId, F change) {
  std::optional<LeaderboardTable> table = TryGetLeaderboard(leaderboardId);
  auto* room = LevelRoomManager ? LevelRoomManager->CurrentRoom() : nullptr;
  if (!table && room && room->CustomProperties.ContainsProperty(leaderboardId))  // somebody put something else there
    for (const auto& known : GameConstants::MP_LEADERBOARDS)
      if (known.id == leaderboardId) table = EmptyTable(known);
  if (!table) return;
  change(*table);
  PushLeaderboard(*table);
  OnLeaderboardUpdated(table->LeaderboardId);
}
void RoomLeaderboardModule::WriteEntry(const std::string& leaderboardId, const std::string& userId,
                                       const std::string& name, int score) {
  Change(leaderboardId, [&](LeaderboardTable& table) { table.WriteEntry(userId, name, score); });
}
void RoomLeaderboardModule::RemoveEntry(const std::string& leaderboardId, const std::string& userId) {
  Change(leaderboardId, [&](LeaderboardTable& table) { table.RemoveEntry(userId); });
}
void RoomLeaderboardModule::ClearEntries(const std::string& leaderboardId) {
  Change(leaderboardId, [](LeaderboardTable& table) { table.ClearTable(); });
}
bool RoomLeaderboardModule::RemoveLeaderboard(const std::string& leaderboardId) {
  auto* room = LevelRoomManager->CurrentRoom();
  return room && room->CustomProperties.RemoveProperty(leaderboardId);
}

}  // namespace Drav::Gameplay::Multiplayer::Leaderboard

namespace Drav::Gameplay::Multiplayer::Leaderboard::Env {

DESCRIBE(RoomLeaderboardObject) { FIELDS(m_LeaderboardId, m_ViewPanel); }

engine::Task<void> RoomLeaderboardObject::Show() {
  m_ViewPanel->EntryTemplate->Object().SetActive(false);
  auto* level = EntryPoint::Get<LevelManager>();
  if (level && DataTransfer::CurrentMode() == SceneMode::Multiplayer)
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
