// Tournaments with a real leaderboard service and real requests. Pictures stay in build/pictures.
#include "app/testing.h"
#include "economy/universal_reward.h"
#include "engine/net/http_client.h"
#include "engine/net/http_server.h"
#include "engine/net/token.h"
#include "engine/platform/files.h"
#include "engine/render/renderer.h"
#include "engine/ui/testing.h"
#include "foundation/clock.h"
#include "garage/panels/tournaments_panel.h"
#include "platform/bridge/flag_service.h"
#include "quests/quest_controller.h"
#include "social/chat/chat_module.h"
#include "social/clans/nickname_manager.h"
#include "social/testing.h"

using namespace Kelto::TournamentsSystem;
using Drav::Chat::Testing::ChatWorld;
using Kelto::Leaderboard::LeaderboardApi;
using Kelto::Nickname::NicknameManager;

namespace {

// A chat world with a real leaderboard service and a controller in a scene. A test moves the date
// by assigning Now, and begins another scene with Enter, which saves the old controller's points
// and lets the new one load them. Prizes are paid while a controller initializes, so a test that
// expects a prize has to call Enter after the date has passed the end.
struct TournamentWorld : ChatWorld {
  // This is 02:40 UTC, so a weekly tournament that ends at the next Monday's midnight has 595200
  // seconds left.
  int64_t Now = 1'888'540'800;  // a Monday in the future, because the service forgets old tournaments
  TournamentsController* Controller = nullptr;

  TournamentWorld() {
    engine::ui::LoadInterfaceContent();
    std::string text, path = "content/tournaments/tournaments.json";
    engine::ReadFile(path, text);
    engine::content.AddFile(path, std::move(text));
    // The clock reads Now at each call, so a new date counts at once. The lambda holds this
    // object's address, which is why the destructor has to put the real clock back. It is set
    // before Enter, because the controller derives the end of each tournament from it.
    Drav::ServerClock::Timestamp = [this] { return Now; };
    Service(true);
    REQUIRE(Login());
    Enter();
  }
  ~TournamentWorld() {
    Drav::ServerClock::Timestamp = [] { return engine::DateTime::UtcNow().ToUnix(); };
    LeaderboardApi::UseForTests("");
  }
  // Chooses whether requests can succeed. Without answers they go to port 1, where no service of
  // this test listens, so they fail as they would if the service were down.
  void Service(bool answers) {
    LeaderboardApi::UseForTests(fmt::format("http://127.0.0.1:{}/rest/v1/public", answers ? Server->ServicePort() : 1));
  }
  void Enter(int64_t early = 0) {  // a new scene begins, and the game counts points at once
    engine::world.ClearScene();
    engine::world.Frame(0.02);
    engine::world.Create("quests").Add<Kelto::QuestSystem::QuestController>();
    Controller = engine::content.New("tournaments/manager")->Get<TournamentsController>();
    // These points come before the controller has loaded its save, so they wait in _earlyPoints.
    // The loop tells the two ways of counting apart: with 400, the total grows by 800, but the
    // best drift is 400. The default 0 adds nothing, because UpdateScore drops values that aren't
    // positive.
    for (int i = 0; i < 2; ++i) {
      Controller->IncreaseScore(TournamentType::TotalDriftScore, early);
      Controller->TrySetMaxScore(TournamentType::MaxDriftScore, early);
    }
    engine::world.Create("entry").Add<Drav::EntryPoint>();
    REQUIRE(StepUntil([&] { return Controller->IsInited(); }));
    Wait(1);
  }
  // Clears the scene first, so that the controller saves its points while the old login still
  // holds. Controller is not usable afterwards until the test calls Enter.
  void MoveTo(const char* folder) {  // another server, which keeps its data there
    const std::string login = Drav::Data::PlayerData::GetUserIdentifier();
    engine::world.ClearScene();
    const uint16_t port = Server->Port();
    StopServer();
    StartServer(port, folder);
    Service(true);
    // The login may be empty for a while between the two servers. The first wait sees the old one
    // go, and the second sees the new one come; either alone could end too early.
    REQUIRE(StepUntil([&] { return Drav::Data::PlayerData::GetUserIdentifier() != login; }));
    REQUIRE(StepUntil([] { return !Drav::Data::PlayerData::GetUserIdentifier().empty(); }));
  }
  // Lets frames run instead of sleeping, because the controller's work for each second and the
  // answers to its requests need them.
  void Wait(double seconds) {
    double end = engine::loop.Time.Unscaled + seconds;
    StepUntil([&] { return engine::loop.Time.Unscaled > end; });
  }
  // Sends a score as another player, straight to the service and past the controller. The type
  // must have a running tournament, because its end is part of the leaderboard's name. The userId
  // is the fingerprint of that player's login, formed as the controller forms the player's own.
  void OtherScores(TournamentType type, const char* name, int64_t points) {
    auto running = Controller->FindActiveClientTournamentData(type);
    AddOther();
    OtherSays(TesselChat::TypeMessage::UPDATE_USER_INFO, TesselChat::Content({{"userName", name}}));
    auto isAnswer = [](const TesselChat::Message& heard) { return heard.Type == TesselChat::TypeMessage::RESULT; };
    REQUIRE(StepUntil([&] { return std::ranges::any_of(Heard, isAnswer); }));
    const std::string login = Heard.front().Content["id"].AsString();
    const Kelto::Leaderboard::LeaderboardEntry score{
        .leaderboardName = TournamentsController::GetLeaderboardName(*running),
        .userName = name,
        .userId = engine::Fingerprint(login),
        .points = points};
    const std::string url = fmt::format("http://127.0.0.1:{}/rest/v1/public/leaderboard/save", Server->ServicePort());
    auto answer = Result(engine::Fetch({url, "POST", engine::Save(score), {{"Authorization", "Bearer " + login}}}));
    REQUIRE(answer.value().Status == 200);
    Wait(1);
  }
  // Gives an empty list both when the service fails and when nobody has a score, so a test that
  // must tell these apart has to ask LeaderboardApi itself.
  std::vector<Kelto::Leaderboard::LeaderboardEntry> Top(TournamentType type) {
    auto name = TournamentsController::GetLeaderboardName(*Controller->FindActiveClientTournamentData(type));
    auto entries = Result(LeaderboardApi::GetTopPlayers(name, 10));
    return entries && *entries ? **entries : std::vector<Kelto::Leaderboard::LeaderboardEntry>();
  }
};

}  // namespace

