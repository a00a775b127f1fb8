// Two players spend an evening together in the chat and in a gang, and come back when the week is over.
// A menu takes no click in its first moment, so scripts wait there.
#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include "testing/players.h"

using namespace Played;

TEST_CASE("an evening: friends, a gang, a chat that goes and comes, a drift, and the week's cups and prizes") {
  Servers servers(false);
  servers.Date = "2040-01-15 12:00:00";  // the gangs compete in drifting in this week
  servers.Start();
  std::filesystem::create_directories(servers.Folder.Path + "/Ann/profile1");
  std::ofstream(servers.Folder.Path + "/Ann/profile1/remote_config.json") << R"({"player_starting_crystals": 2000})";

  auto arrive = [](const std::string& name) {
    return "until scenes/garage 90; recover 60; click buttonName; until EditUserDialog; type " + name +
           "; gone EditUserDialog 30; click buttonChat; pause here;";
  };
  const std::string loseTheChat = R"(
    recover 60; click buttonChat; click chat_navigation_clan 30; pause in a gang; until chat_offline 60; pause cut off
    gone chat_offline 90;)";
  Player ann(servers, "Ann",
             arrive("Ann") + R"(
    type anybody there; click chat_navigation_private; click accept 90; click Bob 30; type hello Bob
    pause greeted; until *hello Ann 90; picture 1 friends; click closeChat
    click buttonClan; click key_create_gang; until inputName; touch inputName 0.1; type Night shift; touch inputTag 0.1
    type APEX; touch inputDescription 0.1; type We drive.; click buttonCreate; until buttonRequests 60
    pause founded
    click buttonRequests; click buttonAccept 90; wait 1;)" +
                 loseTheChat + R"(
    pause back; type so am I; until *good to hear 90; picture 2 gang
    click chat_navigation_private; until Robert 90; click closeChat
    click buttonPlay; click Alone in the city; click level_town; until scenes/town 90; recover 90; drift 200; wait 3
    click buttonPause; click buttonGarage; until scenes/garage 90; recover 60
    click buttonTournaments; until [APEX] Ann 60; picture 3 players; click tournament_of_gangs
    until key_tournament_drifters_title 60; until [APEX] Night shift 60; picture 4 gangs; quit)");
  Player bob(servers, "Bob",
             arrive("Bob") + R"(
    click *anybody there 90; wait 1; click chat_add_to_friend; until *Friend request sent 30
    pause greeted; click chat_navigation_private; click Ann 30; until *hello Bob 90; type hello Ann; click closeChat
    pause founded; click buttonClan; click buttonJoinRequest 60; until buttonLeave 90;)" +
                 loseTheChat + R"(
    type I am back; until *I am back 30; pause back; until *so am I 90; type good to hear; until *good to hear 30
    click closeChat; click buttonName; until EditUserDialog; type Robert; gone EditUserDialog 30; pause done; quit)");

  auto meet = [&](const std::string& where) {
    if (ann.Says("Paused: " + where, Patience) && bob.Says("Paused: " + where, Patience)) return;
    for (Player* player : {&ann, &bob}) player->Finish(10);  // waits for their last output and pictures
    FAIL("they never both came to: ", where);
  };
  auto goOn = [&](const std::string& where) {
    for (Player* player : {&ann, &bob}) player->GoOn(where);
  };
  for (const char* where : {"here", "greeted", "founded"}) {
    meet(where);
    goOn(where);
  }
  meet("in a gang");
  servers.Chat.reset();
  goOn("in a gang");
  meet("cut off");
  servers.StartChatServer();
  goOn("cut off");
  meet("back");
  goOn("back");
  REQUIRE(ann.Finish());
  bob.GoOn("done");
  REQUIRE(bob.Finish());

  servers.Date = "2040-01-16 11:00:00";
  servers.StartGameServer();
  Player later(servers, "Ann", R"(
    until scenes/garage 90; take key_received_tournament_reward 90; picture 5 prize; recover 90
    click buttonClan; until TrophyClanPreviewItem 90; click buttonTrophies; until *Drifters; picture 6 cup; quit)");
  CHECK(later.Finish());
}

TEST_CASE("a room's board shows its players, and from there a player befriends, reports and removes another") {
  Servers servers;
  Player host(servers, "host", IntoLobby + R"(
    click createButton; until scenes/town 90; meet 600; recover 60; hold Tab 0.1; until *<sprite name=Admin> Player 30
    click buttonAction 30; wait 1; click chat_add_to_friend; until *Friend request sent 30
    click buttonAction; wait 1; click chat_report; until *Report Player; type he rams me
    until chat_report_sent 30
    click buttonAction; wait 1; picture board; click chat_kick; part 60; quit)");
  Player guest(servers, "guest", IntoLobby + QuickPlay + R"(
    meet 90; until key_you_have_been_kicked 300; quit)");
  CHECK(host.Finish());
  CHECK(guest.Finish());
}
