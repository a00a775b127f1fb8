// Players play the built game against the built servers. What they saw is left in build/pictures/game.
// Scripts drive blind, and places to start and the traffic are left to chance. So a drive that is judged takes place on
// Market Field, where no traffic comes, along the free aisle at 244 north. Players wait for each other, not for time.
#include <doctest/doctest.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>
#include <thread>

#include "engine/math/vector.h"
#include "testing/folder.h"
#include "testing/process.h"

namespace {

struct Sighting {  // a line of the step "cars"
  double Time = 0;
  engine::Vec3 Place;
  float Speed = 0;  // in metres a second
};

class Servers {
 public:
  explicit Servers(bool start = true) {
    if (start) Start();
  }
  ~Servers() { m_Game.reset(), m_Chat.reset(); }
  void Start() {
    m_Chat.emplace("kerbside-chat", Settings("servers"), Folder.Path + "/chat.log");
    StartGameServer();
  }
  void StartGameServer() {
    m_Game.reset();
    std::vector<std::string> settings = Settings("servers");
    settings.push_back("--local");
    m_Game.emplace("kerbside-server", settings, Folder.Path + "/server.log");
  }
  std::vector<std::string> Settings(const std::string& who) const {
    std::filesystem::create_directories(Folder.Path + "/" + who);
    return {"--data",
            Folder.Path + "/" + who,
            "--port",
            Port,
            "--http-port",
            HttpPort,
            "--chat-port",
            ChatPort,
            "--chat-events-port",
            EventsPort,
            "--service-key",
            "0123456789abcdef"};
  }
  TestFolder Folder;

 private:
  // The chat takes the port after its own, too.
  const int m_First = 20000 + getpid() * 8 % 12000;
  const std::string Port = std::to_string(m_First), HttpPort = std::to_string(m_First + 1),
                    ChatPort = std::to_string(m_First + 2), EventsPort = std::to_string(m_First + 4);
  std::optional<Process> m_Game, m_Chat;
};

class Player {
 public:
  Player(const Servers& servers, std::string name, const std::string& steps, const std::string& content = "content")
      : m_Name(std::move(name)), m_Folder(servers.Folder.Path + "/" + m_Name) {
    std::vector<std::string> settings = servers.Settings(m_Name);
    settings.insert(settings.end(),
                    {"--offscreen", "--mute", "--language", "en", "--content", content, "--steps", steps});
    m_Process.emplace("kerbside", settings, Log());
  }
  void Kill() { m_Process->End(SIGKILL); }
  bool Says(const std::string& words, double seconds = 0) const {  // in its log, within this time
    for (; seconds > 0 && Read().find(words) == std::string::npos; seconds -= 0.05)
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    return Read().find(words) != std::string::npos;
  }
  // True when all steps succeeded. Otherwise the end of the log says why.
  bool Finish(double seconds) {
    bool success = m_Process->Wait(seconds) == 0;
    std::string pictures = "build/pictures/game/" + m_Name;
    std::filesystem::create_directories(pictures);
    for (auto& file : std::filesystem::recursive_directory_iterator(m_Folder))
      if (file.path().extension() == ".png")
        std::filesystem::copy(file, pictures, std::filesystem::copy_options::overwrite_existing);
    std::string log = Read();
    if (!success) MESSAGE(m_Name, ": ", log.substr(log.size() - std::min<size_t>(log.size(), 2000)));
    return success;
  }
  std::vector<Sighting> Cars(const std::string& whose) const {  // "Own" or "Other"
    std::vector<Sighting> cars;
    std::istringstream lines(Read());
    for (std::string line; std::getline(lines, line);) {
      Sighting s;
      if (line.starts_with(whose + " car ") && std::sscanf(line.c_str() + whose.size() + 5, "%lf: %f %f %f, %f",
                                                           &s.Time, &s.Place.x, &s.Place.y, &s.Place.z, &s.Speed) == 5)
        cars.push_back(s);
    }
    return cars;
  }

