// Three players spend an evening over several rooms. Whatever happens on the way, all screens show the same: who is
// there, who is host, in which car, and with how many stickers.
#include <doctest/doctest.h>
#include <signal.h>

#include <algorithm>
#include <chrono>
#include <deque>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "net/testing.h"
#include "testing/players.h"

using namespace Played;

namespace {

struct Friend : Player {  // who takes his steps one after another
  Friend(const Servers& servers, const std::string& name)
      : Player(servers, name, "draw off; listen; until scenes/garage 120; serve"), Name(name) {}
  std::string Name;

  void Begin(const std::string& steps) {
    m_Before = Lines("Done: ").size();
    const std::string folder = Profile() + "/pictures";
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/.do") << steps;
    std::filesystem::rename(folder + "/.do", folder + "/do");
  }
  void End(double seconds = 240) {
    CAPTURE(Name);
    for (; seconds > 0 && Lines("Done: ").size() == m_Before && IsPlaying(); seconds -= 0.05)
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    const std::vector<std::string> done = Lines("Done: ");
    if (done.size() > m_Before && done.back().starts_with("ok")) return;
    const std::string why = LastWords();
    Begin("picture fault; quit");
    Ends(20);
    FAIL(why);
  }
  void Do(const std::string& steps) {
    Begin(steps);
    End();
  }

 private:
  size_t m_Before = 0;
};

void Together(std::initializer_list<std::pair<Friend*, std::string>> steps) {
  for (auto& [who, what] : steps) who->Begin(what);
  for (auto& [who, what] : steps) who->End();
}

// What they all see, once it is that.
void See(const std::vector<Friend*>& friends, const std::string& expected) {
  std::vector<std::string> seen;
  for (int attempt = 0; attempt < 20; ++attempt) {
    seen.clear();
    for (Friend* who : friends) {
      who->Do("wait 0.5; room");
      const std::string room = who->Lines("Room: ").back();
      seen.push_back(room.substr(std::min(room.find(": ") + 2, room.size())));
    }
    if (std::ranges::count(seen, expected) == std::ssize(seen)) return;
  }
  for (const std::string& room : seen) CHECK(room == expected);
}

}  // namespace

