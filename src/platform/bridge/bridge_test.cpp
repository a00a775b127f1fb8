/*
 * Runs the bridge's modules against fake services that write down what they are told, then
 * compares the text, which checks the order of calls as well as their number. The modules keep
 * their state in statics, so a test installs its own services and settings, resets what it uses
 * and quits the world at the end. Calls to world.Frame let waiting tasks go on.
 */
#include <doctest/doctest.h>

#include <filesystem>

#include "engine/core/log.h"
#include "engine/platform/application.h"
#include "engine/platform/preferences.h"
#include "engine/scene/scene.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/device.h"
#include "platform/bridge/game_module.h"
#include "platform/bridge/notifications.h"
#include "platform/bridge/spanlet_config.h"
#include "platform/bridge/storage.h"

using namespace Spanlet;
using namespace Spanlet::Modules;
using engine::LogCapture;
using engine::world;

namespace {

// Notes a call as its name and the number of the advert kind: 1 is an interstitial, 2 a rewarded
// advert. Unit ids aren't noted.
struct FakeAds final : Sdk::AdMediation {
  std::string Told;
  bool Ready = true;
  engine::Task<void> Initialize() override { co_return; }
  void Load(Sdk::AdKind kind, const std::string&) override { Told += "load" + std::to_string(int(kind)) + " "; }
  void Show(Sdk::AdKind kind, const std::string&) override { Told += "show" + std::to_string(int(kind)) + " "; }
  void Hide(Sdk::AdKind, const std::string&) override {}
  bool IsReady(Sdk::AdKind, const std::string&) override { return Ready; }
  void SetAutoRefresh(const std::string&, bool) override {}
};
struct FakeSink final : Sdk::AnalyticsSink {
  std::string Told;
  void Report(const std::string& event, const std::vector<std::pair<std::string, std::string>>& args) override {
    // Only the last argument's value is written, so "buy" with car = a gives "buy:a ".
    Told += event + (args.empty() ? " " : ":" + args.back().second + " ");
  }
  void ReportRevenue(const Sdk::AdRevenue&, const std::string& type) override { Told += "revenue:" + type + " "; }
  void SetUserProperty(const std::string& name, const std::string&) override { Told += "user:" + name + " "; }
};
// Holds one document in memory whatever name is asked for. Read succeeds even when it is empty, so
// an empty account isn't an error.
struct FakeGames final : Sdk::GameServices {
  bool SignedIn = true;
  std::string Document;
  Metadata Last;
  engine::Task<bool> Authenticate() override { co_return SignedIn; }
  Sdk::SavedGameStatus Read(const std::string&, std::string& data) override {
    data = Document;
    return Sdk::SavedGameStatus::Success;
  }
  Sdk::SavedGameStatus Commit(const std::string&, const std::string& data, const Metadata& metadata) override {
    Document = data;
    Last = metadata;
    return Sdk::SavedGameStatus::Success;
  }
  void Delete(const std::string&) override { Document.clear(); }
};

// The text must be valid JSON, as the parsed result is dereferenced at once.
void UseConfig(const char* json) { SpanletConfig::Use(*engine::ParseJson(json)); }

}  // namespace

TEST_CASE("configuration converts what it can") {
  UseConfig(R"({"config": {"a": 5, "b": "maybe", "c": null, "d": "TRUE"}, "flags": {"Price": 90, "Mode": "x"}})");
  LogCapture log;
  CHECK(SpanletConfig::GetConfigValue("a", "") == "5");
  CHECK(SpanletConfig::GetConfigValue("none", "x") == "x");
  CHECK(SpanletConfig::GetConfigValue("d", false));
  // Neither a number read as text nor a missing key counts as a failed conversion; only "maybe"
  // below does, and it gives the default.
  CHECK(log.Lines.empty());
  CHECK(!SpanletConfig::GetConfigValue("b", false));
  CHECK(log.Contains("Failed to convert value for key b to type Boolean"));
  // Keys come back in lower case and values as text: Price with the number 90 becomes price with
  // "90".
  CHECK(SpanletConfig::Flags() == std::map<std::string, std::string>{{"price", "90"}, {"mode", "x"}});
  CHECK(Localization::ToIsoCode("Hindi") == "en");
  // Codes are matched by exact case. An unknown language falls back to "en" one way, an unknown
  // code to "Unknown" the other way.
  CHECK(Localization::FromIsoCode("zh-CN") == "ChineseSimplified");
  CHECK(Localization::FromIsoCode("zh-cn") == "Unknown");
}

