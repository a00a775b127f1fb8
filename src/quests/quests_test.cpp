#include <doctest/doctest.h>

#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "economy/universal_reward.h"
#include "foundation/clock.h"
#include "quests/quest_view.h"
#include "quests/temporary_quests.h"

using namespace Kelto::QuestSystem;
using Type = QuestMessageType;
using engine::content;
using engine::world;

namespace {

struct QuestStage {
  std::shared_ptr<Drav::Data::MemorySaveProvider> Save = std::make_shared<Drav::Data::MemorySaveProvider>();
  QuestController* Quests = nullptr;
  std::string Told;

  explicit QuestStage(const std::string& assets) {
    Drav::GameData::UseForTests(Save);
    content.AddFile("quests",
                    "{ \"all goals\": { \"ListSingleQuestConfigs\": null }, \"all quests\": "
                    "{ \"ListMultiQuestConfigs\": null }, " +
                        assets + " }");
    Start();
    for (const engine::Problem& problem : content.Problems()) FAIL(problem.Text());
  }
  ~QuestStage() {
    world.Quit();
    content.Clear();
    Drav::GameData::UseForTests(nullptr);
  }
  void Start() {  // starts the quests as a new scene does
    content.AddFile("scene", R"({ "managers": { "object": null, "QuestController":
      { "allSingleQuestConfigs": "all goals", "allMultiQuestConfigs": "all quests" } } })");
    engine::SceneObject* object = content.New("managers");
    REQUIRE(object);
    Quests = object->Get<QuestController>();
    Quests->Initialize();
  }
  void Restart() {
    world.ClearScene();
    world.Frame(0.02);
    Start();
  }
  QuestInstance* Take(const char* address) {
    auto* config = content.Find<QuestConfig>(address);
    REQUIRE(config);
    Quests->CreateQuest(config, "test", true);
    return Quests->FindAnyQuestInstance(config);
  }
  void Send(Type type, int value) { Quests->SendMessage(QuestMessage(type, value)); }
};

}  // namespace

TEST_CASE("rules accept messages by type, and parameters by their place") {
  using P = QuestMessageParameterType;
  QuestStage stage(R"(
    "with": { "SingleQuestConfig": null, "uniqueID": "with", "messageRule": { "receivingType": "PropKnockdown", "parametersType": "Required",
      "optionalParameters": [ { "type": "PropType", "ruleType": "Excludes", "valueType": "String", "stringValue": "Urn" },
                              { "type": "TournamentPosition", "ruleType": "Has", "intComparisonType": "LessOrEqual", "intValue": 3 } ] } },
    "any": { "SingleQuestConfig": null, "uniqueID": "any", "messageRule": { "receivingType": "PropKnockdown", "parametersType": "Optional" } },
    "none": { "SingleQuestConfig": null, "uniqueID": "none", "messageRule": { "receivingType": "PropKnockdown" } })");
  auto accepts = [](const char* quest, std::vector<QuestMessageParameter> parameters) {
    return content.Find<SingleQuestConfig>(quest)->IsMessageValid(QuestMessage(Type::PropKnockdown, 1, parameters));
  };
  CHECK(accepts("with", {{P::PropType, "Cone"}, {P::TournamentPosition, 3}}));
  CHECK(!accepts("with", {{P::PropType, "Urn"}, {P::TournamentPosition, 3}}));
  CHECK(!accepts("with", {{P::PropType, "Cone"}, {P::TournamentPosition, 4}}));
  CHECK(!accepts("with", {{P::PropType, 7}, {P::TournamentPosition, 3}}));  // a value of another kind never matches
  CHECK(!accepts("with", {{P::TournamentPosition, 3}, {P::PropType, "Cone"}}));
  CHECK(!accepts("with", {{P::PropType, "Cone"}}));
  CHECK(accepts("any", {{P::IsDead, true}}));
  CHECK(accepts("none", {}));
  CHECK(!accepts("none", {{P::IsDead, true}}));
  CHECK(!content.Find<SingleQuestConfig>("any")->IsMessageValid(QuestMessage(Type::Drift, 1)));
}

