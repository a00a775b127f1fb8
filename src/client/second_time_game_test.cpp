// Everything works the first time. Here each thing is begun again while another one goes on, or is cut short.
#include <doctest/doctest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "testing/players.h"

using namespace Played;

TEST_CASE("whatever cuts short whatever, the car drives on and the money is right") {
  Servers servers;
  std::filesystem::create_directories(servers.Folder.Path + "/hasty/profile1");
  std::ofstream(servers.Folder.Path + "/hasty/profile1/remote_config.json") << R"({ "player_starting_money": 30000 })";
  const std::string phone = "hold F 0.1; click ", escape = "hold Escape 0.05;", chat = "hold T 0.1; until ChatPanel 5;";
  const std::string drive =
      "click buttonPlay; click Alone in the city; click level_town; until scenes/town 90; recover 90;";
  const std::vector<std::string> moments = {
      phone + "phone_hops; until LowriderUiManager 5;" + chat + "type wasd; " + escape + "until LowriderUiManager 5;" +
          escape,
      phone + "phone_hops;" + escape + phone + "phone_hops;" + escape,
      phone + "key_repair; wait 0.2; recover 30;" + phone + "level_change_car; wait 0.3;" + escape,
      phone + "level_change_car; click buttonNext; click buttonSelect; recover 20; " + phone + "level_change_car;" +
          escape,
      "click buttonPause; click buttonChangeCar; wait 0.3; hold Escape 0.05; click buttonPause; click "
      "buttonTeleportToStart;",
      chat + "type W; wait 0.3;" + escape + chat + escape + "click buttonPause;" + escape,
      "hold M 0.1; wait 0.6; hold M 0.1; wait 0.3; hold M 0.1; wait 0.6;" + escape,
      escape + "wait 0.3;" + escape + "click buttonPause; click buttonSettings; wait 0.3;" + escape,
      "workshop; until scenes/garage 60; recover 60;" + drive,
  };
  std::string steps =
      "until scenes/garage 90; recover 60; click buttonNextVehicle; until Pip; click buttonPlay; click reward_take;" +
      drive + "money;";
  for (const std::string& moment : moments)
    steps += "go 125 244 90; wait 1;" + moment + "recover 30; go 125 244 90; wait 1; hold W 2; car; money;";
  Player player(servers, "hasty", steps + "quit");
  REQUIRE(player.Finish(400));
  const std::vector<std::string> money = player.Lines("Money: ");
  CHECK(money == std::vector(moments.size() + 1, money.front()));
  for (const std::string& car : player.Lines("Car: "))  // east, north, heading, metres a second
    CHECK(std::stof(car.substr(car.rfind(' ') + 1)) > 3);
  for (const std::string& error : player.Lines("error: ")) FAIL_CHECK(error);
}
