#pragma once
// The cards of one group, which update themselves, and the mark on buttons for an item that the player can buy.
#include "economy/shop/shop_item_ui.h"

namespace Kelto::ShopSystem {

class ShopItemGroupUI : public engine::Component {
  CLASS(ShopItemGroupUI, engine::Component)
 public:
  engine::Event<bool> OnDisplay;   // whether anything is on offer
  engine::Event<> OnDisplayEmpty;  // comes right after OnDisplay, for listeners that need no value

  bool Display(ShopManager& shopManager, ShopItemGroup* group);  // returns true if anything is on offer
  bool Display();                                                // the same group again
  void HideAllShopItemsUI();
  void UpdateAllShopItemsUI();
  bool AnyItemCanPurchase() const;  // ignores whether the player has the money
  ShopItemGroup* DisplayedGroup() const { return _displayedGroup.get(); }

 protected:
  void OnEnable() override { SubscribeEvents(); }
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  void SubscribeEvents();
  void Display(const std::vector<ShopItem*>& availableShopItems);
  void CreateShopItemUI(ShopItem& shopItem);
  void DropWhatRanOut();

  engine::Ref<engine::SceneObject> _parentShopItems, _panelLackShopItems;
  Objects _scenodesCanPurchaseAny, _scenodesCantPurchaseAny;
  engine::Ref<engine::ui::Text> _textName;
  engine::Ref<ShopManager> _shopManager;
  engine::Ref<ShopItemGroup> _displayedGroup;
  std::vector<engine::Ref<ShopItemUI>> _displayedShopItemsUI;
  engine::Connections _whileEnabled;
};

// Stands beside the cards of a group that draws its items by chance. Shows the time until the next draw, and the advert
// that makes it draw at once.
class ShopItemGroupRefreshingUI : public engine::Component {
  CLASS(ShopItemGroupRefreshingUI, engine::Component)
 public:
  void RegenerateViaRewardAD();

 protected:
  void OnCreate() override;

 private:
  ShopItemGroupRefreshing* Group() const;
  void Draw();
  void FollowTime();
  engine::Ref<ShopItemGroupUI> m_GroupUI;
  engine::Ref<engine::SceneObject> m_BlockTimer, m_ButtonRegenerate;
  engine::Ref<engine::ui::Text> m_TextTimer;
  int64_t m_RegenerateTime = 0;  // when the shown items will change
};

// A mark that shows while the player can buy one of the items.
class ShopNotificationCanPurchase : public engine::Component {
  CLASS(ShopNotificationCanPurchase, engine::Component)
 public:
  void OverrideShopItems(const std::vector<ShopItem*>& items);
  void OverrideShopItems(ShopItemGroup* group);

 protected:
  void OnCreate() override { Begin().Detach(); }
  void OnEnable() override { UpdateNotification(); }

 private:
  engine::Task<void> Begin();
  void UpdateNotification();
  engine::Ref<engine::SceneObject> _notification;
  std::vector<engine::Ref<ShopItem>> _shopItems;
  bool _inited = false;
};

}  // namespace Kelto::ShopSystem