TEST_CASE("goals count up to their target and survive a restart, except for momentary values") {
  QuestStage stage(R"(
    "sum": { "SingleQuestConfig": null, "uniqueID": "sum", "messageRule": { "receivingType": "Distance" }, "targetType": "ValueAccumulated", "targetValue": 10 },
    "now": { "SingleQuestConfig": null, "uniqueID": "now", "messageRule": { "receivingType": "Distance" }, "targetType": "ValueUpdated", "targetValue": 9 },
    "top": { "SingleQuestConfig": null, "uniqueID": "top", "messageRule": { "receivingType": "Distance" }, "targetType": "ValueMaximized", "targetValue": 9 })");
  auto values = [&] {
    std::string text;
    for (const char* id : {"sum", "now", "top"}) {
      SingleQuestInstance* quest = stage.Quests->FindSingleQuestInstance(std::string(id));
      text += fmt::format("{}{} ", quest->CurrentValue(), quest->IsCompleted() ? "!" : "");
    }
    return text;
  };
  for (const char* id : {"sum", "now", "top"}) stage.Take(id);
  stage.Send(Type::Drift, 100);
  CHECK(values() == "0 0 0 ");
  stage.Send(Type::Distance, 4);
  stage.Send(Type::Distance, 3);
  CHECK(values() == "7 3 4 ");
  auto isSaved = [&] { return stage.Save->GetString(QuestController::SAVE_KEY, "").find('7') != std::string::npos; };
  CHECK(!isSaved());  // otherwise each metre would write the whole save
  SUBCASE("") {
    Drav::GameData::OnFlush();
    CHECK(isSaved());
  }
  stage.Restart();
  CHECK(values() == "7 0 4 ");
  stage.Send(Type::Distance, INT32_MAX);
  CHECK(values() == "10! 9! 9! ");
  stage.Restart();
  CHECK(values() == "10! 9! 9! ");
  CHECK(stage.Quests->UsedMessageTypes().empty());
}

TEST_CASE("when a target was lowered to the player's count, the next message finishes the quest") {
  auto top = [](int target) {
    return fmt::format(R"("top": {{ "SingleQuestConfig": null, "uniqueID": "top",
      "messageRule": {{ "receivingType": "OwnsVehiclesTotal" }}, "targetType": "ValueMaximized", "targetValue": {} }})",
                       target);
  };
  std::string save;
  {
    QuestStage before(top(5));
    before.Take("top");
    before.Send(Type::OwnsVehiclesTotal, 4);
    before.Quests->SaveData();
    save = before.Save->GetString(QuestController::SAVE_KEY, "");
  }
  QuestStage stage(top(4));
  stage.Save->SetString(QuestController::SAVE_KEY, save);
  stage.Restart();
  bool isTold = false;
  stage.Quests->OnQuestUpdateStatus.Add([&](QuestInstance& quest) { isTold = quest.IsCompleted(); });
  stage.Send(Type::OwnsVehiclesTotal, 4);
  CHECK(isTold);
}

TEST_CASE("quests inside another follow each other, at most one step for each message") {
  QuestStage stage(R"(
    "a": { "SingleQuestConfig": null, "uniqueID": "a", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1 },
    "b": { "SingleQuestConfig": null, "uniqueID": "b", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1, "hasReward": true, "valueReward": 70 },
    "c": { "SingleQuestConfig": null, "uniqueID": "c", "messageRule": { "receivingType": "RepairCar" }, "targetType": "ValueAccumulated", "targetValue": 1 },
    "chain": { "MultiQuestConfig": null, "uniqueID": "chain", "isSequential": true, "quests": ["a", "b", "c"], "hasReward": true, "rewardType": "Hard", "valueReward": 5, "autoClaimReward": true })");
  QuestInstance* chain = stage.Take("chain");
  CHECK(stage.Quests->CreateQuest(content.Find<SingleQuestConfig>("a"), "test", true) == nullptr);  // part of "chain"
  CHECK(stage.Quests->UsedMessageTypes() == std::set{Type::Drift});
  stage.Send(Type::RepairCar, 1);
  stage.Send(Type::Drift, 5);
  CHECK(chain->ProgressCurrentValue() == "1");
  stage.Restart();
  chain = stage.Quests->FindMultiQuestInstance(std::string("chain"));
  REQUIRE(chain);
  stage.Send(Type::Drift, 5);
  CHECK(stage.Quests->UsedMessageTypes() == std::set{Type::RepairCar});

  // The reward of a single step waits for the player. The reward of the whole chain is paid automatically, together
  // with all others.
  QuestInstance* b = stage.Quests->FindAnyQuestInstance(std::string("b"));
  CHECK(b->Status() == QuestStatus::CompletedWaitingReward);
  int money = Drav::PlayerData::Money().Get(), crystals = Drav::PlayerData::Crystals().Get();
  stage.Send(Type::RepairCar, 1);
  CHECK(chain->Status() == QuestStatus::Completed);
  CHECK(b->Status() == QuestStatus::Completed);
  CHECK(!stage.Quests->TryClaimReward(chain, true));
  world.Frame(0.02);
  world.Frame(0.02);
  CHECK(Drav::PlayerData::Money().Get() == money + 70);
  CHECK(Drav::PlayerData::Crystals().Get() == crystals + 5);
}