// The steps before the first SUBCASE run anew for each of the subcases, so each starts with 750
// drift points in second place behind 9000, and with a best drift of 300 in first place. These two
// places give the two prizes that many checks below count.
TEST_CASE("scores reach the leaderboard, and the player gets his prizes") {
  using enum TournamentType;
  TournamentWorld world;
  // This controller belongs to the first scene. After another Enter, use world.Controller instead.
  auto& tournaments = *world.Controller;
  REQUIRE(tournaments.ActiveTournaments().size() == 7);
  // A shared pointer, so its endTime can still be read after Enter has replaced the controller.
  auto drift = tournaments.FindActiveClientTournamentData(TotalDriftScore);
  CHECK(drift->endTime == 1'889'136'000);  // the next Monday
  CHECK(TournamentsController::GetLeaderboardName(*drift) == "TotalDriftScore_1889136000");

  // The first call sends 500 at once. The second raises the unsent score to 750 while that request
  // is under way, so SendScore sends once more when it returns. The negative value is ignored, and
  // so is the 200 below, which doesn't beat 300.
  tournaments.IncreaseScore(TotalDriftScore, 500);
  tournaments.IncreaseScore(TotalDriftScore, 250);
  tournaments.IncreaseScore(TotalDriftScore, -5);
  tournaments.TrySetMaxScore(MaxDriftScore, 300);
  tournaments.TrySetMaxScore(MaxDriftScore, 200);
  CHECK(tournaments.GetScore(TotalDriftScore) == 750);
  CHECK(tournaments.GetScore(MaxDriftScore) == 300);
  // A first entry may still show 500. The second that OtherScores waits gives the 750 time to
  // arrive.
  REQUIRE(world.StepUntil([&] { return !world.Top(TotalDriftScore).empty(); }));
  world.OtherScores(TotalDriftScore, "Ann & <b>Bob</b>", 9000);
  auto top = world.Top(TotalDriftScore);
  REQUIRE(top.size() == 2);
  CHECK(top[0].userName.starts_with("Player "));  // the service replaces a name that isn't the player's own
  CHECK(top[1].points == 750);
  CHECK(top[1].position == 2);
  CHECK(top[1].userId == tournaments.SelfPlayerID());
  CHECK(top[1].userId != Drav::Data::PlayerData::GetUserIdentifier());  // that identifier is his login

  SUBCASE("the next scene gets the points back") {
    world.Enter(400);
    CHECK(world.Controller->GetScore(MaxDriftScore) == 400);
    // The leaderboard's 750 and twice 400 early points.
    CHECK(world.Controller->GetScore(TotalDriftScore) == 1550);
    world.Controller->IncreaseScore(TotalDriftScore, 50);
    world.Wait(1);
    CHECK(world.Top(TotalDriftScore)[1].points == 1600);
  }
  SUBCASE("when the leaderboard fails, the player keeps his points, and it gets the new ones later") {
    engine::LogCapture failures;
    world.Service(false);
    // The score of 760 can't be sent and is saved as unsentScore. The next scenes can't read the
    // leaderboard, so they count from 0 and keep their points apart as newPoints: 20, then 40,
    // then 45 with the last call.
    tournaments.IncreaseScore(TotalDriftScore, 10);
    for (int scene = 0; scene < 2; ++scene) {
      world.Enter();
      world.Controller->IncreaseScore(TotalDriftScore, 20);
    }
    world.Service(true);
    world.Controller->IncreaseScore(TotalDriftScore, 5);
    // The controller tries again after RETRY_SECONDS. MergeWith then takes the larger of 750 and
    // 760 and adds the 45 new points, which gives 805.
    REQUIRE(world.StepUntil([&] { return world.Top(TotalDriftScore).at(1).points != 750; }));
    CHECK(world.Top(TotalDriftScore)[1].points == 805);
    world.Enter();
    CHECK(world.Controller->GetScore(TotalDriftScore) == 805);
  }
  SUBCASE("prizes wait until the leaderboard tells the place") {
    engine::LogCapture failures;
    world.Now = drift->endTime + 60;
    world.Service(false);
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 0);
    world.Service(true);
    // The second scene shows that a paid prize isn't given again.
    for (int scene = 0; scene < 2; ++scene) {
      world.Enter();
      CHECK(Drav::UniversalReward::Waiting() == 2);
    }
  }
  SUBCASE("points that arrive after the end count for the place") {
    engine::LogCapture failures;
    world.Service(false);
    // The 50 points are saved unsent. After the end, the controller sends them first and then asks
    // for the place again, so they win a third prize.
    tournaments.IncreaseScore(TotalDistanceDriven, 50);
    world.Now = drift->endTime + 60;
    world.Service(true);
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 3);
  }
  SUBCASE("the prize waits for points that the chat can't store yet, but not for ever") {
    engine::LogCapture failures;
    // Declared before the service, whose handler refers to it, so that it outlives the service.
    // While it is false, reading works but storing gets a 503.
    std::atomic<bool> stores = false;
    std::string fault;
    auto answer = [&](const engine::HttpHead& head, const std::string& body) {
      return head.Method == "GET" || stores ? world.Server->Serve(head, body) : engine::HttpReply{503, ""};
    };
    auto service = engine::HttpServer::Start(
        {.LoopbackOnly = true}, [](const engine::HttpHead&) { return std::nullopt; }, answer, fault);
    REQUIRE(service);
    LeaderboardApi::UseForTests(fmt::format("http://127.0.0.1:{}/rest/v1/public", service->Port()));
    // With 10750 points the player would be first, but the leaderboard still has 750 and puts him
    // second. The prize tells which place was paid: 120 for the first, 80 for the second.
    tournaments.IncreaseScore(TotalDriftScore, 10000);
    world.Now = drift->endTime + 60;
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 1);  // the prize for the best drift
    const char* prize = R"("a":120,)";
    SUBCASE("the chat stores them later") { stores = true; }
    SUBCASE("the chat never stores them") {
      // Now the end lies 7 days and 60 seconds back, just past the longest wait, so the place that
      // the leaderboard knows is paid.
      world.Now += 7 * 86400;
      prize = R"("a":80,)";
    }
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 2);
    CHECK(Drav::GameData::Current().GetString(Drav::UniversalReward::SAVE_KEY, "").find(prize) != std::string::npos);
  }
  SUBCASE("prizes wait while the player is on another server, and while the date is wrong") {
    world.MoveTo("elsewhere");
    world.Now = drift->endTime + 60;
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 0);
    world.MoveTo("chat");
    // A year too early, the end is still to come; a year too late, it lies beyond the 60 days that
    // the leaderboard remembers. In both cases the tournament must stay in the save unpaid.
    for (int64_t wrong : {-365, 365}) {
      world.Now += wrong * 86400;
      world.Enter();
      CHECK(Drav::UniversalReward::Waiting() == 0);
      world.Now -= wrong * 86400;
    }
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 2);
  }
  SUBCASE("each tournament pays once, also when the date is wrong by a day for a moment") {
    const int64_t today = drift->endTime + 60;
    auto enterAt = [&](int64_t date) {
      world.Now = date;
      world.Enter();
      return Drav::UniversalReward::Waiting();
    };
    CHECK(enterAt(today) == 2);
    // The weekly tournament was dropped when it was paid, and now it begins again under the same
    // name. Its place is still on the leaderboard, so only the name in _paid prevents a second
    // prize.
    enterAt(today - 86400);  // on that day the tournaments were still running
    CHECK(enterAt(today) == 2);
    world.Controller->TrySetMaxScore(MaxDriftScore, 300);
    REQUIRE(world.StepUntil([&] { return !world.Top(MaxDriftScore).empty(); }));
    CHECK(enterAt(today + 86400) == 3);
    CHECK(enterAt(today) == 3);
    CHECK(enterAt(today + 86400) == 3);
  }
  SUBCASE("an operator changes the prizes of one tournament") {
    using Vandor::Yandex::RemoteConfiguration::EditorFlagService,
        Vandor::Yandex::RemoteConfiguration::RemoteConfigState;
    RemoteConfigState::Service = std::make_shared<EditorFlagService>();
    // A type may be given as a number or by name. The entry with an unknown id is dropped, so that
    // type keeps its default prizes.
    RemoteConfigState::SetFlags({{"tournaments_rewards_overrides",
                                  R"([{"type": 0, "id": "double"}, {"type": "MaxDriftScore", "id": "misspelt"}])"}});
    world.Enter();
    // The controller has read the overrides while it initialized, so this reset doesn't take them
    // back.
    RemoteConfigState::Reset();
    CHECK(world.Controller->GetTournamentRewardsConfig(TotalDriftScore)->UniqueID() == "double");
    CHECK(world.Controller->GetTournamentRewardsConfig(MaxDriftScore)->UniqueID() == "daily");
  }
  SUBCASE("tournaments of a day and of the week end while the player drifts on") {
    world.Now = tournaments.FindActiveClientTournamentData(MaxDriftScore)->endTime;
    // The controller sorts the tournaments once a second, so two seconds are enough for the next
    // one to begin. Its score is 0, while -1 would mean that none runs.
    world.Wait(2);
    CHECK(tournaments.GetScore(MaxDriftScore) == 0);
    world.Now = drift->endTime + 60;
    world.Wait(2);
    tournaments.IncreaseScore(TotalDriftScore, 100000);
    CHECK(tournaments.GetScore(TotalDriftScore) == 100000);
    // The ended tournaments are kept, but their prizes wait for the next scene.
    CHECK(Drav::UniversalReward::Waiting() == 0);
    world.Enter();
    CHECK(Drav::UniversalReward::Waiting() == 2);  // second in the drift points, first in the best drift
    CHECK(world.Controller->GetScore(TotalDriftScore) == 100000);
    CHECK(world.Controller->FindActiveClientTournamentData(TotalDriftScore)->endTime == drift->endTime + 7 * 86400);
  }
}

