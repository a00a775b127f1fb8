#pragma once
// The payment for an item of the shop, and its rewards.
#include "data/player_currency.h"
#include "economy/shop/shop_entity.h"

namespace Kelto::ShopSystem {

enum class ShopItemPaymentType : int32_t { Currency = 1, RewardAD = 2, Free = 3 };
ENUM(ShopItemPaymentType, Currency, RewardAD, Free)
enum class ShopCurrencyType : int32_t { Soft, Hard };
ENUM(ShopCurrencyType, Soft, Hard)

class ShopItemPayment : public ShopItemComponent {
  CLASS(ShopItemPayment, ShopItemComponent)
 public:
  const char* TypeComponent() const override { return "Payment"; }
  ShopItemPaymentType PaymentType() const { return _type; }
  ShopCurrencyType CurrencyType() const { return _currencyType; }
  int CurrencyCost() const { return _currencyCost; }
  std::string RewardID() const;
  Drav::Data::PlayerCurrency* GetCurrency() const;
  engine::ui::Picture GetCurrencyIcon() const;
  bool CanPay() const;
  void Pay(std::function<void(bool)> onPaid);  // calls onPaid once

 private:
  ShopItemPaymentType _type = ShopItemPaymentType::Currency;
  ShopCurrencyType _currencyType = ShopCurrencyType::Soft;
  int32_t _currencyCost = 1;
  std::string _rewardID;
};

class ShopRewards {  // content writes it as a list of rewards
 public:
  const std::vector<Reward>& RewardItems() const { return _rewardItems; }
  bool CanApply() const;  // at least one reward would give something
  void ApplyRewards(bool useUniversalRewardView) const;
  static const engine::CustomValue& Custom();

 private:
  std::vector<Reward> _rewardItems;
};

class ShopItemReward : public ShopItemComponent {
  CLASS(ShopItemReward, ShopItemComponent)
 public:
  enum class UniversalRewardViewMode : int32_t {
    None,          // credited at once
    EachRewards,   // each is shown and taken
    ItemAsReward,  // the item is shown, and gives all when it is taken
  };
  const char* TypeComponent() const override { return "Reward"; }
  const ShopRewards& Rewards() const { return _rewards; }
  bool CanApply() const;
  void GiveOutRewards(bool skipUI) const;
  void SuccessPurchase() override { GiveOutRewards(false); }

 private:
  bool _showGratitudeAfterPurchase = true;
  bool _needAll = false;  // true: only on sale while every reward would give something, such as a kit with a car
  UniversalRewardViewMode _universalRewardViewMode = UniversalRewardViewMode::EachRewards;
  ShopRewards _rewards;
};
ENUM(ShopItemReward::UniversalRewardViewMode, None, EachRewards, ItemAsReward)

}  // namespace Kelto::ShopSystem
