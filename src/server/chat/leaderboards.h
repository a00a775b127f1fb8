#pragma once
// The leaderboards of the players' tournaments: each has a name, and one row for each player. Any thread may call.
#include <map>
#include <mutex>
#include <unordered_map>

#include "net/service/leaderboard.h"
#include "server/chat/archive.h"

namespace ChatHost {

using Kelto::Leaderboard::LeaderboardEntry;

class Leaderboards {
 public:
  static constexpr const char* Collection = "ChatScores";

  explicit Leaderboards(Archive& archive) : m_Archive(archive) {}
  bool Load();

  static bool IsValid(const LeaderboardEntry& entry);
  // A leaderboard's name ends with the time at which its tournament is over. False if that was long ago, or is
  // further away than any tournament lasts.
  static bool MayRun(const std::string& name, int64_t unixTime);
  // Gives the number of the change in the archive, or none when there is no room for another score. Once a day it
  // deletes the leaderboards that ended long ago; `today` counts the days since 1970.
  std::optional<uint64_t> Save(LeaderboardEntry entry, int64_t today);
  // Ranks only the players for whom `isShown` holds. The other scores are kept, but nobody sees them until the next
  // call, or until their owner saves a new one.
  void Rank(const std::function<bool(const std::string& userId)>& isShown);

  // The best first. Of two equal scores, the earlier one is ahead.
  std::vector<LeaderboardEntry> Top(const std::string& name, size_t count) const;
  std::vector<LeaderboardEntry> Around(const std::string& name,
                                       const std::string& userId) const;  // the last ones if he has no score
  // A player's own score, also while others don't see it. Without it, his game would count from zero and give no prize.
  std::optional<LeaderboardEntry> Of(const std::string& name, const std::string& userId) const;
  bool HasScoreOf(const std::string& userId) const;

 private:
  struct Row {
    LeaderboardEntry Entry;
    int64_t Since = 0;  // a running number: the later the points came, the larger
  };
  struct Board {
    std::unordered_map<std::string, Row> Rows;  // by user id
    std::vector<const Row*> Ranking;            // the rows that are shown, the best first
    size_t PlaceOf(const Row& row) const;       // from 0; also for a row that isn't ranked
    std::vector<LeaderboardEntry> Between(size_t first, size_t end) const;
  };
  static bool IsAhead(const Row* a, const Row* b);
  void RemoveThoseLongOver(int64_t today);

  Archive& m_Archive;
  mutable std::mutex m_Mutex;
  std::map<std::string, Board> m_Boards;
  std::unordered_map<std::string, size_t> m_ScoresOfUser;
  size_t m_Rows = 0;
  int64_t m_LastSince = 0, m_CleanedOn = 0;
};

}  // namespace ChatHost
