// Three players spend an evening in several rooms. The three parts can run side by side. After each step, all screens
// must show the same: the players, the host, each player's car, and its number of stickers.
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

struct Friend : Player {  // a player who takes his steps one after another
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
    Finish(20);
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

// Checks that all friends see the expected room. It waits up to 20 rounds, since news takes a moment to reach them.
void See(const std::vector<Friend*>& friends, const std::string& expected) {
  std::vector<std::string> seen;
  for (int attempt = 0; attempt < 20; ++attempt) {
    seen.clear();
    for (Friend* who : friends) who->Begin("wait 0.5; room");
    for (Friend* who : friends) {
      who->End();
      const std::string room = who->Lines("Room: ").back();
      seen.push_back(room.substr(std::min(room.find(": ") + 2, room.size())));
    }
    if (std::ranges::count(seen, expected) == std::ssize(seen)) return;
  }
  for (const std::string& room : seen) CHECK(room == expected);
}

struct Evening : Servers {
  Evening() : Servers(false) {
    const std::string pause = R"("ge_cooldown_between_events": 30)";
    Set("/servers/server", pause);
    Set("/Cleo/profile1", pause + R"(, "player_starting_money": 500000, "ge_drift_master_duration_gameplay": 30,
                                     "ge_drift_master_min_players": 2, "ge_big_smash_active": false,
                                     "ge_mega_crash_active": false, "ge_wild_courier_active": false,
                                     "ge_fierce_delivery_active": false)");
    Start();
  }

 private:
  void Set(const std::string& whose, const std::string& settings) {
    std::filesystem::create_directories(Folder.Path + whose);
    std::ofstream(Folder.Path + whose + "/remote_config.json") << "{" << settings << "}";
  }
};

const std::string Saloon = " 8b08ad0bffb5493585a3e019ce2f62a7 with 0";
const std::string Pip = " 48e554a3e4b24e48acabf049e3dbd334 with 1";

const std::string Arrive = "until scenes/town 90; recover 60;";
const std::string Lobby = "click buttonPlay; click With others; until LobbyController 20;";
const std::string Create = Lobby + "click createButton;" + Arrive;
const std::string Quick = Lobby + "until *1/10 30; click buttonQuickPlay;" + Arrive;
const std::string Home =  // an event may be running, and ask whether he takes part
    "recover 20; click buttonPause; click buttonGarage; wait 1; try level_to_garage; until scenes/garage 60; recover "
    "60;";
const std::string Workshop =
    "workshop; until scenes/garage 90; gone fadeImage 60; gone LoadingResourcesPanel 60; wait 1;";
const std::string TakeFirstCar =
    "click buttonPause; click buttonChangeCar; wait 2; click buttonSelect; wait 1; recover 30;";
const std::string TakeSecondCar =
    "click buttonPause; click buttonChangeCar; click buttonNext; wait 2; click buttonSelect; wait 1; recover 30;";
const std::string Follow =
    "hold T 0.1; click chat_navigation_private; try minimizedActions; wait 1; click menu; wait 1; click *Join 20;";
const std::string Remove = "recover 20; hold Tab 0.1; click buttonAction; click chat_kick; wait 1; hold Escape 0.1;";

std::string Called(const Friend& who) {
  return "recover 60; click buttonName; until EditUserDialog; type " + who.Name + "; gone EditUserDialog 30;";
}
std::string Asks(const Friend& who, const Friend& other) {  // two players who ask each other become friends
  return Called(who) + "click buttonChat; wait 1; type I am " + who.Name + "; until *I am " + other.Name +
         " 60; wait 1; click *I am " + other.Name +
         "; click chat_add_to_friend; until *Friend request sent 30; click chat_navigation_private; until " +
         other.Name + " 60; click closeChat; recover 30;";
}

}  // namespace

