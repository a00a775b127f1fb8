/*
 * Tests the level together with a room, on a server that runs in the same process. TownInRoom
 * joins the town to a network: its first player is the local one, and the others are further
 * clients whose cars show up as copies. The tests act, let time pass with Step or StepUntil so
 * that messages and physics get their turn, and then check. The last two tests use a plain Town
 * and look at what becomes of a kept room during a visit to the garage.
 */
#include "app/session.h"
#include "engine/input/input.h"
#include "foundation/game_settings.h"
#include "foundation/layers.h"
#include "level/activities/activity_zones.h"
#include "level/leaderboards/room_leaderboards.h"
#include "level/ui/testing.h"
#include "level/ui/ui_manager.h"
#include "net/rooms/play/playground.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/lowrider_events.h"
#include "vehicle/net/driving_sync.h"
#include "vehicle/net/race_sync.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/wheel.h"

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
    // Wired by hand to the first player's network, and marked as initialized before the tables are
    // set up from this manager.
    manager->Networker = &player.Net;
    manager->IsInitialized = true;
    Tables = manager->Object().GetInChildren<RoomLeaderboardModule>();
    Tables->InitializeAsync(*manager).Detach();
    DataTransfer::SetSceneMode(Level->CurrentMode = SceneMode::Multiplayer);
    Level->LevelRoomManager = manager;
  }
  // Adds another player's car as this client sees it: its driver is on another machine.
  ::Multiplayer::Gameplay::MultiplayerVehicleView& AddDriver(const std::string& chatId, const engine::Vec3& at) {
    using ::Multiplayer::Gameplay::MultiplayerVehicleView;
    const std::string name(Keys::RESOURCES_NAME_VEHICLE_VIEW);
    // The object is made on the new player's own network, which makes him its owner. The spawn
    // then goes to Others, which leaves out the sender and reaches the first player.
    auto made = Result(
        AddInRoom(chatId).Net.InstantiateRoomObjectAsync({name, name, Common::SourcePathType::Resources}, {}, {}));
    REQUIRE(made.RoomObjectView);
    made.RoomObjectView->Get<MultiplayerVehicleView>()->SpawnVehicle(Level->SelectedVehicle->Id(), at, {},
                                                                     Client::RPCTarget::Others);
    // The view id is the same on both clients, so it leads from the driver's object to the copy
    // that the first player has.
    auto* copy = Players.front()->Net.RoomController.TryGetRoomObjectViewByViewId(made.RoomObjectView->ViewId());
    REQUIRE(copy);
    auto& seen = *copy->Get<MultiplayerVehicleView>();
    REQUIRE(StepUntil([&] { return seen.IsInitialized; }));
    return seen;
  }
  ~TownInRoom() { engine::world.Quit(); }  // while the player's network still lives
};

TEST_CASE("best scores go into the room's tables, and a board shows its own") {
  TownInRoom town;
  engine::SceneObject& board = *engine::content.New("level/lowrider stage")->FindChild("rows");
  // Joins the visible rows from the top, each closed by a semicolon, as in "1 500;".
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
  // A score of 0 makes no row, and the drift score goes into another table than the board's.
  CHECK(scores() == "");
  CHECK(town.Tables->TryGetLeaderboard("drift")->Entries.at(0).Score == 700);

  // Scores that follow within a second or so are collected, and the best of them is written afterwards.
  for (int score : {1200, 300, 1500, 1400}) LowriderEvents::InvokeWriteLeaderboardScore(score);
  // The first score is written at once, with no step in between; 300, 1500 and 1400 wait, and 1500
  // is what the wait yields.
  CHECK(scores() == "1 200;");
  town.Step(1.5);
  CHECK(scores() == "1 500;");

  // Two more by somebody else, within one second.
  using Client::Rooms::Leaderboard::LeaderboardTable;
  using Client::Rooms::Leaderboard::SortType;
  Player& ben = town.AddInRoom("ben");
  for (const char* expected : {"2 000;1 500;", "2 001;1 500;"}) {
    // expected[4] is the last digit of the top score: '0' gives 2000 and '1' gives 2001.
    const LeaderboardTable his("lowrider", SortType::Descending, 10, {{ben.UserId(), "Ben", expected[4] - '0' + 2000}});
    ben.Net.SendRoomProperies(PropertyContainer({{"lowrider", his}}));
    town.Step(0.3);
    CHECK(scores() == expected);
  }

  // A full table takes a new player only if he is better than its last.
  PropertyContainer& kept = town.ServerRoom()->CustomProperties;
  LeaderboardTable full("lowrider", SortType::Descending, 10);
  // Nine guests from 1000 to 9000, with Ben's 10000, fill the ten places. Ben sends only his own
  // row, yet the guests stay, so tables are merged and not replaced. The 9500 then pushes out the
  // 1000.
  for (int i = 1; i < 10; ++i) full.WriteEntry(std::to_string(i), "a guest", i * 1000);
  kept.SetProperty("lowrider", full);
  ben.Net.SendRoomProperies(PropertyContainer(
      {{"lowrider", LeaderboardTable("lowrider", SortType::Descending, 10, {{ben.UserId(), "Ben", 10000}})}}));
  town.Step(0.3);
  LowriderEvents::InvokeWriteLeaderboardScore(9500);
  town.Step(0.3);
  CHECK(scores() == "10 000;9 500;9 000;8 000;7 000;6 000;5 000;4 000;3 000;2 000;");
  CHECK(kept.GetProperty<LeaderboardTable>("lowrider").Entries.at(1).Score == 9500);

  // Whatever an older server has in a table's place, the board has ten rows at most.
  PropertyContainer& properties = town.Tables->LevelRoomManager->CurrentRoom()->CustomProperties;
  const LeaderboardTable endless("lowrider", SortType::Ascending, 8000, {8000, {"somebody", "Boris", 1}});
  // A table of 8000 rows is cut to ten on the board, and a text where a table should be gives
  // none. The value is set in the client's own copy of the room, so no step is needed.
  for (const auto& [value, rows] : {std::pair(Value(endless), 10), {Value("a text"), 0}}) {
    properties.SetProperty("lowrider", value);
    CHECK(std::ranges::count(scores(), ';') == rows);
  }
}

