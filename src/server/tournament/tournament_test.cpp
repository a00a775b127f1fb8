/*
 * Drives the tournament through whole weeks with a date set by hand and frames run by hand.
 * TournamentServer joins a real ClanManager and TournamentManager to a provider that keeps
 * histories in memory and can lag or refuse. The cases follow points from AddScore through the
 * snapshot to a clan's history, and check that restarts, wrong clocks and an absent chat server
 * neither lose a result nor pay it twice. The save system is set up once for each server, so what
 * is stored outlives Restart.
 */
#include "server/tournament/tournament_manager.h"

#include <doctest/doctest.h>

#include <thread>

#include "engine/scene/scene.h"
#include "server/data/server_save_system.h"

using namespace Network::Server::Clans;
using namespace Network::Server::Clans::Tournaments;
using Network::Server::Saves::ServerSaveSystem;

struct KeptHistories final : IClanDataProvider {
  std::map<std::string, std::string> Texts;
  bool Lags = false;  // the chat server's list doesn't show what was written
  bool IsAway = false;

 protected:
  // The key is ignored, as the histories are the only attribute used here. Lags hides texts that
  // Send has stored all the same.
  const std::string* Find(const std::string& clanId, const std::string&) const override {
    auto found = Texts.find(clanId);
    return Lags || found == Texts.end() ? nullptr : &found->second;
  }
  engine::Task<bool> Send(std::string clanId, std::string, std::string value) override {
    if (!IsAway) Texts[clanId] = value;
    co_return !IsAway;
  }
};

static void ListClans(std::vector<std::string> ids) {
  std::vector<ServerClanView> clans;
  for (std::string& id : ids) {
    ClanRecord clan;
    clan.ID = id;
    clans.emplace_back(clan);
  }
  ProviderEvents::ChatServerClanProviderEvents::OnClansReceived(clans);
}

struct TournamentServer {
  engine::DateTime Now{2026, 7, 15, 12};  // a Wednesday of week 29
  ClanManager Clans;
  KeptHistories* Histories = new KeptHistories;
  // Declared after Clans, so it is destroyed first; its manager holds a reference to Clans.
  std::unique_ptr<TournamentManager> Tournament;

  explicit TournamentServer(const std::string& stored = "") {
    ServerSaveSystem::InitializeAsync("");
    if (!stored.empty()) ServerSaveSystem::Current->SetString(TournamentManager::SAVE_KEY_SNAPSHOT_STATE, stored);
    Clans.DataProvider.reset(Histories);
    Restart();
  }
  void Restart() {  // the chat server hasn't answered yet
    // The old manager must go first: its destructor stores the snapshot that the new one loads.
    Tournament.reset();
    Clans.Dispose();
    Clans.InitializeAsync().Detach();
    Tournament = std::make_unique<TournamentManager>(Clans);
    // Has to be set before InitializeAsync, which already asks for the date to choose the event.
    Tournament->UtcNow = [this] { return Now; };
    Tournament->InitializeAsync().Detach();
  }
  void Wait(int seconds = 3) {
    for (int i = 0; i < seconds * 4; ++i) engine::world.Frame(0.25);
  }
  void Go(const engine::DateTime& date) {  // and stay there until the date counts
    Now = date;
    // The manager has to meet the new date before the clock moves on by 120 seconds, the span
    // given to its SettledDate. The last wait gives the loops time to act on it.
    Wait(1);
    engine::loop.Time.Real += 120;
    Wait();
  }
  void List(std::vector<std::string> ids) {
    ListClans(std::move(ids));
    Wait(3);
  }
  ClanEventData Event() { return Tournament->GetEventData().value(); }
  void Score(const char* clan, int32_t points) { Tournament->AddScore(clan, Event().UniqueEventId, points); }
  std::vector<ClanEventHistoryEntry> History(const char* clan) {
    return Histories->GetAsync<std::vector<ClanEventHistoryEntry>>(clan, "").value_or(
        std::vector<ClanEventHistoryEntry>());
  }
};

