/*
 * Keeps the scores of all tournaments in memory and writes each change to the archive as one
 * document per player and leaderboard. A board owns its rows in a hash map, and its Ranking holds
 * pointers to those that are shown, sorted by IsAhead, so that places are found by binary search
 * and never stored. Load fills the boards at the start, Save changes single rows, and Rank
 * rebuilds the order when it changes who is shown. One mutex guards the boards and the counters,
 * and the private helpers expect it to be held already.
 */
#include "server/chat/leaderboards.h"

#include <algorithm>
#include <utility>

#include "engine/net/token.h"
#include "engine/types/document.h"
#include "server/chat/chat_limits.h"

namespace ChatHost {

// Names the document in the archive and is also the source of the entry's id. Save and
// RemoveThoseLongOver must build it alike, or deleted scores would come back with the next Load.
static std::string KeyOfScore(const std::string& name, const std::string& userId) { return userId + " " + name; }

// Reads the digits after the last underscore: "cup_1700000000" gives 1700000000. Without an
// underscore rfind gives npos, and adding 1 wraps to 0, so the whole name is read; "cup" gives 0,
// which counts as no end.
static int64_t EndOf(const std::string& name) {
  return std::strtoll(name.c_str() + (name.rfind('_') + 1), nullptr, 10);
}

// Nobody asks any more for a leaderboard that ended two months ago.
static bool IsLongOver(const std::string& name, int64_t unixTime) {
  // A name without an end is never long over, so its leaderboard is never deleted.
  return EndOf(name) > 0 && EndOf(name) < unixTime - 60 * 86400;
}

bool Leaderboards::MayRun(const std::string& name, int64_t unixTime) {
  constexpr int64_t longest = 8 * 7 * 86400;
  // An end at 1700000000 is accepted from 1695161601, just under eight weeks before, up to
  // 1705184000, which is 60 days after.
  return EndOf(name) > 0 && !IsLongOver(name, unixTime) && EndOf(name) < unixTime + longest;
}

bool Leaderboards::IsAhead(const Row* a, const Row* b) {
  // The points are compared crosswise for descending order, Since straight for ascending: with 50
  // points each, Since 3 is ahead of Since 7.
  return std::tie(b->Entry.points, a->Since) < std::tie(a->Entry.points, b->Since);
}

size_t Leaderboards::Board::PlaceOf(const Row& row) const {
  // Searches by points and Since, not by address, so Ranking has to be sorted and the row must
  // already have its final values.
  return size_t(std::ranges::lower_bound(Ranking, &row, IsAhead) - Ranking.begin());
}

std::vector<LeaderboardEntry> Leaderboards::Board::Between(size_t first, size_t end) const {
  std::vector<LeaderboardEntry> entries;
  for (size_t place = first; place < std::min(end, Ranking.size()); ++place)
    entries.emplace_back(Ranking[place]->Entry).position = int32_t(place + 1);
  return entries;
}

bool Leaderboards::Load() {
  std::vector<Row> rows;
  const bool isRead = m_Archive.ReadAll(Collection, [&](const engine::JsonValue& document) {
    Row row{.Since = document["Since"].AsInteger()};
    if (engine::FromJson(row.Entry, document["Entry"], engine::PlainFormat)) rows.push_back(std::move(row));
  });
  // Sorting first lets the loop make the numbers unique without changing their order: 0, 0, 5
  // become 1, 2, 5.
  std::ranges::stable_sort(rows, {}, &Row::Since);
  std::lock_guard lock(m_Mutex);
  for (Row& row : rows) {
    row.Since = m_LastSince = std::max(row.Since, m_LastSince + 1);
    Board& board = m_Boards[row.Entry.leaderboardName];
    auto [kept, isNew] = board.Rows.try_emplace(row.Entry.userId, row);
    if (!isNew) continue;
    // The map's elements keep their address when it grows, so Ranking may point to them.
    board.Ranking.push_back(&kept->second);
    ++m_ScoresOfUser[row.Entry.userId];
    ++m_Rows;
  }
  for (auto& [name, board] : m_Boards) std::ranges::sort(board.Ranking, IsAhead);
  return isRead;
}

bool Leaderboards::IsValid(const LeaderboardEntry& entry) {
  return entry.points >= 0 && !entry.leaderboardName.empty() && !entry.userId.empty() &&
         Limits::IsPlain(entry.leaderboardName, Limits::LongestId) &&
         Limits::IsPlain(entry.userId, Limits::LongestId) &&
         Limits::IsPlain(entry.userName, Limits::LongestScoreName) &&
         Limits::IsPlain(entry.avatarUrl.value_or(""), Limits::LongestScoreName);
}

std::optional<uint64_t> Leaderboards::Save(LeaderboardEntry entry, int64_t today) {
  const std::string name = entry.leaderboardName, userId = entry.userId;
  entry.id = engine::Fingerprint(KeyOfScore(name, userId));
  entry.position = 0;
  std::lock_guard lock(m_Mutex);
  RemoveThoseLongOver(today);
  // Room is checked before m_Boards[name] can create a board, so a refused score leaves nothing
  // behind.
  if (auto known = m_Boards.find(name); known == m_Boards.end() || !known->second.Rows.contains(userId)) {
    if (m_Rows >= Limits::MaxScores) return {};
    ++m_ScoresOfUser[userId];
    ++m_Rows;
  }
  Board& board = m_Boards[name];
  auto [place, isNew] = board.Rows.try_emplace(userId);
  Row& row = place->second;
  if (!isNew) {
    const LeaderboardEntry& old = row.Entry;
    entry.points = std::max(entry.points, old.points);  // another device may have won less
    // With 120 points kept, a report of 90 changes nothing unless the name or picture differs. The
    // last change is returned because the write of this very score may still be under way.
    if (old.points == entry.points && old.userName == entry.userName && old.avatarUrl == entry.avatarUrl)
      return m_Archive.LastChange();
    // Has to leave the ranking before its values change, and returns only after they are set,
    // because PlaceOf compares them.
    std::erase(board.Ranking, &row);
  }
  // A new name or picture alone keeps the old number, and so the place among equal scores.
  if (isNew || row.Entry.points != entry.points) row.Since = ++m_LastSince;
  row.Entry = std::move(entry);
  board.Ranking.insert(board.Ranking.begin() + ptrdiff_t(board.PlaceOf(row)), &row);
  std::string document =
      fmt::format(R"({{"Since":{},"Entry":{}}})", row.Since, engine::Save(row.Entry, engine::PlainFormat));
  return m_Archive.Put(Collection, KeyOfScore(name, userId), std::move(document));
}

// `isShown` runs under the mutex, so it must not call back into this class.
void Leaderboards::Rank(const std::function<bool(const std::string& userId)>& isShown) {
  std::lock_guard lock(m_Mutex);
  for (auto& [name, board] : m_Boards) {
    board.Ranking.clear();
    for (const auto& [userId, row] : board.Rows)
      if (isShown(userId)) board.Ranking.push_back(&row);
    std::ranges::sort(board.Ranking, IsAhead);
  }
}

void Leaderboards::RemoveThoseLongOver(int64_t today) {
  // Notes the day and stops if it was noted before, so the search through all boards is made once
  // a day.
  if (std::exchange(m_CleanedOn, today) == today) return;
  std::erase_if(m_Boards, [&](const auto& entry) {
    const auto& [name, board] = entry;
    if (!IsLongOver(name, today * 86400)) return false;
    for (const auto& [userId, row] : board.Rows) {
      m_Archive.Remove(Collection, KeyOfScore(name, userId));
      // Entries that reach zero are erased, since HasScoreOf only asks whether there is one.
      if (--m_ScoresOfUser[userId] == 0) m_ScoresOfUser.erase(userId);
    }
    m_Rows -= board.Rows.size();
    return true;
  });
}

std::vector<LeaderboardEntry> Leaderboards::Top(const std::string& name, size_t count) const {
  std::lock_guard lock(m_Mutex);
  auto board = m_Boards.find(name);
  if (board == m_Boards.end()) return {};
  return board->second.Between(0, std::min(count, Limits::MaxTop));
}

std::vector<LeaderboardEntry> Leaderboards::Around(const std::string& name, const std::string& userId) const {
  constexpr size_t around = 14;
  std::lock_guard lock(m_Mutex);
  auto found = m_Boards.find(name);
  if (found == m_Boards.end()) return {};
  const Board& board = found->second;
  auto row = board.Rows.find(userId);
  // A player without a score counts as standing behind the last: of 100 ranked, he gets positions
  // 87 to 100. One at index 3 gets 0 to 17, as the min keeps the unsigned subtraction from
  // wrapping.
  const size_t place = row == board.Rows.end() ? board.Ranking.size() : board.PlaceOf(row->second);
  return board.Between(place - std::min(place, around), place + around + 1);
}

std::optional<LeaderboardEntry> Leaderboards::Of(const std::string& name, const std::string& userId) const {
  std::lock_guard lock(m_Mutex);
  auto board = m_Boards.find(name);
  if (board == m_Boards.end()) return {};
  const auto row = board->second.Rows.find(userId);
  if (row == board->second.Rows.end()) return {};
  std::optional own(row->second.Entry);
  // For a row that isn't shown, this is the place it would take, which another player holds in the
  // visible list.
  own->position = int32_t(board->second.PlaceOf(row->second) + 1);
  return own;
}

bool Leaderboards::HasScoreOf(const std::string& userId) const {
  std::lock_guard lock(m_Mutex);
  return m_ScoresOfUser.contains(userId);
}

}  // namespace ChatHost
