// These tests do things a second time, or interrupt them. Many faults don't show before that.
#include <doctest/doctest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "testing/players.h"

using namespace Played;

namespace second_time {

const std::string Phone = "hold J 0.1; click ", Escape = "hold Escape 0.05;", Chat = "hold T 0.1; until ChatPanel 5;",
                  Stand = "go 125 244 90; wait 1;", Hops = Phone + "phone_hops; until LowriderUiManager 5;",
                  Drive = "click buttonPlay; click Alone in the city; click level_town; recover 90;";

void Set(const Servers& servers, const std::string& who, const std::string& settings) {
  std::filesystem::create_directories(servers.Folder.Path + "/" + who + "/profile1");
  std::ofstream(servers.Folder.Path + "/" + who + "/profile1/remote_config.json") << settings;
}
std::string AndDriveOn(const std::vector<std::string>& moments) {
  std::string steps = "money;";
  for (const std::string& moment : moments) steps += Stand + moment + "recover 30;" + Stand + "hold W 2; car; money;";
  return steps;
}
int CheckThatHeDroveOn(const Player& player, size_t times) {  // returns the player's money
  const std::vector<std::string> money = player.Lines("Money: "), cars = player.Lines("Car: ");
  REQUIRE_FALSE(money.empty());
  CHECK(size_t(std::ranges::count(money, money.front())) == money.size());
  CHECK(cars.size() == times);
  for (const std::string& car : cars)  // east, north, heading, metres a second
    CHECK(std::stof(car.substr(car.rfind(' ') + 1)) > 3);
  for (const std::string& error : player.Lines("error: ")) FAIL_CHECK(error);
  return std::stoi(money.front());
}

}  // namespace second_time

TEST_CASE("after any interruption the car drives on and the money is right") {
  using namespace second_time;
  Servers servers;
  Set(servers, "hasty", R"({ "player_starting_money": 30000 })");
  const std::vector<std::string> moments = {
      Hops + Chat + "type wasd; " + Escape + "until LowriderUiManager 5;" + Escape,
      Phone + "phone_hops;" + Escape + "recover 30;" + Stand + Hops + Escape,
      Phone + "key_repair; wait 0.2; recover 30;" + Phone + "level_change_car; wait 0.3;" + Escape,
      Phone + "level_change_car; click buttonNext; click buttonSelect; recover 20; " + Phone + "level_change_car;" +
          Escape,
      "click buttonPause; click buttonChangeCar; wait 0.3; hold Escape 0.05; click buttonPause; click "
      "buttonTeleportToStart;",
      Chat + "type W; wait 0.3;" + Escape + Chat + Escape + "click buttonPause;" + Escape,
      "hold M 0.1; wait 0.6; hold M 0.1; wait 0.3; hold M 0.1; wait 0.6;" + Escape,
      Escape + "wait 0.3;" + Escape + "click buttonPause; click buttonSettings; wait 0.3;" + Escape,
      "workshop; until scenes/garage 60; recover 60;",
  };
  Player player(
      servers, "hasty",
      "until scenes/garage 90; recover 60; click buttonNextVehicle; until Pip; wait 1; click buttonPlay; click "
      "reward_take;" +
          Drive + AndDriveOn(moments) + "facts;" + Stand + Hops + "quit");
  REQUIRE(player.Finish());
  const int money = CheckThatHeDroveOn(player, moments.size());
  const std::vector<std::string> car = player.Lines("Model: ");

  Player again(servers, "hasty", "until scenes/garage 90; recover 60; facts;" + Drive + AndDriveOn({""}) + "quit");
  REQUIRE(again.Finish());
  CHECK(again.Lines("Model: ") == car);
  CHECK(CheckThatHeDroveOn(again, 1) == money);
}

TEST_CASE("an advert may interrupt anything, and the car drives on") {
  using namespace second_time;
  Servers servers;
  Set(servers, "patient", R"({ "Inter_Delay": 0, "Inter_Timer": 1, "gameplay_full_screen_ad_interval": 15 })");
  const std::string content = servers.Folder.Path + "/content", advert = "until FullScreenAdPanel 90;";
  std::filesystem::copy("content", content, std::filesystem::copy_options::recursive);
  std::ofstream(content + "/platform/services.json") << R"({ "config": {
    "AdlumeInterstitialUnitId": "development-interstitial", "FetchOnStart": true } })";
  const std::vector<std::string> moments = {Hops + advert, Chat + "type hello;" + advert, "hold W 3;" + advert,
                                            "hold J 0.1;" + advert};
  Player player(servers, "patient", "until scenes/garage 90; recover 60;" + Drive + AndDriveOn(moments) + "quit",
                content);
  REQUIRE(player.Finish());
  CheckThatHeDroveOn(player, moments.size());
}
