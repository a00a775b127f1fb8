#pragma once
// The leaderboard service of the player's region. Whatever fails is logged, and never answered like "there is none".
#include "engine/loop/task.h"
#include "net/service/leaderboard.h"

namespace Kelto::Leaderboard {

class LeaderboardApi {
 public:
  using Entries = std::optional<std::vector<LeaderboardEntry>>;  // none: it failed
  struct PlayerInfo {
    bool IsAnswered = false;
    std::optional<LeaderboardEntry> Entry;  // none in an answer: he has no points there
  };

  static bool IsInited();               // a region is connected
  static engine::Task<bool> TryInit();  // waits for that, as all requests do

  // True: the service has it.
  static engine::Task<bool> SetLeaderboardResult(std::string leaderboardName, std::string userName, std::string userId,
                                                 int64_t points);
  static engine::Task<bool> SendLeaderboardResult(std::string jsonData);
  static engine::Task<Entries> GetTopPlayers(std::string leaderboardName, int limit);
  static engine::Task<Entries> GetAddaptiveTopPlayers(std::string leaderboardName, std::string userId,
                                                      std::string userName);  // those around the player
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