TEST_CASE("a week's tournament: points, places, a restart, and the next week") {
  TournamentServer server;
  server.List({"a", "b", "c", "d"});
  CHECK(server.Event().UniqueEventId == "clow");
  CHECK(server.Event().EndAt == engine::DateTime{2026, 7, 19, 23, 59, 59}.ToUnix());

  server.Score("b", 50);
  server.Score("c", 30);
  engine::LogCapture log;
  server.Tournament->AddScore("c", "cexp", 99);  // last week's
  server.Score("z", 99);                         // nobody knows it
  server.Score("a", -1);
  // One line for each refusal: the wrong event, the unknown clan and the score below 1.
  CHECK(log.Lines.size() == 3);
  server.Wait();
  CHECK(server.Tournament->CurrentEvent()->ToDebugStringEntriesOnly(true) ==
        " Id:b | s:50 | r:1(1)\n Id:c | s:30 | r:1(2)\n Id:a | s:0 | r:0(0)\n Id:d | s:0 | r:0(0)\n");

  auto addPoint = [&](const char* id) { return server.Tournament->AddScoreOnce("ann", id, "c", "clow", 1); };
  CHECK(addPoint("first"));
  // No frame has run since the score, so it can't be saved yet. The counters are static and go on
  // from case to case, so they are compared with each other and not with fixed numbers.
  CHECK(TournamentManager::Stored < TournamentManager::Counted);
  for (int tries = 0; tries < 1000 && TournamentManager::Stored < TournamentManager::Counted; ++tries) {
    server.Wait(1);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));  // another thread writes them
  }
  CHECK(TournamentManager::Stored == TournamentManager::Counted);

  server.Restart();
  // This succeeds although no clan is listed yet, because the id came back with the snapshot and
  // is recognised before the clan is looked up.
  CHECK(addPoint("first"));  // she hasn't heard that it has counted
  CHECK(server.Event().Entries.empty());
  server.List({"a", "b", "c", "d"});
  CHECK(addPoint("second"));
  CHECK(server.Event().Entries[0].Score == 50);
  // 30 points, then one for "first" and one for "second"; the repeated "first" added nothing.
  CHECK(server.Event().Entries[1].Score == 32);
  server.Score("b", INT32_MAX);

  server.Go({2026, 7, 20, 0, 0, 1});
  CHECK(server.Event().UniqueEventId == "cadv");
  CHECK(server.Event().Entries[0].Score == 0);
  CHECK(server.History("b") == std::vector<ClanEventHistoryEntry>{
                                   {"clow", server.Now.ToUnix(), INT32_MAX, 1, TournamentRewardType::GoldTrophy}});
  // Only b and c had points, so a and d get no history at all.
  CHECK(server.Histories->Texts.size() == 2);
}

TEST_CASE("no result of a week is paid twice or lost") {
  TournamentServer server;
  server.List({"a", "b"});
  server.Score("b", 50);
  SUBCASE("in the last second of the week the next event begins, not the same one again") {
    // The remaining time is 0 here, so the event ends, and the next one is chosen for the second
    // after its end, Monday the 20th.
    server.Go({2026, 7, 19, 23, 59, 59});
    CHECK(server.Event().UniqueEventId == "cadv");
    server.Tournament->AddScore("b", "clow", 5);  // of a client that is late
    server.Wait();
    CHECK(server.History("b").size() == 1);
  }
  SUBCASE("an event that ended while the server was down waits for the clans") {
    server.Now = {2026, 7, 22, 9};
    server.Restart();
    server.Go(server.Now);
    // The end on the 19th has passed, but the snapshot holds points and no clan list has come, so
    // WatchLoop holds the event open.
    CHECK(server.Event().UniqueEventId == "clow");
    server.List({"a", "b"});
    CHECK(server.Event().UniqueEventId == "cadv");
    CHECK(server.History("b").at(0).Score == 50);
  }
  SUBCASE("a trophy waits for a chat server that is away at the week's end, also over a restart") {
    server.Histories->IsAway = true;
    server.Go({2026, 7, 20});
    CHECK(server.Event().UniqueEventId == "cadv");
    server.Restart();
    server.List({"a", "b"});
    server.Histories->IsAway = false;
    // Long enough to outlast the ten seconds' pause that follows a failed attempt.
    server.Wait(30);
    REQUIRE(server.History("b").size() == 1);
    CHECK(server.History("b")[0].TournamentRewardType == TournamentRewardType::GoldTrophy);
    // The owed results are empty again only after the history was read back with the trophy in it.
    CHECK(ServerSaveSystem::Current->GetString(TournamentManager::SAVE_KEY_OWED_RESULTS, "") == "{}");
  }
  SUBCASE("a second result is added also when the list doesn't show the first") {
    server.Histories->Lags = true;
    // The first round closes the week in which b had 50 points, the second the week in which it
    // got 7. With the first result hidden, both stay owed and are written together.
    for (int day : {20, 27}) {
      server.Go({2026, 7, day});
      server.Score("b", 7);
    }
    server.Histories->Lags = false;
    CHECK(server.History("b").size() == 2);
  }
}

