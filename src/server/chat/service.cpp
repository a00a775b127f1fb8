// The chat's HTTP service. Players set their attributes and use the leaderboards. The game server tells who is in which
// room, and the chat tells it which gangs there are and whom a host removes from his room.
#include <charconv>

#include "engine/core/log.h"
#include "engine/net/seats.h"
#include "engine/net/token.h"
#include "foundation/clock.h"
#include "net/service/read_json.h"
#include "net/service/word_filter.h"
#include "server/chat/chat_server.h"

namespace ChatHost {

using engine::HttpReply;
using engine::JsonValue;

// Answers the HTTP requests of players and of the game server, and sends the game server two kinds
// of posts. Judge sees only the head of a request and bounds its length; Serve then checks who
// asks and picks the handler. The handlers lock m_Mutex while they touch players, gangs or the
// news of rooms, and let it go before they wait for the archive. News of rooms is only laid down
// in m_News here. The tasks at the end begin under the lock of a step and take it again themselves
// after their answer has come.
static HttpReply HttpRefusal(int status, const char* why) { return {status, fmt::format(R"({{"error":"{}"}})", why)}; }

// Compares the whole path, while the routes of players are matched by their end or by a part in
// the middle. So nothing may stand before or after these two forms.
static bool IsRouteOfGameServer(const std::string& path, const std::string& route) {
  return path == "/quenda2-ws/api/v1/websocket" + route || path == "/quenda2-ws-test/api/v1/websocket" + route;
}

// With a secret set, the header alone decides and the address doesn't count. Without one, the
// request must come from ProxyAddress and carry neither of the two headers, so even a page opened
// on this machine is refused once its browser sends Origin.
bool ChatServer::IsGameServer(const engine::HttpHead& head) const {
  if (!m_Options.Secret.empty())
    return engine::Fingerprint(head.Header("X-Chat-Secret")) == engine::Fingerprint(m_Options.Secret);
  // A proxy and a browser on this machine may pass on the request of a stranger.
  const bool speaksForAnother = !head.Header("X-Forwarded-For").empty() || !head.Header("Origin").empty();
  return head.Remote == engine::Seats::ProxyAddress && !speaksForAnother;
}

// Only the game server may send a long body.
std::optional<HttpReply> ChatServer::Judge(const engine::HttpHead& head) const {
  const std::string length = head.Header("Content-Length");
  // Fewer than nine characters keep atoi in the range of int: the largest is 99999999. A longer
  // number isn't short, whatever its value.
  const bool isShort = length.size() < 9 && std::atoi(length.c_str()) <= int(2 * Limits::MaxGangAttributes);
  // A request other than GET that names no length passes only if it comes from the game server.
  if (head.Method == "GET" || (isShort && !length.empty()) || IsGameServer(head)) return {};
  return HttpReply{413, ""};
}

HttpReply ChatServer::Serve(const engine::HttpHead& head, const std::string& body) {
  const bool asksForGangs = IsRouteOfGameServer(head.Path, "/clans");
  const bool setsGangAttribute = IsRouteOfGameServer(head.Path, "/clan/attribute");
  const bool tellsOfRooms = IsRouteOfGameServer(head.Path, "/rooms");
  // This comes before all else, so a stranger gets the same 403 for these routes whatever his
  // method or body.
  if ((asksForGangs || setsGangAttribute || tellsOfRooms) && !IsGameServer(head)) {
    engine::LogWarning("chat: refused {} from {}, as only the game server may use it", head.Path, head.Remote);
    return HttpRefusal(403, "Only for the game server");
  }
  // The list of gangs is the only GET route besides the leaderboards. Any other path ends in
  // ReadLeaderboard, which answers 404 if it finds no leaderboard in it.
  if (head.Method == "GET") {
    if (!asksForGangs) return ReadLeaderboard(head);
    std::lock_guard lock(m_Mutex);
    return {200, m_Gangs->AllText()};
  }
  // Leaves before the checks below, so neither MaxBody, MaxValues nor a failing archive keeps the
  // news of rooms out.
  if (tellsOfRooms) return TakeRoomNews(body);
  const bool savesScore = head.Path.ends_with("/leaderboard/save");
  if (head.Method != "POST" || !(setsGangAttribute || savesScore || head.Path.ends_with("/user/attribute")))
    return {404, ""};
  if (!setsGangAttribute && body.size() > Limits::MaxBody) return {413, ""};
  // The values are counted before parsing, so a body with too many of them is never built up in
  // memory. It gets the same 400 as broken JSON.
  std::optional<JsonValue> json =
      Drav::HasAtMostValues(body, Limits::MaxValues) ? engine::ParseJson(body) : std::nullopt;
  if (!json) return HttpRefusal(400, "Invalid JSON format");
  // Has to come before the handlers, as they change the memory first and wait for the archive
  // afterwards.
  if (m_Archive->IsFailing()) return HttpRefusal(503, "Nothing can be stored now");
  if (savesScore) return SaveScore(head, *json);
  return SetAttributeOf(setsGangAttribute, head, *json);
}

// Parses before it locks, so a long body doesn't hold up the step. The answer has one entry for
// each of the NewNames, in the order sent. The names are gathered before rooms are erased, so a
// dropped room still gets its entries and the order holds.
HttpReply ChatServer::TakeRoomNews(const std::string& body) {
  std::vector<Drav::RoomNews> news;
  std::optional<JsonValue> json = engine::ParseJson(body);
  if (!json || !engine::FromJson(news, *json, engine::PlainFormat)) return HttpRefusal(400, "Invalid JSON format");
  std::lock_guard lock(m_Mutex);
  std::vector<Drav::PlayerNames> names;
  for (const Drav::RoomNews& room : news)
    for (const Drav::PlayerNames& claimed : room.NewNames) names.push_back(m_People->NamesOf(claimed));
  // A gang's room has the gang's id. No room of the game may take its place, or strangers could read in it.
  std::erase_if(news, [this](const Drav::RoomNews& room) { return m_Gangs->Find(room.Id); });
  // Replaces news that is still waiting instead of adding to it. That loses nothing, as each list
  // names all rooms that the game has now.
  m_News = std::move(news);
  return {200, engine::Save(names, engine::PlainFormat)};
}

// Call it without m_Mutex, as it may block for ten seconds. A 503 undoes nothing: the change stays
// in memory.
HttpReply ChatServer::WhenStored(uint64_t change) const {
  if (m_Archive->WaitFor(change, std::chrono::seconds(10))) return {200, R"({"ok":true})"};
  return HttpRefusal(503, "It isn't stored yet");
}

// The caller must hold m_Mutex. An unknown login, a banned player and one whom Keep refuses all
// give null, so the answer doesn't tell them apart. The visit is noted only after the ban is
// checked.
User* ChatServer::FindCaller(const engine::HttpHead& head, std::string_view login) {
  User* user = m_People->FindByLogin(login);
  const std::string address = engine::Seats::AddressBehind(head.Remote, head.Header("X-Forwarded-For"));
  if (!user || m_People->IsBanned(user, address)) return nullptr;
  m_People->NoteVisit(*user, address);
  return m_People->Keep(*user) ? user : nullptr;
}

HttpReply ChatServer::SetAttributeOf(bool isGang, const engine::HttpHead& head, const JsonValue& change) {
  std::unique_lock lock(m_Mutex);
  // At most one of the two is set, and the rest of the method relies on that. For a player the
  // field userId holds his login, not his public id.
  Gang* gang = isGang ? m_Gangs->Find(change["clanId"].AsString()) : nullptr;
  User* user = isGang ? nullptr : FindCaller(head, change["userId"].AsString());
  if (!gang && !user) return {404, ""};
  Attributes& own = gang ? gang->Clan.Attributes : user->Kept.Attributes;
  // The copy shows whether anything really changed. Setting an attribute to the value it has
  // already marks nothing as changed, yet still answers ok.
  const Attributes before = own;
  if (!SetAttribute(own, change["key"].AsString(), change["value"].AsString(),
                    gang ? Limits::MaxGangAttributes : Limits::MaxUserAttributes))
    return HttpRefusal(400, "The key is no word, or the attributes are too long");
  if (own != before && gang) m_Gangs->Changed(*gang);
  if (own != before && user) m_People->Changed(*user);
  // Read before unlocking, so that the wait isn't for later changes of others. The lock must go
  // before WhenStored, or a slow database would stop the steps too.
  const uint64_t last = m_Archive->LastChange();
  lock.unlock();
  return WhenStored(last);
}

// User ids in scores are public. So the caller proves that the score is his by sending the login itself.
HttpReply ChatServer::SaveScore(const engine::HttpHead& head, const JsonValue& score) {
  constexpr std::string_view scheme = "Bearer ";
  LeaderboardEntry entry;
  if (!engine::FromJson(entry, score, engine::PlainFormat) || !Leaderboards::IsValid(entry))
    return HttpRefusal(400, "Invalid request data");
  if (!Leaderboards::MayRun(entry.leaderboardName, Drav::ServerClock::Timestamp()))
    return HttpRefusal(400, "No current tournament has this leaderboard");
  // None means that this is the player's first score on this leaderboard. Only such a score is
  // charged to his disk allowance below, and its name is always put to the word filter.
  const std::optional<LeaderboardEntry> before = m_Leaderboards->Of(entry.leaderboardName, entry.userId);
  std::string ownName;
  int64_t today = 0;
  {
    const std::string proof = head.Header("Authorization");
    std::lock_guard lock(m_Mutex);
    // Copied under the lock for Save, which runs after the lock is gone.
    today = m_Time.Today;
    // What follows the scheme is the login: "Bearer abc" gives "abc". Without the scheme there is
    // no user, and the answer is 403.
    User* user = proof.starts_with(scheme) ? FindCaller(head, proof.substr(scheme.size())) : nullptr;
    if (!user || user->Kept.Id != entry.userId) return HttpRefusal(403, "Not this player's login");
    if (!before && !m_People->TakeDisk(*user, Limits::DiskOfScore)) return HttpRefusal(429, "Too many new scores");
    ownName = user->Kept.Name;
    entry.userName = ShownName(ownName, user->InGang ? user->InGang->Clan.ClanTag : "", entry.userName);
  }
  // Runs outside the lock, and only for a name that differs from the stored one, so a player who
  // improves his score under the same name skips the filter.
  if ((!before || before->userName != entry.userName) && CleanSpeak::CleanSpeakFilter::HidesBadWord(entry.userName))
    entry.userName = ownName;  // has passed the word lists
  const std::optional<uint64_t> change = m_Leaderboards->Save(std::move(entry), today);
  if (change) return WhenStored(*change);
  engine::LogWarning("chat: there are {} scores, and no room for more", Limits::MaxScores);
  return HttpRefusal(507, "There is no room for more scores");
}

// The path is .../leaderboard/{name}/{what}, where {what} is "player", "top" or "position".
HttpReply ChatServer::ReadLeaderboard(const engine::HttpHead& head) const {
  constexpr std::string_view route = "/leaderboard/";
  constexpr const char* none = R"({"status": "empty"})";  // a browser would show a 404 as an error
  const size_t routeAt = head.Path.find(route), whatAt = head.Path.rfind('/');
  // The name must not be empty. In "/leaderboard/top" the last slash is at 12, and in
  // "/leaderboard//top" at 13; the route is 13 long, so both give 404. "/leaderboard/cup/top" has
  // it at 16 and gives the three letters "cup".
  if (routeAt == std::string::npos || whatAt <= routeAt + route.size()) return {404, ""};
  // Decoded only after the path is cut, so an encoded slash may be part of a name.
  const std::string name =
      engine::UrlDecoded(head.Path.substr(routeAt + route.size(), whatAt - routeAt - route.size()));
  const std::string what = head.Path.substr(whatAt + 1), userId = engine::QueryValue(head.Target, "userId");
  if (what == "player") {
    const std::optional<LeaderboardEntry> own = m_Leaderboards->Of(name, userId);
    return {200, own ? engine::Save(*own, engine::PlainFormat) : none};
  }
  if (what != "top" && what != "position") return {404, ""};
  const std::string limit = engine::QueryValue(head.Target, "limit");
  size_t count = 0;
  // Leaves count at 0 if the limit is missing, no number or too large. Of "10x" it takes the 10.
  std::from_chars(limit.data(), limit.data() + limit.size(), count);
  const auto rows = what == "top" ? m_Leaderboards->Top(name, count) : m_Leaderboards->Around(name, userId);
  return {200, rows.empty() ? none : engine::Save(rows, engine::PlainFormat)};
}

// ---- To the game server ----
// A step begins these tasks, and holds the mutex until NextFrame. Later they have to lock it themselves.

engine::Task<engine::HttpAnswer> ChatServer::Post(const char* path, std::string body) const {
  engine::HttpRequest request{m_Options.GameServer + path, "POST", std::move(body)};
  if (!m_Options.Secret.empty()) request.Headers = {{"X-Chat-Secret", m_Options.Secret}};
  return engine::Fetch(std::move(request));
}

engine::Task<void> ChatServer::TellOfGangs() {
  constexpr double bytesPerSecond = 1e6, pauseAfterFailure = 5;
  // Cleared under the same lock under which the text is taken. If it were cleared after sending, a
  // change made meanwhile would be forgotten.
  m_Gangs->HasNewsForGameServer = false;
  m_TellsOfGangs = true;
  std::string gangs = m_Gangs->AllText();
  // Must be worked out before the text is moved away. A list of 3,000,000 bytes gives a pause of 3
  // seconds, or 8 after a failure.
  const double pause = double(gangs.size()) / bytesPerSecond;
  engine::Task<engine::HttpAnswer> told = Post("/clanlist", std::move(gangs));
  co_await engine::NextFrame();
  const engine::HttpAnswer answer = co_await told;
  const bool isTold = answer.Result == engine::HttpResult::Success;
  // If no game server answers, that is no error: it asks for the list when it starts.
  if (answer.Result == engine::HttpResult::ProtocolError)
    engine::LogError("chat: the game server doesn't take the list of gangs: {}", answer.Error);
  co_await engine::Delay(isTold ? pause : pause + pauseAfterFailure, engine::Clock::Real);
  // m_TellsOfGangs stays set through the pause as well. After a failure the flag is raised again,
  // so the list is still owed.
  std::lock_guard lock(m_Mutex);
  m_TellsOfGangs = false;
  if (!isTold) m_Gangs->HasNewsForGameServer = true;
}

// The game server decides whether the player may do this. If it removes the other one, its next news says so.
Reply ChatServer::Kick(User& user, const Message& request) {
  const Room* room = m_Rooms->Find(request.Content["roomId"].AsString());
  const User* kicked = m_People->FindByExtId(request.Content["kickUserExtId"].AsString());
  // The insert stands last, so a player is noted only when all other conditions hold. While his id
  // is in the set, a further request for him sends nothing. Nothing changes in the room here.
  if (room && kicked && room->IsAdmin(user) && room->Plays(*kicked) && m_BeingKicked.insert(kicked->Kept.Id).second)
    PassOnKick({room->Id, user.Kept.Id, kicked->Kept.Id}).Detach();
  return {};
}

engine::Task<void> ChatServer::PassOnKick(Drav::KickRequest kick) {
  engine::Task<engine::HttpAnswer> told = Post("/roomkick", engine::Save(kick, engine::PlainFormat));
  co_await engine::NextFrame();
  const engine::HttpAnswer answer = co_await told;
  if (answer.Result != engine::HttpResult::Success)
    engine::LogError("chat: the game server didn't take a host's request to remove a player: {}", answer.Error);
  // The id is erased after a failure too, or nobody could ask again to remove this player.
  std::lock_guard lock(m_Mutex);
  m_BeingKicked.erase(kick.Whom);
}

}  // namespace ChatHost