namespace {
struct ShownReward : engine::Component, ICompletionPanel {
  CLASS(ShownReward, engine::Component)
 public:
  bool Shown = true;
  bool IsShown() const override { return Shown; }
};
DESCRIBE(ShownReward) {}
}  // namespace

TEST_CASE("a claimed reward is paid once: at once, when its panel closes, or at the next start") {
  QuestStage stage(R"(
    "job": { "SingleQuestConfig": null, "uniqueID": "job", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1, "hasReward": true, "valueReward": 100 },
    "task": { "SingleQuestConfig": null, "uniqueID": "task", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1, "hasReward": true, "valueReward": 20 },
    "tip": { "SingleQuestConfig": null, "uniqueID": "tip", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1, "hasReward": true, "valueReward": 3 })");
  auto& panel = world.Create("panel").Add<ShownReward>();
  QuestInstance *job = stage.Take("job"), *task = stage.Take("task"), *tip = stage.Take("tip");
  stage.Send(Type::Drift, 1);
  auto earned = [before = Drav::PlayerData::Money().Get()] {
    for (int i = 0; i < 5; ++i) world.Frame(0.02);
    return Drav::PlayerData::Money().Get() - before;
  };
  CHECK(stage.Quests->TryClaimReward(job, false));
  CHECK(earned() == 0);
  panel.Shown = false;
  CHECK(earned() == 100);
  CHECK(stage.Quests->TryClaimReward(task, false));  // claimed on the phone
  CHECK(earned() == 120);

  panel.Shown = true;
  CHECK(stage.Quests->TryClaimReward(tip, false));
  CHECK(earned() == 120);
  world.Destroy(&panel.Object());
  for (int start = 0; start < 2; ++start) {
    stage.Restart();
    CHECK(earned() == 123);
  }
  CHECK(!stage.Quests->CanClaimReward(content.Find<QuestConfig>("tip")));
}

TEST_CASE("a job that ends with its last step is claimed and removed before listeners hear of its end") {
  QuestStage stage(
      R"("job": { "SingleQuestConfig": null, "uniqueID": "job", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1, "hasReward": true, "valueReward": 100 })");
  stage.Take("job")->EndsWhenCompleted = true;
  stage.Quests->OnRemoveQuest.Add([&](QuestInstance& quest) {
    CHECK(quest.IsRewardClaimed());
    CHECK(!stage.Quests->FindSingleQuestInstance(std::string("job")));
    stage.Told += "ended";
  });
  stage.Send(Type::Drift, 1);
  CHECK(stage.Told == "ended");
}

TEST_CASE("money that finishes a quest isn't in the file before its payment is noted") {
  struct Disk : Drav::Data::MemorySaveProvider {
    std::map<std::string, std::string> Written;
    void ForceSave() override { Written = Values; }
  };
  QuestStage stage(
      R"("rich": { "SingleQuestConfig": null, "uniqueID": "rich", "messageRule": { "receivingType": "EarnedSoft" }, "targetType": "ValueAccumulated", "targetValue": 1 })");
  const auto disk = std::make_shared<Disk>();
  Drav::GameData::UseForTests(disk);
  stage.Restart();
  stage.Take("rich");
  engine::Connections listening;
  listening += Drav::PlayerData::Money().OnEarn.Add([&](int amount) { stage.Send(Type::EarnedSoft, amount); });
  Drav::PlayerData::Money().Add(100, true);
  REQUIRE(stage.Quests->FindSingleQuestInstance(std::string("rich"))->IsCompleted());
  CHECK(disk->Written.empty());
}