 private:
  std::string Log() const { return m_Folder + ".log"; }
  std::string Read() const {
    std::ifstream stream(Log());
    return {std::istreambuf_iterator<char>(stream), {}};
  }
  std::string m_Name, m_Folder;
  std::optional<Process> m_Process;
};

// How far a copy was from its owner's car at most, among the moments when that drove within these speeds.
std::optional<float> WorstError(const std::vector<Sighting>& owner, const std::vector<Sighting>& copy, float slowest,
                                float fastest) {
  std::optional<float> worst;
  for (const Sighting& seen : copy) {
    auto after = std::ranges::lower_bound(owner, seen.Time, {}, &Sighting::Time);
    if (after == owner.begin() || after == owner.end()) continue;
    auto before = after - 1;
    if (std::min(before->Speed, after->Speed) < slowest || std::max(before->Speed, after->Speed) > fastest) continue;
    float part = float((seen.Time - before->Time) / (after->Time - before->Time));
    engine::Vec3 truth = engine::Lerp(before->Place, after->Place, part);
    worst = std::max(worst.value_or(0), engine::Length(seen.Place - truth));
  }
  return worst;
}

const std::string IntoLobby = "until scenes/garage 90; click buttonPlay; click With others; until LobbyController 20;";

}  // namespace

TEST_CASE("alone: from the garage into the town, a drive that goes on in the background, and home") {
  Servers servers;
  Player player(servers, "alone", R"(
    until scenes/garage 90; wait 1; picture 1 garage
    click buttonPlay; picture 2 modes; click Alone in the city; picture 3 levels; click "Level 1"
    until scenes/town 90; cars 60; wait 2; picture 4 town
    go 125 244 90; wait 1; away; hold W 7; back
    go 300 588 90; wait 1; hold W 3; picture 5 driving; hold W 12; picture 6 far from home
    click buttonPause; click buttonGarage; until scenes/garage 60; wait 1; picture 7 home; quit)");
  REQUIRE(player.Finish(200));
  auto crossedTheField = [](const Sighting& car) { return car.Place.z < 385 && car.Place.x > 180 && car.Speed > 15; };
  CHECK(std::ranges::any_of(player.Cars("Own"), crossedTheField));
}

TEST_CASE("together: one is killed and comes back, the server starts anew, and they find each other again") {
  Servers servers;
  const std::string meetAgain = R"(
    until key_technical_issue 90; picture lost connection; click key_garage; gone scenes/town 30
    until Collect 60; hold Escape 0.1; gone Collect; )" +
                                IntoLobby;
  Player host(servers, "staying",
              IntoLobby + R"(
    click createButton; until scenes/town 90; meet 90; part 90; meet 90; )" +
                  meetAgain + R"(
    click createButton; until scenes/town 90; meet 90; wait 3; quit)");
  const std::string join = "until 1/10 90; click buttonQuickPlay; until scenes/town 90; meet 90;";
  {
    Player guest(servers, "killed", IntoLobby + join + "picture met; wait 100");
    REQUIRE(guest.Says("met.png", 200));
    guest.Kill();
  }
  const std::string untilHostSeesToo = "wait 10; quit";
  Player guest(servers, "killed", IntoLobby + join + "picture met again; " + meetAgain + join + untilHostSeesToo);
  REQUIRE(guest.Says("met again.png", 200));
  servers.StartGameServer();
  CHECK(guest.Finish(200));
  CHECK(host.Finish(60));
}

