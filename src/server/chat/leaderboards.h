#pragma once
// The scores of the players' tournaments: who has how many points, by the leaderboard's name. Any thread may call.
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
  // The names of tournaments end with the time at which they do. None lasts longer than some weeks.
  static bool MayRun(const std::string& name, int64_t unixTime);
  // The number of the change in the archive; none when there is no room for another score. By the date, in days since
  // 1970, the scores of what ended long ago go.
  std::optional<uint64_t> Save(LeaderboardEntry entry, int64_t today);
  // Ranks those for whom this holds. The other scores are kept unseen, until the next call or until their owner saves a
  // new one.
  void Rank(const std::function<bool(const std::string& userId)>& isShown);

  // Best first, with their positions; of equal ones, who got there first.
  std::vector<LeaderboardEntry> Top(const std::string& name, size_t count) const;
  std::vector<LeaderboardEntry> Around(const std::string& name, const std::string& userId) const;  // else the last ones
  // For himself. To his game, no score would mean that it has to begin anew, and that he gets no prize.
  std::optional<LeaderboardEntry> Of(const std::string& name, const std::string& userId) const;
  bool HasScoreOf(const std::string& userId) const;

 private:
  struct Row {
    LeaderboardEntry Entry;
    int64_t Since = 0;  // grows with each change of any score
    uint64_t Change = 0;
  };
  struct Board {
    std::unordered_map<std::string, Row> Rows;  // by user id
    std::vector<const Row*> Ranking;            // without those that only their owner sees
    size_t PlaceOf(const Row& row) const;       // from 0; for one that isn't ranked, where it belongs
    std::vector<LeaderboardEntry> Between(size_t first, size_t end) const;
  };
  static bool IsAhead(const Row* a, const Row* b);
  void Remove(const std::string& name, const std::string& userId);
  void RemoveThoseLongOver(int64_t today);

  Archive& m_Archive;
  mutable std::mutex m_Mutex;
  std::map<std::string, Board> m_Boards;
  std::unordered_map<std::string, std::vector<std::string>> m_BoardsOfUser;  // the oldest first
  size_t m_Rows = 0;
  int64_t m_LastSince = 0, m_CleanedOn = 0;
};

}  // namespace ChatHost
