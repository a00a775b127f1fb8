// Players play the built game against the built servers. Their pictures are left in build/pictures/game. Scripts can't
// see the road, and traffic and starting places are random. So a drive whose result matters takes place on Market
// Field, where there is no traffic, along the free aisle at 244 north. Players wait for each other, not for a fixed
// time.
#include <doctest/doctest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <optional>

#include "engine/math/vector.h"
#include "testing/page_example.h"
#include "testing/players.h"

using namespace Played;

namespace {

struct Sighting {  // a line that the step "cars" has printed
  double Time = 0;
  engine::Vec3 Place;
  float Speed = 0;  // in metres a second
};

std::vector<Sighting> Cars(const Player& player, const std::string& whose) {  // "Own" or "Other"
  std::vector<Sighting> cars;
  for (const std::string& line : player.Lines(whose + " car "))
    if (Sighting s;
        std::sscanf(line.c_str(), "%lf: %f %f %f, %f", &s.Time, &s.Place.x, &s.Place.y, &s.Place.z, &s.Speed) == 5)
      cars.push_back(s);
  return cars;
}

// The median distance between a player's car and its copy, while the car was between the slowest and the fastest speed.
// Single distances say little, because a busy machine may delay either player.
std::optional<float> UsualError(const std::vector<Sighting>& owner, const std::vector<Sighting>& copy, float slowest,
                                float fastest) {
  std::vector<float> errors;
  for (const Sighting& seen : copy) {
    auto after = std::ranges::lower_bound(owner, seen.Time, {}, &Sighting::Time);
    if (after == owner.begin() || after == owner.end()) continue;
    auto before = after - 1;
    if (std::min(before->Speed, after->Speed) < slowest || std::max(before->Speed, after->Speed) > fastest) continue;
    float part = float((seen.Time - before->Time) / (after->Time - before->Time));
    engine::Vec3 truth = engine::Lerp(before->Place, after->Place, part);
    errors.push_back(engine::Length(seen.Place - truth));
  }
  if (errors.empty()) return {};
  std::ranges::nth_element(errors, errors.begin() + std::ssize(errors) / 2);
  return errors[errors.size() / 2];
}

}  // namespace

TEST_CASE("alone: from the garage into the town, a drive that goes on in the background, and home") {
  Servers servers;
  Player player(servers, "alone",
                R"(
    until scenes/garage 90; wait 1; picture 1 garage
    click buttonPlay; picture 2 modes; click Alone in the city; picture 3 levels; click level_town
    until scenes/town 90; cars 60; wait 2; picture 4 town
    go 125 244 90; wait 1; away; hold W 7; back
    go 300 588 90; wait 1; hold W 3; picture 5 driving; hold W 12; picture 6 far from home
    )" + PageExample("docs/quests.md", "steps") +
                    R"(; until The next one to Dock Road 10; recover 20
    click buttonPause; click buttonGarage; wait 1; click level_to_garage
    until scenes/garage 60; wait 1; picture 7 home; quit)");
  REQUIRE(player.Finish());
  auto crossedTheField = [](const Sighting& car) { return car.Place.z < 385 && car.Place.x > 180 && car.Speed > 15; };
  CHECK(std::ranges::any_of(Cars(player, "Own"), crossedTheField));
  for (const std::string& error : player.Lines("error: ")) FAIL_CHECK(error);
}

TEST_CASE("the garage's door leads into the tuning shop and out again in the same car, alone and from a room") {
  Servers servers;
  std::filesystem::create_directories(servers.Folder.Path + "/visitor/profile1");
  std::ofstream(servers.Folder.Path + "/visitor/profile1/remote_config.json")
      << R"({ "player_starting_money": 30000 })";
  const std::string visit = R"(until scenes/town 90; recover 90; workshop; until scenes/garage 90; until *Exit 60
    gone fadeImage 60; facts 0; click *Exit; recover 120; until scenes/town; facts 0; car;)";
  const std::string alone = R"(
    until scenes/garage 90; recover 60; click buttonNextVehicle; until Pip; wait 1; click buttonPlay;
    click reward_take; until Pip; click buttonPreviousVehicle; until Marlin
    click buttonPlay; click Alone in the city; click level_town;)" +
                            visit;
  // The garage shows Pip first, the car that the player bought last. But he drives Marlin.
  const std::string together = R"(click buttonPause; click buttonGarage; until scenes/garage 60; recover 60; until Pip
    click buttonPreviousVehicle; until Marlin;)" +
                               IntoLobby + "click createButton;" + visit;
  Player player(servers, "visitor", alone + together + R"(
    picture back in the room; until key_technical_issue 90; click key_garage; until scenes/garage 60; until buttonPlay 30; quit)");
  REQUIRE(player.Says("back in the room.png", Patience));
  servers.StartGameServer();  // a player who loses his room is then in the garage, not in the tuning shop
  CHECK(player.Finish());
  CHECK(player.Lines("Model: ") == std::vector<std::string>(4, "car_marlin"));
  const std::vector<std::string> starts = player.Lines("Car: ");
  CHECK(starts.size() == 2);
  for (const std::string& start : starts) {  // starts at the workshop's door, not at the usual start
    engine::Vec2 at;
    REQUIRE(std::sscanf(start.c_str(), "%f %f", &at.x, &at.y) == 2);
    CHECK(Distance(at, engine::Vec2{112, 368}) < 30);
  }
}