TEST_CASE("together: two players see each other's cars where they are") {
  Servers servers;
  Player host(servers, "host", IntoLobby + R"(
    click createButton; until scenes/town 90; meet 90; go 125 244 90; wait 3; cars; wait 3
    hold W 4.5; wait 1; visit; hold Space 2; picture with guest; part 60; quit)");
  Player guest(servers, "guest", IntoLobby + R"(
    until 1/10 60; click buttonQuickPlay; until scenes/town 90; cars 60; meet 90; go 245 238 0; wait 4
    near 60; wait 2; picture with host; wait 3; quit)");
  REQUIRE(guest.Finish(300));
  REQUIRE(host.Finish(60));
  auto truth = host.Cars("Own"), seen = guest.Cars("Other");
  std::erase_if(truth, [](const Sighting& car) { return car.Place.x > 230; });  // the jump to the guest is no drive
  REQUIRE(!truth.empty());
  auto standing = WorstError(truth, seen, 0, 0.1f), driving = WorstError(truth, seen, 12, 18);
  REQUIRE(standing);
  REQUIRE(driving);
  MESSAGE("standing: ", *standing, " m, at 15 m/s: ", *driving, " m");
  CHECK(*standing < 0.5f);
  CHECK(*driving < 2);
}

TEST_CASE("together: a timed event from its announcement to its reward, in which the cargo changes hands") {
  Servers servers(false);
  for (const char* folder : {"/servers/server", "/carrier/profile1"}) {
    std::filesystem::create_directories(servers.Folder.Path + folder);
    std::ofstream(servers.Folder.Path + folder + "/remote_config.json") << R"({
      "ge_cooldown_between_events": 15, "ge_min_players": 2, "ge_fierce_delivery_duration_gameplay": 45,
      "ge_big_smash_active": false, "ge_drift_master_active": false, "ge_mega_crash_active": false,
      "ge_wild_courier_active": false })";
  }
  servers.Start();
  const std::string begin = "until scenes/town 90; until key_fierce_delivery 90; click key_participate 120;";
  const std::string end = "until GameEventsEndedInfoPanel 60; picture results; wait 3; quit";
  Player carrier(servers, "carrier",
                 IntoLobby + "click createButton;" + begin + R"(
    enter key_capture_cargo 30; until key_you_picked_up_cargo; go 190 244 0; until key_cargo_lost 30;)" +
                     end);
  Player rival(servers, "rival",
               IntoLobby + "until 1/10 90; click buttonQuickPlay;" + begin + R"(
    go 176 244 90; wait 2; near 30; wait 3; hold W 2.8; until key_cargo_captured 5; hold Space 2;)" +
                   end);
  CHECK(carrier.Finish(300));
  CHECK(rival.Finish(60));
}

TEST_CASE("a player without a server is told so, tries again when it is there, and signs in") {
  Servers servers(false);
  Player player(servers, "starting", R"(
    until key_synchronization_error 60; picture no server; wait 2; click key_retry
    until scenes/garage 60; wait 1; click buttonSignIn; gone scenes/garage; until scenes/garage 60; wait 1; quit)");
  REQUIRE(player.Says("no server.png", 60));
  servers.Start();
  REQUIRE(player.Finish(120));
  CHECK(player.Says("[GameData] Initialize, isGuest: False"));
  // The next start finds the account, and its progress on the server.
  Player again(servers, "starting", "until scenes/garage 60; quit");
  CHECK(again.Finish(60));
}

TEST_CASE("damaged content is named with its place, and the rest of the game works") {
  Servers servers;
  std::string content = servers.Folder.Path + "/content";
  std::filesystem::copy("content", content, std::filesystem::copy_options::recursive);
  std::ofstream(content + "/ui/gallery.json") << "{\n  \"gallery\": { \"object\": nul";
  std::ofstream(content + "/texts/en/gallery.json") << "[";
  Player player(servers, "damaged", "until scenes/garage 60; quit", content);
  CHECK(player.Finish(60));
  CHECK(player.Says("ui/gallery.json:2: "));
  CHECK(player.Says("texts/en/gallery.json:1: "));

  // Without the garage there is nothing to go on with: the player is told, and may try again.
  std::ofstream(content + "/scenes/garage.json") << "{";
  Player lost(servers, "lost", R"(
    until key_content_loading_error 60; picture no garage; click key_retry; until key_content_loading_error 60; quit)",
              content);
  CHECK(lost.Finish(60));
  Player nothing(servers, "nothing", "quit", content + "/none");
  CHECK(nothing.Says("The game's content is missing: ", 20));
}
