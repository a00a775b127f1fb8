#pragma once
// What the shop's page is made of: a card for each item, a section for each group, and the mark on buttons that tells
// of something to be had.
#include "economy/reward_views.h"
#include "economy/shop/shop_manager.h"
#include "engine/ui/scroll.h"

namespace Kelto::ShopSystem {

// A card. Templates leave out what they don't show.
class ShopItemUI : public engine::Component {
  CLASS(ShopItemUI, engine::Component)
 public:
  void Display(ShopManager& shopManager, ShopItem& shopItem);
  void UpdateUI();
  ShopItem* DisplayedShopItem() const { return _displayedShopItem.get(); }

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  void ShowPrice(bool canPurchase);
  void ShowWorth();
  void ShowLimits();
  void ShowTimes();
  void Refused();

  engine::Ref<engine::ui::Text> _textName, _textDescription, _textReward, _textTag, _textPurchasesLeft,
      _textRemainedTime, _textWorth;
  engine::Ref<engine::ui::Image> _icon;
  engine::Ref<engine::ui::Button> _purchaseButton;
  engine::Ref<engine::SceneObject> _panelTag, _blockPurchasesLeft, _blockRemainedTime;
  engine::Ref<engine::ui::Rows> _rewards;  // each reward by itself
  bool _overrideRewardContext = false;
  RewardSystem::RewardVisualContext _overridedContext{};
  engine::Ref<ShopManager> _shopManager;
  engine::Ref<ShopItem> _displayedShopItem;
  engine::Connections m_WhileEnabled;
  bool _inited = false;
};

class ShopItemGroupUI : public engine::Component {
  CLASS(ShopItemGroupUI, engine::Component)
 public:
  engine::Event<bool> OnDisplay;  // whether anything is on offer
  bool Display(ShopManager& shopManager, ShopItemGroup& group);
  void HideAllShopItemsUI();
  bool AnyItemCanPurchase() const;
  ShopItemGroup* DisplayedGroup() const { return _displayedGroup.get(); }

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  void Display();
  void FollowTime();
  engine::Ref<engine::SceneObject> _parentShopItems, _panelLackShopItems, m_Renewal;
  engine::Ref<engine::ui::Text> m_TextName, m_TextRenewal;
  engine::Ref<ShopManager> _shopManager;
  engine::Ref<ShopItemGroup> _displayedGroup;
  std::vector<engine::Ref<ShopItemUI>> _displayedShopItemsUI;
  engine::Connections m_WhileEnabled;
};

// Shown while one of the items can be bought now.
class ShopNotificationCanPurchase : public engine::Component {
  CLASS(ShopNotificationCanPurchase, engine::Component)
 public:
  void OverrideShopItems(std::vector<ShopItem*> items);
  void OverrideShopItems(ShopItemGroup* group);

 protected:
  void OnStart() override { Begin().Detach(); }

 private:
  engine::Task<void> Begin();
  void UpdateNotification();
  engine::Ref<engine::SceneObject> _notification;
  std::vector<engine::Ref<ShopItem>> _shopItems;
};

}  // namespace Kelto::ShopSystem