TEST_CASE("handlers may remove and add quests while a message goes round") {
  std::string assets;
  for (int i = 0; i < 6; ++i)
    assets += fmt::format(
        "\"q{0}\": {{ \"SingleQuestConfig\": null, \"uniqueID\": \"q{0}\", \"messageRule\": {{ "
        "\"receivingType\": \"Drift\" }}, \"targetType\": \"ValueAccumulated\", \"targetValue\": 2 }}, ",
        i);
  QuestStage stage(assets + "\"end\": { \"ListSingleQuestConfigs\": null }");
  for (const char* id : {"q0", "q1", "q2", "q3"}) stage.Take(id);
  auto config = [](const char* id) { return content.Find<SingleQuestConfig>(id); };
  stage.Quests->OnQuestUpdateValue.Add([&](QuestInstance& quest) {
    stage.Told += quest.UniqueID() + " ";
    if (quest.UniqueID() != "q1") return;
    stage.Quests->RemoveSingleQuest(config("q0"), false);
    stage.Quests->RemoveSingleQuest(config("q1"), false);
    stage.Quests->RemoveSingleQuest(config("q2"), false);
    stage.Quests->CreateQuest(config("q4"), "test", false);
  });
  stage.Send(Type::Drift, 1);
  CHECK(stage.Told == "q0 q1 q3 q4 ");
}

TEST_CASE("damaged and outdated saves lose only the broken quests") {
  QuestStage stage(
      R"("one": { "SingleQuestConfig": null, "uniqueID": "one", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 9 })");
  stage.Save->SetString(
      "QUESTS_SAVES",
      R"({"sQ":[{"id":"gone","st":2},{"id":"one","sc":"test","st":2,"cV":4}],"mQ":[{"id":"old","st":2}]})");
  stage.Restart();
  REQUIRE(stage.Quests->FindSingleQuestInstance(std::string("one")));
  CHECK(stage.Quests->FindSingleQuestInstance(std::string("one"))->CurrentValue() == 4);
  CHECK(stage.Quests->FindAllQuestsBySource("test").size() == 1);
  CHECK(stage.Save->GetString("QUESTS_SAVES", "") == R"({"sQ":[{"id":"one","sc":"test","st":2,"cV":4}]})");
  stage.Save->SetString("QUESTS_SAVES", "{\"sQ\":[{\"id\"");
  stage.Restart();
  CHECK(stage.Quests->UsedMessageTypes().empty());
  CHECK(stage.Save->GetString("QUESTS_SAVES_damaged", "") == "{\"sQ\":[{\"id\"");
}

TEST_CASE("a running chain gets no new steps, and keeps the others when a step no longer exists") {
  QuestStage stage(R"(
    "a": { "SingleQuestConfig": null, "uniqueID": "a", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 1 },
    "new": { "SingleQuestConfig": null, "uniqueID": "new", "messageRule": { "receivingType": "RepairCar" }, "targetType": "ValueAccumulated", "targetValue": 1 },
    "b": { "SingleQuestConfig": null, "uniqueID": "b", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 9 },
    "chain": { "MultiQuestConfig": null, "uniqueID": "chain", "isSequential": true, "quests": ["a", "new", "b"], "hasReward": true, "valueReward": 5 })");
  const std::string gone = R"({"id":"gone","st":2,"cV":3})";
  MultiQuestInstance* chain = nullptr;
  auto load = [&](const std::string& state, const std::string& b) {
    stage.Save->SetString(QuestController::SAVE_KEY, R"({"mQ":[{"id":"chain","sc":"test",)" + state + R"(,"sQ":[)" +
                                                         gone + b + R"(,{"id":"a","st":8}]}]})");
    stage.Restart();
    chain = stage.Quests->FindMultiQuestInstance("chain");
    REQUIRE(chain);
    // The save keeps the step for older versions of the game, which still have it.
    CHECK(stage.Save->GetString(QuestController::SAVE_KEY, "").find(gone) != std::string::npos);
  };

  load(R"("st":2)", R"(,{"id":"b","st":2,"cV":4})");  // the player was at this step
  REQUIRE(chain->CurrentGoalInstance());
  CHECK(chain->CurrentGoalInstance()->UniqueID() == "b");
  CHECK(chain->CurrentGoalInstance()->CurrentValue() == 4);
  stage.Send(Type::Drift, 5);
  CHECK(chain->CanClaimReward());

  load(R"("st":8,"rC":true)", R"(,{"id":"b","st":8,"cV":9})");  // a paid quest stays paid
  CHECK(chain->Status() == QuestStatus::Completed);
  load(R"("st":2)", "");  // the only open step no longer exists
  CHECK(chain->CanClaimReward());
}