TEST_CASE("together: one is killed and comes back, the server starts anew, and they find each other again") {
  Servers servers;
  const std::string meetAgain = R"(
    until key_technical_issue 90; picture lost connection; click key_garage; gone scenes/town 30
    )" + IntoLobby;
  Player host(servers, "staying",
              IntoLobby + R"(
    click createButton; until scenes/town 90; meet 600; part 90; meet 600; )" +
                  meetAgain + R"(
    click createButton; until scenes/town 90; meet 600; wait 3; quit)");
  const std::string join = QuickPlay + "meet 90;";
  {
    Player guest(servers, "killed", IntoLobby + join + "picture met; wait 100");
    REQUIRE(guest.Says("met.png", Patience));
    guest.Kill();
  }
  const std::string untilHostHasGone = "part 600; quit";
  Player guest(servers, "killed", IntoLobby + join + "picture met again; " + meetAgain + join + untilHostHasGone);
  REQUIRE(guest.Says("met again.png", Patience));
  servers.StartGameServer();
  CHECK(guest.Finish());
  CHECK(host.Finish());
}

TEST_CASE("together: two players see each other's cars where they are") {
  Servers servers;
  Player host(servers, "host", IntoLobby + R"(
    click createButton; until scenes/town 90; meet 600; go 125 244 90; wait 3; cars; wait 3
    hold W 4.5; wait 1; visit; hold Space 2; picture with guest; part 60; quit)");
  Player guest(servers, "guest", IntoLobby + QuickPlay + R"(
    cars 60; meet 90; go 245 238 0; wait 4
    near 60; wait 2; picture with host; wait 3; quit)");
  REQUIRE(guest.Finish());
  REQUIRE(host.Finish());
  auto truth = Cars(host, "Own"), seen = Cars(guest, "Other");
  // The jump to the guest is no drive, so it doesn't count.
  std::erase_if(truth, [](const Sighting& car) { return car.Place.x > 230; });
  REQUIRE(!truth.empty());
  auto standing = UsualError(truth, seen, 0, 0.1f), driving = UsualError(truth, seen, 12, 18);
  REQUIRE(standing);
  REQUIRE(driving);
  MESSAGE("standing: ", *standing, " m, at 15 m/s: ", *driving, " m");
  CHECK(*standing < 0.5f);
  CHECK(*driving < 2);
  for (const Player* player : {&host, &guest})
    for (const std::string& error : player->Lines("error: ")) FAIL_CHECK(error);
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
               IntoLobby + QuickPlay + begin + R"(
    go 176 244 90; wait 2; near 30; wait 3; hold W 2.8; until key_cargo_captured 5; hold Space 2;)" +
                   end);
  CHECK(carrier.Finish());
  CHECK(rival.Finish());
}

TEST_CASE("a player without a server is told so, tries again when it is there, and signs in") {
  Servers servers(false);
  Player player(servers, "starting", R"(
    until key_synchronization_error 60; picture no server; pause silent; click key_retry
    until scenes/garage 60; recover 60; click buttonPlay; click Alone in the city; click level_town; job 90; hold E 0.1
    click buttonPause; click buttonGarage; until scenes/garage 60; recover 60; facts
    click buttonSignIn; click garage_save_there; gone scenes/garage; until scenes/garage 60; wait 1; quit)");
  REQUIRE(player.Says("Paused: silent", Patience));
  servers.Start();
  player.GoOn("silent");
  REQUIRE(player.Finish());
  CHECK(player.Says("[GameData] Initialize, isGuest: False"));
  const std::string money = player.Lines("Money: ").at(0);
  CHECK(std::stoi(money) >= std::stoi(player.Lines("The job pays ").at(0)));
  // The next start finds the account, and its progress on the server.
  Player again(servers, "starting", "until scenes/garage 60; facts; quit");
  REQUIRE(again.Finish());
  CHECK(again.Says("[GameData] Initialize, isGuest: False"));
  CHECK(again.Lines("Money: ").at(0) == money);
}

TEST_CASE("a player with a banned address is told so, also when he looks for others, and can drive alone") {
  Servers servers(false);
  std::filesystem::create_directories(servers.Folder.Path + "/servers");
  std::ofstream(servers.Folder.Path + "/servers/banned.txt") << "127.0.0.1 somebody else in this house\n";
  servers.Start();
  Player player(servers, "neighbour", R"(
    until chat_banned 90; click key_ok; until scenes/garage 60; recover 60; click buttonPlay; click With others
    until chat_banned 60; picture banned; click key_garage; recover 60; click buttonPlay; click Alone in the city
    click level_town; until scenes/town 90; recover 60; quit)");
  CHECK(player.Finish());
}

TEST_CASE("the game names the place of damaged content, and the rest of it works") {
  Servers servers;
  std::string content = servers.Folder.Path + "/content";
  std::filesystem::copy("content", content, std::filesystem::copy_options::recursive);
  std::ofstream(content + "/ui/gallery.json") << "{\n  \"gallery\": { \"object\": nul";
  std::ofstream(content + "/texts/en/gallery.json") << "[";
  Player player(servers, "damaged", "until scenes/garage 60; quit", content);
  CHECK(player.Finish());
  CHECK(player.Says("ui/gallery.json:2: "));
  CHECK(player.Says("texts/en/gallery.json:1: "));

  // The game can't go on without the garage: it tells the player, and he may try again.
  std::ofstream(content + "/scenes/garage.json") << "{";
  Player lost(servers, "lost", R"(
    until key_content_loading_error 60; picture no garage; click key_retry; until key_content_loading_error 60; quit)",
              content);
  CHECK(lost.Finish());
  Player nothing(servers, "nothing", "quit", content + "/none");
  CHECK(nothing.Says("The game's content is missing: ", Patience));
}
