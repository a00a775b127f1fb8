// Cars that can only be earned.
#include "economy/universal_reward.h"
#include "level/challenges/hangar_parts.h"
#include "level/challenges/quest_panels.h"
#include "level/challenges/vehicle_quests.h"
#include "level/quests/map_quests.h"
#include "level/ui/testing.h"
#include "social/chat/people_modules.h"
#include "social/testing.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Gameplay::Quests {

using engine::world;

TEST_CASE("ten friends win the player a car, also if he made them before the challenge began") {
  struct : Chat::Testing::ChatWorld, Town {
  } town;
  REQUIRE(town.Login());
  town.StopServer();  // its own list would come in between
  auto& friends = TesselChat::Chat::GetModule<TesselChat::Modules::Friends::FriendsModule>();
  // Nine default entries will do, since the handler only looks at the size of the list.
  TesselChat::Modules::Friends::UserList list(9);
  friends.OnFriendsUpdate(list);
  // The list went out before this manager exists, so a progress of 9 below means that a handler
  // which subscribes late still gets the latest list.
  world.Create("challenges").Add<Drav::Quests::Common::CommonQuestManager>();
  const std::string bus = town.Level->VehicleContainer->GetVehicleIdByType(Vehicles::vehicle_bus);
  Play(0.1f);
  CHECK(QuestData(BusQuestData).Progress() == 9);
  CHECK_FALSE(PlayerData::IsPurchasedVehicle(bus));
  list.emplace_back();
  friends.OnFriendsUpdate(list);
  Play(0.1f);
  CHECK(PlayerData::IsPurchasedVehicle(bus));
}

TEST_CASE("challenges in the town") {
  Town town;
  auto owns = [&](Vehicles car) {
    return PlayerData::IsPurchasedVehicle(town.Level->VehicleContainer->GetVehicleIdByType(car));
  };

  SUBCASE("the tenth race gives the car, and further ones don't count") {
    for (int race = 1; race <= 12; ++race) {
      Events::GameplayEvents::InvokeOnDragRaceStarted();
      Play(0.1f);
      // Compared in every round, so the test fails for a car given too early as well as for one
      // still missing from the tenth race on.
      CHECK(owns(Vehicles::vehicle_formula1) == (race >= 10));
    }
    // Twelve races were started, but the saved count stops at the target.
    CHECK(GameData::Current().GetInt("quest_id_28", 0) == 10);
    CHECK(UniversalReward::IsActive());
  }
  SUBCASE("finished jobs count and given-up ones don't; the car is given once") {
    auto& jobs = *EntryPoint::Get<MapQuestController>();
    // One short of the target, so a single job decides: the round with false must leave the car
    // locked, and the one with true must give it.
    QuestData(GazelleQuestData).SetProgress(GazelleQuestData.Target - 1);
    for (bool finished : {false, true}) {
      jobs.OnEndQuestSuccess(finished);
      Play(0.1f);
      CHECK(owns(Vehicles::vehicle_gazelle) == finished);
    }
    // The target is already reached when the manager starts again, so a second reward in the queue
    // would mean that the car was given twice.
    EntryPoint::Get<GameplayQuestManager>()->Initialize();  // as in the next level
    Play(0.1f);
    CHECK(UniversalReward::Waiting() == 1);
  }
  SUBCASE("a ram counts when it meets another car") {
    QuestData(ChernobogQuestData).SetProgress(ChernobogQuestData.Target - 1);
    auto& rams = town.Level->GetOrAddCollisionTracker().OnCollisionInitiated;
    auto& own = town.Level->SelectedVehicle->Object();
    auto& other = world.Instantiate(*engine::content.FindTemplate("vehicles/pip"), {300, 1, 570}, {});
    // The order matters: the trigger of a part and the player's own car come first and must leave
    // the count one short, so that only the other car can fill it.
    for (auto* hit : {&world.FindFirst<RumpBuggyQuest>()->CreatedTriggers().at(0)->Object(), &own, &other}) {
      rams(hit->GetInChildren<engine::Collider>());
      Play(0.1f);
      CHECK(owns(Vehicles::vehicle_chernobog) == (hit == &other));
    }
  }
  SUBCASE("each part is found once by driving to it, and the last one gives the car") {
    auto& quest = *world.FindFirst<RumpBuggyQuest>();
    REQUIRE(quest.CreatedTriggers().size() == 10);
    for (int found = 1; found <= 10; ++found) {
      CAPTURE(found);
      CHECK_FALSE(owns(Vehicles::vehicle_rump_buggy));
      // A found part leaves the list, so the first entry is a new one in each round. The 0.6 s
      // that follow also cover the 0.35 s in which the found one shrinks.
      town.Level->VehicleMoveTo(quest.CreatedTriggers().at(0)->Object().Position() + engine::Vec3{0, 0.4f, 0}, {});
      Play(0.6f);
      REQUIRE(RumpBuggyQuestData::Progress() == found);
    }
    CHECK(owns(Vehicles::vehicle_rump_buggy));
    CHECK(world.FindFirst<QuestController>()->FindSingleQuestInstance("feat_parts_2")->IsCompleted());
  }
  SUBCASE("the banner goes by itself, and the notice tells once that it was closed") {
    auto& panel = Drav::UI::Panels::Open<Ui::QuestPanel>();
    // The checks expect a banner to be open 1 s after its opening and gone after 2 s. If the
    // second opening didn't restart the time, the check in the second round, 2 s after the first
    // opening, would find it closed.
    for (int i = 0; i < 2; ++i) {  // the second one starts its time anew
      panel.MiniPanel->OpenWith("Parts", "3 / 10", 0.3f, 1);
      Play(1);
      CHECK(panel.MiniPanel->IsOpen());
    }
    Play(1);
    CHECK_FALSE(panel.MiniPanel->IsOpen());

    int closed = 0;
    panel.CompletedPanel->Open("Done", "It waits in the garage", [&] { ++closed; });
    Play(0.1f);
    panel.CompletedPanel->Object().GetInChildren<engine::ui::Button>()->Press();
    CHECK(closed == 1);
    // The button has already reported the closing, so closing the whole panel must not report it
    // again.
    panel.Close();
    CHECK(closed == 1);
  }
}

}  // namespace Drav::Gameplay::Quests