TEST_CASE("sets of quests renew when their period ends") {
  auto clock = Drav::ServerClock::Timestamp;
  int64_t now = 1767225600 + 3600;  // one o'clock in the morning
  Drav::ServerClock::Timestamp = [&] { return now; };
  {
    QuestStage stage(R"(
      "drive": { "SingleQuestConfig": null, "uniqueID": "drive", "messageRule": { "receivingType": "Distance" }, "targetType": "ValueAccumulated", "targetValue": 100, "hasReward": true, "valueReward": 70 },
      "meet": { "SingleQuestConfig": null, "uniqueID": "meet", "messageRule": { "receivingType": "Drift" }, "targetType": "ValueAccumulated", "targetValue": 9 },
      "tale": { "MultiQuestConfig": null, "uniqueID": "tale", "quests": ["meet"] },
      "story": { "TemporaryQuestsConfig": null, "uniqueID": "story", "multiQuest": "tale", "autoTimeInterval": { "atDate": { "year": 2020 }, "intervalMonths": 1200 } },
      "today": { "MultiQuestConfig": null, "uniqueID": "today", "quests": ["drive"] },
      "daily": { "TemporaryQuestsConfig": null, "uniqueID": "daily", "multiQuest": "today", "autoTimeInterval": { "atDate": { "year": 2025 }, "intervalDays": 1 } },
      "sets": { "ListTemporaryQuestsConfigs": null },
      "temporary": { "object": null, "TemporaryQuestController": { "allTemporaryQuestsConfings": "sets" } })");
    auto begin = [] {
      auto* sets = content.New<TemporaryQuestController>("temporary");
      sets->Initialize();
      for (int i = 0; i < 20; ++i) world.Frame(0.02);
      return sets;
    };
    auto* sets = begin();
    auto value = [&](const char* id = "drive") {
      auto* quest = dynamic_cast<SingleQuestInstance*>(stage.Quests->FindAnyQuestInstance(std::string(id)));
      return quest ? quest->CurrentValue() : -1;
    };
    CHECK(sets->GetQuestRemainedTime("daily") == 23 * 3600);
    stage.Send(Type::Distance, 40);
    now += 3600;
    stage.Restart();
    sets = begin();
    CHECK(value() == 40);
    CHECK(sets->GetQuestRemainedTime("daily") == 22 * 3600);
    now += 22 * 3600;
    stage.Restart();
    sets = begin();
    CHECK(value() == 0);
    CHECK(sets->GetQuestRemainedTime("daily") == 24 * 3600);

    // The reward of a goal that the player reached just before midnight still waits for him.
    stage.Send(Type::Distance, 100);
    now += 24 * 3600;
    stage.Restart();
    sets = begin();
    CHECK(value() == 0);
    CHECK(Drav::UniversalReward::Waiting() == 1);

    // The clock was three days ahead and is set right. The day begins again, and the story goes on.
    stage.Send(Type::Drift, 4);
    stage.Send(Type::Distance, 40);
    now -= 3 * 24 * 3600;
    stage.Restart();
    sets = begin();
    CHECK(value() == 0);
    CHECK(value("meet") == 4);

    // Impossible times, such as milliseconds instead of seconds.
    for (int64_t impossible : {now * 1000, INT64_MAX}) {
      stage.Save->SetString("TEMPORARY_QUESTS_SAVES",
                            fmt::format(R"({{"ds":[{{"id":"daily","cT":{}}}]}})", impossible));
      stage.Restart();
      CHECK(begin()->GetQuestRemainedTime("daily") == 24 * 3600);
    }
  }
  Drav::ServerClock::Timestamp = clock;
}
