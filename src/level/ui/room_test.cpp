#include "level/leaderboards/room_leaderboards.h"
#include "level/ui/testing.h"
#include "net/rooms/play/playground.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/lowrider_events.h"

namespace Drav::Multiplayer {
namespace {

using Client::Gameplay::Room::LevelRoomManager;
using Drav::Gameplay::Multiplayer::Leaderboard::RoomLeaderboardModule;

// The town, with a room around it that a server in the same process keeps.
struct TownInRoom : Town, Playground {
  RoomLeaderboardModule* Tables = nullptr;

  TownInRoom() {
    Player& player = AddInLobby("anna");
    REQUIRE(Result(player.Net.CreateRoomAsync(Room("room"))));
    REQUIRE(Enter(player, "room"));
    auto* manager = engine::content.New<LevelRoomManager>("LevelRoomManager");
    manager->Networker = &player.Net;
    manager->IsInitialized = true;
    Tables = manager->Object().GetInChildren<RoomLeaderboardModule>();
    Tables->InitializeAsync(*manager).Detach();
    DataTransfer::SetSceneMode(Level->CurrentMode = SceneMode::Multiplayer);
    Level->LevelRoomManager = manager;
  }
  ~TownInRoom() { engine::world.Quit(); }  // while the player's network still lives
};

TEST_CASE("best scores go into the room's tables, and a board shows its own") {
  TownInRoom town;
  engine::SceneObject& board = *engine::content.New("level/lowrider stage")->FindChild("rows");
  auto scores = [&] {
    std::string shown;
    for (engine::SceneObject* row : board.Children())
      if (row->Active()) shown += TextOf(*row, "textScore") + ";";
    return shown;
  };
  town.Step(0.2);
  using Drav::Gameplay::LowriderGame::LowriderEvents;
  LowriderEvents::InvokeWriteLeaderboardScore(0);
  Drav::Gameplay::Events::GameplayEvents::LeaderboardDriftScore(700);
  CHECK(scores() == "");
  CHECK(town.Tables->TryGetLeaderboard("drift")->Entries.at(0).Score == 700);

  // The best of what comes within the pause after a score is written at its end.
  for (int score : {1200, 300, 1500, 1400}) LowriderEvents::InvokeWriteLeaderboardScore(score);
  CHECK(scores() == "1 200;");
  town.Step(1.5);
  CHECK(scores() == "1 500;");

  // Two more by somebody else, within one second.
  using Client::Rooms::Leaderboard::LeaderboardTable;
  using Client::Rooms::Leaderboard::SortType;
  Player& ben = town.AddInRoom("ben");
  for (const char* expected : {"2 000;1 500;", "2 001;1 500;"}) {
    const LeaderboardTable his("lowrider", SortType::Descending, 10, {{ben.UserId(), "Ben", expected[4] - '0' + 2000}});
    ben.Net.SendRoomProperies(PropertyContainer({{"lowrider", his}}));
    town.Step(0.3);
    CHECK(scores() == expected);
  }

  // Whatever an older server has in a table's place, the board has ten rows at most.
  PropertyContainer& properties = town.Tables->LevelRoomManager->CurrentRoom()->CustomProperties;
  const LeaderboardTable endless("lowrider", SortType::Ascending, 8000, {8000, {"somebody", "Boris", 1}});
  for (const auto& [value, rows] : {std::pair(Value(endless), 10), {Value("a text"), 0}}) {
    properties.SetProperty("lowrider", value);
    CHECK(std::ranges::count(scores(), ';') == rows);
  }
}

TEST_CASE(
    "a room that was kept during a visit to the garage is taken back by the level, which gives up if it is gone") {
  Town town;
  auto& keeper = ::Multiplayer::Gameplay::BackgroundMultiplayerManager::GetOrCreateInstance();
  keeper.Run({});
  DataTransfer::SetSceneMode(SceneMode::Multiplayer);
  town.Level->Initialize();
  CHECK_FALSE(keeper.IsRunning);
  CHECK(town.Level->SpawnFailed());
}

TEST_CASE("who leaves the server during a visit to the garage has no room to go back to") {
  using ::Multiplayer::Gameplay::BackgroundMultiplayerManager;
  Town town;
  BackgroundMultiplayerManager::GetOrCreateInstance().Run({});
  Bootstrap::Networker::Instance().Disconect(DisconnectCause::None);
  Play(0.1f);
  CHECK(!BackgroundMultiplayerManager::Instance());
}

}  // namespace
}  // namespace Drav::Multiplayer
