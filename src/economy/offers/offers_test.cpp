// What the garage gives away, played in the garage. Without adverts by privilege, each rewarded advert pays at once.
#include <doctest/doctest.h>

#include "economy/offers/offers.h"
#include "foundation/clock.h"
#include "garage/testing.h"

namespace Drav::UI {

using namespace engine;

// Runs the garage on a clock that the test moves by hand. Now is static, so time added in one
// subcase carries over to the next instead of being set back.
struct OfferStage : Garage::GarageStage {
  static inline int64_t Now = 1766736000;
  OfferStage() {
    // The clock is replaced before Enter, so the garage already reads the test's time while it
    // loads.
    ServerClock::Timestamp = [] { return Now; };
    Enter();
    world.FindFirst<PrivilegeManager>()->GrantPrivilegePermanent(PrivilegeType::NoAds);
  }
  ~OfferStage() {
    UniversalReward::Forget();
    ServerClock::Timestamp = [] { return DateTime::UtcNow().ToUnix(); };
  }
  void Take() {
    Wait(0.1f);
    REQUIRE(UniversalReward::IsActive());
    UniversalReward::Panel()->Use();
    Wait(1.2f);  // adverts keep a second's distance
  }
};

TEST_CASE("offers") {
  OfferStage stage;
  int money = PlayerData::Money().Get();

  SUBCASE("a ladder is climbed prize by prize, and begins anew by the clock") {
    auto panel = [] { return world.FindFirst<PrizePanel>(); };
    panel()->Open();
    stage.Wait(1.2f);
    panel()->StartClaimCurrentReward();
    stage.Take();
    CHECK(PlayerData::Money().Get() == money + 1000);
    CHECK(panel()->CurrentIndexSlot() == 1);
    // Entering the garage again shows that the index comes from the save; the lambda looks the
    // panel up anew afterwards.
    stage.Enter();
    CHECK(panel()->CurrentIndexSlot() == 1);
    stage.Wait(1.2f);
    while (panel()->HasAvailableRewards()) {
      panel()->StartClaimCurrentReward();
      stage.Take();
    }
    panel()->StartClaimCurrentReward();
    CHECK_FALSE(UniversalReward::IsActive());
    // The clock jumps by exactly the time left, and 1.2 seconds of play give the check that runs
    // about once a second time to notice.
    stage.Now += panel()->GetRemainedTimeToReset();
    stage.Wait(1.2f);
    CHECK(panel()->CurrentIndexSlot() == 0);
  }

  SUBCASE("a gift comes back after a while") {
    auto* gift = content.New<GiftPanel>("gift/panel", &Panels::Canvas().Object());
    REQUIRE(gift);
    std::string states;
    gift->OnChangeState.Add([&](bool can) { states += can ? "+" : "-"; });
    REQUIRE(gift->CanClaim());
    // The second claim must neither pay again nor raise another event: the total grows by 500 once
    // and the states read "-+".
    gift->Claim();
    gift->Claim();
    CHECK_FALSE(gift->CanClaim());
    stage.Take();
    CHECK(PlayerData::Money().Get() == money + 500);
    stage.Now += 4 * 3600;
    stage.Wait(1.2f);
    CHECK(gift->CanClaim());
    CHECK(states == "-+");
  }

  SUBCASE("joining the channel pays once") {
    auto* offer = world.FindFirst<TelegramPanel>();
    REQUIRE(offer);
    CHECK_FALSE(offer->IsOffered());  // the channel has no address here
    offer->Open();
    // A claim before BeginStep pays nothing; after it, the first of two claims pays 10000 and the
    // second nothing.
    offer->GetReward();
    CHECK(PlayerData::Money().Get() == money);
    offer->BeginStep();
    offer->GetReward();
    offer->GetReward();
    CHECK(PlayerData::Money().Get() == money + 10000);
  }
}

}  // namespace Drav::UI
