// From an empty program to the garage, and on into a level and back; and the same with each step failing once.
#include <doctest/doctest.h>

#include "app/session.h"
#include "app/testing.h"
#include "data/chat_login.h"
#include "data/player_data.h"
#include "engine/platform/options.h"
#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "net/rooms/client/networker.h"
#include "net/service/service_server_client.h"

using namespace Drav;
using Boot::Bootstrap;
using engine::world;
using Testing::Client;
using Testing::FakeServer;

namespace start_test {

class GarageCars : public engine::Component {  // stands for the garage's manager: selects the player's car
  CLASS(GarageCars, engine::Component)
 public:
  static inline bool Works = true;
  static inline int FramesToWork = 0;

 private:
  void OnStart() override { Begin().Detach(); }
  engine::Task<void> Begin() {
    if (FramesToWork > 0) co_await engine::Frames(FramesToWork);
    if (Works) DataTransfer::SetSelectedVehicleId("taxi");
    Events::GameEvents::InvokeVehicleProtoformsLoaded();
  }
};
class TestLevel : public engine::Component, public SceneManagment::IPlayerSpawn {
  CLASS(TestLevel, engine::Component)
 public:
  static inline bool Fails = false;
  bool HasSelectedVehicle() const override { return !Fails && m_Time > 1; }
  bool SpawnFailed() const override { return Fails && m_Time > 1; }

 private:
  void OnUpdate() override { m_Time += engine::loop.Time.Delta; }
  float m_Time = 0;
};
DESCRIBE(GarageCars) {}
DESCRIBE(TestLevel) {}

const char* const s_Town = R"({ "labels": ["Preload", "Tuning", "BackgroundLoading"],
  "scenes/garage": { "scene": 1, "children": [ { "object": null, "GarageCars": {} } ] },
  "scenes/town": { "scene": 2, "children": [ { "object": null, "TestLevel": {} } ] },
  "levels/town": { "LevelData": null, "useCatalogued": true, "address": "scenes/town", "isGameplayScene": true },
  "levels/lost": { "LevelData": null, "useCatalogued": true, "address": "scenes/lost" } })";

struct Start : Client {
  int ContentFailures = 0;
  bool Removed = false;

  Start() {
    GarageCars::Works = true;
    GarageCars::FramesToWork = 0;
    TestLevel::Fails = false;
    Bootstrap::Patience = 2;
    engine::localization.AddLanguage({"en", "English", "English", ""});
    engine::localization.AddTexts("en", R"({ "key_retry": "Try again", "key_synchronization_error": "No server",
      "key_other_service_key": "Other key",
      "key_content_initialization_error": "No content", "key_content_loading_error": "Not loaded",
      "key_server_error": "Server lost" })",
                                  "test");
    engine::localization.SetLanguage("en");
    ContentManager::StartInitialization = [this] {
      if (ContentFailures-- > 0) return engine::Loading();
      engine::content.AddFile("town.json", s_Town);
      return engine::content.Prepare("none");
    };
    services.RemoveBootScreen = [this] { Removed = true; };
  }
  ~Start() { Bootstrap::Patience = 20; }
  bool InGarage() const { return Removed && engine::content.ActiveScene() == "scenes/garage"; }
};

}  // namespace start_test
using start_test::GarageCars;
using start_test::Start;
using start_test::TestLevel;

TEST_CASE("the client starts into the garage") {
  Start start;
  Bootstrap::Initialize();
  REQUIRE(start.RunUntil([&] { return start.InGarage(); }));
  CHECK(start.Dialogs.empty());
  CHECK(Session::Instance().InGameReady());
  CHECK(FakeServer::Asked == "local ");
  start.Run(1);
  CHECK(ContentManager::GetLabelLoadStatus("Tuning") == engine::LoadStatus::Succeeded);

  start.Removed = false;  // signing in by hand starts again, with the region chosen anew
  RegionConnector::Instance().Disconnect();
  Bootstrap::Initialize();
  REQUIRE(start.RunUntil([&] { return start.InGarage(); }));
  CHECK(FakeServer::Asked == "local local ");
}