TEST_CASE("an advert answers once, and the next one loads by itself") {
  using Ads::XAds;
  auto sdk = std::make_shared<FakeAds>();
  Sdk::services.Ads = sdk;
  UseConfig(R"({"config": {"AdlumeInterstitialUnitId": "i", "AdlumeRewardedUnitId": "r"}})");
  XAds::Reset();
  std::string told;
  // Makes a callback that appends its word. It holds told by reference, so told must outlive every
  // advert shown here.
  auto tell = [&](const char* what) { return [&told, what] { told += what; }; };
  // Before Init the answer is an error at once, not a wait.
  XAds::Interstitial::Show(nullptr, tell("close "), tell("error "));
  CHECK(told == "error ");
  StartModule("XAds", XAds::Init());
  REQUIRE(XAds::IsInitialized());
  CHECK(sdk->Told == "load1 load2 ");
  CHECK(XAds::Banner::GetSize() == 0);

  told.clear();
  Ads::AdPlace shop{"shop"};
  XAds::Rewarded::Show(&shop, tell("reward "), tell("close "), tell("error "));
  CHECK(told == "error ");  // nobody registered the place
  XAds::AdPlaces.push_back(shop);
  told.clear();
  XAds::Rewarded::Show(&shop, tell("reward "), tell("close "), tell("error "));
  // The reward is the one answer: the hiding that follows loads the next advert but doesn't call
  // close as well.
  sdk->OnReceivedReward(Sdk::AdKind::Rewarded);
  sdk->OnHidden(Sdk::AdKind::Rewarded);
  CHECK(told == "reward ");
  // Told wasn't cleared since Init, so this also proves that the refused Show never reached the
  // SDK: two loads from Init, one show, one reload.
  CHECK(sdk->Told == "load1 load2 show2 load2 ");

  told.clear();
  XAds::Interstitial::Show(nullptr, tell("close "), tell("error "));
  sdk->OnDisplayFailed(Sdk::AdKind::Interstitial, "no picture", 5);
  CHECK(told == "error ");
  // Cleared after the failure, so the load1 found below was made during the frames and not inside
  // the failure call.
  sdk->Told.clear();
  for (int i = 0; i < 3; ++i) world.Frame(0.01);
  CHECK(sdk->Told == "load1 ");
  XAds::AdsEnabled = false;
  told.clear();
  // With adverts off, a rewarded Show ends in close: no reward is given and no error told.
  XAds::Rewarded::Show(nullptr, tell("reward "), tell("close "), tell("error "));
  CHECK(told == "close ");
  XAds::Reset();
  world.Quit();
}

TEST_CASE("reports wait until the services are ready, and each service is told of revenue in its own way") {
  using Analytics::XAnalytics;
  auto first = std::make_shared<FakeSink>(), second = std::make_shared<FakeSink>(),
       third = std::make_shared<FakeSink>();
  Sdk::services.AppStatwell = first, Sdk::services.Blazeon = second, Sdk::services.Tallyon = third;
  UseConfig(R"({"config": {"AppStatwellSendAdRevenue": true, "BlazeonAnalyticsSendAdRevenue": true}})");
  XAnalytics::Reset();
  XAnalytics::SetUserProperty("language", "en");
  XAnalytics::Send("start");
  XAnalytics::Send("buy", {{"car", "a"}});
  // Holds Init at its second provider. The first has started by then, yet gets nothing, because
  // delivery opens for all providers together.
  Analytics::BlazeonInit::s_IsInitialized = false;
  StartModule("XAnalytics", XAnalytics::Init());
  world.Frame(0.1);
  CHECK(first->Told.empty());
  StartModule("BlazeonInit", Analytics::BlazeonInit::Init());
  // Lets the waiting provider see the flag, after which Init finishes and empties the queues.
  world.Frame(0.1);
  // The property was set first but arrives last. Below, the third service shows no property, since
  // its provider ignores them.
  CHECK(first->Told == "start buy:{\"car\":\"a\"} user:language ");
  CHECK(second->Told == "start buy:a user:language ");
  CHECK(third->Told == "start buy:a ");
  second->Told = first->Told = "";
  // Raised on the rewarded event with an interstitial's format, to show that the reported type
  // comes from the record.
  Ads::XAds::Rewarded::OnAdRevenue({0.5, "net", "unit", "INTER"});
  Ads::XAds::Rewarded::OnAdRevenue({0, "net", "unit", "INTER"});
  CHECK(first->Told == "revenue:interstitial ");
  // The record above names no currency, so USD is the default of AdRevenue. The report of 0 left
  // no trace in either service.
  CHECK(second->Told == "ad_impression:USD uac_revenue:USD ");
  Ads::XAds::Banner::OnAdRevenue.Clear();
  Ads::XAds::Interstitial::OnAdRevenue.Clear();
  Ads::XAds::Rewarded::OnAdRevenue.Clear();
  XAnalytics::Reset();
  world.Quit();
}

