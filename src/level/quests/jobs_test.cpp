#include <set>

#include "engine/physics/collider.h"
#include "level/interaction.h"
#include "level/missions/missions_manager.h"
#include "level/quests/inter_quest_panel.h"
#include "level/quests/map_quest_points.h"
#include "level/quests/map_quests.h"
#include "level/ui/testing.h"
#include "vehicle_sim/car_controller.h"

using namespace Kelto::QuestSystem;
using Drav::Play;
using Drav::PlayerData;

namespace {

struct Jobs : Drav::Town {
  MapQuestController& Offers = *engine::world.FindFirst<MapQuestController>();
  QuestController& Quests = *engine::world.FindFirst<QuestController>();
  MapQuestConfig& Pizza = *engine::content.Find<MapQuestConfig>("jobs/pizza");

  void DriveTo(engine::Vec3 place) {
    Level->VehicleMoveTo(place + engine::Vec3{0, 0.4f, 0}, {});
    Play(0.6f);
  }
  void TakePizza() {
    DriveTo({348, 0, 585});
    auto* prompt = Drav::EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
    REQUIRE(prompt->IsInteractionActive());
    prompt->Interact(true);
    Play(0.2f);
    REQUIRE(Offers.CurrentStartedQuest() == &Pizza);
  }
  std::string Goal() {
    QuestInstance* job = Quests.FindAnyQuestInstance(Pizza.MultiQuest());
    return job ? job->CurrentGoalInstance()->UniqueID() : "";
  }
};

}  // namespace

TEST_CASE("a job leads from place to place in its order, and pays once") {
  Jobs town;
  town.TakePizza();
  CHECK(town.Goal() == "pizza_theatre");
  town.DriveTo({350, 0, 300});  // the last place: not yet
  CHECK(town.Goal() == "pizza_theatre");
  town.DriveTo({206, 0, 500});
  CHECK(town.Goal() == "pizza_market");
  town.DriveTo({110, 0, 424});
  CHECK(town.Goal() == "pizza_station");

  int money = PlayerData::Money().Get();
  town.DriveTo({350, 0, 300});
  CHECK(!town.Offers.CurrentStartedQuest());
  auto* panel = engine::world.FindFirst<InterQuestPanel>();
  REQUIRE(panel->IsShown());
  panel->Close();
  Play(0.2f);
  CHECK(PlayerData::Money().Get() == money + town.Pizza.MultiQuest()->GetFinalReward());
  CHECK(town.Offers.HasQuestCooldown(&town.Pizza));
  CHECK(!town.Offers.TryStartQuest(&town.Pizza));
}

TEST_CASE("a job that is given up pays nothing and rests a while") {
  Jobs town;
  town.TakePizza();
  town.DriveTo({206, 0, 500});
  int money = PlayerData::Money().Get();
  REQUIRE(town.Offers.TryCancelCurrentQuest());
  Play(0.2f);
  CHECK(PlayerData::Money().Get() == money);
  CHECK(!town.Quests.FindAnyQuestInstance(town.Pizza.MultiQuest()));
  CHECK(!town.Offers.CanStartQuest(&town.Pizza));
}

TEST_CASE("each job of the town can be taken somewhere, and cars can stand at all its places") {
  Jobs town;
  std::set<std::string> starts, goals;
  auto addPlaces = [&](auto& point, const std::string& quest, std::set<std::string>& known) {
    CAPTURE(quest);
    CHECK(known.insert(quest).second);
    town.DriveTo(point.Object().Position());
    Play(1);
    const auto& car = *town.Level->SelectedVehicle;
    CHECK(Distance(car.Object().Position(), point.Object().Position()) < 3);
    CHECK(car.Object().Up().y > 0.9f);
  };
  for (auto* point : engine::world.FindAll<MapQuestEntryPoint>())
    addPlaces(*point, point->Config()->UniqueID(), starts);
  for (auto* point : engine::world.FindAll<MapQuestTriggerPoint>())
    addPlaces(*point, point->Quest()->UniqueID(), goals);
  engine::content.Find<ListMapQuestConfigs>("quests/all jobs")->ForEach([&](MapQuestConfig& job) {
    CAPTURE(job.UniqueID());
    CHECK(starts.contains(job.UniqueID()));
    CHECK(job.Dialogue());
    for (const auto& goal : job.MultiQuest()->Quests())
      if (goal->MessageRule().ReceivingType() == QuestMessageType::ReachedPoint)
        CHECK(goals.contains(goal->UniqueID()));
  });
}

TEST_CASE("daily missions change their kind, pay each time, and end when the day has paid enough") {
  Drav::Town town;
  auto* missions = Drav::EntryPoint::Get<Drav::Gameplay::Missions::MissionsManager>();
  REQUIRE(missions);
  REQUIRE(missions->CurrentHandler());
  int start = PlayerData::Money().Get(), paid = 0, count = 0;
  while (!missions->IsDailyTargetsReached && count < 1000) {
    std::string kind = missions->CurrentTypeMission;
    int reward = missions->GetReward(kind, missions->CurrentIndexLevel);
    missions->TestComplete();
    Play(0.1f);
    if (missions->AcriveButtonClaim) missions->HandelerTargetReached();
    paid += reward;
    ++count;
    CHECK(PlayerData::Money().Get() == start + paid);
    CHECK(missions->CurrentTypeMission != kind);
  }
  CHECK(count > 1);
  CHECK(paid >= missions->MaxDailyReward);
  CHECK(!missions->CurrentHandler());
  missions->TestComplete();
  CHECK(PlayerData::Money().Get() == start + paid);
}
