// Earnings that the game has announced to the player must be there at the next start, however the program ended.
#include <doctest/doctest.h>

#include <cstdio>
#include <filesystem>
#include <thread>

#include "data/local_file_data_provider.h"
#include "engine/core/expect.h"
#include "foundation/json_packer.h"
#include "testing/players.h"

using namespace Played;

namespace earnings {

// Changes the save as if the player had finished the first of today's tasks and not claimed it yet.
void FinishTask(const std::string& profile) {
  engine::AsMainThread turn;
  Kelto::Utils::XXTEA::LoadKey(profile + "/storage.key");
  Drav::Data::LocalFileDataProvider save(profile);
  engine::JsonValue quests = engine::ParseJson(save.GetString("QUESTS_SAVES", "")).value_or(engine::JsonValue());
  constexpr int completed = 8;
  for (engine::JsonValue& list : quests.Items())
    for (engine::JsonValue& set : list.Items())
      for (engine::JsonValue& member : set.Items())
        if (member.Key == "sQ" && set["sc"].AsString() == "daily") member.Items().front().Set("st", completed);
  save.SetString("QUESTS_SAVES", engine::WriteJson(quests));
  save.ForceSave();
}

struct Fate {
  std::string Name;
  bool IsKilled, SignsIn, LosesChat;
};

std::string Play(const Fate& fate) {
  Servers servers;
  const std::string start = "until scenes/garage 90; recover 60; facts 30;";
  const std::string toTown =
      R"(click buttonPlay; click Alone in the city; click level_town; until scenes/town 90; recover 90;)";
  {
    Player first(servers, fate.Name, start + "quit");
    if (!first.Finish()) return first.LastWords();
    FinishTask(first.Profile());
  }
  if (fate.SignsIn) {
    Player player(servers, fate.Name,
                  start + "click buttonSignIn; click garage_save_there; gone scenes/garage;" + start + "quit");
    if (!player.Finish()) return player.LastWords();
  }

  const struct {
    const char *What, *Steps, *Gains;
  } deeds[] = {
      {"a claim", "hold J 0.1; click quests_title; wait 0.5; try today; click buttonClaim; wait 0.2", "Money: "},
      {"a job", "job 90", "Money: "},
      {"a score", "go 125 244 90; wait 1; hold W 7; hold Space 3", "Distance: "},
  };
  auto number = [](const std::vector<std::string>& lines, bool first) {
    return lines.empty() ? 0 : std::stoll(first ? lines.front() : lines.back());
  };
  std::string what, gains;
  long long owed = 0;
  auto lacks = [&](const Player& player) -> std::string {
    if (what.empty()) return "";
    const long long found = number(player.Lines(gains), true);
    std::printf("%-34s %-8s %s%lld of %lld\n", fate.Name.c_str(), what.c_str(), gains.c_str(), found, owed);
    return found >= owed ? "" : fate.Name + ": " + what + " is lost";
  };
  for (auto& deed : deeds) {
    Player player(
        servers, fate.Name,
        start + toTown + "facts 30; pause ready;" + deed.Steps + "; facts; " + (fate.IsKilled ? "pause done" : "quit"));
    std::filesystem::remove(player.Profile() + "/pictures/ready");
    if (!player.Says("Paused: ready", Patience)) return player.LastWords();
    if (std::string fault = lacks(player); !fault.empty()) return fault;
    const long long before = number(player.Lines(deed.Gains), false);
    if (fate.LosesChat) servers.Chat.reset();
    player.GoOn("ready");
    if (!(fate.IsKilled ? player.Says("Paused: done", Patience) : player.Finish())) return player.LastWords();
    if (fate.IsKilled) std::this_thread::sleep_for(std::chrono::seconds(1));
    player.Kill();
    if (fate.LosesChat) servers.StartChatServer();

    what = deed.What;
    gains = deed.Gains;
    owed = number(player.Lines(gains), false) + number(player.Lines("The job pays "), true);
    if (owed <= before) return fate.Name + ": " + what + " gained nothing";
  }
  Player last(servers, fate.Name, start + "quit");
  return last.Finish() ? lacks(last) : last.LastWords();
}

}  // namespace earnings

TEST_CASE("a claim, a finished job and a tournament score survive a quit, and a kill a second later") {
  PassMidnight(120);  // a claim is for one of today's tasks
  std::vector<earnings::Fate> fates = {{"a guest quits", false, false, false},
                                       {"a guest is killed", true, false, false}};
  if (IsLongTest())
    fates.insert(fates.end(), {{"an account quits", false, true, false},
                               {"an account is killed", true, true, false},
                               {"a guest quits without the chat", false, false, true},
                               {"a guest is killed without the chat", true, false, true}});
  std::vector<std::function<std::string()>> stories;
  for (const earnings::Fate& fate : fates) stories.push_back([fate] { return earnings::Play(fate); });
  PlaySideBySide(stories);
}
