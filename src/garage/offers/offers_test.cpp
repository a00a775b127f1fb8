// What the garage gives away, played in the garage.
#include "garage/offers/offers.h"

#include "economy/gift_panel.h"
#include "engine/platform/application.h"
#include "garage/offers/garage_ad_manager.h"
#include "garage/offers/prize_panel.h"
#include "garage/reward_manager.h"
#include "garage/testing_economy.h"

namespace Drav::UI {

using namespace engine;

TEST_CASE("offers") {
  EconomyStage stage;
  int money = PlayerData::Money().Get();

  SUBCASE("a ladder is climbed prize by prize, and begins anew by the clock") {
    auto panel = [] { return world.FindFirst<PrizePanel>(); };
    panel()->Open();
    for (bool watched : {false, true}) {
      stage.Push(*panel(), "buttonClaim");
      CHECK(stage.EndAdvert(watched));
      CHECK(stage.TakeAll() == watched);
    }
    CHECK(PlayerData::Money().Get() == money + 1000);
    stage.Return();
    CHECK(panel()->CurrentIndexSlot() == 1);
    stage.The<PrivilegeManager>().GrantPrivilegePermanent(PrivilegeType::NoAds);  // they pay at once
    for (int i = 0; i < 7; ++i) panel()->StartClaimCurrentReward();
    CHECK(stage.TakeAll() == 6);
    stage.Wait(1.2f);
    auto& button = stage.The<ButtonRewardPrize>();
    CHECK_FALSE(stage.Seen(button, "notification"));
    CHECK(stage.TextOf(button, "timer") == "4h");
    stage.Now += panel()->GetRemainedTimeToReset();
    stage.Wait(1.2f);
    CHECK(panel()->CurrentIndexSlot() == 0);
    CHECK((stage.Seen(button, "notification") && !stage.Seen(button, "timer")));
  }

  SUBCASE("a gift comes back after a while, also behind a closed window") {
    auto& gift = stage.The<GiftPanel>();
    REQUIRE_FALSE(gift.Running());
    SceneObject& badge = world.Create("badge");
    gift.AddBadge(&badge);
    std::string states;
    gift.OnChangeState.Add([&](bool can) { states += can ? "+" : "-"; });
    REQUIRE(gift.CanClaim());
    gift.Claim();
    gift.Claim();
    CHECK_FALSE(badge.Active());
    CHECK(stage.TakeAll() == 1);
    CHECK(PlayerData::Money().Get() == money + 500);
    stage.Now += 4 * 3600;
    stage.Wait(1.2f);
    CHECK(badge.Active());
    CHECK(states == "-+");
  }

  SUBCASE("the garage's advert waits for a player who is busy") {
    stage.The<PrizePanel>().Open();
    for (int i = 0; i < int(GarageAdManager::AD_INTERVAL_SECONDS) * 4; ++i) world.Frame(0.25);
    CHECK_FALSE(stage.EndAdvert());
    stage.The<PrizePanel>().Close();
    stage.Wait(0.1f);
    CHECK(stage.EndAdvert());
    stage.Wait(70);
    CHECK_FALSE(stage.EndAdvert());  // the wait begins anew
  }

  SUBCASE("joining the channel pays once") {
    auto& offer = stage.The<TelegramPanel>();
    CHECK_FALSE(offer.IsOffered());  // the channel has no address here
    std::string opened;
    application.LinkOpener = [&](const std::string& link) { return opened += link, true; };
    offer.TelegramLink = "https://example.org/";
    stage.Garage().OpenDefaultPanels();
    auto& button = *stage.Garage().PanelHeader->ButtonTelegram;
    CHECK(stage.Seen(button, "channelWaits"));
    stage.Push(button);
    offer.GetReward();
    CHECK(PlayerData::Money().Get() == money);
    stage.Push(offer, "begin");
    CHECK_FALSE(stage.Seen(offer, "later"));
    stage.Push(offer, "take");
    offer.GetReward();
    CHECK(PlayerData::Money().Get() == money + 10000);
    CHECK_FALSE(stage.Seen(button, "channelWaits"));
    stage.Push(offer, "move");
    CHECK(opened == "https://example.org/https://example.org/");
    application.LinkOpener = {};

    stage.Return();
    auto& later = stage.The<TelegramPanel>().Open();
    CHECK((stage.Seen(later, "move") && !stage.Seen(later, "reward") && !stage.Seen(later, "begin")));
  }

  SUBCASE("the shortcut isn't offered; where it is, it pays once and goes away") {
    auto& offer = stage.The<LabelPanel>();
    auto& button = *stage.Garage().PanelHeader->ButtonPrize;
    CHECK_FALSE(button.Object().Active());
    offer.ResetShortcut();
    stage.Push(button);
    stage.Push(offer, "begin");  // the portal has no dialog for it
    CHECK_FALSE(stage.Seen(offer, "take"));
    auto& manager = stage.The<Garage::RewardManager>();
    manager.SetSubscribedShort();
    offer.Initialize(manager);
    stage.Push(offer, "take");
    offer.GetReward();
    CHECK(PlayerData::Money().Get() == money + 10000);
    CHECK((!offer.IsOpen() && !button.Object().Active()));
  }
}

}  // namespace Drav::UI