TEST_CASE("a new start out of the workshop keeps the place in a room for the same player on the same server") {
  namespace Room = Drav::Multiplayer;
  using enum Room::Client::ClientState;
  struct {
    const char *Login, *Region;
    Room::Client::ClientState State;
    bool InWorkshop, Stays;
  } cases[] = {{"his login", "here", JoinedOnRoom, true, true},
               {"another login", "here", JoinedOnRoom, true, false},
               {"his login", "elsewhere", JoinedOnRoom, true, false},
               {"his login", "here", LeavingRoom, true, false},
               {"his login", "here", JoinedOnRoom, false, false}};  // he was driving
  for (auto& test : cases) {
    CAPTURE(test.Login);
    CAPTURE(test.Region);
    Start start;
    engine::Replaced<engine::Task<void>(float)> chat{services.ConnectChat, [&](float) -> engine::Task<void> {
                                                       Data::ChatLogin::Meet("a chat");
                                                       Data::PlayerData::SetUserIdentifier(test.Login);
                                                       co_return;
                                                     }};
    engine::options.Set("region", "here");
    Bootstrap::Initialize();
    REQUIRE(start.RunUntil([&] { return start.InGarage(); }));

    Room::Networker& net = Room::Networker::Instance();
    net.Client = std::make_unique<Room::Client::ClientManager>(
        Room::Common::ConnectionOptions{.UserId = Room::Common::RoomUserId("his login")});
    net.Client->CurrentRoom =
        std::make_shared<Room::Client::RoomClientView>("Room 1", 10, "r1", Room::Hashtables::PropertyContainer());
    net.Client->SetClientState(test.State);
    DataTransfer::SetIsCarRepairShop(test.InWorkshop);
    start.Removed = false;
    engine::options.Set("region", test.Region);
    Bootstrap::Initialize();
    REQUIRE(start.RunUntil([&] { return start.InGarage(); }));
    CHECK(bool(net.Client) == test.Stays);
    CHECK(DataTransfer::IsCarRepairShop() == test.Stays);
    net.Disconect(Room::DisconnectCause::None);
    Data::ChatLogin::Meet("");
    engine::options.Read({"--data", "/nowhere"});
  }
}

TEST_CASE("every failure at the start opens a dialog, and its button continues the start") {
  struct {
    const char* What;
    std::function<void(Start&)> Break, Mend;
    std::vector<std::string> Dialogs;
  } cases[] = {
      {"content, twice", [](Start& start) { start.ContentFailures = 2; }, [](Start&) {}, {"No content", "No content"}},
      {"no server",
       [](Start&) { FakeServer::Answers = false; },
       [](Start&) { FakeServer::Answers = true; },
       {"No server"}},
      {"server dies before it tells the time",
       [](Start&) {
         services.AskServerTime = []() -> engine::Task<std::optional<int64_t>> { co_return std::nullopt; };
       },
       [](Start&) { services.AskServerTime = []() -> engine::Task<std::optional<int64_t>> { co_return 5; }; },
       {"No server"}},
      {"a server with another key",
       [](Start&) {
         services.AskServerTime = []() -> engine::Task<std::optional<int64_t>> {
           ServiceServer::ServiceServerClient::HasOtherKey = true;
           co_return std::nullopt;
         };
       },
       [](Start&) { services.AskServerTime = []() -> engine::Task<std::optional<int64_t>> { co_return 5; }; },
       {"Other key"}},
      {"a download",
       [](Start&) { ContentManager::StartDownload = [](const std::string&) { return engine::Loading(); }; },
       [](Start&) { ContentManager::StartDownload = {}; },
       {"Not loaded"}},
      {"text settings, without which the game goes on",
       [](Start&) {
         services.PrepareTexts = []() -> engine::Task<void> { co_return throw std::runtime_error("no font"); };
       },
       [](Start&) {},
       {}},
      {"saved data of a signed-in player",
       [](Start&) { services.IsAuthorized = [] { return true; }; },
       [](Start&) { services.IsAuthorized = [] { return false; }; },
       {"No server"}},
      {"no car in the garage",
       [](Start&) { GarageCars::Works = false; },
       [](Start&) { GarageCars::Works = true; },
       {"Not loaded"}},
  };
  for (auto& test : cases) {
    CAPTURE(test.What);
    Start start;
    test.Break(start);
    Bootstrap::Initialize();
    for (size_t i = 0; i < test.Dialogs.size(); ++i) {
      REQUIRE(start.RunUntil([&] { return start.HasDialog(); }));
      start.Run(3);
      CHECK(start.Dialogs.size() == i + 1);  // nothing tries again by itself
      test.Mend(start);
      start.PressButton();
    }
    REQUIRE(start.RunUntil([&] { return start.InGarage(); }));
    CHECK(start.Dialogs == test.Dialogs);
  }
}

