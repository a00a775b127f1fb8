// The garage's offers and gifts, tested in a running garage.
#include "garage/offers/offers.h"

#include "app/panels/settings_panel.h"
#include "economy/gift_panel.h"
#include "engine/platform/application.h"
#include "garage/button_ad_money.h"
#include "garage/offers/garage_ad_manager.h"
#include "garage/offers/prize_panel.h"
#include "garage/panels/fitting_niki_panel.h"
#include "garage/reward_manager.h"
#include "garage/testing_economy.h"

namespace Drav::UI {

using namespace engine;

// The body runs from the top for each subcase, so every one gets its own stage and its own
// starting money.
TEST_CASE("offers") {
  EconomyStage stage;
  int money = PlayerData::Money().Get();

  SUBCASE("a ladder is climbed prize by prize, and begins anew by the clock") {
    // Looked up at each use rather than kept, because the stage leaves and returns in between.
    auto panel = [] { return world.FindFirst<PrizePanel>(); };
    panel()->Open();
    for (bool watched : {false, true}) {
      stage.Push(*panel(), "buttonClaim");
      CHECK(stage.EndAdvert(watched));
      // TakeAll's count is compared with a bool: 0 prizes after the advert that was broken off, 1
      // after the whole one.
      CHECK(stage.TakeAll() == watched);
    }
    CHECK(PlayerData::Money().Get() == money + 200);
    stage.Return();
    CHECK(panel()->CurrentIndexSlot() == 1);
    stage.The<PrivilegeManager>().GrantPrivilegePermanent(PrivilegeType::NoAds);  // prizes come without adverts now
    // One prize was taken above, so of these seven calls six pay and the last finds the ladder
    // finished.
    for (int i = 0; i < 7; ++i) panel()->StartClaimCurrentReward();
    CHECK(stage.TakeAll() == 6);
    stage.Wait(1.2f);
    auto& button = stage.The<ButtonRewardPrize>();
    CHECK_FALSE(stage.Seen(button, "notification"));
    CHECK(stage.TextOf(button, "timer") == "4h");
    auto saved = [] { return Data::GameData::Current().GetString(PrizePanel::SAVE_KEY, ""); };
    // Kept to show that the ladder's new beginning is only displayed; the save mustn't change
    // until a prize is claimed.
    const std::string before = saved();
    stage.Now += panel()->GetRemainedTimeToReset();
    stage.Wait(1.2f);
    CHECK(panel()->CurrentIndexSlot() == 0);
    CHECK(saved() == before);  // he has only opened the game
    CHECK((stage.Seen(button, "notification") && !stage.Seen(button, "timer")));

    panel()->StartClaimCurrentReward();
    CHECK(panel()->CurrentIndexSlot() == 1);
    // Goes back 400 days, far before the claim just made. The ladder must begin anew instead of
    // waiting for the clock to catch up.
    stage.Now -= 400 * 86400;  // the clock was wrong, and is set right
    stage.Wait(1.2f);
    CHECK(panel()->CurrentIndexSlot() == 0);
  }

  SUBCASE("the button pays for each advert that was watched, and rests after a short one or none") {
    Testing::Client::UseRemoteValues({{"ads_button_reward", "70"}, {"ads_button_interval", "5"}});
    stage.Return();
    auto& button = stage.The<Garage::UI::ButtonAdMoney>();
    CHECK(stage.TextOf(button, "label") == "Get\n$70");
    // Two of the three adverts are watched to the end, so 2 * 70 = 140 is added.
    for (bool watched : {true, false, true}) {
      stage.Push(button);
      REQUIRE(stage.EndAdvert(watched));
    }
    CHECK(PlayerData::Money().Get() == money + 140);

    // The loop below runs once for each of these two variants, as the test is repeated for every
    // nested subcase.
    SUBCASE("no adverts") { stage.The<PrivilegeManager>().GrantPrivilegePermanent(PrivilegeType::NoAds); }
    SUBCASE("a short advert") { button.IsFromRussia = true; }
    for (int round = 1; round <= 2; ++round) {
      // Ends the interstitial's rest, so that only the button's own rest can stop the second
      // press.
      AdsManager::Instance()->Interstitial.RestFor(0);
      // The second press falls into the button's rest and pays nothing: the total gain is 210
      // after the first round and 280 after the second.
      for (int press = 0; press < 2; ++press) {
        stage.Push(button);
        stage.EndAdvert(false);
      }
      CHECK(PlayerData::Money().Get() == money + 140 + 70 * round);
      CHECK(stage.TextOf(button, "scenodeTimer").ends_with(Translate("key_symbol_second")));
      // One second longer than the interval of 5 set above, so the timer must be gone.
      stage.Wait(6);
      CHECK_FALSE(stage.Seen(button, "scenodeTimer"));
    }
  }

  SUBCASE("Nika's present pays for a whole advert, twice with premium, and goes when its time is up") {
    auto& present = stage.The<Gameplay::UI::FittingNikiPanel>();
    int crystals = PlayerData::Crystals().Get();
    // Returns the gain since the start of the test, not that of one advert, so the expected pairs
    // add up.
    auto watch = [&](bool whole) {
      present.OpenAsPopup();
      stage.Push(present, "buttonGet");
      REQUIRE(stage.EndAdvert(whole));
      stage.TakeAll();
      return std::pair(PlayerData::Money().Get() - money, PlayerData::Crystals().Get() - crystals);
    };
    CHECK(watch(false) == std::pair(0, 0));
    CHECK(watch(true) == std::pair(5000, 15));
    stage.The<PrivilegeManager>().GrantPrivilege(PrivilegeType::Premium, 3600);
    // Premium doubles the present: 5000 + 2 * 5000 = 15000 and 15 + 2 * 15 = 45.
    CHECK(watch(true) == std::pair(15000, 45));
    present.OpenAsPopup();
    CHECK_FALSE(stage.Seen(present, "buttonSkip"));
    auto placeOfGet = [&] {
      return present.Object().FindChild("buttonGet")->Get<ui::RectTransform>()->ScreenCorners()[0];
    };
    const Vec2 place = placeOfGet();
    // After 14 seconds the skip button has appeared; 2 more seconds and the window has closed by
    // itself.
    stage.Wait(14);
    CHECK(stage.Seen(present, "buttonSkip"));
    CHECK(placeOfGet() == place);  // or "Not now" would come up under the player's finger
    stage.Wait(2);
    CHECK_FALSE(present.IsOpen());

    stage.The<PrivilegeManager>().GrantPrivilegePermanent(PrivilegeType::NoAds);
    AdsManager::Instance()->Rewarded.RestFor(60);  // there is no advert, and he needs none
    present.OpenAsPopup();
    stage.Push(present, "buttonGet");
    stage.TakeAll();
    // Premium was granted for an hour and still holds, so this is another 10000 on top of 15000.
    CHECK(PlayerData::Money().Get() == money + 25000);
  }

  SUBCASE("a gift comes back after a while, also behind a closed window") {
    auto& gift = stage.The<GiftPanel>();
    REQUIRE_FALSE(gift.Running());
    SceneObject& badge = world.Create("badge");
    gift.AddBadge(&badge);
    std::string states;
    // Writes down each change of state as a sign, so that the order and the number of events can
    // be checked together.
    gift.OnChangeState.Add([&](bool can) { states += can ? "+" : "-"; });
    REQUIRE(gift.CanClaim());
    gift.Claim();
    // The second claim in a row must pay nothing, which the single reward and the 500 below prove.
    gift.Claim();
    CHECK_FALSE(badge.Active());
    CHECK(stage.TakeAll() == 1);
    CHECK(PlayerData::Money().Get() == money + 500);
    stage.Now += 4 * 3600;
    stage.Wait(1.2f);
    CHECK(badge.Active());
    // Exactly two events: the claim took the gift away and four hours brought it back.
    CHECK(states == "-+");
  }

  SUBCASE("the garage's advert waits for a player who is busy") {
    stage.The<PrizePanel>().Open();
    GameSettings::Settings::OpenPanelAsync();
    // 300 * 4 frames of a quarter second make the whole interval of 300 seconds, while both
    // windows are open.
    for (int i = 0; i < int(GarageAdManager::AD_INTERVAL_SECONDS) * 4; ++i) world.Frame(0.25);
    stage.The<PrizePanel>().Close();
    stage.Wait(0.1f);
    // The settings are still open, so closing just one of the two windows mustn't release the
    // advert.
    CHECK_FALSE(stage.EndAdvert());
    GameSettings::Settings::GetPanelAsync().Close();
    stage.Wait(0.1f);
    CHECK(stage.EndAdvert());
    // 70 seconds are far less than the interval, so an advert now would mean that the count hadn't
    // begun anew.
    stage.Wait(70);
    CHECK_FALSE(stage.EndAdvert());  // the wait begins anew
  }

  SUBCASE("joining the channel pays once") {
    auto& offer = stage.The<TelegramPanel>();
    CHECK_FALSE(offer.IsOffered());  // the channel has no address here
    std::string opened;
    // Records the links instead of opening them. They are joined in one string, so two openings
    // show as the address twice.
    application.LinkOpener = [&](const std::string& link) { return opened += link, true; };
    offer.TelegramLink = "https://example.org/";
    stage.Garage().OpenDefaultPanels();
    auto& button = *stage.Garage().PanelHeader->ButtonTelegram;
    CHECK(stage.Seen(button, "channelWaits"));
    stage.Push(button);
    // Called before the task was begun, so the step is still Begin and nothing is paid.
    offer.GetReward();
    CHECK(PlayerData::Money().Get() == money);
    stage.Push(offer, "begin");
    CHECK_FALSE(stage.Seen(offer, "later"));
    stage.Push(offer, "take");
    // Repeats the claim directly, past the window's buttons; the step is Done by now and the sum
    // stays at 10000.
    offer.GetReward();
    CHECK(PlayerData::Money().Get() == money + 10000);
    CHECK_FALSE(stage.Seen(button, "channelWaits"));
    stage.Push(offer, "move");
    CHECK(opened == "https://example.org/https://example.org/");
    // The opener refers to a local string and the application outlives this subcase, so it must be
    // taken out again.
    application.LinkOpener = {};

    stage.Return();
    auto& later = stage.The<TelegramPanel>().Open();
    // After the return the step is read from the kept flags: only the way to the channel is left,
    // without task or reward.
    CHECK((stage.Seen(later, "move") && !stage.Seen(later, "reward") && !stage.Seen(later, "begin")));
  }

  SUBCASE("the shortcut isn't offered; where it is, it pays once and goes away") {
    auto& offer = stage.The<LabelPanel>();
    auto& button = *stage.Garage().PanelHeader->ButtonPrize;
    CHECK_FALSE(button.Object().Active());
    // Makes the offer stand although the portal doesn't allow it, so that the button can be
    // pushed.
    offer.ResetShortcut();
    stage.Push(button);
    stage.Push(offer, "begin");  // the portal has no dialog for it
    CHECK_FALSE(stage.Seen(offer, "take"));
    auto& manager = stage.The<Garage::RewardManager>();
    // Sets the flag directly, in place of a portal that would have added the shortcut; Initialize
    // then reads the step anew.
    manager.SetSubscribedShort();
    offer.Initialize(manager);
    stage.Push(offer, "take");
    // Payment goes by the step, which is Done after the first claim, so this second call adds
    // nothing.
    offer.GetReward();
    CHECK(PlayerData::Money().Get() == money + 10000);
    CHECK((!offer.IsOpen() && !button.Object().Active()));
  }
}

}  // namespace Drav::UI