TEST_CASE("generated leaderboards") {
  CHECK(LeaderboardApi::GenerateMockLeaderboard("a", 0, "", "").empty());
  auto alone = LeaderboardApi::GenerateMockLeaderboard("a", 0, "id", "Ann");
  REQUIRE(alone.size() == 1);
  CHECK(alone[0].position == 1);
  auto many = LeaderboardApi::GenerateMockLeaderboard("a", 20, "id", "Ann");
  CHECK(std::ranges::is_sorted(many, std::ranges::greater(), &Kelto::Leaderboard::LeaderboardEntry::points));
}

TEST_CASE("a player who changes the region gets the leaderboard of the new one") {
  ChatWorld world;
  engine::Replaced probe(Drav::RegionConnector::ChatConnector, [] { return nullptr; });
  Drav::Testing::Client::UseRemoteValues({});
  auto& region = Drav::RegionConnector::Instance();
  region.SetNetworkerConnector(std::make_unique<Drav::Testing::FakeServer>());
  // Each pass starts a service on another port and connects again. An address kept from the first
  // region would miss the second service.
  for (const std::string server : {"elsewhere", "home"}) {
    world.StartServer(0, server);
    engine::options.Set("chat-port", std::to_string(world.Server->ServicePort() - 1));  // requests go to the next one
    region.Disconnect();
    region.TryConnect().Detach();
    CAPTURE(server);
    // Nobody has a score in this leaderboard. The check asks for an answer, which may be an empty
    // list.
    CHECK(world.Result(LeaderboardApi::GetTopPlayers("cup", 10)).value().has_value());
  }
}