TEST_CASE("on the strip the drivers' own machines say who was faster, whatever it looked like, race after race") {
  using namespace ::Multiplayer::Gameplay;
  struct Race {
    // In the first race the rival arrives here at 6, after the player's 5, but his machine says
    // 4.5, and the player has lost. In the second he seems first with 4, but says 5.5, and the
    // player has won.
    float Own, Seen, Said;  // seconds: the player's, his rival's as seen here, and the rival's by his own machine
    const char* Result;
  };
  TownInRoom town;
  town.Network.Delay = 0.1;
  // They begin away from the ring, because this world also holds the copies that the players have of each other.
  auto &his = town.AddDriver("ben", {50, 0.3f, 318}), &cleo = town.AddDriver("cleo", {60, 0.3f, 318});
  auto& dora = town.AddDriver("dora", {60, 0.3f, 312});
  // Feeds a hand-made packet straight to each copy's sync, as though its driver had sent it. The
  // values must keep the order and types in which the component reads them. Drivers are set 6
  // apart, from z 318 down: cleo at 318, dora at 312.
  auto areSeenAt = [](float x, std::initializer_list<MultiplayerVehicleView*> drivers) {
    for (float z = 318; auto* driver : drivers) {
      NetworkStream sent(true), received(false);
      sent.WriteNext(0.f, 0.f, 0.f, false, false, uint8_t(0), 0.f, engine::Vec3{x, 0.3f, z}, engine::Quat(),
                     engine::Vec3(), false);
      received.Deserialize(sent.Serialize());
      driver->GetSyncComponent<MultiplayerVehicleControlSync>()->Serialize(received);
      z -= 6;
    }
  };
  auto isSeenAt = [&](float x) { areSeenAt(x, {&his}); };
  auto reads = [](const char* term) {
    return std::ranges::any_of(engine::world.FindAll<engine::ui::Text>(),
                               [&](engine::ui::Text* text) { return text->Shown() == engine::Translate(term); });
  };
  bool hasBegun = false;
  auto& ring = *engine::world.FindFirst<Kelto::InteractiveActivitySystem::InteractiveActivityZoneRace>();
  ring.OnGo.Add(&ring, [&] { hasBegun = true; });
  for (const Race& race : {Race{5, 6, 4.5f, "level_race_lost"}, {5, 4, 5.5f, "level_race_won"}}) {
    hasBegun = false;
    town.Level->VehicleMoveTo({101, 0.3f, 312}, engine::Quat::Euler(0, 90, 0));
    isSeenAt(101);
    REQUIRE(town.StepUntil([&] { return hasBegun; }, 8));
    const double start = engine::loop.Time.Game;
    // Each time becomes 99 once its event has happened. The wait ends after 20 seconds, so the
    // event doesn't come twice.
    float own = race.Own, seen = race.Seen, said = race.Said;
    bool isOnTheWay = false;
    town.StepUntil(
        [&] {
          const float now = float(engine::loop.Time.Game - start);
          if (now > own) town.Level->VehicleMoveTo({250, 0.3f, 312}, {}), own = 99;
          if (now > seen) isSeenAt(250), seen = 99;
          if (now > 0.5f && !std::exchange(isOnTheWay, true)) {
            town.Level->VehicleMoveTo({150, 0.3f, 312}, {});
            isSeenAt(150);
            areSeenAt(101, {&cleo, &dora});  // who start while these two still drive
          }
          if (now > said) his.GetSyncComponent<MultiplayerVehicleRaceSync>()->RpcRaceTime(race.Said), said = 99;
          return reads("level_race_won") || reads("level_race_lost");
        },
        20);
    CHECK(reads(race.Result));
    // In the first race the result can come before the rival is seen to arrive at 6, so he is
    // taken out of the way here. The text must also be gone, or the next race would read the old
    // result.
    isSeenAt(250);
    areSeenAt(60, {&cleo, &dora});
    REQUIRE(town.StepUntil([&] { return !reads(race.Result); }));
  }
}

