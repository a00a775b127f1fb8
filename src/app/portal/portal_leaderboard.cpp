/*
 * Keeps the scores of named boards in a queue and writes them to the game's save one at a time, 3
 * seconds apart. SetScore and IncreaseScore work out the new score from what CurrentScore finds
 * and hand it to Queue, which starts SendScores unless that loop already runs. Readers see a
 * queued score at once.
 */
#include "app/portal/portal_leaderboard.h"

#include <algorithm>

#include "data/game_data.h"

namespace Vandor::Yandex {

DESCRIBE(YandexLeaderboard) {}

static bool HasBoard(const std::string& name, const char* operation) {
  if (name.empty())
    engine::LogError("Error {} Score Yandex Leaderboard!!! Leaderboard name is Null or Empty!!!", operation);
  return !name.empty();
}
void YandexLeaderboard::IncreaseScore(const std::string& leaderboardName, int increase, const std::string&) {
  if (!HasBoard(leaderboardName, "Increase")) return;
  if (increase < 1) {
    engine::LogError("Error Increase Score Yandex Leaderboard!!! Increase Value is less than or equal to Zero!!!");
    return;
  }
  YandexLeaderboard& board = Instance();
  // Added in 64 bits and capped, so a score near the limit stops at 2147483647 instead of
  // overflowing.
  int64_t score = int64_t(board.CurrentScore(leaderboardName)) + increase;
  board.Queue(leaderboardName, int(std::min<int64_t>(score, INT32_MAX)));
}
void YandexLeaderboard::SetScore(const std::string& leaderboardName, int score, const std::string&) {
  if (!HasBoard(leaderboardName, "Set")) return;
  YandexLeaderboard& board = Instance();
  // An equal score is queued again, a lower one dropped. A board without a score counts as 0, so a
  // first score below 0 is dropped too.
  if (score >= board.CurrentScore(leaderboardName)) board.Queue(leaderboardName, score);
}
int YandexLeaderboard::GetScore(const std::string& leaderboardName) {
  return HasBoard(leaderboardName, "Get") ? Instance().CurrentScore(leaderboardName) : 0;
}
int YandexLeaderboard::CurrentScore(const std::string& leaderboardName) const {
  // The queue goes first, because the save lags behind until SendScores has written the score.
  for (const ScoreContainer& waiting : _queue)
    if (waiting.leaderboardName == leaderboardName) return waiting.scoreValue;
  using Drav::Data::GameData;
  return GameData::HasCurrent() ? GameData::Current().GetInt(SAVE_KEY + leaderboardName, 0) : 0;
}
void YandexLeaderboard::Queue(const std::string& leaderboardName, int score) {
  auto same =
      std::find_if(_queue.begin(), _queue.end(), [&](auto& each) { return each.leaderboardName == leaderboardName; });
  if (same != _queue.end())
    same->scoreValue = score;
  else
    _queue.push_back({leaderboardName, score});
  if (!_sending) SendScores().Detach();
}
engine::Task<void> YandexLeaderboard::SendScores() {
  _sending = true;
  while (!_queue.empty()) {
    co_await engine::Delay(COOLDOWN_SET_SCORE);
    // Taken after the wait, so changes made meanwhile count. Nothing suspends between erasing and
    // saving, so no reader finds the score missing from both. Without current game data it is
    // dropped.
    ScoreContainer first = _queue.front();
    _queue.erase(_queue.begin());
    if (Drav::Data::GameData::HasCurrent())
      Drav::Data::GameData::Current().SetInt(SAVE_KEY + first.leaderboardName, first.scoreValue);
  }
  _sending = false;
}

}  // namespace Vandor::Yandex