TEST_CASE("the panel doesn't call a leaderboard empty when it doesn't answer") {
  TournamentWorld world;
  engine::ui::Stage stage;
  // The order matters: a tournament keeps the entries of an earlier answer when a later request
  // fails, so after an answered pass the failing one wouldn't start without entries.
  for (bool answers : {false, true}) {
    world.Service(answers);
    auto& panel = *stage.New("tournaments/panel")->Get<TournamentsControllerUI>();
    panel.Object().SetActive(false);
    panel.Open();
    REQUIRE(world.StepUntil([&] { return panel.SelectedTournament() != nullptr; }));
    CHECK(panel.Object().FindChild("silence")->Active() == !answers);
    CHECK(panel.Object().FindChild("nobody")->Active() == answers);
    engine::world.Destroy(&panel.Object());
  }
}

TEST_CASE("when a tournament ends while its table is shown, the panel goes on to the next one") {
  using enum TournamentType;
  TournamentWorld world;
  engine::ui::Stage stage;
  auto& panel = *stage.New("tournaments/panel")->Get<TournamentsControllerUI>();
  panel.Object().SetActive(false);
  panel.Open();
  REQUIRE(world.StepUntil([&] { return panel.SelectedTournament() != nullptr; }));
  world.Now = panel.SelectedTournament()->endTime;
  // Looks the tournament up at each call, because the controller puts a new object in the place of
  // the ended one.
  auto next = [&] { return world.Controller->FindActiveClientTournamentData(TotalDriftScore).get(); };
  REQUIRE(world.StepUntil([&] { return next()->endTime > world.Now; }));
  CHECK(world.StepUntil([&] { return panel.SelectedTournament() == next(); }));
}

