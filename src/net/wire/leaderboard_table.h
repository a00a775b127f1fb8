#pragma once
// A small score table that the players of a room share: it stands among the room's properties under its own id, and
// each client writes its player's score into it.
#include "net/wire/binary_converter.h"
#include "records/leaderboard_rules.h"

namespace Drav::Multiplayer::Client::Rooms::Leaderboard {

struct LeaderboardEntry {
  std::string UserId, Username;
  int32_t Score = 0;
  friend bool operator==(const LeaderboardEntry&, const LeaderboardEntry&) = default;
};

class LeaderboardTable {
 public:
  LeaderboardTable() = default;
  LeaderboardTable(std::string leaderboardId, Leaderboard::SortType sortType, int maxEntries,
                   std::vector<LeaderboardEntry> entries = {}, int64_t timestampLastModified = 0,
                   EntryUpdateRule updateRule = EntryUpdateRule::IfDifferent);

  std::string LeaderboardId;
  std::vector<LeaderboardEntry> Entries;  // sorted, one for each player
  Leaderboard::SortType SortType = Leaderboard::SortType::Ascending;
  int32_t MaxEntries = 0;
  int64_t TimestampLastModified = 0;                          // Unix seconds
  EntryUpdateRule UpdateRule = EntryUpdateRule::IfDifferent;  // isn't sent: MP_LEADERBOARDS has it

  void Sort();                                                                     // equal scores keep their order
  void WriteEntry(std::string_view userId, std::string_view username, int score);  // a full table takes no new players
  void Compete(std::string_view userId, std::string_view username, int score);     // a full table drops its worst row
  void RemoveEntry(std::string_view userId);
  void ClearTable();
};

struct LeaderboardEntryConverter : Nox::Serialization::RecordConverter<LeaderboardEntry, LeaderboardEntryConverter> {
  static void Fields(auto& stream, auto& entry) { stream(entry.UserId, entry.Username, entry.Score); }
};
struct LeaderboardTableConverter : Nox::Serialization::BinaryConverter<LeaderboardTable> {
  using BinaryConverter::Read;
  using BinaryConverter::Write;
  void Write(Nox::Serialization::BinaryWriter& writer, const LeaderboardTable& table) const override;
  bool Read(Nox::Serialization::BinaryReader& reader, LeaderboardTable& table) const override;
};

}  // namespace Drav::Multiplayer::Client::Rooms::Leaderboard