TEST_CASE("an event that began while the clock was ahead ends with this week, and keeps its points") {
  TournamentServer server;
  const engine::DateTime now = server.Now;
  server.List({"a"});
  server.Go({2028, 2, 2, 12});
  const std::string event = server.Event().UniqueEventId;
  server.Score("a", 50);
  server.Now = now;
  // Doctest runs the whole case once for each subcase, so the checks below hold with and without a
  // restart.
  SUBCASE("the server runs on") {}
  SUBCASE("it starts again") { server.Restart(); }
  server.Go(now);
  server.List({"a"});
  CHECK(server.Event().EndAt == engine::DateTime{2026, 7, 19, 23, 59, 59}.ToUnix());
  CHECK(server.Event().UniqueEventId == event);
  CHECK(server.Event().Entries[0].Score == 50);
  for (int day = 16; day <= 20; ++day) {  // the server runs for a while each day
    // Stopped before the date changes, so that SavedAt still holds the day on which the server
    // last ran. From that day the end is worked out, and it stays on the 19th instead of moving on
    // with each start.
    server.Tournament.reset();
    server.Now = {2026, 7, day, 12};
    server.Restart();
    server.List({"a"});
  }
  CHECK(server.History("a").size() == 1);
}

TEST_CASE("a week goes on with its points when the clock is wrong for a while") {
  TournamentServer server;
  server.List({"a"});
  server.Score("a", 50);
  const engine::DateTime now = server.Now;
  SUBCASE("the server starts ten days behind, and is put right much later") {
    // Seen from 5 July, the stored end on the 19th is more than a week away, so the event gets a
    // shorter one. Back on the 15th the stored end applies again, before the short one can close
    // the event.
    server.Now = {2026, 7, 5, 12};
    server.Restart();
    server.Go(server.Now);
    server.Go(now);
  }
  SUBCASE("it is ten days ahead for a minute") {
    server.Now = {2026, 7, 25, 12};
    server.Restart();
    server.List({"a"});
    // A minute is less than the 120 seconds a new date needs, so the event must not end although
    // the 25th lies beyond its end.
    server.Wait(60);
    server.Now = now;
    server.Wait();
  }
  server.List({"a"});
  CHECK(server.Event().UniqueEventId == "clow");
  CHECK(server.Event().EndAt == engine::DateTime{2026, 7, 19, 23, 59, 59}.ToUnix());
  CHECK(server.Event().Entries[0].Score == 50);
  CHECK(server.History("a").empty());
}

TEST_CASE("the stored event goes on after a restart, if it can be read and is known") {
  engine::LogCapture log;
  // Only the id is checked, as the end lies too far ahead and is shortened. Fields that the text
  // leaves out don't prevent loading.
  CHECK(TournamentServer(R"({"EventId":"cdrft","EndAt":1800000000,"Entries":{}})").Event().UniqueEventId == "cdrft");
  CHECK(TournamentServer("{broken").Event().UniqueEventId == "clow");
  // The snapshot is valid but the factory knows no such event, so there is no current event, and
  // scores are refused with a log line.
  TournamentServer unknown(R"({"EventId":"cfly","EndAt":1800000000,"Entries":{}})");
  unknown.Wait();
  CHECK(!unknown.Tournament->GetEventData());
  unknown.Tournament->AddScore("a", "cfly", 1);
  CHECK(log.Lines.back().find("[TournamentManager AddScore] Event is null") != std::string::npos);
}
