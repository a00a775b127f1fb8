// The story as a player drives through it.
#include "level/quests/map_quests.h"
#include "level/quests/street_race.h"
#include "level/ui/testing.h"

namespace {

using namespace Kelto::QuestSystem;
using Drav::Play;
using engine::Vec3;

QuestController& Quests() { return *Drav::EntryPoint::Get<QuestController>(); }
SingleQuestInstance& Step(const char* id) {
  auto* step = dynamic_cast<SingleQuestInstance*>(Quests().FindAnyQuestInstance(std::string(id)));
  REQUIRE(step);
  return *step;
}

}  // namespace

TEST_CASE("jobs that were done before count for the story, and what the race needs counts side by side") {
  Drav::Town town;
  for (int job = 0; job < 7; ++job) Quests().SendMessage({QuestMessageType::MapQuestCompleted, 1});
  Drav::Town::TellStoryThrough("story_car");
  CHECK(Step("story_known").IsCompleted());
  CHECK(Step("story_wheel").Status() == QuestStatus::Active);

  Drav::Town::TellStoryThrough("story_posters");
  Quests().SendMessage({QuestMessageType::Distance, 3000});
  Quests().SendMessage({QuestMessageType::EarnedSoft, 500});
  CHECK(Step("story_fund").CurrentValue() == 500);
  CHECK(Step("story_miles").CurrentValue() == 3000);
  CHECK(Step("story_five").Status() == QuestStatus::Inactive);
  Quests().SendMessage({QuestMessageType::EarnedSoft, 60000});
  Quests().SendMessage({QuestMessageType::DriftTotal, 1300});
  CHECK(Step("story_five").Status() == QuestStatus::Inactive);
  Quests().SendMessage({QuestMessageType::Distance, 37000});
  CHECK(Step("story_five").Status() == QuestStatus::Active);
}

TEST_CASE("somebody speaks at each stop of an episode, and when it is over") {
  Drav::Town town;
  for (const char* id : {"key", "wheel", "bell", "posters", "run"}) {
    CAPTURE(id);
    auto& job = *Drav::EntryPoint::Get<MapQuestController>()->FindConfig(id);
    CHECK(job.Farewell());
    const auto& stops = job.MultiQuest()->Quests();
    for (const auto& stop : stops) {
      const bool isLast = stop == stops.back() && job.MultiQuest()->IsSequential();
      CHECK(stop->Comment().empty() == isLast);  // the last one's words are the farewell
      CHECK(stop->Speaker().empty() == isLast);
    }
  }
}

TEST_CASE("in the Lantern Run others drive the whole way, and the best time is kept") {
  Drav::Town town;
  Drav::Town::TellStoryThrough("story_five");
  auto& jobs = *Drav::EntryPoint::Get<MapQuestController>();
  MapQuestConfig& run = *jobs.FindConfig("run");
  town.Level->VehicleMoveTo({335, 0.5f, 755}, engine::Quat::Euler(0, 270, 0));
  Play(3);
  auto& race = *engine::world.FindFirst<StreetRace>();
  for (const auto& racer : race.Racers()) CHECK(racer.Car->Car());
  REQUIRE(jobs.TryStartQuest(&run));
  Play(10);
  for (const auto& racer : race.Racers()) CHECK(racer.Way == 0);  // they wait for the word
  jobs.OnAnswer("Go");
  float first = 0, last = 0;
  for (int second = 1; second < 600 && last == 0; ++second) {
    Play(1);
    const auto there = std::ranges::count_if(race.Racers(), &StreetRace::Racer::IsThere);
    if (there > 0 && first == 0) first = float(second);
    if (there == 3) last = float(second);
  }
  MESSAGE("the first was back after ", first, " s, the last after ", last);
  CHECK(first > 180);
  CHECK(last < 480);
  for (const auto& stop : run.MultiQuest()->Quests()) {
    QuestMessage done = stop->GetMessageForComplete();
    done.intValue = stop->TargetValue();
    if (done.type == QuestMessageType::MaxSpeed)
      done.parameters = {{QuestMessageParameterType::Region, "region_quays"}};
    Quests().SendMessage(done);
  }
  CHECK(!jobs.CurrentStartedQuest());
  CHECK(Drav::PlayerData::GetBestTime("_run", 0) == doctest::Approx(last * 1000).epsilon(0.02));
  jobs.RemoveQuestCooldown(&run);
  CHECK(jobs.CanStartQuest(&run));  // again, without other jobs between
}
