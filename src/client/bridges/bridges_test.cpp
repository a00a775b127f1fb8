// These tests check that events in the town reach the quests. They watch achievements, because every player has them.
#include "client/bridges/event_bridge.h"
#include "data/player_data.h"
#include "foundation/game_events.h"
#include "level/drift_tracker.h"
#include "level/ui/testing.h"
#include "level/world/environment.h"
#include "level/world/props.h"
#include "quests/quest_controller.h"
#include "records/save_keys.h"
#include "social/clans/tournaments.h"
#include "vehicle/gameplay_events.h"

namespace Kelto::EventBridges {

using Drav::Play;
using Drav::Gameplay::Environment::EnvironmentEvents;
using Drav::Gameplay::Events::GameplayEvents;
using engine::world;

static int Counted(const char* achievement) {
  auto* quest = world.FindFirst<Drav::QuestController>()->FindSingleQuestInstance(achievement);
  REQUIRE(quest);
  return quest->CurrentValue();
}

TEST_CASE("drifts, props, the arena, kilometres and earnings count for quests") {
  Drav::Town town;
  CHECK(world.FindFirst<EventBridgeController>()->Bridges().size() == 15);
  CHECK(Counted("feat_cars_1") == 0);  // this player has never been in the garage

  GameplayEvents::StartDrift();
  GameplayEvents::DriftAddScore(2.9f);
  CHECK(Counted("feat_drift_1") == 0);  // quests get points in steps of three, and the rest at the end
  GameplayEvents::EndDrift();
  CHECK(Counted("feat_drift_1") == 2);
  CHECK(Counted("feat_slide_1") == 3);

  auto& prop = *world.FindFirst<Drav::Gameplay::Environment::BaseProp>();
  EnvironmentEvents::PropCollisionEnter(prop, {});
  EnvironmentEvents::PropCollisionEnter(prop, {});
  CHECK(Counted("feat_props_1") == 1);
  EnvironmentEvents::PropRecovered(prop);
  EnvironmentEvents::PropCollisionEnter(prop, {});
  CHECK(Counted("feat_props_1") == 2);

  for (float seconds : {1.5f, 1.f}) {  // the car's second collider doesn't restart the clock
    EnvironmentEvents::DerbyArenaEntered();
    Play(seconds);
  }
  EnvironmentEvents::DerbyArenaLeft();
  Play(1);
  CHECK(Counted("feat_derby_1") == 2);

  auto& rival = world.Instantiate(*town.Level->SelectedVehicle);
  for (int hit : {1, 2})  // the second hit comes too soon to count
    GameplayEvents::VehicleDamage(*town.Level->SelectedVehicle, hit, rival.VehicleBaseColliders.front().get());
  CHECK(Counted("feat_hit_1") == 1);
  world.Destroy(&rival.Object());

  int metres = Counted("feat_road_1");
  auto& tracker = town.Level->GetOrAddDistanceTracker();
  tracker.OnDistanceChanged(tracker.DistanceTravelled + 10);
  CHECK(Counted("feat_road_1") == doctest::Approx(metres + 10).epsilon(0.2));

  int earned = Counted("feat_money_1");
  Drav::PlayerData::Money().Add(70, true);
  Drav::PlayerData::Money().Add(500, false);  // bought, not earned
  CHECK(Counted("feat_money_1") == earned + 70);
  engine::SceneObject& bridges = world.FindFirst<EventBridgeController>()->Object();
  world.Destroy(world.FindFirst<EventBridgeController>());
  Play(0.1f);
  Drav::PlayerData::Money().Add(30, true);  // earned while the scenes change
  bridges.Add<EventBridgeController>();
  Play(0.5f);
  CHECK(Counted("feat_money_1") == earned + 100);
}

TEST_CASE("a drift counts for quests and for the gang's tournament also when the player leaves during it") {
  using Network::Client::Clans::Tournaments::ClanTournamentTriggers;
  Drav::Town town;
  town.Level->ToggleDriftMode();
  auto& drift = town.Level->GetOrAddDriftTracker();
  int forGang = 0;
  engine::Connections listening;
  listening += ClanTournamentTriggers::OnDriftScoreReceived.Add([&](int32_t points) { forGang += points; });
  const Drav::Gameplay::Drift::DriftReading slides{40, 60, true};
  for (int step = 0; step < 100; ++step) drift.Step(&slides, Drav::Gameplay::Drift::DriftConfiguration(), 0.02f);
  const int points = engine::RoundToInt(drift.CurrentScore);
  REQUIRE(points > 10);
  Drav::Events::GameEvents::InvokeLoadingStart();
  CHECK(Counted("feat_drift_1") == doctest::Approx(points).epsilon(0.05));
  town.Load();
  CHECK(forGang == points);
}

TEST_CASE("when a quest ends or begins, the player's cars count at once") {
  Drav::Town town;
  Play(0.5f);  // the cars were counted at the start
  auto own = [](const std::string& car) {
    Drav::GameData::Current().SetBool(Drav::GameConstants::SAVE_KEY_VEHICLE_PURSHASE + car, true);
  };
  own("8b08ad0bffb5493585a3e019ce2f62a7");
  REQUIRE(Counted("feat_cars_1") == 0);
  auto& quests = *world.FindFirst<Drav::QuestController>();
  quests.SendMessage({Drav::QuestMessageType::SurviveOnDerbyTotal, 300});
  Play(0.1f);
  CHECK(Counted("feat_cars_1") == 1);
  own("48e554a3e4b24e48acabf049e3dbd334");
  quests.CreateQuest(engine::content.Find<QuestSystem::SingleQuestConfig>("quests/chain_drive"), "test", false);
  Play(0.1f);
  CHECK(Counted("feat_cars_1") == 2);

  Drav::PlayerData::PurchaseVehicle("6e1c81c110ab4e23978e1a8870d5470e");  // as the wheel of fortune does
  Play(0.1f);
  CHECK(Counted("feat_cars_1") == 3);
}

TEST_CASE("quests learn that the player has found the arena, and it has a sign while a quest leads there") {
  Drav::Town town;
  auto& quests = *world.FindFirst<Drav::QuestController>();
  engine::SceneObject* sign = world.FindObject("derbySign");
  REQUIRE(sign);
  CHECK(sign->Active());
  CHECK_FALSE(quests.FindSingleQuestInstance("feat_derby_found")->IsCompleted());
  town.Level->VehicleMoveTo({885, 0.4f, 445}, {});
  Play(0.6f);
  CHECK(quests.FindSingleQuestInstance("feat_derby_found")->IsCompleted());
  quests.SendMessage({Drav::QuestMessageType::SurviveOnDerbyTotal, 300});
  CHECK_FALSE(sign->Active());
}

TEST_CASE("a player who was pushed out of the derby yard sees his new try count from the start") {
  Drav::Town town;
  auto& quests = *world.FindFirst<Drav::QuestController>();
  const auto job = quests.CreateQuest(quests.FindMultiQuestConfig("yard"), "test", false);
  const auto& goal = *job->SingleQuests().front();
  auto holdOut = [&](float seconds) {
    town.Level->VehicleMoveTo({770, 0.4f, 335}, {});  // outside
    Play(0.5f);
    town.Level->VehicleMoveTo({885, 0.4f, 445}, {});
    Play(seconds);
    return goal.CurrentValue();
  };
  CHECK(holdOut(3.5f) == 3);
  CHECK(holdOut(1.5f) == 1);
  quests.SendMessage({Drav::QuestMessageType::SurviveOnDerbyTotal, goal.TargetValue()});
  CHECK(holdOut(1.5f) == goal.TargetValue());  // what he has reached stays
  CHECK(goal.IsCompleted());
}

}  // namespace Kelto::EventBridges
