#pragma once
// The score tables that the players of a room share: the best drifts, the best lowrider games. They live among the
// room's properties, and so reach everybody, also those who come later.
#include "level/room/leaderboard_view.h"
#include "level/room/level_room_manager.h"
#include "net/wire/leaderboard_table.h"

namespace Drav::Gameplay::Multiplayer::Leaderboard {

using Drav::Multiplayer::Client::Gameplay::Room::ILevelRoomModule;
using Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager;
using Drav::Multiplayer::Client::Rooms::Leaderboard::LeaderboardTable;

class RoomLeaderboardModule;

// Writes the local player's best score into one table.
class BaseLeaderboardHandler {
 public:
  BaseLeaderboardHandler(const BaseLeaderboardHandler&) = delete;
  virtual ~BaseLeaderboardHandler() { Dispose(); }
  engine::Task<void> InitializeAsync(RoomLeaderboardModule& module);
  void Dispose() { m_Listening.Disconnect(); }

 protected:
  BaseLeaderboardHandler(const char* leaderboardId, engine::Event<int>& bestScores)
      : m_LeaderboardId(leaderboardId), m_BestScores(bestScores) {}

 private:
  const char* m_LeaderboardId;
  engine::Event<int>& m_BestScores;
  engine::Connection m_Listening;
};

struct LowriderLeaderboardHandler : BaseLeaderboardHandler {
  LowriderLeaderboardHandler();
};

struct DriftLeaderboardHandler : BaseLeaderboardHandler {
  DriftLeaderboardHandler();
};

class RoomLeaderboardModule : public engine::Component, public ILevelRoomModule {
  CLASS(RoomLeaderboardModule, engine::Component)
 public:
  engine::Ref<Leaderboard::LevelRoomManager> LevelRoomManager;
  engine::Task<void> InitializeAsync(Leaderboard::LevelRoomManager& manager) override;
  engine::Event<const std::string&> OnLeaderboardUpdated;  // its id

  std::optional<LeaderboardTable> TryGetLeaderboard(const std::string& leaderboardId) const;
  void PushLeaderboard(const LeaderboardTable& table);
  // These do nothing without such a table.
  void WriteEntry(const std::string& leaderboardId, const std::string& userId, const std::string& name, int score);
  void RemoveEntry(const std::string& leaderboardId, const std::string& userId);
  void ClearEntries(const std::string& leaderboardId);
  bool RemoveLeaderboard(const std::string& leaderboardId);

 private:
  template <class F> void Change(const std::string& leaderboardId, F change);

  std::vector<std::unique_ptr<BaseLeaderboardHandler>> m_LeaderboardHandlers;
  std::map<std::string, int64_t> m_LeaderboardTimestamps;
};

}  // namespace Drav::Gameplay::Multiplayer::Leaderboard

namespace Drav::Gameplay::Multiplayer::Leaderboard::Env {

class RoomLeaderboardObject : public engine::Component {  // a board that stands in the level
  CLASS(RoomLeaderboardObject, engine::Component)
 protected:
  void OnStart() override { Show().Detach(); }

 private:
  using ViewPanel = Drav::Multiplayer::Client::Rooms::Leaderboard::UI::LeaderboardTableViewPanel;
  engine::Task<void> Show();
  void UpdateTableHandler(const std::string& leaderboardId);
  std::string m_LeaderboardId;
  engine::Ref<ViewPanel> m_ViewPanel;
  engine::Ref<RoomLeaderboardModule> m_RoomLeaderboardModule;
  std::vector<engine::Ref<engine::SceneObject>> m_EntryItems;
};

}  // namespace Drav::Gameplay::Multiplayer::Leaderboard::Env
