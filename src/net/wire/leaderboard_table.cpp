/*
 * Keeps a ranked list of players' scores and carries it over the wire. WriteEntry, Compete and
 * RemoveEntry look a player up by user id, change the rows and finish with Sort, which puts them
 * in rank order and stamps the time. So the last row is the worst one, and Compete relies on that.
 * The converter sends the fields and rows and sorts again after reading.
 */
#include "net/wire/leaderboard_table.h"

#include <algorithm>
#include <ctime>

namespace Drav::Multiplayer::Client::Rooms::Leaderboard {

using namespace Nox::Serialization;

LeaderboardTable::LeaderboardTable(std::string leaderboardId, Leaderboard::SortType sortType, int maxEntries,
                                   std::vector<LeaderboardEntry> entries, int64_t timestampLastModified,
                                   EntryUpdateRule updateRule)
    : LeaderboardId(std::move(leaderboardId)),
      Entries(std::move(entries)),
      SortType(sortType),
      MaxEntries(maxEntries),
      TimestampLastModified(timestampLastModified),
      UpdateRule(updateRule) {
  Sort();
}

void LeaderboardTable::Sort() {
  using Type = Leaderboard::SortType;
  // Checked first because the comparison below would treat an unknown value as descending.
  if (SortType != Type::Ascending && SortType != Type::Descending)
    throw WireError(fmt::format("Unknown sort type: {}", int(SortType)));
  std::ranges::stable_sort(
      Entries, [&](int a, int b) { return SortType == Type::Ascending ? a < b : a > b; }, &LeaderboardEntry::Score);
  TimestampLastModified = std::time(nullptr);
}

void LeaderboardTable::WriteEntry(std::string_view userId, std::string_view username, int score) {
  auto entry = std::ranges::find(Entries, userId, &LeaderboardEntry::UserId);
  if (entry == Entries.end()) {
    // The limit holds for new players only; one who is already in the table can still improve a
    // score when it is full.
    if (int(Entries.size()) >= MaxEntries) return;
    Entries.push_back({std::string(userId), std::string(username), score});
    return Sort();
  }
  bool allowed = UpdateRule == EntryUpdateRule::IfDifferent ? score != entry->Score
                 : UpdateRule == EntryUpdateRule::IfGreater ? score > entry->Score
                 : UpdateRule == EntryUpdateRule::IfLess    ? score < entry->Score
                                                            : false;
  if (!allowed) return;
  // The name changes only together with an accepted score. Sort comes last, since it moves rows
  // and the iterator would then point at another player.
  entry->Username = username;
  entry->Score = score;
  Sort();
}

void LeaderboardTable::Compete(std::string_view userId, std::string_view username, int score) {
  // The extra place lets WriteEntry take a new player into a full table. With a limit of 3 and 90,
  // 70, 50 descending, a new 60 pushes out the 50, while a new 50 sorts behind the older one and
  // is dropped itself.
  ++MaxEntries;
  WriteEntry(userId, username, score);
  --MaxEntries;
  if (std::ssize(Entries) > MaxEntries) Entries.pop_back();
}

void LeaderboardTable::RemoveEntry(std::string_view userId) {
  auto entry = std::ranges::find(Entries, userId, &LeaderboardEntry::UserId);
  if (entry == Entries.end()) return;
  Entries.erase(entry);
  Sort();
}

void LeaderboardTable::ClearTable() {
  if (Entries.empty()) return;
  Entries.clear();
  TimestampLastModified = std::time(nullptr);
}

void LeaderboardTableConverter::Write(BinaryWriter& writer, const LeaderboardTable& table) const {
  writer(table.LeaderboardId, table.SortType, table.MaxEntries, table.TimestampLastModified,
         int32_t(table.Entries.size()));
  for (const LeaderboardEntry& entry : table.Entries) writer.Write(entry);
}

// Fields must be read in the order in which Write sends them. UpdateRule keeps the value that the
// table already had.
bool LeaderboardTableConverter::Read(BinaryReader& reader, LeaderboardTable& table) const {
  reader(table.LeaderboardId, table.SortType, table.MaxEntries, table.TimestampLastModified);
  table.Entries.resize(reader.Count(reader.Read<int32_t>(), sizeof(LeaderboardEntry)));
  for (LeaderboardEntry& entry : table.Entries) reader.Read(entry);
  table.Sort();
  return true;
}

}  // namespace Drav::Multiplayer::Client::Rooms::Leaderboard
