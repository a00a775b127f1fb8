/*
 * Runs the remote settings from a real JSON file up to the calls that game code makes, moving the
 * world on by hand in frames of 0.1 seconds. StartRemoteConfig builds the whole chain anew for a
 * test: static state is cleared, the build's flags and the file service are set, then the modules
 * start. The tests check which source wins, how edits and damage to the file are taken, and what a
 * missing file does.
 */
#include "platform/bridge/remote_config.h"

#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include "engine/core/log.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/flag_service.h"
#include "platform/bridge/local_sdk.h"
#include "platform/bridge/remote_config_module.h"
#include "platform/bridge/spanlet_config.h"
#include "testing/folder.h"

using Drav::RemoteConfig;
using engine::LogCapture;
using engine::world;
using Spanlet::Modules::RemoteConfig::XRemoteConfig;
using Vandor::Yandex::RemoteConfiguration::RemoteConfigState;

namespace {

std::string SettingsFile() {
  // Static, so both tests share one folder, made at the first call and kept until the program
  // ends.
  static const TestFolder folder;
  return folder.Path + "/remote_config.json";
}
void WriteSettings(const char* text) {
  std::ofstream(SettingsFile()) << text;
  // Files that change twice within a tick of the clock would look the same.
  static auto time = std::filesystem::file_time_type::clock::now();
  // The stream is a temporary and has closed the file by now, so the write can't replace this
  // time. Each call sets a time two seconds after the one before.
  std::filesystem::last_write_time(SettingsFile(), time += std::chrono::seconds(2));
}
void StartRemoteConfig(const char* services) {
  // Both layers keep static state that outlives a test case, so both are cleared before anything
  // new is set.
  RemoteConfigState::Reset();
  XRemoteConfig::Reset();
  Spanlet::SpanletConfig::Use(*engine::ParseJson(services));
  Spanlet::Sdk::services.RemoteConfig = std::make_shared<Spanlet::Sdk::RemoteSettingsFile>(SettingsFile());
  Spanlet::StartModule("BlazeonInit", Spanlet::Modules::Analytics::BlazeonInit::Init());
  Spanlet::StartModule("XRemoteConfig", XRemoteConfig::Init());
  Drav::RemoteConfig::AutoFetch();
  // The starts are coroutines that may wait for one another, so they get a few frames to finish.
  for (int i = 0; i < 3; ++i) world.Frame(0.1);
}

}  // namespace

TEST_CASE("settings come from the file, also while it is edited, then from the defaults, then from the caller") {
  LogCapture log;
  // Nothing has been started yet, so the caller's 120 comes back.
  CHECK(Drav::RemoteConfig::Get("Inter_Delay", 120) == 120);
  WriteSettings(R"({"Inter_Delay": 30, "on": "TRUE", "one": 1, "list": "5; 10;; x"})");
  StartRemoteConfig(R"({"flags": {"Inter_Delay": 60, "Inter_Timer": 45}})");
  REQUIRE(Drav::RemoteConfig::IsInitialized());
  CHECK(Drav::RemoteConfig::Get("INTER_delay", 120) == 30);
  // The file has no Inter_Timer, so the build's 45 answers before the caller's 60.
  CHECK(Drav::RemoteConfig::Get("Inter_Timer", 60) == 45);
  CHECK(Drav::RemoteConfig::Get("unknown", 7) == 7);
  CHECK(Drav::RemoteConfig::Get("unknown", "x") == "x");
  CHECK(Drav::RemoteConfig::Get("", 7) == 7);
  CHECK(Drav::RemoteConfig::Get("on", false));
  CHECK(!Drav::RemoteConfig::Get("one", false));  // a number is no boolean
  std::vector<std::string> parts;
  CHECK(Drav::RemoteConfigExtensions::TryGetMultiValues("list", parts));
  // Blanks around a part go, but the empty part between the two separators stays.
  CHECK(parts == std::vector<std::string>{"5", "10", "", "x"});
  std::vector<int> numbers;
  CHECK(!Drav::RemoteConfigExtensions::TryGetMultiValues("list", numbers));
  CHECK(numbers.empty());

  WriteSettings(R"({"Inter_Delay": 31})");
  // 1.2 seconds of frames let the edit be noticed without a call to Fetch.
  for (int i = 0; i < 12; ++i) world.Frame(0.1);
  CHECK(Drav::RemoteConfig::Get("Inter_Delay", 120) == 31);
  int warnings = log.Count(engine::LogLevel::Warning);
  WriteSettings(R"({"Inter_Delay": )");
  // Three seconds of frames with a read in each: the cut-off file may cost one warning in all, and
  // the last good value, 31, has to stay.
  for (int i = 0; i < 30; ++i) world.Frame(0.1), Drav::RemoteConfig::Get("Inter_Delay", 120);
  CHECK(Drav::RemoteConfig::Get("Inter_Delay", 120) == 31);
  CHECK(log.Count(engine::LogLevel::Warning) == warnings + 1);

  world.FindFirst<Vandor::Yandex::RemoteConfiguration::RemoteConfigCallbacks>()->ReciveFlags(R"({"Pushed": "5"})");
  CHECK(Drav::RemoteConfig::Get("pushed", 0) == 5);

  RemoteConfigState::Service = std::make_shared<Vandor::Yandex::RemoteConfiguration::YandexFlagService>();
  RemoteConfigState::Logging = true;
  // The pushed value has to outlast the exchange of the service.
  CHECK(Drav::RemoteConfig::Get("pushed", 0) == 5);
  CHECK(Drav::RemoteConfig::Get("pushed", true));
  CHECK(log.Contains("RemoteConfig is initialized. Parsed value: 5 to bool failed. Return default value: true"));
  world.Quit();
}

TEST_CASE("a missing source means defaults, never a start that hangs") {
  LogCapture log;
  // The earlier test may have left the file behind; removing one that isn't there is no error.
  std::filesystem::remove(SettingsFile());
  StartRemoteConfig("{}");
  CHECK(Drav::RemoteConfig::IsInitialized());
  CHECK(Drav::RemoteConfig::Get("Inter_Delay", 120) == 120);
  RemoteConfigState::Reset();
  XRemoteConfig::Reset();
  world.Quit();
}
