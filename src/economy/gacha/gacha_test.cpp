// Prizes by chance, and the wheel in the garage: what a spin costs, what it gives, and what a restart finds.
#include "economy/gacha/wheel_panel.h"
#include "economy/shop/no_money_panel.h"
#include "garage/testing_economy.h"

namespace Kelto::GachaSystem {

using namespace engine;
using namespace Drav;

// Reads the reward from JSON through the same reader as the config, with weight 0. The first
// subcase uses the chance as a label to tell slots apart.
static GachaSlot Slot(const char* rewards, float chance) {
  GachaSlotReward read;
  FieldReader reader("test", {}, true);
  CHECK(reader.Read(read, *ParseJson(rewards)));
  return {{0, chance, GachaRarity::Common}, read};
}

TEST_CASE("draws") {
  GameData::UseForTests(std::make_shared<Data::MemorySaveProvider>());
  const char *good = R"([{"money": 5}])", *empty = R"([{"money": 0}])";
  using Rule = SlotSelectionRule;

  SUBCASE("containers give what can still be won, by their rule") {
    std::vector<GachaSlot> slots{Slot(empty, 1), Slot(good, 2), Slot(good, 3), Slot(good, 4)};
    CHECK(GachaSlotContainer(slots, Rule::Sequential, 0).TryGetSlot()->Chance() == 2);
    CHECK(GachaSlotContainer(slots, Rule::Mixed, 1).TryGetSlot()->Chance() == 2);
    std::map<float, int> drawn;
    // With the limit at 0 the first winnable slot, at index 1, lies beyond it, so the pick is
    // random and 300 draws should show all three winnable slots.
    for (int i = 0; i < 300; ++i) ++drawn[GachaSlotContainer(slots, Rule::Mixed, 0).TryGetSlot()->Chance()];
    CHECK(drawn.size() == 3);
    CHECK_FALSE(GachaSlotContainer({Slot(empty, 1)}, Rule::Random, 0).TryGetSlot());
    CHECK(Slot(R"({"oneOf": [[{"money": 0}], [{"money": 7}]]})", 1).GetAvailableRewardsPack().CanDrop);
  }
  SUBCASE("chances decide how often") {
    // The middle container has nothing to win and drops out. Chances 1 and 3 remain, and 3 / 4 of
    // 10000 gives the weight 7500.
    GachaPoolGenerator generator("test", {GachaSlotContainer({Slot(good, 1)}, Rule::Random, 0),
                                          GachaSlotContainer({Slot(empty, 5)}, Rule::Random, 0),
                                          GachaSlotContainer({Slot(good, 3)}, Rule::Random, 0)});
    auto pool = generator.GeneratePool();
    REQUIRE(pool);
    REQUIRE(pool->Slots().size() == 2);
    CHECK(pool->Slots()[1].Weight() == 7500);
    int second = 0;
    // The index is 0 or 1, so the sum counts wins of the second slot: about 3000 of 4000. The
    // bounds lie more than five standard deviations away. Without a shuffle the second slot stays
    // at index 1.
    for (int i = 0; i < 4000; ++i) second += PreparedGachaPool(*pool, false).FinalRewardsIndex();
    CHECK(second > 2850);
    CHECK(second < 3150);
  }
  CHECK(WheelOfFortuneControllerUI::AngleOf(3, 8, 0, 25) == 135 + 25 * 360);
  CHECK(WheelOfFortuneControllerUI::AngleOf(0, 8, 0, 25) == 360 + 25 * 360);
}

TEST_CASE("remote settings replace the wheel's prizes by their id, and nonsense leaves them") {
  // The amount 51 marks the remote prize; the check below relies on no built-in prize having that
  // amount.
  const std::string slot = R"({"c":10,"w":10,"sRws":{"rI":{"$type":"Kelto.GachaSystem.GachaSlotRewardSingle, X",
      "rws":{"rws":[{"rI":{"$type":"Kelto.RewardSystem.RewardCurrency, X","a":51}}]}}}})";
  // The last three cases have another id, JSON that is cut off, and a number where the list of
  // slots belongs.
  struct {
    const char* Key;
    std::string Value;
    bool Replaces;
  } cases[] = {{"gacha_pool_generators", R"([{"id":"wheel","cts":[{"s":[)" + slot + "]}]}]", true},
               {"gacha_pools", R"([{"id":"wheel","sls":[)" + slot + "]}]", true},
               {"gacha_pool_generators", R"([{"id":"other","cts":[{"s":[)" + slot + "]}]}]", false},
               {"gacha_pool_generators", R"([{"id":"wheel","cts":[{"s":[)" + slot, false},
               {"gacha_pools", R"([{"id":"wheel","sls":7}])", false}};
  EconomyStage stage;
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Testing::Client::UseRemoteValues({{c.Key, c.Value}});
    // Remote values are read when GachaManager starts, so they must be set before this restart.
    stage.Return();
    auto* draw = stage.The<WheelOfFortuneController>().GetPreparedGachaPool(false, true);
    REQUIRE(draw);
    CHECK((draw->FinalRewards()->Rewards()[0].GetNumericValue() == 51) == c.Replaces);
  }
}

