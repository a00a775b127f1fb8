// Rewards and privileges against a save in memory and a clock that the test turns.
#include <doctest/doctest.h>

#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "economy/universal_reward.h"
#include "engine/core/log.h"
#include "engine/ui/testing.h"
#include "foundation/clock.h"

namespace Drav {

using engine::world;
using Kelto::RewardSystem::RewardCurrency;
using Kelto::RewardSystem::RewardPrivilege;
using Kelto::RewardSystem::RewardVehicle;
using UI::Common::Rewards::UniversalRewardPanel;
using Currency = RewardCurrency::TypeCurrency;

namespace {

struct Economy {
  std::shared_ptr<Data::MemorySaveProvider> Save = std::make_shared<Data::MemorySaveProvider>();
  int64_t Now = 1'000'000;
  engine::ui::Stage Stage;

  Economy() {
    ServerClock::Timestamp = [this] { return Now; };
    static bool read = false;
    if (!std::exchange(read, true))
      for (auto& path : engine::Content::ListFiles("content"))
        if (std::string folder = path.parent_path().filename(); folder == "economy" || folder == "vehicles")
          engine::content.AddFile(path.generic_string(), Text(path));
    GameData::UseForTests(Save);
    PrivilegeManager::IsEnterGame = true;
    UniversalReward::Forget();
    PlayerData::Money().Set(0);
    PlayerData::Crystals().Set(0);
  }
  ~Economy() {
    UniversalReward::Forget();
    if (auto* privileges = world.FindFirst<PrivilegeManager>()) world.Destroy(&privileges->Object());
    ServerClock::Timestamp = [] { return engine::DateTime::UtcNow().ToUnix(); };
  }
  static std::string Text(const std::string& path) {
    std::ifstream stream(path);
    return std::string(std::istreambuf_iterator<char>(stream), {});
  }
  PrivilegeManager& Privileges() {
    if (auto* known = world.FindFirst<PrivilegeManager>()) return *known;
    engine::content.AddFile(
        "test.json",
        R"({ "test/privileges": { "object": null, "PrivilegeManager": { "configs": "economy/privileges" } } })");
    return *engine::content.New("test/privileges", nullptr)->Get<PrivilegeManager>();
  }
  void Pass(int seconds) {
    for (int i = 0; i < seconds; ++i) {
      ++Now;
      for (int part = 0; part < 8; ++part) world.Frame(0.125);
    }
  }
  void Take() {
    Stage.Wait(0.1f);
    auto* panel = world.FindFirst<UniversalRewardPanel>();
    REQUIRE(panel);
    REQUIRE(panel->IsOpen());
    panel->Use();
    Stage.Wait(0.1f);
  }
  bool Shown() {
    auto* panel = world.FindFirst<UniversalRewardPanel>();
    return panel && panel->IsOpen();
  }
};

Reward Money(int amount, bool premium = false) {
  return Reward(std::make_unique<RewardCurrency>(Currency::Soft, amount, true, premium));
}

}  // namespace

TEST_CASE("privileges") {
  Economy game;
  auto& privileges = game.Privileges();
  std::string events;
  privileges.OnActivatePrivilege.Add(&privileges, [&](PrivilegeType) { events += "+"; });
  privileges.OnDeactivatePrivilege.Add(&privileges, [&](PrivilegeType) { events += "-"; });

  privileges.GrantPrivilege(PrivilegeType::Premium, 60);
  CHECK(privileges.IsPrivilegeActive(PrivilegeType::Premium));
  Reward reward = Money(75, true);
  CHECK(reward.GetNumericValue() == 150);
  CHECK(reward.GetMultipliedNumericValue(1.5f) == 225);
  CHECK(reward.GetPrice().Soft == 75);
  game.Pass(30);
  privileges.GrantPrivilege(PrivilegeType::Premium, 60);  // more of the same
  CHECK(privileges.GetRemainedTime(PrivilegeType::Premium) == 90);

  SUBCASE("run out") {
    game.Pass(92);
    CHECK_FALSE(privileges.IsPrivilegeActive(PrivilegeType::Premium));
    CHECK(events == "+-");
    CHECK(reward.GetNumericValue() == 75);
  }
  SUBCASE("are there after a restart, and end while nobody plays") {
    world.Destroy(&privileges.Object());
    world.Frame(0.1);
    CHECK(game.Privileges().GetRemainedTime(PrivilegeType::Premium) == 90);
    world.Destroy(&game.Privileges().Object());
    world.Frame(0.1);
    game.Now += 100;
    CHECK(game.Privileges().GetRemainedTime(PrivilegeType::Premium) == -1);
  }
  SUBCASE("may be for good") {
    privileges.GrantPrivilegePermanent(PrivilegeType::Premium);
    privileges.GrantPrivilege(PrivilegeType::Premium, 60);  // is logged, and changes nothing
    game.Pass(200);
    CHECK(privileges.IsPrivilegeActive(PrivilegeType::Premium));
    CHECK(privileges.GetRemainedTime(PrivilegeType::Premium) == 0);
  }
  CHECK(PrivilegePremiumHelper::GetColorTextPremium(-1) == engine::Color{1, 1, 1, 1});
  CHECK(PrivilegePremiumHelper::GetColorTextPremium(0) != engine::Color{1, 1, 1, 1});
}

TEST_CASE("rewards in documents") {
  Economy game;
  std::string car = "48e554a3e4b24e48acabf049e3dbd334";
  std::vector<Reward> all;
  all.push_back(Money(500));
  all.emplace_back(std::make_unique<RewardVehicle>(RewardVehicle::FindConfig(car)));
  all.emplace_back(std::make_unique<RewardPrivilege>(PrivilegeType::Premium, 3600));
  all.emplace_back();
  RewardsPack pack(std::move(all));
  std::string text = engine::Save(pack);
  CHECK(
      text.starts_with(R"({"rws":[{"rI":{"$type":"Kelto.RewardSystem.RewardCurrency, Kerbside","a":500,"iE":true}})"));
  RewardsPack read;
  REQUIRE(engine::Load(read, text));
  REQUIRE(read.Rewards().size() == 4);
  CHECK(engine::Save(read) == text);
  Reward vehicle = read.Rewards()[1];
  CHECK(vehicle.CanGiveOutReward());
  CHECK(vehicle.GiveOutReward());
  CHECK(PlayerData::IsPurchasedVehicle(car));
  CHECK_FALSE(vehicle.CanGiveOutReward());
  CHECK(read.Rewards()[3].IsNull());

  // A car that this version doesn't have is kept for one that does.
  RewardsPack strange;
  std::string later = R"({"rws":[{"rI":{"$type":"Kelto.RewardSystem.RewardVehicle, Kerbside","vID":"rocket"}}]})";
  REQUIRE(engine::Load(strange, later));
  CHECK(strange.Rewards()[0].IsNull());
  CHECK(engine::Save(strange) == later);
}

TEST_CASE("what was won is shown one by one, and is the player's when he takes it") {
  Economy game;
  int used = 0;
  UniversalReward::ShowAddMoney(-5);
  CHECK_FALSE(game.Save->HasKey(UniversalReward::SAVE_KEY));
  UniversalReward::ShowAddMoney(100, true, [&] { ++used; });
  UniversalReward::ShowReward(Money(10), 2.5f);
  UniversalReward::ShowAddCrystals(7, false);  // credited already
  CHECK(PlayerData::Money().Get() == 0);
  game.Take();
  CHECK(PlayerData::Money().Get() == 100);
  CHECK(used == 1);
  CHECK(game.Shown());  // the next one

  SUBCASE("in order") {
    game.Take();
    CHECK(PlayerData::Money().Get() == 125);
    game.Take();
    CHECK(PlayerData::Crystals().Get() == 0);
    CHECK_FALSE(game.Shown());
    CHECK_FALSE(UniversalReward::IsActive());
  }
  SUBCASE("after a restart, too") {
    UniversalReward::Forget();
    game.Stage.Wait(0.1f);
    UniversalReward::ShowAddMoney(1);  // before anybody has looked into the save
    UniversalReward::TryRestoredDatasFromSave();
    for (int i = 0; i < 3; ++i) game.Take();
    CHECK(PlayerData::Money().Get() == 126);
    CHECK(PlayerData::Crystals().Get() == 7);  // whoever credited it before can't be known any more
    CHECK_FALSE(game.Shown());
    UniversalReward::Forget();
    UniversalReward::TryRestoredDatasFromSave();
    CHECK_FALSE(UniversalReward::IsActive());
  }
  SUBCASE("and stays while nobody can give it") {
    game.Take();
    game.Take();
    UniversalReward::ShowNumberPlate("a car", {"A 123 BC", "77", VehicleManagment::NumberPlateType::Standard}, true);
    game.Take();
    CHECK_FALSE(game.Shown());
    UI::Common::Rewards::NumberPlateRewardData::AddPlateToVehicle = [&](const std::string&, const auto&) {
      ++used;
      return true;
    };
    UniversalReward::TryRestoredDatasFromSave();
    game.Take();
    CHECK(used == 2);
    CHECK_FALSE(game.Shown());
    UI::Common::Rewards::NumberPlateRewardData::AddPlateToVehicle = nullptr;
  }
}

}  // namespace Drav