TEST_CASE("a player who leaves the room while he is in the strip's ring ends the countdown") {
  using Kelto::InteractiveActivitySystem::InteractiveActivityZoneRace;
  TownInRoom town;
  town.AddDriver("ben", {101, 0.3f, 318});
  town.Level->VehicleMoveTo({101, 0.3f, 312}, engine::Quat::Euler(0, 90, 0));
  auto& ring = *engine::world.FindFirst<InteractiveActivityZoneRace>();
  REQUIRE(town.StepUntil([&] { return ring.State() == InteractiveActivityZoneRace::RaceZoneState::Countdown; }));
  town.Result(town.Players[1]->Net.LeaveRoomAsync());
  REQUIRE(town.StepUntil([&] { return ring.State() == InteractiveActivityZoneRace::RaceZoneState::Idle; }));
  CHECK(ring.Started().empty());
}

TEST_CASE("a player on top of a friend's car can drive on after the friend left during a repair or a car change") {
  using Drav::Gameplay::UI::ButtonKey;
  Kiv::GameSettings::SetMobilePlatform(false);
  TownInRoom town;
  Session::GameplayStart();
  auto& hud = *EntryPoint::Get<Drav::Gameplay::UI::UiManager>();
  VehicleManagment::Vehicle& car = *town.Level->SelectedVehicle;
  auto& wheels = car.CarController->Wheels;
  for (int i = 0; i < 50; ++i) {
    // Even rounds repair at one spot, odd rounds open the car change at another.
    const bool looks = i % 2;
    const engine::Vec3 street{101, 0.3f, looks ? 318.f : 330.f};
    const auto& his = *town.AddDriver("ben" + std::to_string(i), street).Vehicle;
    REQUIRE(town.StepUntil([&] { return his.VehicleAllColliders.front()->Object().Layer == Layers::Car; }));
    town.Level->VehicleMoveTo(street + engine::Vec3{0, 2, 0}, {});
    REQUIRE(town.StepUntil([&] {
      return std::ranges::any_of(wheels, [&](auto& wheel) {
        return wheel->IsGrounded() && his.IsMyColliderAll(wheel->GetHit().Collider.get());
      });
    }));
    if (looks)
      hud.Click(ButtonKey::ChangeCar);
    else
      town.Level->Repair(true, true, true, true);
    // A short step only, so that the friend leaves while the repair or the car change is still
    // under way.
    town.Step(0.1);
    REQUIRE(town.Result(town.Players.back()->Net.LeaveRoomAsync()));
    REQUIRE(town.StepUntil([&] { return town.Players.front()->Others() == 0; }));
    if (looks) hud.Click(ButtonKey::back);
    // The height matters: a wheel that still rested on the vanished car would be grounded too, but
    // higher than 0.1.
    const auto isOnStreet = [&](auto& wheel) { return wheel->IsGrounded() && wheel->GetHit().Point.y < 0.1f; };
    REQUIRE(town.StepUntil([&] { return std::ranges::all_of(wheels, isOnStreet); }));
  }
  const engine::Vec3 stood = car.Object().Position();
  // No release follows, so W stays down while the test waits. The input is global and is reset
  // afterwards, like the platform setting.
  engine::input.Feed({.What = engine::InputEvent::Kind::KeyDown, .Key = engine::Key::W});
  engine::input.BeginFrame(0.02f);
  CHECK(town.StepUntil([&] { return Distance(car.Object().Position(), stood) > 5; }));
  engine::input = {};
  Kiv::GameSettings::SetMobilePlatform(true);
}

TEST_CASE(
    "a room that was kept during a visit to the garage is taken back by the level, which gives up if it is gone") {
  Town town;
  auto& keeper = ::Multiplayer::Gameplay::BackgroundMultiplayerManager::GetOrCreateInstance();
  // The keeper runs with nothing to keep, so the level finds no room: the keeper is stopped and
  // the spawn counts as failed.
  keeper.Run({});
  DataTransfer::SetSceneMode(SceneMode::Multiplayer);
  town.Level->Initialize();
  CHECK_FALSE(keeper.IsRunning);
  CHECK(town.Level->SpawnFailed());
}

TEST_CASE("a player who leaves the server during a visit to the garage has no room to go back to") {
  using ::Multiplayer::Gameplay::BackgroundMultiplayerManager;
  Town town;
  BackgroundMultiplayerManager::GetOrCreateInstance().Run({});
  Bootstrap::Networker::Instance().Disconect(DisconnectCause::None);
  Play(0.1f);
  // Instance only looks; GetOrCreateInstance would make a new manager, and the check would fail.
  CHECK(!BackgroundMultiplayerManager::Instance());
}

}  // namespace
}  // namespace Drav::Multiplayer
