// Gangs as a player founds and leads one, with the stand-in of the chat's server. Pictures stay in build/pictures.
#include "clans/ui/clan_panels.h"
#include "data/player_data.h"
#include "engine/ui/testing.h"
#include "social/testing.h"

using namespace Drav;
using namespace Drav::Clans;
using namespace Drav::Clans::UI;
using Drav::Chat::Testing::ChatWorld;
using TesselChat::TypeMessage;

TEST_CASE("levels and places of a gang") {
  ClanLevelsSet& levels = *new ClanLevelsSet;
  auto* places = new MembersCountReward;
  places->AdditionalMembersCount = 2;
  for (int32_t level : {2, 5, 3}) levels.Levels.push_back({.TargetLevel = level});
  levels.Levels[2].Reward = places;
  CHECK(levels.MaxLevel() == 5);
  levels.m_UseMaxLevelByDatas = false;

  struct Case {
    int32_t Experience, Level, Target, Members;
  };
  for (auto& expected : {Case{0, 1, 100000, 16}, Case{99999, 1, 100000, 16}, Case{100000, 2, 125000, 17},
                         Case{124999, 2, 125000, 17}, Case{125000, 3, 150000, 20}, Case{5000000, 50, 1325000, 67}}) {
    ClanRecord record;
    record.Experience = expected.Experience;
    ClanInfo clan(record, 0, levels);
    CAPTURE(expected.Experience);
    CHECK(clan.CurrentLevel == expected.Level);
    CHECK(clan.TargetExpForNextLevel == expected.Target);
    CHECK(clan.MaxMembers == expected.Members);
  }
  ClanRecord record;
  record.Name = "Night shift";
  record.ClanTag = "APEX";
  record.MembersExt = {{"1", "Ann", "Owner"}, {"2", "Bob", "owner"}};
  record.Attributes["tournaments_history"] =
      R"([{"EventId":"cdrft","TournamentRewardType":1},{"EventId":"cexp","TournamentRewardType":3}])";
  ClanInfo clan(record, 0, levels);
  CHECK(clan.NameWithTagInBrackets() == "[APEX] Night shift");
  CHECK(clan.IsOwnerByExtId("2"));
  REQUIRE(clan.TournametsHistory.size() == 2);
  CHECK(clan.TournametsHistory[0].Entry.EventId == "cexp");
  CHECK(ClanIconUtils::GetOrDefaultIcon(" 3 ") == "clans/3");
  CHECK(ClanIconUtils::GetOrDefaultIcon("6") == "clans/0");
}

TEST_CASE("a player founds a gang, takes somebody in, gives experience and leaves") {
  ChatWorld world;
  engine::ui::LoadInterfaceContent();
  std::string levels;
  std::ifstream file("content/clans/levels.json");
  engine::content.AddFile("clans/levels.json", std::string(std::istreambuf_iterator<char>(file), {}));
  Data::PlayerData::Crystals().Set(5000);
  ClanManager& clans = ClanManager::GetOrCreateInstance();
  REQUIRE(world.Login());
  REQUIRE(world.StepUntil([&] { return clans.IsInitialized; }));

  engine::ui::Stage stage;
  auto& panel = *stage.New("clans/panel")->Get<ClanPanel>();
  auto part = [&](const char* name) { return panel.Object().FindChild(name); };
  auto click = [&](const char* name) { stage.Click(*part(name)->Get<engine::ui::RectTransform>()); };
  auto write = [&](const char* name, const char* text) { part(name)->Get<engine::ui::InputField>()->SetValue(text); };
  panel.Open();
  stage.Wait(0.5f);
  click("buttonCreate");
  write("inputName", " Night shift ");
  write("inputTag", "APEX");
  stage.Wait(0.1f);
  click("create");
  CHECK(!clans.IsInClan());  // nothing is said of it yet
  CHECK(Data::PlayerData::Crystals().Get() == 5000);
  write("inputDescription", "We drive when others sleep.");
  panel.Object().GetInChildren<ClanCreate>()->Create();
  REQUIRE(world.StepUntil([&] { return clans.IsInClan(); }));
  CHECK(clans.MyClan()->Name == "Night shift");
  CHECK(clans.IsOwner());
  CHECK(world.StepUntil([] { return Data::PlayerData::Crystals().Get() == 4000; }));

  world.AddOther();
  world.OtherSays(TypeMessage::CLAN_JOIN_REQUEST, TesselChat::Content({{"clanId", clans.MyClan()->Id}}));
  REQUIRE(world.StepUntil([&] { return clans.IncomingJoinRequests().size() == 1; }));
  stage.Wait(0.3f);
  click("buttonRequests");
  stage.Wait(0.3f);
  CHECK(stage.Save("build/pictures/clans-requests.png"));
  click("buttonAccept");
  REQUIRE(world.StepUntil([&] { return clans.MyClan()->MembersCount() == 2; }));
  part("requestPanel")->Get<RequestPanel>()->Close();

  click("buttonDonate");
  stage.Wait(0.3f);
  part("donateExpPanel")->Get<DonateExpPanel>()->TryAddHardExp();
  REQUIRE(world.StepUntil([&] { return clans.MyClan()->TotalExperience == 1000; }));
  CHECK(Data::PlayerData::Crystals().Get() == 3990);
  part("donateExpPanel")->Get<DonateExpPanel>()->Close();
  stage.Wait(0.3f);
  CHECK(stage.Save("build/pictures/clans-mine.png"));
  panel.Object().GetInChildren<ClanViewPanel>()->Levels();
  stage.Wait(0.3f);
  CHECK(stage.Save("build/pictures/clans-levels.png"));
  part("clanLevelPanel")->Get<ClanLevelPanel>()->Close();

  clans.TransferOwnership(world.OtherExtId()).Detach();
  REQUIRE(world.StepUntil([&] { return !clans.IsOwner(); }));
  clans.LeaveClanAsync();
  REQUIRE(world.StepUntil([&] { return !clans.IsInClan(); }));
  stage.Wait(0.3f);
  CHECK(stage.Save("build/pictures/clans-list.png"));
}