TEST_CASE("an evening over three rooms, on which all screens agree") {
  Servers servers(false);
  auto set = [&](const std::string& whose, const std::string& settings) {
    std::filesystem::create_directories(servers.Folder.Path + whose);
    std::ofstream(servers.Folder.Path + whose + "/remote_config.json") << settings;
  };
  set("/servers/server", R"({"ge_cooldown_between_events": 60})");
  set("/Ann/profile1", R"({"player_starting_money": 500000})");
  set("/Cleo/profile1", R"({"ge_cooldown_between_events": 60, "ge_drift_master_duration_gameplay": 40,
                            "ge_drift_master_min_players": 2, "ge_big_smash_active": false, "ge_mega_crash_active": false,
                            "ge_wild_courier_active": false, "ge_fierce_delivery_active": false})");
  servers.Start();
  Friend ann(servers, "Ann"), bob(servers, "Bob"), cleo(servers, "Cleo");
  auto called = [](const Friend& who) {
    return "recover 60; click buttonName; until EditUserDialog; type " + who.Name + "; gone EditUserDialog 30;";
  };
  auto asks = [&](const Friend& who, const Friend& other) {  // who asks each other are friends
    return called(who) + "click buttonChat; wait 1; type I am " + who.Name + "; click *I am " + other.Name +
           " 60; wait 1; click chat_add_to_friend; until *to be your friend 30; click chat_navigation_private; until " +
           other.Name + " 60; click closeChat; recover 30";
  };
  // Ann has a second car, with a sticker on it.
  Together({{&ann, called(ann) + R"(click buttonNextVehicle; wait 1; click key_buy; wait 2; recover 60; click Tuning
                                    click Stickers 60; wait 2; press 74 200 1; click *Buy; wait 1; recover 60)"},
            {&bob, asks(bob, cleo)},
            {&cleo, asks(cleo, bob)}});

  const std::string saloon = " 8b08ad0bffb5493585a3e019ce2f62a7 with 0",
                    pip = " 48e554a3e4b24e48acabf049e3dbd334 with 1";
  const std::string lobby = "click buttonPlay; click With others; until LobbyController 20; wait 1;";
  const std::string arrive = "until scenes/town 90; recover 60;";
  const std::string quick = lobby + "until *1/10 30; click buttonQuickPlay;" + arrive;
  ann.Do(lobby + "click createButton;" + arrive + "room");

  // Strangers with clients of their own crowd the room's chat, and one of them would like to be rid of Bob.
  const std::string seen = ann.Lines("Room: ").back(), room = seen.substr(0, seen.find(':'));
  std::deque<Bare::ChatLine> crowd;
  for (int i = 0; i < 12; ++i)
    crowd.emplace_back(servers.Port() + 2)
        .Say("CONNECT_TO_ROOM", fmt::format(R"({{"roomId":"{}","maxPlayers":"10"}})", room));
  bob.Do(quick);
  cleo.Do(lobby + "click buttonQuickPlay;" + arrive);
  Bare::ChatLine stranger(servers.Port() + 2);
  const auto everybody = stranger.Answer("CONNECT_TO_ROOM", R"({"roomId":"global"})")["roomUserList"];
  for (const engine::JsonValue& one : everybody.Items())
    if (one["name"].AsString() == "Bob")
      stranger.Say("KICK_USER",
                   fmt::format(R"({{"roomId":"{}","kickUserExtId":"{}"}})", room, one["extId"].AsString()));
  REQUIRE(stranger.IsAnswered());
  See({&ann, &bob, &cleo}, "Ann*" + pip + ", Bob" + saloon + ", Cleo" + saloon);

  const std::string home =  // an event may run, which he is asked about
      "recover 20; click buttonPause; wait 0.6; click buttonGarage; wait 1; try level_to_garage; until scenes/garage "
      "60;";
  const std::string changeCar =
      "click buttonPause; wait 0.6; click buttonChangeCar; wait 2; click buttonNext; wait 2;"
      "click buttonSelect; wait 2; recover 30";
  ann.Do(changeCar);
  See({&ann, &bob, &cleo}, "Ann*" + saloon + ", Bob" + saloon + ", Cleo" + saloon);
  ann.Do(changeCar);

  // The host's line hangs, and the chat starts anew.
  ann.Signal(SIGSTOP);
  servers.Chat.reset();
  See({&bob, &cleo}, "Ann*" + pip + ", Bob" + saloon + ", Cleo" + saloon);
  std::this_thread::sleep_for(std::chrono::seconds(15));
  servers.StartChatServer();
  ann.Signal(SIGCONT);
  See({&ann, &bob, &cleo}, "Ann*" + pip + ", Bob" + saloon + ", Cleo" + saloon);

  // Cleo opens a room of her own, and Bob follows her from the workshop.
  cleo.Do(home + "recover 60;" + lobby + "click createButton;" + arrive);
  See({&cleo}, "Cleo*" + saloon);
  const std::string follow =
      "wait 1; click chat_navigation_private; wait 1; click menu; wait 1;"
      "click *Join 20;";
  bob.Do("workshop; until scenes/garage 90; gone fadeImage 60; wait 1; hold T 0.1;" + follow + arrive);
  See({&bob, &cleo}, "Bob" + saloon + ", Cleo*" + saloon);
  See({&ann}, "Ann*" + pip);

  // An event ends while he is in the workshop again, and pays him.
  bob.Do("until key_participate 120; recover 20; workshop; until scenes/garage 90; money");
  const int before = std::stoi(bob.Lines("Money: ").back());
  CHECK(bob.Says("Told: Finished", 90));
  bob.Do("money; click garage_to_room; until scenes/town 60; recover 60");
  CHECK(std::stoi(bob.Lines("Money: ").back()) > before);
  See({&bob, &cleo}, "Bob" + saloon + ", Cleo*" + saloon);

  // She removes him. He plays with Ann, tries to follow her again, and stays where he is.
  cleo.Do(
      "recover 20; hold Tab 0.1; wait 1; click buttonAction; wait 1; click chat_kick; wait 1; click key_yes; wait 1"
      "; hold Escape 0.1; wait 1");
  bob.Do("until scenes/garage 60; wait 3; recover 60;" + quick);
  See({&ann, &bob}, "Ann*" + pip + ", Bob" + saloon);
  bob.Do("hold T 0.1;" + follow + "wait 3; recover 30");
  CHECK(bob.Says("You can come back in 5 min"));
  See({&ann, &bob}, "Ann*" + pip + ", Bob" + saloon);

  // The host goes home.
  ann.Do(home);
  See({&bob}, "Bob*" + saloon);
  cleo.Do(home + "recover 60;" + quick);
  See({&bob, &cleo}, "Bob*" + saloon + ", Cleo" + saloon);
}
