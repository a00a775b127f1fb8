#pragma once
// The card of one item. It shows only the texts and the picture. Templates add small views for everything else: the
// price, the tag, times, the remaining number, the rewards.
#include "economy/reward_views.h"
#include "economy/shop/shop_manager.h"
#include "engine/ui/scroll.h"
#include "foundation/template_pools.h"

namespace Kelto::ShopSystem {

using Objects = std::vector<engine::Ref<engine::SceneObject>>;

// Takes a view of this template from the pool. None if the template doesn't exist or has no such view.
template <class View> View* TakeView(const std::string& address, engine::SceneObject* parent) {
  engine::SceneObject* protoform = address.empty() ? nullptr : engine::content.FindTemplate(address);
  View* view = protoform ? protoform->Get<View>() : nullptr;
  return view ? &Utils::ObjectPoolManager::Get(*view, parent) : nullptr;
}

class ShopItemComponentUI : public engine::Component {
  CLASS(ShopItemComponentUI, engine::Component)
 public:
  void Display(ShopItem& shopItem);  // called at each redraw of the card

 protected:
  virtual void Draw(ShopItem& item) = 0;
  engine::Ref<ShopItem> _shopItem;
};

class ShopItemUIPurchaseButton : public ShopItemComponentUI {
  CLASS(ShopItemUIPurchaseButton, ShopItemComponentUI)
 public:
  engine::Event<> OnClick;
  bool Enable() const { return _button->Interactable(); }
  void SetEnable(bool enable) { _button->SetInteractable(enable); }
  bool ActiveScenodeButton() const { return _button->Object().ActiveSelf(); }
  void SetActiveScenodeButton(bool active) { _button->Object().SetActive(active); }

 protected:
  void OnCreate() override;
  void Draw(ShopItem& item) override;

 private:
  void SetActiveBlock(ShopItemPaymentType paymentType) { _blocks = paymentType; }
  void DisplayCurrency(const ShopItemPayment& payment);

  engine::Ref<engine::ui::Button> _button;
  engine::States<ShopItemPaymentType> _blocks;
  engine::Ref<engine::ui::Image> _iconCurrency;
  engine::Ref<engine::ui::Text> _textCurrencyCost;
  engine::ui::Tint _colorEnoughCurrency = engine::ui::White, _colorNotEnoughCurrency = engine::Color{1, 0, 0, 1};
};

// A countdown by the shop's clock. Its block is hidden if there is nothing to count.
class ShopItemCountdownUI : public ShopItemComponentUI {
  CLASS(ShopItemCountdownUI, ShopItemComponentUI)
 protected:
  virtual int64_t RemainedTime(ShopItem& item) const = 0;
  void Draw(ShopItem& item) override;
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  engine::Ref<engine::SceneObject> _blockRemainedTime;
  engine::Ref<engine::ui::Text> _textRemainedTime;
  engine::Connections _whileEnabled;
};
class ShopItemAvailibilityUI : public ShopItemCountdownUI {  // the time until the offer ends
  CLASS(ShopItemAvailibilityUI, ShopItemCountdownUI)
 protected:
  int64_t RemainedTime(ShopItem& item) const override { return item.Availability().RemainedTime(); }
};
class ShopItemPurchaseLimitationsUI : public ShopItemCountdownUI {  // the number left, or the time until there are more
  CLASS(ShopItemPurchaseLimitationsUI, ShopItemCountdownUI)
 protected:
  int64_t RemainedTime(ShopItem& item) const override { return item.Limitations().RemainedTimeToReset(); }
  void Draw(ShopItem& item) override;

 private:
  engine::Ref<engine::SceneObject> _blockPurchasesLeft;
  engine::Ref<engine::ui::Text> _textPurchasesLeft;
};

class ShopItemRewardsUI : public ShopItemComponentUI {  // shows each reward separately
  CLASS(ShopItemRewardsUI, ShopItemComponentUI)
 protected:
  void Draw(ShopItem& item) override;

 private:
  engine::Ref<engine::ui::Rows> _rewardsParent;
  bool _overrideRewardContext = false;
  RewardSystem::RewardVisualContext _overridedContext{};
};

class ShopItemTagUI : public ShopItemComponentUI {
  CLASS(ShopItemTagUI, ShopItemComponentUI)
 protected:
  void Draw(ShopItem& item) override;

 private:
  engine::Ref<engine::SceneObject> _panelTag;
  engine::Ref<engine::ui::Text> _textTag;
  std::vector<engine::Ref<engine::ui::Graphic>> _graphicsToRepaint;
};

class ShopItemPanelToggleUI : public ShopItemComponentUI {  // a card with two sides
  CLASS(ShopItemPanelToggleUI, ShopItemComponentUI)
 protected:
  void OnCreate() override;
  void Draw(ShopItem&) override { ShowPanel(_defaultIsTitlePanel); }

 private:
  void ShowPanel(bool title);
  engine::Ref<engine::ui::Button> _buttonTogglePanel;
  bool _defaultIsTitlePanel = true;
  engine::Ref<engine::SceneObject> _titlePanel, _additionalPanel;
  engine::ui::Tint _colorIsTitle = engine::ui::White, _colorIsAdditional = engine::ui::White;
  std::vector<engine::Ref<engine::ui::Graphic>> _graphicsColored;
};

class ShopItemDiscountUI : public ShopItemComponentUI {  // the price of the single rewards, if it is clearly higher
  CLASS(ShopItemDiscountUI, ShopItemComponentUI)
 protected:
  void Draw(ShopItem& item) override;

 private:
  engine::Ref<engine::ui::Text> m_TextDiscount;
};

class ShopItemUI : public engine::Component {
  CLASS(ShopItemUI, engine::Component)
 public:
  void Display(ShopManager& shopManager, ShopItem& shopItem);
  void UpdateUI();
  ShopItem* DisplayedShopItem() const { return _displayedShopItem.get(); }

 protected:
  void OnEnable() override { SubscribeEvents(); }
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  void TryInit();
  void SubscribeEvents();
  void DisplayGeneral();
  void UpdateStates();

  engine::Ref<engine::ui::Text> _textName, _textDescription, _textReward;
  engine::Ref<engine::ui::Image> _icon;
  engine::Ref<ShopItemUIPurchaseButton> _purchaseButton;
  engine::Ref<engine::SceneObject> _blockExceededLimits;  // shown if the item is sold out or would give nothing
  bool _hidePurchaseButtonIfExceededLimits = false;
  Objects _scenodesCanPurchase, _scenodesCantPurchase;
  engine::Ref<ShopManager> _shopManager;
  engine::Ref<ShopItem> _displayedShopItem;
  engine::Connections _whileEnabled;
  bool _inited = false;
};

}  // namespace Kelto::ShopSystem
