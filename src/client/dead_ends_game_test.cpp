// A server freezes or dies at any moment. Soon the player must be driving, or in a garage that works, and know the
// reason.
#include <doctest/doctest.h>
#include <signal.h>

#include <algorithm>
#include <cstdio>
#include <random>

#include "testing/players.h"

using namespace Played;

namespace dead_ends {

struct Moment {
  std::string Name, Before, After;  // the steps before the fault, and after it
  bool EndsInTown;                  // true if a player who notices no fault is in the town at the end
};
const std::string InLobby = IntoLobby + "until createButton 60;";
const std::string InRoom = InLobby + "click createButton; until scenes/town 90; recover 90; go 125 244 90; wait 1;";
const std::string OpenRoom = "click createButton 20";
const Moment Moments[] = {
    {"opening the lobby", "until scenes/garage 90; click buttonPlay;", "click With others", true},
    {"opening a room", InLobby, "try createButton", true},
    {"quick play", InLobby, "try buttonQuickPlay", true},
    {"loading", InLobby + "click createButton; until scenes/town 90;", "", true},
    {"driving", InRoom, "wait 1", true},
    {"the way to the workshop", InRoom + "workshop;", "click *Exit 60", true},
    {"the workshop", InRoom + "workshop; until scenes/garage 90; gone fadeImage 60;", "click *Exit", true},
    {"leaving", InRoom + "click buttonPause;", "try buttonGarage", false},
};

struct Row {
  const Moment& When;
  bool IsChat, IsFrozen;
  std::string Name() const {
    return std::string(IsChat ? "chat " : "server ") + (IsFrozen ? "frozen at " : "killed at ") + When.Name;
  }
  // In these cases the player gets what he wanted, so the game tells him nothing.
  bool GoesUnnoticed() const { return IsChat || (IsFrozen && When.Name == "leaving"); }
};

std::string Play(const Row& row) {
  Servers servers;
  std::string after = row.When.After;
  if (row.IsChat && row.When.Name == "opening the lobby") after += ";" + OpenRoom;
  // He drives on until the game notices that the server is silent.
  if (!row.IsChat && row.IsFrozen && row.When.Name == "driving") after += "; recover 30; until key_technical_issue 40";
  Player player(servers, row.Name(), row.When.Before + "listen; pause now;" + after + "; recover 30; quit");
  if (!player.Says("Paused: now", Patience)) return player.LastWords();
  (row.IsChat ? servers.Chat : servers.Game)->Signal(row.IsFrozen ? SIGSTOP : SIGKILL);
  player.GoOn("now");
  if (!player.Finish()) return player.LastWords();

  const std::string end = player.Lines("Recovered: ").back();
  const std::vector<std::string> told = player.Lines("Told: ");
  const auto why = std::ranges::find_if(told, [](const std::string& text) {
    return text.find("connection") != std::string::npos || text.find("server") != std::string::npos;
  });
  std::printf("%-42s %-30s %s\n", row.Name().c_str(), end.c_str(), why == told.end() ? "" : why->c_str());
  if (end.starts_with("Driving") != (row.GoesUnnoticed() && row.When.EndsInTown)) return row.Name() + ": " + end;
  if (why == told.end() && !row.GoesUnnoticed()) return row.Name() + ": he wasn't told why";
  return "";
}

}  // namespace dead_ends

TEST_CASE("no dead ends: a server that freezes or dies at any step") {
  const std::string always[] = {"server killed at opening the lobby", "server frozen at loading",
                                "server frozen at leaving", "chat frozen at opening a room"};
  std::vector<std::function<std::string()>> stories;
  for (const dead_ends::Moment& moment : dead_ends::Moments)
    for (bool isChat : {false, true})
      for (bool isFrozen : {true, false}) {
        const dead_ends::Row row{moment, isChat, isFrozen};
        const char* only = std::getenv("KERBSIDE_TEST_ROWS");  // runs only the rows with this text in their names
        if (only ? row.Name().find(only) != std::string::npos : IsLongTest() || std::ranges::count(always, row.Name()))
          stories.push_back([row] { return dead_ends::Play(row); });
      }
  PlaySideBySide(stories);
}

TEST_CASE("no dead ends: monkeys play while the servers stop and go on" * doctest::skip(!IsLongTest())) {
  auto play = [](unsigned seed) -> std::string {
    Servers servers;
    const std::string name = "monkey " + std::to_string(seed);
    Player monkey(servers, name, "until scenes/garage 90; " + name + " 300; pause done; quit");
    if (!monkey.Says("The monkey came to", Patience)) return monkey.LastWords();
    std::mt19937 dice(seed);
    auto isOverWithin = [&](unsigned seconds) {
      return monkey.Says("Paused: done", 1 + dice() % seconds) || !monkey.IsPlaying();
    };
    for (int turn = 0; turn < 100 && !isOverWithin(45); ++turn) {
      Process& server = dice() % 3 ? *servers.Game : *servers.Chat;
      server.Signal(SIGSTOP);
      isOverWithin(25);
      server.Signal(SIGCONT);
    }
    monkey.GoOn("done");
    return monkey.Finish() ? servers.Deaths() : monkey.LastWords();
  };
  std::vector<std::function<std::string()>> stories;
  const char* again = std::getenv("KERBSIDE_TEST_SEED");
  for (int i = 0; i < (again ? 1 : 4); ++i) {
    const unsigned seed = again ? unsigned(std::stoul(again)) : std::random_device()() % 1000000;
    stories.push_back([play, seed] { return play(seed); });
  }
  PlaySideBySide(stories);
}
