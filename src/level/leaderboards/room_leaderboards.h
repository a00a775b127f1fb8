#pragma once
// The score tables that the players of a room share: the best drifts, the best lowrider games. The server keeps them
// among the room's properties, takes from each player his own row, and tells everybody.
#include "level/room/leaderboard_view.h"
#include "level/room/level_room_manager.h"
#include "net/wire/leaderboard_table.h"

namespace Drav::Gameplay::Multiplayer::Leaderboard {

using Drav::Multiplayer::Client::Gameplay::Room::ILevelRoomModule;
using Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager;
using Drav::Multiplayer::Client::Rooms::Leaderboard::LeaderboardEntry;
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
  engine::Task<void> Write(RoomLeaderboardModule& module);
  const char* m_LeaderboardId;
  engine::Event<int>& m_BestScores;
  int m_Best = 0;  // to be written; 0: none waits
  double m_WrittenAt = -GameConstants::LEADERBOARD_WRITE_DELAY;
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
  engine::Ref<Leaderboard::LevelRoomManager> LevelRoomManager;  // none before it is set up
  engine::Task<void> InitializeAsync(Leaderboard::LevelRoomManager& manager) override;
  engine::Event<const std::string&> OnLeaderboardUpdated;  // its id

  std::optional<LeaderboardTable> TryGetLeaderboard(const std::string& leaderboardId) const;  // none for an unknown id
  void PushLeaderboard(const LeaderboardTable& table);
  void WriteEntry(const std::string& leaderboardId, const std::string& userId, const std::string& name, int score);

 private:
  void TellChanges();

  std::vector<std::unique_ptr<BaseLeaderboardHandler>> m_LeaderboardHandlers;
  std::map<std::string, std::vector<LeaderboardEntry>> m_Shown;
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
