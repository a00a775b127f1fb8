#pragma once
// Requests to the leaderboard service of the player's region. A failed request is logged, and its answer differs from
// that for an empty leaderboard.
#include "engine/loop/task.h"
#include "net/service/leaderboard.h"

namespace Kelto::Leaderboard {

class LeaderboardApi {
 public:
  using Entries = std::optional<std::vector<LeaderboardEntry>>;  // none: the request failed
  struct PlayerInfo {
    bool IsAnswered = false;
    std::optional<LeaderboardEntry> Entry;  // none if the player has no points there, or if the service hasn't answered
  };

  static bool IsInited();               // whether the game is connected to a region
  static engine::Task<bool> TryInit();  // waits for the region, as all requests do

  // Returns true if the service has stored the points.
  static engine::Task<bool> SetLeaderboardResult(std::string leaderboardName, std::string userName, std::string userId,
                                                 int64_t points);
  static engine::Task<bool> SendLeaderboardResult(std::string jsonData);
  static engine::Task<Entries> GetTopPlayers(std::string leaderboardName, int limit);
  static engine::Task<Entries> GetAddaptiveTopPlayers(std::string leaderboardName, std::string userId,
                                                      std::string userName);  // the entries around the player's own
  static engine::Task<PlayerInfo> GetPlayerInfo(std::string leaderboardName, std::string userId, std::string userName);

  static std::vector<LeaderboardEntry> GenerateMockLeaderboard(const std::string& leaderboardName, int limit,
                                                               const std::string& userId, const std::string& userName);
  static bool CheckIsNullOrEmptyLeaderboard(const std::string& leaderboardName);
  static bool CheckIsNullOrEmptyPlayer(const std::string& userId, const std::string& userName);

  static void UseForTests(std::string baseUrl) { _testUrl = std::move(baseUrl); }  // "": the region's again

 private:
  static constexpr const char* URL_SUFFIX = "/rest/v1/public";
  static engine::Task<std::string> BaseUrl();  // of the region where the player is now
  static bool UseMockData();
  static engine::Task<Entries> GetLeaderboardEntriesRequest(std::string url);
  static inline std::string _testUrl;
};

}  // namespace Kelto::Leaderboard
