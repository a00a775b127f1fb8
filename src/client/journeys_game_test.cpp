// Players visit other servers and come home: what they had is still theirs.
#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include "testing/players.h"

using namespace Played;

namespace {

const std::string s_Arrive = "until scenes/garage 90; recover 60;", s_FoundGang = R"(
    click buttonName; until EditUserDialog; type Ann; gone EditUserDialog 30
    click buttonClan; click key_create_gang; until inputName; touch inputName 0.1; type Night shift; touch inputTag 0.1
    type APEX; touch inputDescription 0.1; type We drive.; click buttonCreate; until buttonRequests 60;)",
                  s_IsInGang = "until APEX 30; until Ann 30; click buttonClan; until buttonRequests 60;";

// A player whose device knows two servers: that of his friends, where he has a gang, and another one.
struct Traveller {
  Servers Home, Elsewhere;
  const std::string Name;

  explicit Traveller(std::string name) : Name(std::move(name)) {
    const std::string device = Home.Folder.Path + "/" + Name;
    std::filesystem::create_directories(device + "/profile1");
    std::ofstream(device + "/profile1/remote_config.json") << R"({"player_starting_crystals": 2000})";
    std::filesystem::create_directory_symlink(device, Elsewhere.Folder.Path + "/" + Name);
    REQUIRE(Plays(Home, s_FoundGang));
  }
  bool Plays(const Servers& where, const std::string& steps, const std::string& arrive = s_Arrive) const {
    return Player(where, Name, arrive + steps + "quit").Finish(200);
  }
};

}  // namespace

TEST_CASE("a guest plays elsewhere, and where his chat's folder was forgotten, and comes home as himself") {
  Traveller guest("guest");
  Servers& home = guest.Home;
  CHECK(guest.Plays(guest.Elsewhere, "until Ann 30; picture 1 elsewhere;"));
  CHECK(guest.Plays(home, s_IsInGang + "picture 2 home again;"));

  const std::string folder = home.Folder.Path + "/servers/chat";
  home.Chat.reset();
  std::filesystem::rename(folder, folder + " forgotten");
  home.StartChatServer();
  CHECK(guest.Plays(home, "until Ann 30; picture 3 a new chat;"));
  home.Chat.reset();
  std::filesystem::remove_all(folder);
  std::filesystem::rename(folder + " forgotten", folder);
  home.StartChatServer();
  CHECK(guest.Plays(home, s_IsInGang + "picture 4 the old chat;"));
}

TEST_CASE("who saves online elsewhere is told where, and takes up at home what he had there") {
  Traveller saver("saver");
  CHECK(saver.Plays(saver.Elsewhere, R"(
    click buttonSettings; until *Server: 10; picture 1 settings; hold Escape 0.1
    click buttonSignIn; until *this computer; picture 2 where; click garage_save_there; gone scenes/garage
    until scenes/garage 90; recover 60; until Ann; wait 6;)"));
  CHECK(saver.Plays(saver.Home,
                    R"(
    until SaveConflictPanel 90; wait 1; picture 3 the choice; click localButton; click confirmButton; wait 2
    until scenes/garage 90; recover 60; wait 6;)" +
                        s_IsInGang + "picture 4 home again;",
                    ""));
  CHECK(saver.Plays(saver.Home, s_IsInGang));
}
