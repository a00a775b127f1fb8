// The services that stand in for outside ones, as an operator or a player meets them.
#include "platform/bridge/local_sdk.h"

#include <doctest/doctest.h>

#include <chrono>
#include <mutex>
#include <thread>

#include "engine/core/log.h"
#include "engine/net/http_server.h"
#include "engine/platform/files.h"
#include "engine/platform/preferences.h"
#include "engine/scene/scene.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/bridge.h"
#include "platform/bridge/remote_config_module.h"
#include "platform/bridge/storage.h"
#include "testing/folder.h"

namespace Spanlet::Modules {
namespace {

// A start of the bridge with nothing but this machine behind it.
struct LocalStart {
  // Members are destroyed after the destructor's body, so the folder object still exists during
  // the clean-up.
  TestFolder Folder;
  engine::LogCapture Log;
  LocalStart() { engine::SetDataFolder(Folder.Path); }
  ~LocalStart() {
    // The bridge keeps its state in statics and globals, which would otherwise pass from one test
    // case to the next.
    Storage::XStorage::Reset();
    Analytics::XAnalytics::Reset();
    RemoteConfig::XRemoteConfig::Reset();
    Sdk::services = {};
    engine::preferences.DeleteAll();
    engine::world.Quit();
  }
  // `config` is the inside of the "config" record, without its braces: an empty string makes the
  // file {"config": {}}.
  void Start(const std::string& config = "") {
    Sdk::services = {};
    engine::WriteFile(Folder.Path + "/services.json", R"({"config": {)" + config + "}}");
    StartBridge(Folder.Path + "/services.json");
    // Start-up runs in tasks that wait for one another, so it needs some frames, here ten of 0.02
    // seconds, before a case can look at the outcome.
    for (int i = 0; i < 10; ++i) engine::world.Frame(0.02);
  }
};

}  // namespace

TEST_CASE("analytics go to the log, and a setting from the file can be read as any type of number") {
  using RemoteConfig::XRemoteConfig;
  LocalStart start;
  engine::WriteFile(start.Folder.Path + "/remote_config.json", R"({"large": 4294967301, "part": 0.1, "word": "x"})");
  start.Start();
  Analytics::XAnalytics::SetUserProperty("deviceOs", "Linux");
  CHECK(start.Log.Contains("user deviceOs=Linux"));
  CHECK(XRemoteConfig::Get("large", int64_t(0)) == 4294967301);
  // 4294967301 is 2^32 + 5, so 32 bits keep the 5.
  CHECK(XRemoteConfig::Get("large", 0) == 5);
  CHECK(XRemoteConfig::Get("part", 0.0) == 0.1);
  CHECK(XRemoteConfig::Get("part", 0.f) == 0.1f);
  // "x" is no number, so the caller's default comes back.
  CHECK(XRemoteConfig::Get("word", 2.5) == 2.5);
}

TEST_CASE("the bridge's document is a saved game once the player has an account") {
  LocalStart start;
  // Written before Start, since Authenticate only succeeds if this file can be read. Its text
  // doesn't matter.
  engine::WriteFile(Sdk::LocalAccountFile(start.Folder.Path), "secret");
  start.Start();
  std::string saved;
  engine::ReadFile(start.Folder.Path + "/saved_game_main.json", saved);
  // RemoteNotifications::Initialize sets this flag to false on a first start and saves, so finding
  // it in the file shows that the whole path from the module to the saved game works.
  CHECK(saved.find(R"("NotificationsController":false)") != std::string::npos);
}

TEST_CASE("the store in the preferences returns what was set, and clears only its own keys") {
  LocalStart start;
  engine::preferences.SetInt("language", 2);
  // These are values that are easily mixed up: the text "12" must not return as a number, nor may
  // "" and 0 pass for nothing stored.
  const engine::JsonValue values[] = {1.5f, "", "12", 0, -7};
  for (const engine::JsonValue& value : values) {
    // Set and Get use separate provider objects, so the value has to come from the preferences and
    // not from an object's memory.
    Storage::MobileStorageProvider().Set("key", value);
    CHECK(engine::WriteJson(Storage::MobileStorageProvider().Get("key")) == engine::WriteJson(value));
  }
  Storage::MobileStorageProvider().Clear().Detach();  // as in a later run
  CHECK(!engine::preferences.Has("key"));
  CHECK(engine::preferences.Has("language"));
}

TEST_CASE("the operator's backend learns of an installation") {
  std::mutex mutex;
  std::string heard, error;
  auto backend = engine::HttpServer::Start(
      {.LoopbackOnly = true}, [](const engine::HttpHead&) { return std::nullopt; },
      [&](const engine::HttpHead& head, std::string body) {
        // The handler and the test may run on different threads, so `heard` is touched only under
        // the lock, and `said` returns a copy.
        std::lock_guard lock(mutex);
        heard = head.Method + " " + head.Path + " " + body;
        return engine::HttpReply();
      },
      error);
  REQUIRE(backend);
  auto said = [&] {
    std::lock_guard lock(mutex);
    return heard;
  };
  LocalStart start;
  start.Start(fmt::format(R"("RemoteNotificationsBackendUrl": "http://127.0.0.1:{}/token")", backend->Port()));
  // Waits up to 3000 times 10 ms, about 30 seconds. The frames drive the engine's tasks, and the
  // sleep gives the server real time to answer.
  for (int i = 0; i < 3000 && said().empty(); ++i) {
    engine::world.Frame(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  // Only the start is compared, because a random id follows "local-" in the token from
  // LocalMessaging.
  CHECK(said().starts_with(R"(POST /token {"fcmToken":"local-)"));
}

}  // namespace Spanlet::Modules