TEST_CASE("the bridge's document: the newer copy wins, and saves go to the account") {
  using Storage::XStorage;
  auto games = std::make_shared<FakeGames>();
  Sdk::services.Games = games;
  struct Case {
    const char *Cloud, *Local;
    int Wins;
  };
  // Wins is the n expected after loading. In the second case 12:59 at +03:00 is 09:59 UTC, a
  // minute before the cloud's 10:00, so the cloud wins although the local text looks later. An
  // empty cloud document loses to a local one without a time. In the last case neither side holds
  // n, and Get returns its default.
  for (const Case& c : {Case{R"({"n":1,"gpg_last_saved":"2024-01-01T10:00:00.0000000+00:00"})",
                             R"({"n":2,"gpg_last_saved":"2024-01-01T10:05:00.0000000+00:00"})", 2},
                        {R"({"n":1,"gpg_last_saved":"2024-01-01T10:00:00.0000000+00:00"})",
                         R"({"n":2,"gpg_last_saved":"2024-01-01T12:59:00.0000000+03:00"})", 1},
                        {"", R"({"n":2})", 2},
                        {"[]", "{}", 0}}) {
    CAPTURE(c.Cloud);
    LogCapture log;
    games->Document = c.Cloud;
    engine::preferences.SetString("gpg_local_data", c.Local);
    XStorage::Reset();
    // Reading before Init is a programming error and throws, rather than giving the default.
    CHECK_THROWS_AS(XStorage::Get("n", 0), std::logic_error);
    StartModule("XStorage", XStorage::Init());
    CHECK(XStorage::Get("n", 0) == c.Wins);
  }
  XStorage::Set("n", 7);
  XStorage::Save().Detach();
  // The last case left no other keys, so the document starts with n, followed by the time of
  // saving.
  CHECK(games->Document.starts_with(R"({"n":7,"gpg_last_saved":"20)"));
  // Setting the value it already has leaves nothing to save, so this marker must survive the
  // second Save.
  games->Document = "untouched";
  XStorage::Set("n", 7);
  XStorage::Save().Detach();
  CHECK(games->Document == "untouched");
  XStorage::Reset();
  engine::preferences.DeleteAll();
  world.Quit();
}

TEST_CASE("the game learns when the app is paused, and the backend gets time zones such as +05:30") {
  XGame::Init();
  std::string told;
  engine::Connections connections;
  connections += XGame::OnPause.Add([&] { told += "pause "; });
  connections += XGame::OnResume.Add([&] { told += "resume "; });
  // A second monitor removes itself, so each pause below is told once and not twice.
  engine::world.Create("second").Add<AppStateMonitor>();
  engine::application.SetPaused(true);
  CHECK(XGame::IsPaused());
  engine::application.SetPaused(false);
  CHECK(told == "pause resume ");
  // The sign stands apart from the digits: -210 minutes is 3 hours 30 with a minus, so "-03:30",
  // not "-04:30".
  for (auto [minutes, text] :
       {std::pair{180, "+03:00"}, {-300, "-05:00"}, {0, "+00:00"}, {330, "+05:30"}, {-210, "-03:30"}})
    CHECK(RemoteNotifications::ZoneText(minutes) == text);
  world.Quit();
}

TEST_CASE("pushes become notices, and the backend learns the token") {
  struct Pushes final : Sdk::Messaging {
    engine::Task<std::string> GetToken() override { co_return "first"; }
  };
  auto pushes = std::make_shared<Pushes>();
  std::vector<std::string> posted;
  Sdk::services = {.Games = std::make_shared<FakeGames>(), .Messaging = pushes};
  Sdk::services.Post = [&](const std::string&, const std::string& json) { posted.push_back(json); };
  // Called after the fakes are in place, and leaves them there: the posts counted below still
  // arrive in the test's own function.
  Sdk::UseLocalServices();
  UseConfig(R"({"config": {"RemoteNotificationsBackendUrl": "https://pushes.example/"}})");
  LogCapture log;
  StartModule("BlazeonInit", Analytics::BlazeonInit::Init());
  StartModule("XStorage", Storage::XStorage::Init());
  StartModule("XMessaging", XMessaging::Init());
  XNotifications::Init();
  StartModule("RemoteNotifications", RemoteNotifications::Initialize());

  pushes->OnTokenReceived("second");
  // One post comes from the start, with the token of GetToken, and one from the new token.
  REQUIRE(posted.size() == 2);
  CHECK(posted[0].starts_with(R"({"fcmToken":"first","lang":"en","timezone":")"));
  CHECK(posted[1].starts_with(R"({"fcmToken":"second")"));
  // Without a body no notice is shown; the next message has one, and its text turns up in the log.
  pushes->OnMessageReceived({"Only data", std::nullopt});
  pushes->OnMessageReceived({"Full tank", "Your car waits"});
  CHECK(log.Contains("Your car waits"));
  CHECK(!log.Contains("Only data"));
  // The Post function refers to the local list, so it has to go before the test returns.
  Sdk::services = {};
  Storage::XStorage::Reset();
  world.Quit();
}
