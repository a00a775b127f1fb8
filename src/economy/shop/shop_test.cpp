// The shop in the garage, with the real content: buying, limits, offers that change, and what a restart finds.
#include <doctest/doctest.h>

#include "economy/reward_views.h"
#include "economy/shop/shop_window.h"
#include "foundation/clock.h"
#include "garage/popup_manager.h"
#include "garage/testing.h"

namespace Kelto::ShopSystem {

using namespace engine;
using namespace Drav;
using Drav::Garage::UI::ButtonKey;

struct ShopStage : Garage::GarageStage {
  static inline int64_t Now = 0;
  static ui::TestScreen Begin(const ui::TestScreen& screen) {
    Now = 1766736000;  // a Friday, 08:00
    ServerClock::Timestamp = [] { return Now; };
    return screen;
  }
  explicit ShopStage(const ui::TestScreen& screen = ui::TestScreen::Desktop(), const char* language = "en")
      : GarageStage(Begin(screen), language, 20000) {
    Wait(0.2f);
  }
  ~ShopStage() {
    UniversalReward::Forget();
    ServerClock::Timestamp = [] { return DateTime::UtcNow().ToUnix(); };
  }
  static ShopManager& Shop() { return *world.FindFirst<ShopManager>(); }
  static ShopItem& Item(const char* id) { return *Shop().FindShopItemByID(id); }
  static ShopMainUIController& Page() { return *world.FindFirst<ShopMainUIController>(); }
  void Pass(int64_t seconds) {
    Now += seconds;
    Wait(11);  // the shop looks at the server's clock every ten seconds
  }
  int TakeAll() {
    int taken = 0;
    for (Wait(0.1f); UniversalReward::IsActive(); Wait(0.1f), ++taken) UniversalReward::Panel()->Use();
    return taken;
  }
};

TEST_CASE("shop") {
  SUBCASE("pictures") {
    for (const char* language : {"en", "ru"})
      for (auto& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone()}) {
        ShopStage stage(screen, language);
        stage.Garage().Click(ButtonKey::Shop);
        stage.Wait(0.5f);
        for (const char* part : {"offers", "money", "premium"}) {
          stage.Page().SelectShopItemGroup(stage.Shop().FindShopItemGroupByID(part), false);
          stage.Wait(0.5f);
          for (auto& fault : stage.Picture("shop-" + std::string(part) + screen.Name + "-" + language))
            if (fault.find("ui/shop.json") != fault.npos) MESSAGE(fault);
        }
        stage.Page().Close();
        NoMoneyPanel::Display(NoMoneyPanel::TypePanel::Soft);
        stage.Wait(0.5f);
        stage.Picture("shop-missing" + std::string(screen.Name) + "-" + language);
        Drav::UI::Panels::Close<NoMoneyPanel>();
        auto* popup = world.FindFirst<ShopPopupUIController>();
        popup->OpenAsPopup();
        stage.Wait(2.5f);
        stage.Picture("shop-popup" + std::string(screen.Name) + "-" + language);
      }
  }

  SUBCASE("things are bought, taken and counted") {
    ShopStage stage;
    std::string events;
    stage.Shop().OnPurchaseSuccess.Add([&](const std::string& id) { events += "+" + id; });
    stage.Shop().OnPurchaseFail.Add([&](const std::string& id) { events += "-" + id; });
    stage.Garage().Click(ButtonKey::Shop);
    stage.Wait(0.3f);
    int cards = int(world.FindAll<ShopItemUI>(false).size());
    int money = PlayerData::Money().Get();
    stage.Item("daily_gift").TryPurchase();
    CHECK(stage.TakeAll() == 1);
    CHECK(PlayerData::Money().Get() == money + 500);
    stage.Wait(0.1f);
    CHECK(int(world.FindAll<ShopItemUI>(false).size()) == cards - 1);  // one a day
    stage.Item("daily_gift").TryPurchase();
    CHECK(events == "+daily_gift-daily_gift");

    PlayerData::Crystals().Set(19);
    stage.Item("money_1500").TryPurchase();  // one crystal short: nothing happens
    CHECK(stage.TakeAll() == 0);
    CHECK(PlayerData::Crystals().Get() == 19);

    PlayerData::Crystals().Set(50);
    stage.Item("starter_kit").Availability().TryStartManual();
    stage.Item("starter_kit").TryPurchase();
    CHECK(stage.TakeAll() == 2);
    CHECK(PlayerData::Crystals().Get() == 0);
    CHECK(content.Find<VehicleManagment::VehicleCofiguraton>("models/wren")->IsPurchased());

    stage.Enter();  // as after a drive
    CHECK_FALSE(stage.Item("daily_gift").CanDisplay());
    CHECK(stage.Item("starter_kit").Limitations().GetLimitHasBeenExceeded());
    stage.Pass(86400);
    CHECK(stage.Item("daily_gift").CanDisplay());
    CHECK_FALSE(stage.Item("starter_kit").CanDisplay());
  }

  SUBCASE("offers come and go") {
    ShopStage stage;
    auto& group = *stage.Shop().FindShopItemGroupByID("cars");
    auto today = group.GetAvailableShopItems();
    REQUIRE(today.size() == 3);
    stage.Enter();
    CHECK(stage.Shop().FindShopItemGroupByID("cars")->GetAvailableShopItems() == today);
    CHECK(group.RenewalTime() == 1766793600);  // midnight
    PlayerData::Money().Set(50000);
    today[today[0]->UniqueID() == "car_wren"]->TryPurchase();  // the starter's kit has that one
    stage.TakeAll();
    CHECK(group.GetAvailableShopItems().size() == 2);
    stage.Pass(86400);
    CHECK(group.GetAvailableShopItems().size() == 3);

    ShopItem& starter = stage.Item("starter_kit");
    CHECK_FALSE(starter.CanDisplay());  // begins when it is first shown
    starter.Availability().TryStartManual();
    int64_t end = starter.Availability().EndTime();
    CHECK(starter.CanDisplay());
    stage.Pass(40000);
    starter.Availability().TryStartManual();
    CHECK(starter.Availability().EndTime() == end);
    stage.Pass(50000);
    CHECK_FALSE(starter.CanDisplay());
    stage.Pass(3 * 86400);
    starter.Availability().TryStartManual();
    CHECK(starter.CanDisplay());
  }
}

}  // namespace Kelto::ShopSystem