TEST_CASE("a machine that needs seconds for a frame comes into the garage, too") {
  Start start;
  GarageCars::FramesToWork = 4;
  Bootstrap::Initialize();
  for (int i = 0; i < 100 && !start.InGarage() && !start.HasDialog(); ++i) world.Frame(3);
  CHECK(start.InGarage());
}

TEST_CASE("two downloads that fail together ask one after the other") {
  Start start;
  ContentManager::StartDownload = [](const std::string& label) {
    return label == "Preload" ? engine::content.Prepare(label) : engine::Loading();
  };
  Bootstrap::Initialize();
  for (size_t asked : {1, 2}) {
    REQUIRE(start.RunUntil([&] { return start.HasDialog(); }));
    start.Run(1);
    CHECK(start.Dialogs.size() == asked);
    ContentManager::StartDownload = {};
    start.PressButton();
  }
  CHECK(start.RunUntil([] { return SceneManagment::WaitContentDependency().IsDone(); }));
}

TEST_CASE("levels load behind the loading screen, and what can't be loaded leads back to the garage") {
  Start start;
  Bootstrap::Initialize();
  REQUIRE(start.RunUntil([&] { return start.InGarage(); }));
  start.Run(1);
  auto* town = engine::content.Find<LevelData>("levels/town");
  auto* lost = engine::content.Find<LevelData>("levels/lost");
  Loader& loader = Loader::Instance();
  auto finished = [&] { return !loader.IsLoading(); };

  Loader::LoadScene(*town, "", SceneMode::Single, false, false);
  {
    engine::LogCapture log;
    Loader::LoadScene(*town, "", SceneMode::Single, false, false);
    CHECK(log.Contains("Loader: Loading is already in progress"));
  }
  double begin = engine::loop.Time.Real;
  REQUIRE(start.RunUntil(finished));
  CHECK(engine::content.ActiveScene() == "scenes/town");
  CHECK(engine::loop.Time.Real - begin >= doctest::Approx(1.5 + 0.5));
  CHECK(Session::Instance().InGameplay());

  Loader::LoadGarage({.ShowAd = true, .FadeIn = true});
  REQUIRE(start.RunUntil(finished));
  CHECK(engine::content.ActiveScene() == "scenes/garage");
  CHECK(!Session::Instance().InGameplay());

  engine::LogCapture quiet;
  auto returns = [&](const char* toast) {
    REQUIRE(start.RunUntil([&] { return !start.Toasts.empty(); }));
    CHECK(start.Toasts == std::vector<std::string>{toast});
    REQUIRE(start.RunUntil(finished));
    CHECK(engine::content.ActiveScene() == "scenes/garage");
    start.Toasts.clear();
  };
  Loader::LoadScene(*lost, "", SceneMode::Single, false, false);
  returns("Not loaded");
  TestLevel::Fails = true;
  Loader::LoadScene(*town, "", SceneMode::Single, false, false);
  returns("Not loaded");
  Loader::LoadScene(*town, "", SceneMode::Multiplayer, false, false);  // the connection is gone
  returns("No content");

  // A garage that can't be loaded asks the player instead of trying for ever.
  engine::content.AddFile("town.json", "{}");
  Loader::LoadGarage({.LeaveChatOfRoom = false});
  REQUIRE(start.RunUntil([&] { return start.HasDialog(); }));
  CHECK(!loader.IsLoading());
  engine::content.AddFile("town.json", start_test::s_Town);
  start.PressButton();
  REQUIRE(start.RunUntil(finished));
  CHECK(engine::content.ActiveScene() == "scenes/garage");
}