TEST_CASE("players follow a friend from the street, in another car, and from the workshop") {
  Evening evening;
  Friend ann(evening, "Ann"), bob(evening, "Bob"), cleo(evening, "Cleo");
  // Cleo has a second car, with a sticker on it, but drives the first one through the city.
  bob.Begin(Asks(bob, cleo));
  cleo.Begin(Asks(cleo, bob) +
             R"(click buttonNextVehicle; until key_buy; wait 1; click key_buy; wait 2; recover 60; click Tuning
                                  click Stickers 60; wait 2; press 74 200 1; click buy; recover 60
                                  click buttonPreviousVehicle; wait 1; click buttonPlay; click Alone in the city
                                  click level_town;)" +
             Arrive);
  ann.Do(Called(ann) + Create + "room");

  // Strangers with other clients fill the room's chat, and one of them tries to remove Bob.
  const std::string seen = ann.Lines("Room: ").back(), room = seen.substr(0, seen.find(':'));
  std::deque<Bare::ChatLine> crowd;
  for (int i = 0; i < 12; ++i)
    crowd.emplace_back(evening.Port() + 2)
        .Say("CONNECT_TO_ROOM", fmt::format(R"({{"roomId":"{}","maxPlayers":"10"}})", room));
  bob.End();
  bob.Do(Quick);
  Bare::ChatLine stranger(evening.Port() + 2);
  const auto everybody = stranger.Answer("CONNECT_TO_ROOM", R"({"roomId":"global"})")["roomUserList"];
  for (const engine::JsonValue& one : everybody.Items())
    if (one["name"].AsString() == "Bob")
      stranger.Say("KICK_USER",
                   fmt::format(R"({{"roomId":"{}","kickUserExtId":"{}"}})", room, one["extId"].AsString()));
  REQUIRE(stranger.IsAnswered());

  // Cleo takes her other car on the street, and follows Bob in it.
  cleo.End();
  cleo.Do(TakeSecondCar + Follow + "meet 90; recover 60");
  See({&ann, &bob, &cleo}, "Ann*" + Saloon + ", Bob" + Saloon + ", Cleo" + Pip);
  cleo.Do(TakeFirstCar);
  See({&ann, &bob, &cleo}, "Ann*" + Saloon + ", Bob" + Saloon + ", Cleo" + Saloon);

  // She opens a room of her own. Bob comes back to Ann from the workshop. From his next visit there he follows Cleo.
  Together({{&cleo, Home + Create}, {&bob, Workshop + "click *Exit 60;" + Arrive}});
  See({&ann, &bob}, "Ann*" + Saloon + ", Bob" + Saloon);
  bob.Do(Workshop + Follow + "wait 1; click chat_join_friend_prefix;" + Arrive);  // he agrees to lose his old room
  See({&bob, &cleo}, "Bob" + Saloon + ", Cleo*" + Saloon);
  See({&ann}, "Ann*" + Saloon);
}

TEST_CASE("a host stays host while the chat is away or his connection hangs, and can remove a player in the workshop") {
  Evening evening;
  Friend bob(evening, "Bob"), cleo(evening, "Cleo");
  Together({{&bob, Called(bob)}, {&cleo, Called(cleo)}});
  evening.Chat.reset();
  cleo.Do(Create);
  evening.StartChatServer();
  bob.Do(Quick);

  // The chat restarts while Cleo's game hangs.
  cleo.Signal(SIGSTOP);
  evening.StartChatServer();
  std::this_thread::sleep_for(std::chrono::seconds(12));
  See({&bob}, "Bob" + Saloon + ", Cleo*" + Saloon);
  cleo.Signal(SIGCONT);
  See({&bob, &cleo}, "Bob" + Saloon + ", Cleo*" + Saloon);

  // An event ends while Bob is in the workshop, and pays him. Then Cleo removes him.
  bob.Do("until key_participate 120; money; recover 20;" + Workshop);
  const int before = std::stoi(bob.Lines("Money: ").back());
  Together({{&bob, "hold T 0.1; wait 1; type Back soon; click closeChat"}, {&cleo, "until *Back soon 30"}});
  CHECK(bob.Says("Told: Finished", 90));
  bob.Do("money");
  CHECK(std::stoi(bob.Lines("Money: ").back()) > before);
  cleo.Do(Remove);
  bob.Do("until key_you_have_been_kicked 30");
  See({&cleo}, "Cleo*" + Saloon);
}

TEST_CASE("a player can't follow the host who removed him, stays in his next room, and becomes host there") {
  Evening evening;
  Friend ann(evening, "Ann"), bob(evening, "Bob"), cleo(evening, "Cleo");
  Together({{&ann, Called(ann)}, {&bob, Asks(bob, cleo)}, {&cleo, Asks(cleo, bob) + Create}});
  Together({{&ann, Create}, {&bob, Follow + Arrive}});
  See({&bob, &cleo}, "Bob" + Saloon + ", Cleo*" + Saloon);
  cleo.Do(Remove);
  bob.Do("until key_you_have_been_kicked 30; recover 60;" + Quick);
  See({&ann, &bob}, "Ann*" + Saloon + ", Bob" + Saloon);
  bob.Do(Follow + "wait 3; recover 30");
  CHECK(bob.Says("You can come back in 5 min"));
  See({&ann, &bob}, "Ann*" + Saloon + ", Bob" + Saloon);

  // The host goes home, and Cleo comes.
  Together({{&ann, Home}, {&cleo, Home + Quick}});
  See({&bob, &cleo}, "Bob*" + Saloon + ", Cleo" + Saloon);
}
