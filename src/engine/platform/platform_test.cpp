#include <doctest/doctest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/core/log.h"
#include "engine/platform/application.h"
#include "engine/platform/files.h"
#include "engine/platform/options.h"
#include "engine/platform/preferences.h"
#include "engine/scene/scene.h"
#include "testing/folder.h"

using namespace engine;

TEST_CASE("settings come from the nearest source") {
  TestFolder folder;
  WriteFile(folder.Path + "/config.json",
            R"({ "port": 1, "http-port": 2, "chat-port": 3, "touch": true, "content": "mine" })");
  setenv("KERBSIDE_HTTP_PORT", "20", 1);
  setenv("KERBSIDE_PORT", "10", 1);
  Options settings;
  CHECK(settings.Read({"--port=100", "--data", folder.Path, "--offscreen"}) == "");
  CHECK(settings.Number("port") == 100);
  CHECK(settings.Number("http-port") == 20);
  CHECK(settings.Number("chat-port") == 3);
  CHECK(settings.Text("content") == "mine");
  CHECK(settings.Flag("touch"));
  CHECK(settings.Flag("offscreen"));
  CHECK(!settings.Flag("mute"));
  CHECK(settings.Text("window") == "1280x720");
  CHECK(DataFolder() == folder.Path);
  unsetenv("KERBSIDE_HTTP_PORT");
  unsetenv("KERBSIDE_PORT");

  CHECK(settings.Read({"--prt", "1"}) == "there is no setting 'prt'; did you mean 'port'?");
  CHECK(settings.Read({"--port", "x"}) == "port wants a number up to 65535, not 'x'");
  CHECK(settings.Read({"--port", "77777"}) == "port wants a number up to 65535, not '77777'");
  CHECK(settings.Read({"--port"}) == "port wants a value");
  for (const char* address : {"192.0.2.1:7777", "http://192.0.2.1"})
    CHECK(settings.Read({"--server", address}).starts_with("server wants an address alone"));
  CHECK(settings.Read({"--region", "https://play.example.org"}).starts_with("region wants a host or host:port"));
  for (const char* address : {"192.0.2.1", "[2001:db8::1]"}) CHECK(settings.Read({"--server", address}) == "");
  CHECK(settings.Read({"--region", "play.example.org:8443"}) == "");
  CHECK(settings.Read({"sever"}) == "'sever' means nothing here; settings begin with --");
  CHECK(settings.Read({"--tell", "prt"}) == "there is no setting 'prt'; did you mean 'port'?");
  WriteFile(folder.Path + "/config.json", "{\n \"prot\": 1 }");
  CHECK(settings.Read({"--data", folder.Path}) ==
        folder.Path + "/config.json:2: there is no setting 'prot'; did you mean 'port'?");
}

TEST_CASE("a program tells what it is set to, and lists only what it understands") {
  TestFolder folder;
  WriteFile(folder.Path + "/config.json", R"({ "chat-port": 3 })");
  Options settings;
  CHECK(settings.Read({"--data", folder.Path, "--tell", "chat-port"}) == "");
  CHECK(settings.Answer(Options::Chat, "") == "3\n");
  CHECK(settings.Read({"--data", folder.Path, "--help"}) == "");
  auto lists = [&](Options::Program program, const char* name) {
    return settings.Answer(program, "a fault in the file").find(fmt::format("  --{} ", name)) != std::string::npos;
  };
  for (auto program : {Options::Game, Options::Server, Options::Chat}) {
    CHECK(lists(program, "chat-port"));
    CHECK(lists(program, "window") == (program == Options::Game));
    CHECK(lists(program, "database") == (program == Options::Server));
    CHECK(lists(program, "chat-database") == (program == Options::Chat));
  }
}

TEST_CASE("preferences survive, and a damaged file is set aside") {
  TestFolder folder;
  std::string path = folder.Path + "/preferences.json";
  {
    Preferences first;
    first.SetInt("early", 1);
    first.Open(path);
    CHECK(!first.Has("early"));
    first.SetFloat("volume", 0.1f);
    first.SetString("Region", "a#b");
    first.SetInt("level", 2);
    CHECK(!std::filesystem::exists(path));
    for (int i = 0; i < 11; ++i) world.Frame(0.1);
    CHECK(std::filesystem::exists(path));
    first.Delete("level");
    first.Save();
  }
  Preferences second;
  second.Open(path);
  CHECK(second.GetFloat("volume") == 0.1f);
  CHECK(second.GetString("Region") == "a#b");
  CHECK(second.GetInt("level", 7) == 7);
  WriteFile(path, "{ broken");
  LogCapture log;
  second.Open(path);
  CHECK(!second.Has("volume"));
  CHECK(log.Count(LogLevel::Error) >= 1);
  second.SetInt("new", 1);
  second.Save();
  int files = 0;
  for ([[maybe_unused]] auto& entry : std::filesystem::directory_iterator(folder.Path)) ++files;
  CHECK(files == 2);  // the new one and the damaged one
}

TEST_CASE("only web addresses are opened") {
  std::string opened;
  application.LinkOpener = [&](const std::string& link) { return opened += link + " ", true; };
  LogCapture log;
  CHECK(application.OpenLink("https://example.org/a?b=c&d"));
  for (const char* bad : {"file:///etc/passwd", "javascript:x", "https://a b", "-h", "", "https://a\n"})
    CHECK(!application.OpenLink(bad));
  CHECK(opened == "https://example.org/a?b=c&d ");
  application.LinkOpener = nullptr;
}
