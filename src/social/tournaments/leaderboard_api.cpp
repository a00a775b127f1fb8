/*
 * Stores players' points with an HTTP service and reads them back, either as a list of entries or
 * as the entry of one player. Each request awaits BaseUrl, which holds it until a region is
 * connected, and only then chooses between mock data and HTTP. The reading methods sort an answer
 * into three kinds: nothing there, a fault, or parsed entries, so that callers can tell an empty
 * leaderboard from a failure. The only shared state is the static test URL, which replaces the
 * region's address and also turns mock data off.
 */
#include "social/tournaments/leaderboard_api.h"

#include <algorithm>

#include "app/region_connector.h"
#include "data/player_data.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/net/http_client.h"
#include "engine/types/document.h"
#include "foundation/game_settings.h"
#include "net/service/read_json.h"
#include "social/chat_attributes.h"

namespace Kelto::Leaderboard {

using engine::UrlEncoded;

// Assigning the list replaces the headers, so a caller must add its own afterwards, as
// SendLeaderboardResult does with Authorization.
static engine::HttpRequest JsonRequest(std::string url, std::string method = "GET", std::string body = "") {
  engine::HttpRequest request{std::move(url), std::move(method), std::move(body)};
  request.Headers = {{"Content-Type", "application/json"}};
  return request;
}

// A 404 counts whatever Result says. Otherwise the raw body is searched, so the text has to match
// exactly, with the one space after the colon. Readers ask this first, because such an answer
// would otherwise be parsed as entries or reported as a fault.
static bool SaysNone(const engine::HttpAnswer& answer) {
  return answer.Status == 404 || (answer.Result == engine::HttpResult::Success &&
                                  answer.Body.find(R"("status": "empty")") != std::string::npos);
}
// Falls back on the result's name when there is no error text, because callers take an empty fault
// for success.
static std::string FaultOf(const engine::HttpAnswer& answer) {
  return answer.Error.empty() ? std::string(engine::EnumText(answer.Result)) : answer.Error;
}

bool LeaderboardApi::IsInited() { return !_testUrl.empty() || Drav::RegionConnector::Instance().IsInitialized(); }
// There is no time-out: the task stays suspended until IsInited holds, so it never yields false.
engine::Task<bool> LeaderboardApi::TryInit() {
  co_await engine::Until(&IsInited);
  co_return true;
}
// The address is worked out after the wait and anew for each request, so it isn't kept from an
// earlier region. A test URL is used as it stands, without URL_SUFFIX.
engine::Task<std::string> LeaderboardApi::BaseUrl() {
  co_await TryInit();
  co_return _testUrl.empty() ? TesselChat::ChatServerAddress() + URL_SUFFIX : _testUrl;
}
bool LeaderboardApi::UseMockData() { return _testUrl.empty() && Kiv::GameSettings::LeaderboardUseMockData(); }

// The coroutines take their strings by value, since references could dangle while a task is
// suspended. The entry's id and position keep their defaults here.
engine::Task<bool> LeaderboardApi::SetLeaderboardResult(std::string leaderboardName, std::string userName,
                                                        std::string userId, int64_t points) {
  LeaderboardEntry entry;
  entry.leaderboardName = std::move(leaderboardName);
  entry.userName = std::move(userName);
  entry.userId = std::move(userId);
  entry.points = points;
  co_return co_await SendLeaderboardResult(engine::Save(entry, engine::PlainFormat));
}
engine::Task<bool> LeaderboardApi::SendLeaderboardResult(std::string jsonData) {
  const std::string baseUrl = co_await BaseUrl();
  if (UseMockData()) {
    engine::LogInfo("API Leaderboard - SendLeaderboardResult - Mock Data: {}", jsonData);
    co_return true;
  }
  engine::HttpRequest request = JsonRequest(baseUrl + "/leaderboard/save", "POST", std::move(jsonData));
  // The login proves who asks.
  request.Headers.emplace_back("Authorization", "Bearer " + Drav::Data::PlayerData::GetUserIdentifier());
  engine::HttpAnswer answer = co_await engine::Fetch(std::move(request));
  if (answer.Result != engine::HttpResult::Success)
    engine::LogError("API Leaderboard - SendLeaderboardResult - Error: {}", answer.Error);
  co_return answer.Result == engine::HttpResult::Success;
}

engine::Task<LeaderboardApi::Entries> LeaderboardApi::GetTopPlayers(std::string leaderboardName, int limit) {
  if (CheckIsNullOrEmptyLeaderboard(leaderboardName)) co_return std::nullopt;
  const std::string baseUrl = co_await BaseUrl();
  // The empty user id leaves out the player's own row, so the mock list has exactly `limit` rows.
  if (UseMockData()) co_return GenerateMockLeaderboard(leaderboardName, limit, "", "");
  co_return co_await GetLeaderboardEntriesRequest(
      fmt::format("{}/leaderboard/{}/top?limit={}", baseUrl, UrlEncoded(leaderboardName), limit));
}
// Encoding keeps a name such as "A&B" in one parameter; a bare "&" would start another. `what`
// goes in unencoded, so it must be a plain path segment.
static std::string OfPlayer(const std::string& baseUrl, const std::string& leaderboard, const char* what,
                            const std::string& userId, const std::string& userName) {
  return fmt::format("{}/leaderboard/{}/{}?userId={}&userName={}", baseUrl, UrlEncoded(leaderboard), what,
                     UrlEncoded(userId), UrlEncoded(userName));
}
engine::Task<LeaderboardApi::Entries> LeaderboardApi::GetAddaptiveTopPlayers(std::string leaderboardName,
                                                                             std::string userId, std::string userName) {
  if (CheckIsNullOrEmptyLeaderboard(leaderboardName) || CheckIsNullOrEmptyPlayer(userId, userName))
    co_return std::nullopt;
  const std::string baseUrl = co_await BaseUrl();
  // 29 invented rows and the player's own make 30.
  if (UseMockData()) co_return GenerateMockLeaderboard(leaderboardName, 29, userId, userName);
  co_return co_await GetLeaderboardEntriesRequest(OfPlayer(baseUrl, leaderboardName, "position", userId, userName));
}
engine::Task<LeaderboardApi::Entries> LeaderboardApi::GetLeaderboardEntriesRequest(std::string url) {
  engine::HttpAnswer answer = co_await engine::Fetch(JsonRequest(std::move(url)));
  std::vector<LeaderboardEntry> entries;
  if (SaysNone(answer)) co_return entries;
  std::string fault =
      answer.Result == engine::HttpResult::Success ? Drav::ReadJson(entries, answer.Body) : FaultOf(answer);
  constexpr size_t mostRows = 1000;
  // The minimum keeps resize from adding blank rows: 3 entries stay 3, while 2500 are cut to 1000.
  entries.resize(std::min(entries.size(), mostRows));
  if (fault.empty()) co_return entries;
  engine::LogError("API Leaderboard - GetLeaderboardEntriesRequest - Error: {}", fault);
  co_return std::nullopt;
}
// Gives three outcomes: IsAnswered false for missing arguments or a fault, true without an entry
// when the service knows of none, and true with the entry otherwise.
engine::Task<LeaderboardApi::PlayerInfo> LeaderboardApi::GetPlayerInfo(std::string leaderboardName, std::string userId,
                                                                       std::string userName) {
  if (CheckIsNullOrEmptyLeaderboard(leaderboardName) || CheckIsNullOrEmptyPlayer(userId, userName))
    co_return PlayerInfo();
  const std::string baseUrl = co_await BaseUrl();
  LeaderboardEntry entry;
  if (UseMockData()) {
    entry.leaderboardName = leaderboardName;
    entry.userName = userName;
    entry.userId = userId;
    entry.points = engine::random.Range(7000, 15000);
    co_return PlayerInfo{true, entry};
  }
  engine::HttpAnswer answer =
      co_await engine::Fetch(JsonRequest(OfPlayer(baseUrl, leaderboardName, "player", userId, userName)));
  if (SaysNone(answer)) co_return PlayerInfo{true, std::nullopt};
  std::string fault =
      answer.Result == engine::HttpResult::Success ? Drav::ReadJson(entry, answer.Body) : FaultOf(answer);
  if (fault.empty()) co_return PlayerInfo{true, entry};
  engine::LogError("API Leaderboard - GetPlayerInfo - Error: {}", fault);
  co_return PlayerInfo();
}

bool LeaderboardApi::CheckIsNullOrEmptyLeaderboard(const std::string& leaderboardName) {
  if (leaderboardName.empty()) engine::LogError("API Leaderboard Error: leaderboardName is Null or Empty");
  return leaderboardName.empty();
}
bool LeaderboardApi::CheckIsNullOrEmptyPlayer(const std::string& userId, const std::string& userName) {
  bool missing = userId.empty() || userName.empty();
  if (missing) engine::LogError("API Leaderboard Error: userId or userName is Null or Empty");
  return missing;
}

// The player's points are drawn from a higher range than the others', so the player tends to land
// near the top. A limit of zero or less adds no invented rows.
std::vector<LeaderboardEntry> LeaderboardApi::GenerateMockLeaderboard(const std::string& leaderboardName, int limit,
                                                                      const std::string& userId,
                                                                      const std::string& userName) {
  std::vector<LeaderboardEntry> entries;
  auto add = [&](const std::string& id, const std::string& name, int points) {
    LeaderboardEntry entry;
    entry.id = entry.userId = id;
    entry.leaderboardName = leaderboardName;
    entry.userName = name;
    entry.points = points;
    entries.push_back(std::move(entry));
  };
  if (!userId.empty()) add(userId, userName, engine::random.Range(7000, 15000));
  for (int i = 0; i < limit; ++i)
    add(engine::random.Guid(), fmt::format("Player_{}", engine::random.Range(1000, 9999)),
        engine::random.Range(100, 10000));
  // Positions can be given only after sorting, and they start at 1: points of 9000, 12000 and 400
  // get places 2, 1 and 3. Equal points still get different places, in no set order.
  std::ranges::sort(entries, std::ranges::greater(), &LeaderboardEntry::points);
  for (size_t i = 0; i < entries.size(); ++i) entries[i].position = int32_t(i + 1);
  return entries;
}

}  // namespace Kelto::Leaderboard