TEST_CASE("the panel shows who leads") {
  using enum TournamentType;
  TournamentWorld world;
  world.Controller->IncreaseScore(TotalDriftScore, 1250);
  const char* names[] = {"Lena",  "Otto99", "Mira", "Rook", "Jonas", "Pip",
                         "Tansy", "Big Al", "Zoe",  "Kit",  "Vera",  "Moss"};
  // The others get from 48000 down to 4000 points, so the player's 1250 put him in the 13th place,
  // below them all.
  for (int i = 0; i < 12; ++i) world.OtherScores(TotalDriftScore, names[i], 48000 / (i + 1));
  for (bool phone : {false, true}) {
    engine::ui::Stage stage(phone ? engine::ui::TestScreen::SmallPhone() : engine::ui::TestScreen::Desktop(),
                            phone ? "ru" : "en");
    auto& panel = *stage.New("tournaments/panel")->Get<TournamentsControllerUI>();
    panel.Object().SetActive(false);
    panel.Open();
    REQUIRE(world.StepUntil([&] { return panel.SelectedTournament() != nullptr; }));
    CHECK(panel.SelectedTournament()->type == TotalDriftScore);
    CHECK(panel.SelectedTournament()->selfLeaderboardEntry->userName == NicknameManager::GetClientModifiedNickname());
    world.Wait(0.5);
    stage.Save(phone ? "build/pictures/tournaments-phone.png" : "build/pictures/tournaments.png");
    for (const std::string& fault : stage.Root().FindFaults()) FAIL_CHECK(fault);
    auto* buttons = panel.Object().GetInChildren<engine::ui::Rows>();
    REQUIRE(buttons->All().size() == 7);
    stage.Click(*buttons->All()[2]->Get<engine::ui::RectTransform>());
    REQUIRE(world.StepUntil([&] { return panel.SelectedTournament() != nullptr; }));
    CHECK(panel.SelectedTournament()->type == TotalDistanceDriven);
    auto canBePressed = [&](size_t tab) { return buttons->All()[tab]->Get<engine::ui::Button>()->Interactable(); };
    // The inner parentheses are needed, because CHECK can't take apart an expression with &&.
    CHECK((canBePressed(0) && !canBePressed(2)));
    panel.Close();
  }
}
