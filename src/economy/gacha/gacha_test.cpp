// Prizes by chance, and the wheel in the garage: what a spin costs, what it gives, and what a restart finds.
#include <doctest/doctest.h>

#include "economy/gacha/wheel_panel.h"
#include "economy/rewards.h"
#include "foundation/clock.h"
#include "garage/testing.h"

namespace Kelto::GachaSystem {

using namespace engine;
using namespace Drav;

static int64_t s_Now = 1766736000;

struct WheelStage : Garage::GarageStage {
  WheelStage() {
    ServerClock::Timestamp = [] { return s_Now; };
    Enter();
  }
  ~WheelStage() {
    UniversalReward::Forget();
    ServerClock::Timestamp = [] { return DateTime::UtcNow().ToUnix(); };
  }
  static WheelOfFortuneController& Wheel() { return *world.FindFirst<WheelOfFortuneController>(); }
  static WheelOfFortuneControllerUI& Panel() { return *world.FindFirst<WheelOfFortuneControllerUI>(); }
};

static GachaSlot Slot(const char* rewards, float chance) {
  GachaSlot slot;
  FieldReader reader("test", {}, true);
  CHECK(reader.Read(slot.SlotRewards, *ParseJson(rewards)));
  slot.Chance = chance;
  return slot;
}

TEST_CASE("draws") {
  GameData::UseForTests(std::make_shared<Data::MemorySaveProvider>());
  const char *good = R"([{"money": 5}])", *empty = R"([{"money": 0}])";
  using Rule = SlotSelectionRule;

  SUBCASE("containers give what can still be won, by their rule") {
    std::vector<GachaSlot> slots{Slot(empty, 1), Slot(good, 2), Slot(good, 3), Slot(good, 4)};
    CHECK(GachaSlotContainer(slots, Rule::Sequential, 0).TryGetSlot()->Chance == 2);
    CHECK(GachaSlotContainer(slots, Rule::Mixed, 1).TryGetSlot()->Chance == 2);
    std::map<float, int> drawn;
    for (int i = 0; i < 300; ++i) ++drawn[GachaSlotContainer(slots, Rule::Mixed, 0).TryGetSlot()->Chance];
    CHECK(drawn.size() == 3);
    CHECK_FALSE(GachaSlotContainer({Slot(empty, 1)}, Rule::Random, 0).TryGetSlot());
    CHECK(Slot(R"({"oneOf": [[{"money": 0}], [{"money": 7}]]})", 1).SlotRewards.GetAvailableRewardsPack().CanDrop);
  }
  SUBCASE("chances decide how often") {
    GachaPoolGenerator generator("test", {GachaSlotContainer({Slot(good, 1)}, Rule::Random, 0),
                                          GachaSlotContainer({Slot(empty, 5)}, Rule::Random, 0),
                                          GachaSlotContainer({Slot(good, 3)}, Rule::Random, 0)});
    auto pool = generator.GeneratePool();
    REQUIRE(pool);
    REQUIRE(pool->Slots.size() == 2);
    CHECK(pool->Slots[1].Weight == 7500);
    int second = 0;
    for (int i = 0; i < 4000; ++i) second += PreparePool(*pool, false)->FinalRewardsIndex;
    CHECK(second > 2850);
    CHECK(second < 3150);
  }
  SUBCASE("from remote settings") {
    std::vector<GachaPoolGenerator> all;
    REQUIRE(Load(
        all, R"([{"id":"wheel","cts":[{"s":[{"c":10,"sRws":{"rI":{"$type":"Kelto.GachaSystem.GachaSlotRewardSingle, X",
        "rws":{"rws":[{"rI":{"$type":"Kelto.RewardSystem.RewardCurrency, X","a":50}}]}}}}]}]}])"));
    auto pool = all.at(0).GeneratePool();
    REQUIRE(pool);
    CHECK(PreparePool(*pool, true)->FinalRewards().Rewards()[0].GetNumericValue() == 50);
  }
  CHECK(WheelOfFortuneControllerUI::AngleOf(3, 8, 0, 25) == 135 + 25 * 360);
  CHECK(WheelOfFortuneControllerUI::AngleOf(0, 8, 0, 25) == 360 + 25 * 360);
}

TEST_CASE("wheel") {
  WheelStage stage;
  auto& panel = stage.Panel();
  panel.Open();
  stage.Wait(0.2f);
  REQUIRE(stage.Wheel().FreeSpins.HasSpin());
  auto prize = stage.Wheel().GetPreparedGachaPool(false)->FinalRewards();
  panel.SpinFree();
  CHECK_FALSE(stage.Wheel().FreeSpins.HasSpin());
  panel.Close();  // not while it turns
  CHECK(panel.IsOpen());

  SUBCASE("a prize is handed over when the wheel stands still") {
    stage.Wait(6);
    REQUIRE(UniversalReward::IsActive());
    UniversalReward::Panel()->Use();
    stage.Wait(0.2f);
    PlayerData::Crystals().Set(49);
    panel.SpinForCrystals();
    CHECK_FALSE(panel.IsSpinning());
    PlayerData::Crystals().Set(60);
    panel.SpinForCrystals();
    CHECK(panel.IsSpinning());
    CHECK(PlayerData::Crystals().Get() == 10);
  }
  SUBCASE("or at the next start, and spins come back in time") {
    UniversalReward::Forget();
    stage.Enter();
    stage.Wait(0.2f);
    CHECK(UniversalReward::IsActive());
    CHECK(UniversalReward::Waiting() == prize.Rewards().size());
    CHECK(stage.Wheel().FreeSpins.GetRemainingTimeForReset() == 8 * 3600);
    s_Now += 8 * 3600;
    CHECK(stage.Wheel().FreeSpins.HasSpin());
  }
}

}  // namespace Kelto::GachaSystem
