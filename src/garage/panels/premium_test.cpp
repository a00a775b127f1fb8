// The premium window, with and without premium.
#include "economy/shop/shop_window.h"
#include "garage/panels/premium_panel.h"
#include "garage/testing_economy.h"
#include "social/clans/client_attributes.h"

namespace Kelto::PrivilegeSystem {

using namespace Drav;

TEST_CASE("a colour for the name") {
  EconomyStage stage;
  auto& window = stage.The<PrivilegePremiumControllerUI>();
  auto& locked = stage.The<PrivilegePremiumLockedPopupUI>();
  auto& opener = stage.The<PrivilegePremiumOpenButtonUI>();
  auto& privileges = stage.The<PrivilegeManager>();
  stage.Push(opener);
  auto colors = window.Object().GetAllInChildren<PrivilegePremiumColorOptionUI>();
  REQUIRE(colors.size() == 10);
  CHECK(colors[1]->IsSelected());
  CHECK(window.Object().GetAllInChildren<PrivilegePremiumBenefitUI>(false).size() == 3);

  stage.Push(*colors[3]);
  CHECK(stage.TextOf(window, "textNickname").starts_with("<sprite name=Premium> <color=#FF7C66FF>"));
  stage.Push(window, "buttonSave");
  CHECK(locked.IsOpen());
  CHECK(PrivilegePremiumHelper::GetNicknameColorIndex() == 0);
  stage.Push(window, "premium/get");
  auto& shop = stage.The<ShopSystem::ShopMainUIController>();
  CHECK(shop.SelectedIndex() == 5);
  privileges.GrantPrivilege(PrivilegeType::Premium, 3665);
  CHECK_FALSE(locked.IsOpen());
  CHECK(stage.TextOf(opener, "timer") == "1h 1m");
  shop.Close();

  stage.Push(window, "buttonSave");
  CHECK(PrivilegePremiumHelper::GetNicknameColorIndex() == 2);
  CHECK(TesselChat::Attributes::ClientAttributesController::ClientAttributes["premiumNickIndexColor"] == "2");
  CHECK_FALSE(window.HasChanges());
  stage.Push(*colors[0]);
  window.Close();  // without saving
  window.Open();
  CHECK(colors[3]->IsSelected());

  privileges.RevokePrivilege(PrivilegeType::Premium);
  CHECK((stage.Seen(opener, "plain") && !stage.Seen(opener, "timer")));
}

}  // namespace Kelto::PrivilegeSystem
