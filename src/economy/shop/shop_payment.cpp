/*
 * Handles what an item costs and what it gives. Pay reports its result through a callback, at once
 * for free and currency items and later for an advert, and passes on at most one answer. On the
 * reward side, CanApply decides whether a purchase would give anything, and GiveOutRewards hands
 * the rewards over directly or through a reward view.
 */
#include "economy/shop/shop_payment.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/privileges.h"
#include "economy/shop/shop_entity.h"
#include "economy/shop/shop_manager.h"
#include "economy/shop/shop_window.h"
#include "engine/types/custom_value.h"
#include "platform/ads_manager.h"

namespace Kelto::ShopSystem {

DESCRIBE(ShopItemPayment) { FIELDS(_type, _currencyType, _currencyCost, _rewardID); }
DESCRIBE(ShopItemReward) { FIELDS(_showGratitudeAfterPurchase, _needAll, _universalRewardViewMode, _rewards); }

std::string ShopItemPayment::RewardID() const {
  if (_type != ShopItemPaymentType::RewardAD) return "";
  return _rewardID.empty() ? "SHOP_ITEM" : _rewardID;
}
Drav::Data::PlayerCurrency* ShopItemPayment::GetCurrency() const { return ShopManager::GetCurrency(_currencyType); }
engine::ui::Picture ShopItemPayment::GetCurrencyIcon() const { return ShopManager::GetCurrencyIcon(_currencyType); }
// Only a currency price can fail here. Free and advert items return true, without asking whether
// an advert is ready.
bool ShopItemPayment::CanPay() const {
  if (_type != ShopItemPaymentType::Currency) return true;
  auto* currency = GetCurrency();
  return currency && currency->EnoughValue(_currencyCost);
}
void ShopItemPayment::Pay(std::function<void(bool)> onPaid) {
  switch (_type) {
    case ShopItemPaymentType::Free: return onPaid(true);
    case ShopItemPaymentType::Currency: {
      auto* currency = GetCurrency();
      // An unknown currency or a failed spend is reported as an unpaid purchase.
      return onPaid(currency && currency->TrySpend(_currencyCost));
    }
    case ShopItemPaymentType::RewardAD: {
      const engine::Ref ads = Drav::AdsManager::Instance();
      // An advert that is closed early may report more than one result. Only the first one counts.
      auto once = [answered = std::make_shared<bool>(false), onPaid = std::move(onPaid)](bool paid) {
        // The callbacks below hold copies of this lambda, so the flag is shared through a pointer.
        // A plain bool would be separate in each copy and let a second answer through.
        if (!std::exchange(*answered, true)) onPaid(paid);
      };
      auto fail = [once] { once(false); };
      // The return is needed: onPaid was moved into once, so the call after the switch must not
      // run in this case.
      return ads->Rewarded.Show("shop_item_" + _entity->UniqueID(), {}, fail, [once] { once(true); }, fail);
    }
  }
  onPaid(false);
}

const engine::CustomValue& ShopRewards::Custom() {
  constexpr auto read = [](ShopRewards& to, const engine::JsonValue& from, engine::FieldReader& reader) {
    // The value in the data is the list of rewards itself, with no object around it.
    return reader.Read(to._rewardItems, from);
  };
  static const engine::CustomValue custom = engine::CustomOf<ShopRewards, read>("rewards");
  return custom;
}
// One reward that can be given is enough. An empty list gives false, so an item without rewards
// can't be bought.
bool ShopRewards::CanApply() const { return std::ranges::any_of(_rewardItems, &Reward::CanGiveOutReward); }
void ShopRewards::ApplyRewards(bool useUniversalRewardView) const {
  for (const Reward& reward : _rewardItems)
    if (useUniversalRewardView)
      Drav::UniversalReward::ShowReward(reward);
    else
      reward.GiveOutReward();
}

// If one of three rewards can't be given, the item still applies, unless _needAll is set.
bool ShopItemReward::CanApply() const {
  return _rewards.CanApply() && (!_needAll || std::ranges::all_of(_rewards.RewardItems(), &Reward::CanGiveOutReward));
}
void ShopItemReward::GiveOutRewards(bool skipUI) const {
  // ShopItem::GiveOutPresented comes in this way, so a view that presents the item can hand over
  // its rewards without ShowShopItem being called again. The gratitude window is skipped too.
  if (skipUI) return _rewards.ApplyRewards(false);
  if (_universalRewardViewMode == UniversalRewardViewMode::ItemAsReward)
    Drav::UniversalReward::ShowShopItem(_shopItem);
  else
    _rewards.ApplyRewards(_universalRewardViewMode == UniversalRewardViewMode::EachRewards);
  if (_showGratitudeAfterPurchase && _shopManager) _shopManager->GratitudeUI().Show();
}

}  // namespace Kelto::ShopSystem