TEST_CASE("wheel") {
  EconomyStage stage;
  auto wheel = []() -> auto& { return EconomyStage::The<WheelOfFortuneController>(); };
  auto& panel = stage.The<WheelOfFortuneControllerUI>();
  auto& won = stage.The<WheelOfFortuneRewardUI>();
  auto& opener = stage.The<WheelOfFortuneButtonOpenUI>();
  stage.Push(opener);
  REQUIRE(wheel().HasFreeSpin());
  // Copied, because the spin makes the controller drop its pool. The panel shows this same draw,
  // since the kind of spin is the same.
  PreparedGachaPool draw = *wheel().GetPreparedGachaPool(false);
  stage.Push(panel, "buttonFreeSpin");
  CHECK_FALSE(wheel().HasFreeSpin());
  panel.Leave();  // does nothing while the wheel turns
  CHECK(panel.IsOpen());

  SUBCASE("stops at the prize, which waits until it is asked for; then spins cost something") {
    stage.Wait(5.2f);
    auto sectors = panel.Object().GetAllInChildren<WheelOfFortuneSlotUI>(false);
    // The pointer stands at the top here, so the highest sector on screen is the one that stopped
    // under it.
    auto top = std::ranges::max_element(sectors, {}, [](auto* sector) { return EconomyStage::MiddleOf(*sector).y; });
    CHECK((*top)->RewardIndex() == draw.FinalRewardsIndex());
    CHECK((won.IsShowed() && !UniversalReward::IsActive()));
    stage.Push(won, "buttonReceive");
    CHECK(stage.TakeAll() == 1);
    CHECK_FALSE(won.IsShowed());
    CHECK(stage.TextOf(panel, "textTimerFreeSpin") == "Free again in 8h");

    PlayerData::Crystals().Set(99);
    stage.Push(panel, "buttonHardSpin");
    CHECK((ShopSystem::NoMoneyPanel::IsDisplayed() && !panel.IsSpinning()));
    stage.The<ShopSystem::NoMoneyPanel>().Close();
    PlayerData::Crystals().Set(210);
    stage.Push(panel, "buttonHardSpin");
    stage.Push(panel, "buttonHardSpin");  // the wheel is still turning
    // One spin costs 100: 210 leaves 110, and a second payment would have left 10.
    CHECK(PlayerData::Crystals().Get() == 110);
    stage.Wait(5.2f);
    panel.Leave();  // the player gets his prize when he leaves
    CHECK(stage.Save->GetString(UniversalReward::SAVE_KEY, "").find(R"("nM":2)") != std::string::npos);
    CHECK(stage.TakeAll() == 1);

    // Three advert spins use up the supply while the free one is still cooling down, so the alert
    // then goes out.
    for (int i = 0; i < 3; ++i) {
      CHECK(stage.Seen(opener, "alert"));
      panel.Open();
      stage.Push(panel, "buttonAdSpin");
      stage.EndAdvert();
      stage.Wait(5);
      panel.Leave();
      CHECK(stage.TakeAll() == 1);
    }
    CHECK_FALSE(stage.Seen(opener, "alert"));
  }
  SUBCASE("pays twice for an advert, also when a free spin comes back during it") {
    stage.Wait(5.2f);
    panel.Leave();
    stage.TakeAll();
    panel.Open();
    stage.Push(panel, "buttonAdSpin");
    // The free spin returns while the advert runs, and the wait lets the panel notice it and show
    // the basic pool. The callback must still take the advert spin, pay double and leave the free
    // one unused.
    stage.Now += 8 * 3600;
    stage.Wait(1.1f);
    stage.EndAdvert();
    stage.Wait(5);
    panel.Leave();
    CHECK(stage.Save->GetString(UniversalReward::SAVE_KEY, "").find(R"("nM":2)") != std::string::npos);
    CHECK(wheel().HasFreeSpin());
  }
  SUBCASE("or is handed over at the next start, and spins come back in time") {
    // Restarts while the wheel is turning. The prize was queued and saved at the click, so the
    // next start hands it over.
    stage.Return();
    CHECK(UniversalReward::IsActive());
    CHECK(UniversalReward::Waiting() == draw.FinalRewards()->Rewards().size());
    // The cooldown runs from the moment the spin was spent; a restart does not begin it anew.
    CHECK(wheel().GetRemainingTimeForFreeSpinReset() == 8 * 3600);
    stage.Now += 8 * 3600;
    CHECK(wheel().HasFreeSpin());
  }
}

}  // namespace Kelto::GachaSystem
