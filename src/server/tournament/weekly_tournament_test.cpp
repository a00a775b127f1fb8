#include "server/tournament/weekly_tournament.h"

#include <doctest/doctest.h>

#include "engine/scene/scene.h"
#include "server/data/server_save_system.h"

using namespace Network::Server::Clans;
using namespace Network::Server::Clans::Tournaments;
using Network::Common::Clans::Tournaments::ClanEventHistoryEntry;
using Network::Common::Clans::Tournaments::TournamentRewardType;
using Network::Server::Saves::ServerSaveSystem;

struct KeptHistories final : IClanDataProvider {
  std::map<std::string, std::string> Texts;

 protected:
  const std::string* Find(const std::string& clanId, const std::string&) const override {
    auto found = Texts.find(clanId);
    return found == Texts.end() ? nullptr : &found->second;
  }
  engine::Task<void> Send(std::string clanId, std::string, std::string value) override {
    Texts[clanId] = value;
    return {};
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

TEST_CASE("a week's tournament: points, places, a restart, and the next week") {
  engine::preferences.DeleteAll();
  ServerSaveSystem::InitializeAsync();
  engine::DateTime now{2026, 7, 15, 12};  // a Wednesday of week 29
  ClanManager clans;
  auto* histories = new KeptHistories;
  clans.DataProvider.reset(histories);
  clans.InitializeAsync().Detach();
  ListClans({"a", "b", "c", "d"});

  auto start = [&] { return std::make_unique<WeeklyTournament>(clans, [&now] { return now; }); };
  auto tournament = start();
  std::string event = tournament->GetEventData()->UniqueEventId;
  CHECK(event == "clow");
  CHECK(tournament->GetEventData()->EndAt == engine::DateTime{2026, 7, 19, 23, 59, 59}.ToUnix());
  tournament->AddScore("b", event, 50);
  tournament->AddScore("c", event, 30);
  tournament->AddScore("c", "cexp", 99);  // last week's
  tournament->AddScore("z", event, 99);   // nobody knows it
  tournament->AddScore("a", event, -1);
  tournament->Step();
  auto places = tournament->GetEventData()->Entries;
  REQUIRE(places.size() == 4);
  CHECK(places[0].ClanId == "b");
  CHECK(places[0].TournamentRewardType == TournamentRewardType::GoldTrophy);
  CHECK(places[1].Score == 30);
  CHECK(places[2].RewardValue == 0);

  // A new start goes on with the same event, also while the chat server doesn't answer yet.
  tournament.reset();
  ListClans({});
  tournament = start();
  CHECK(tournament->GetEventData()->Entries.empty());
  ListClans({"a", "b", "c", "d"});
  tournament->Step();
  CHECK(tournament->GetEventData()->Entries[0].Score == 50);

  now = {2026, 7, 20, 0, 0, 1};
  tournament->Step();
  CHECK(tournament->GetEventData()->UniqueEventId == "cadv");
  CHECK(tournament->GetEventData()->Entries[0].Score == 0);
  auto history = histories->GetAsync<std::vector<ClanEventHistoryEntry>>("b", "tournaments_history");
  REQUIRE(history);
  CHECK(history->at(0).Score == 50);
  CHECK(history->at(0).EventId == "clow");
  CHECK(histories->Texts.size() == 2);
}
