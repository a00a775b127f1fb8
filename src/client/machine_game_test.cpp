// The built game and the machine that it runs on: full screen, a lost display, two starts at once.
#include <doctest/doctest.h>
#include <signal.h>

#include <algorithm>
#include <deque>
#include <filesystem>
#include <fstream>

#include "testing/players.h"

using namespace Played;
namespace fs = std::filesystem;

static std::string TextOf(const std::string& path) {
  std::ifstream stream(path);
  return {std::istreambuf_iterator<char>(stream), {}};
}

// A virtual display, which needs no screen.
static const char* const DisplayProgram = "/usr/bin/Xvfb";
struct Display {
  Display(const std::string& folder, const std::string& size)
      // Without -noreset the display starts anew after each game, and the next game could wait for it for ever.
      : Program(DisplayProgram, {"-displayfd", "1", "-screen", "0", size + "x24", "-nolisten", "tcp", "-noreset"},
                folder + "/display") {
    for (std::string line; Name.empty() && Program.IsRunning(); usleep(10000))
      // The output also has messages about numbers that other displays use.
      for (std::ifstream said(folder + "/display"); std::getline(said, line);)
        if (!line.empty() && std::ranges::all_of(line, isdigit)) Name = "DISPLAY=:" + line;
  }
  std::vector<std::string> Environment() const { return {"SDL_VIDEODRIVER=x11", Name}; }

  Process Program;
  std::string Name;
};
static bool HasDisplay() {
  if (!fs::exists(DisplayProgram)) MESSAGE("Not tried: this machine has no Xvfb, a display without a screen");
  return fs::exists(DisplayProgram);
}

TEST_CASE("the game starts in full screen again, unless the player asks for a window, and fits on a small screen") {
  if (!HasDisplay()) return;
  const Servers servers(false);
  const std::string& folder = servers.Folder.Path;
  const TestFolder other;
  const Display large(folder, "1600x900"), small(other.Path, "1024x600");
  auto widthAtStart = [&](const Display& display, const std::string& steps, std::vector<std::string> words = {}) {
    const std::vector<std::string> settings = servers.Settings("ann");
    words.insert(words.end(), settings.begin(), settings.end());
    words.insert(words.end(), {"--mute", "--steps", "wait 0.5; picture start; " + steps + "quit"});
    CHECK(Process("kerbside", words, folder + "/ann.log", display.Environment()).Wait(Patience) == 0);
    const std::string picture = TextOf(folder + "/ann/profile1/pictures/start.png");
    REQUIRE(picture.size() > 20);
    return uint8_t(picture[18]) * 256 + uint8_t(picture[19]);
  };
  const std::string change = "hold F11 0.1; ";
  CHECK(widthAtStart(large, change) == 1280);
  CHECK(widthAtStart(large, "", {"--window", "800x450"}) == 800);
  CHECK(widthAtStart(large, change) == 1600);
  CHECK(widthAtStart(large, "") == 1280);
  CHECK(widthAtStart(small, "") == 1024);
}

TEST_CASE("games end by themselves when their display is gone, and say so") {
  if (!HasDisplay()) return;
  Servers servers;
  Display display(servers.Folder.Path, "640x360");

  std::deque<Process> games;  // some of them may be in the middle of a picture
  std::vector<std::string> logs;
  for (const char* who : {"anna", "ben", "cleo"}) {
    std::vector<std::string> settings = servers.Settings(who);
    settings.insert(settings.end(), {"--mute", "--window", "640x360", "--steps", "until scenes/garage 300; wait 900"});
    logs.push_back(servers.Folder.Path + "/" + who + ".log");
    games.emplace_back("kerbside", settings, logs.back(), display.Environment());
  }
  for (size_t i = 0; i < games.size(); ++i)
    while (games[i].IsRunning() && TextOf(logs[i]).find("Start: garage") == std::string::npos) usleep(10000);
  display.Program.End(SIGKILL);
  for (size_t i = 0; i < games.size(); ++i) {
    CHECK(games[i].Wait(60) == 1);
    CHECK_MESSAGE(TextOf(logs[i]).find("The display has gone") != std::string::npos, TextOf(logs[i]));
  }
}

TEST_CASE("two players who start ./run at once both play, on the same servers") {
  // Runs the script with the programs of this build, so that it has nothing to install or to compile.
  const TestFolder folder;
  const fs::path home = folder.Path, source = fs::current_path();
  const fs::path built = fs::read_symlink("/proc/self/exe").parent_path();
  for (const char* inside : {"tools", "commands", "build/dev/bin"}) fs::create_directories(home / inside);
  for (const char* taken : {"run", "content", "tools/servers.sh", "tools/drive.txt"})
    fs::create_symlink(source / taken, home / taken);
  for (const char* done : {"tools/prepare", "commands/cmake"}) fs::create_symlink("/usr/bin/true", home / done);
  for (const char* program : {"kerbside", "kerbside-server", "kerbside-chat"})
    fs::create_symlink(built / program, home / "build/dev/bin" / program);

  const int port = FreePorts(7);
  // Some players' shells name the driver of their screen, and the game still needs none here.
  std::vector<std::string> words{"KERBSIDE_BUILD=dev", "SDL_VIDEODRIVER=x11",
                                 "XDG_STATE_HOME=" + (home / "state").string(),
                                 "PATH=" + (home / "commands").string() + ":" + std::getenv("PATH")};
  words.insert(words.end(), {home / "run", "--data", home / "data", "--offscreen", "--mute", "--steps",
                             "until scenes/garage 300; wait 1; quit"});
  for (auto [name, number] :
       {std::pair("--port", 0), {"--http-port", 1}, {"--chat-port", 2}, {"--chat-events-port", 4}})
    words.insert(words.end(), {name, std::to_string(port + number)});
  const std::string logs[] = {folder.Path + "/first.log", folder.Path + "/second.log"};
  Process first("/usr/bin/env", words, logs[0]), second("/usr/bin/env", words, logs[1]);
  for (Process* player : {&first, &second}) {
    for (double seconds = 0; seconds < Patience && player->IsRunning(); seconds += 0.1) usleep(100000);
    player->Signal(SIGTERM);  // this also ends the servers of a game that hangs
    CHECK_MESSAGE(player->Wait(30) == 0, TextOf(logs[player == &second]));
  }
}
