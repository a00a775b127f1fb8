// The leaderboard service of the stand-in: who has how many points, by the leaderboard's name.
#include <algorithm>

#include "engine/core/random.h"
#include "engine/net/http_client.h"
#include "engine/text/date.h"
#include "server/chat/chat_server.h"

namespace ChatStandIn {

std::vector<LeaderboardEntry> ChatServer::Ranking(const std::string& leaderboard) const {
  std::vector<LeaderboardEntry> ranking;
  std::ranges::copy_if(m_Scores, std::back_inserter(ranking),
                       [&](const LeaderboardEntry& entry) { return entry.leaderboardName == leaderboard; });
  std::ranges::stable_sort(ranking, std::ranges::greater(), &LeaderboardEntry::points);
  for (size_t i = 0; i < ranking.size(); ++i) ranking[i].position = int32_t(i + 1);
  return ranking;
}

// The names of tournaments end with the time at which they do. Those that ended long ago nobody asks for any more.
static bool IsLongOver(const LeaderboardEntry& entry) {
  const std::string& name = entry.leaderboardName;
  int64_t end = std::strtoll(name.c_str() + name.rfind('_') + 1, nullptr, 10);
  return end > 0 && end < engine::DateTime::UtcNow().ToUnix() - 60 * 86400;
}

bool ChatServer::SaveScore(LeaderboardEntry entry) {
  constexpr size_t longest = 200;
  if (entry.leaderboardName.empty() || entry.userId.empty() || entry.points < 0) return false;
  if (std::max({entry.leaderboardName.size(), entry.userId.size(), entry.userName.size()}) > longest) return false;
  auto known = std::ranges::find_if(m_Scores, [&](const LeaderboardEntry& old) {
    return old.leaderboardName == entry.leaderboardName && old.userId == entry.userId;
  });
  entry.id = known == m_Scores.end() ? engine::random.Guid() : known->id;
  if (known != m_Scores.end()) {
    *known = std::move(entry);
  } else {
    std::erase_if(m_Scores, IsLongOver);
    m_Scores.push_back(std::move(entry));
  }
  SaveKept();
  return true;
}

engine::HttpReply ChatServer::ServeLeaderboard(const engine::HttpHead& head, const std::string& body) {
  if (head.Method == "POST" && head.Path.ends_with("/save")) {
    LeaderboardEntry entry;
    bool saved = engine::Load(entry, body, engine::PlainFormat, "a player's score") && SaveScore(std::move(entry));
    return {saved ? 200 : 400, ""};
  }
  // .../leaderboard/{name}/{what}?...
  size_t nameAt = head.Path.find("/leaderboard/") + 13, whatAt = head.Path.rfind('/');
  if (head.Method != "GET" || whatAt <= nameAt) return {404, ""};
  std::vector<LeaderboardEntry> ranking = Ranking(engine::UrlDecoded(head.Path.substr(nameAt, whatAt - nameAt)));
  std::string what = head.Path.substr(whatAt + 1);
  auto player = std::ranges::find(ranking, engine::QueryValue(head.Target, "userId"), &LeaderboardEntry::userId);
  if (what == "player")
    return player == ranking.end() ? engine::HttpReply{404, ""}
                                   : engine::HttpReply{200, engine::Save(*player, engine::PlainFormat)};
  if (what == "top") {
    size_t limit = std::strtoul(engine::QueryValue(head.Target, "limit").c_str(), nullptr, 10);
    ranking.resize(std::min({ranking.size(), limit, size_t(1000)}));
  } else if (what == "position") {  // the player among those next to him
    constexpr ptrdiff_t around = 14;
    if (ranking.end() - player > around + 1) ranking.erase(player + around + 1, ranking.end());
    if (player - ranking.begin() > around) ranking.erase(ranking.begin(), player - around);
  } else {
    return {404, ""};
  }
  return {200, ranking.empty() ? R"({"status": "empty"})" : engine::Save(ranking, engine::PlainFormat)};
}

}  // namespace ChatStandIn
