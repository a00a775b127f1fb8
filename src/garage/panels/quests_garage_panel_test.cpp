// Tasks and achievements as the player takes their rewards in the garage.
#include <doctest/doctest.h>

#include "foundation/clock.h"
#include "garage/panels/quests_garage_panel.h"
#include "garage/testing.h"
#include "quests/achievements/achievements_panel.h"

namespace Drav::Garage::UI {

using engine::world;
using engine::ui::Button;
using Kelto::QuestSystem::QuestViewUI;

// A null result is how the tests tell that a row offers no reward to take.
static Button* ClaimButton(const QuestViewUI& row) { return row.Object().GetInChildren<Button>(false); }

// doctest runs this body from the top for each subcase, so the time, the stage and the references
// below are new in each of them.
TEST_CASE("quests in the garage") {
  int64_t now = 1'800'000'000;
  // The lambda refers to now, so adding to that variable moves the server's time. The old function
  // is kept, to be put back at the end.
  auto clock = std::exchange(ServerClock::Timestamp, [&] { return now; });
  GarageStage stage;
  stage.Wait(1);
  auto& garage = stage.Garage();
  auto& quests = *world.FindFirst<QuestController>();
  auto& panel = *world.FindFirst<QuestsGaragePanel>();

  SUBCASE("the set in which a reward waits is shown, and renews without taking away what he has earned") {
    // Sent before the list is opened, so that the reward already waits when the tab is chosen.
    quests.SendMessage({QuestMessageType::PropKnockdown, 25});
    garage.Click(ButtonKey::Quests);
    stage.Wait(0.5f);
    CHECK(panel.CurrentTemporaryQuestsConfig()->UniqueID() == "daily");
    QuestViewUI& first = *panel.CreatedViewsUI().at(0);
    CHECK(first.CurrentConfig()->UniqueID() == "daily_props");
    stage.Look("quests");
    stage.Click(*ClaimButton(first));
    stage.Wait(0.2f);
    CHECK(PlayerData::Money().Get() == 20500);
    CHECK_FALSE(ClaimButton(first));

    quests.SendMessage({QuestMessageType::Distance, 6000});  // he doesn't collect this one
    // A day in seconds. The renewal is then asked for directly instead of being waited for.
    now += 86400;
    auto& sets = *world.FindFirst<Kelto::QuestSystem::TemporaryQuestController>();
    sets.TryCreateTemporaryQuests();
    stage.Wait(0.5f);
    auto views = panel.Object().GetAllInChildren<QuestViewUI>(false);
    REQUIRE(views.size() == 5);
    // The inner parentheses are needed because doctest can't take apart an expression with && in
    // it.
    for (auto* view : views) CHECK((view->CurrentConfig() && ClaimButton(*view)));  // also that of the whole set
    // Renewing pays nothing by itself: the balance stays at 20500 until TakeCurrent, which adds
    // 700 and makes it 21200.
    CHECK(PlayerData::Money().Get() == 20500);
    UniversalReward::TakeCurrent();
    CHECK(PlayerData::Money().Get() == 21200);
  }

  // A card for each step, and one for the whole.
  auto cardsOfStory = [] {
    // Counted from the story itself, so a story with more steps needs no new number here.
    auto* story = world.FindFirst<Kelto::QuestSystem::QuestController>()->FindMultiQuestInstance(std::string("story"));
    return story->SingleQuests().size() + 1;
  };
  SUBCASE("the story lists its steps, first what was told, then what to do now") {
    quests.SendMessage({QuestMessageType::MapQuestCompleted, 1});
    garage.Click(ButtonKey::Quests);
    stage.Wait(0.5f);
    // Asks the panel again at each call, so that a check made after a message sees the rows of
    // that moment.
    auto listed = [&] { return panel.Object().GetAllInChildren<QuestViewUI>(false); };
    auto says = [&](size_t row, const std::string& text) {
      auto texts = listed()[row]->Object().GetAllInChildren<engine::ui::Text>(false);
      return std::ranges::any_of(texts, [&](auto* shown) { return shown->Shown() == text; });
    };
    REQUIRE(listed().size() == cardsOfStory());
    CHECK(says(0, quests.FindQuestConfig("story_job")->Farewell()->StartPhrase()->Transcript()));
    CHECK(says(1, engine::Translate("story_second_target")));
    quests.SendMessage({QuestMessageType::MapQuestCompleted, 1});
    for (auto type : {QuestMessageType::UpgradeVehicleAnyStats, QuestMessageType::Drift, QuestMessageType::Refual})
      quests.SendMessage({type, 150, {{Kelto::QuestSystem::QuestMessageParameterType::FuelType, "Gasoline"}}});
    // The key is told by stringValue, which this constructor call doesn't set, so the message is
    // built first and sent after.
    QuestMessage key(QuestMessageType::MapQuestCompleted, 1);
    key.stringValue = "key";
    quests.SendMessage(key);
    stage.Wait(0.1f);
    std::string told;
    // Row 5 follows from one step for each message: two for rows 0 and 1, three for rows 2 to 4,
    // then the key. The texts are joined because the phrases may be spread over several of them.
    for (auto* text : listed()[5]->Object().GetAllInChildren<engine::ui::Text>(false)) told += text->Shown();
    for (const char* said : {"dialogue_key_1", "dialogue_key_go_back", "said_key_baker", "told_key_3"})
      CHECK_MESSAGE(told.find(engine::Translate(said)) != told.npos, said);
  }

  SUBCASE("an achievement pays once, and is still seen as taken after a restart") {
    auto badgeShows = [] {
      return world.FindFirst<NotificationChecker>()->Object().FindChild("questsNotification")->ActiveSelf();
    };
    // Without this first look, a badge that is always on would pass the check below.
    CHECK_FALSE(badgeShows());
    quests.SendMessage({QuestMessageType::UpgradeVehicleAnyStats, 1});
    CHECK(NotificationChecker::WaitingRewards() == 1);
    // There is no wait after the message, so the badge has to follow the event and not the
    // checker's fallback interval.
    CHECK(badgeShows());
    // The return type is written out because a lambda would otherwise return a copy. The garage is
    // taken from the stage again, since this also runs after the restart, when the earlier
    // reference is out of date.
    auto open = [&]() -> Kelto::AchievementsSystem::AchievementsControllerUI& {
      stage.Garage().AchievementsPanel->Open();
      stage.Wait(0.5f);
      return *world.FindFirst<Kelto::AchievementsSystem::AchievementsControllerUI>();
    };
    const auto& rows = open().Rows();
    auto twelveCars =
        std::ranges::find_if(rows, [](const auto& row) { return row->CurrentConfig()->UniqueID() == "feat_cars_2"; });
    REQUIRE(twelveCars != rows.end());
    // One of twelve is about 0.083, which a float can't hold exactly, hence Approx.
    CHECK((*twelveCars)->Object().GetInChildren<engine::ui::Progress>()->Value() == doctest::Approx(1 / 12.f));
    stage.Click(*ClaimButton(*rows.at(0)));
    stage.Wait(0.2f);
    CHECK(PlayerData::Money().Get() == 20800);
    CHECK(NotificationChecker::WaitingRewards() == 0);
    CHECK_FALSE(badgeShows());

    // Nothing found before this line may be used after it: the panels and rows belonged to the
    // scene that ends here.
    world.Quit();
    stage.Enter();
    auto& list = open();
    list.ShowFilter(AchievementFilter::Completed);
    stage.Wait(0.3f);
    stage.Picture("achievements-taken");
    REQUIRE(list.Rows().size() == 1);
    CHECK_FALSE(ClaimButton(*list.Rows()[0]));
    CHECK(list.Rows()[0]->Object().GetInChildren<engine::ui::Progress>()->Value() == 1);
  }

  SUBCASE("a list follows the quests of its source") {
    engine::content.AddFile("list", R"({ "list of a source": { "column": 0,
      "QuestViewUICreatorAutoBySource": { "defaultProtoform": "quests/ui/row", "source": "daily" } } })");
    auto& list = *engine::content.New("list of a source", &garage.Object())
                      ->Get<Kelto::QuestSystem::QuestViewUICreatorAutoBySource>();
    stage.Wait(0.3f);
    auto *daily = quests.FindQuestConfig("daily"), *weekly = quests.FindQuestConfig("weekly");
    CHECK(list.ExistCreatedQuestView(daily));
    engine::LogCapture log;
    // The quest is already in the list, so this second request must only be logged. The capture
    // has to exist before the call.
    list.ShowQuest(daily, false);
    CHECK(log.Contains("Quest (daily) has already been displayed!!!"));
    list.ChangeSource("weekly");
    // No frame passes between the change of source and the checks, so the list must be up to date
    // when the call returns.
    CHECK_FALSE(list.ExistCreatedQuestView(daily));
    CHECK(list.ExistCreatedQuestView(weekly));
    quests.RemoveAllQuestsBySource("weekly");
    CHECK_FALSE(list.ExistCreatedQuestView(weekly));
  }
  // The function installed above refers to a local variable, so it must not stay behind when this
  // body ends.
  ServerClock::Timestamp = clock;
}

}  // namespace Drav::Garage::UI
