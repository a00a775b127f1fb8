#pragma once
// Offers that open by themselves when the player comes to the garage, and a button to open a running one again.
#include "economy/shop/shop_item_ui.h"
#include "engine/scene/address.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_close_controller.h"

namespace Kelto::ShopSystem {

class ISpecialOfferPopup {
 public:
  virtual ~ISpecialOfferPopup() = default;
  virtual Drav::UI::BasePopupPanel* PopupPanel() = 0;
  virtual void TryActivate() = 0;  // chooses the offer
  virtual bool CanShowPopup() const = 0;
};

class ShopPopupUIController : public Drav::UI::BasePopupPanel, public ISpecialOfferPopup {
  CLASS(ShopPopupUIController, BasePopupPanel)
 public:
  static constexpr const char* SAVE_KEY_POPUP_LAST_SHOP_ITEM = "GARAGE_POPUP_LAST_SHOP_ITEM";
  engine::Event<> OnDisplay, OnHide;

  BasePopupPanel* PopupPanel() override { return this; }
  void TryActivate() override;
  bool CanShowPopup() const override;
  void OpenAsPopup() override { TryDisplay(); }
  void TryDisplay();
  void Display(ShopItem* shopItem, bool needUseTimerCanClose);
  void Hide();
  void Close() override { Hide(); }
  void Back();  // does the same as the close button, which may still be hidden
  ShopItem* DisplayedShopItem() const {
    return _displayedShopItemUI ? _displayedShopItemUI->DisplayedShopItem() : nullptr;
  }

 private:
  ShopItem* Pick() const;
  void ShowCloseUI(bool needUseTimer);
  void HideIfOver();
  void Release();

  engine::Ref<ShopItemGroupSpecialOffer> _shopItemGroup;
  engine::Ref<engine::SceneObject> _parentShopItemUI;
  engine::Address _defaultShopItemUIProtoform;
  Utils::UICloseController _closeController;  // used for cards that have no close button of their own
  engine::Ref<ShopItemUI> _displayedShopItemUI;
  engine::Ref<ShopItem> _preselectedPopupItem;
  engine::Connections _whileShown;
};

class ShopPopupItemUIButton : public engine::Component {  // stands in the garage while its offer runs
  CLASS(ShopPopupItemUIButton, engine::Component)
 protected:
  void OnStart() override { Begin().Detach(); }

 private:
  engine::Task<void> Begin();
  void Draw();
  engine::Ref<ShopItem> _shopItem;
  engine::Ref<engine::SceneObject> _container, _blockTimer;
  engine::Ref<engine::ui::Image> _icon;
  engine::Ref<engine::ui::Button> _buttonOpenPopup;
  engine::Ref<engine::ui::Text> _textName, _textTimer;
};

// One of the garage's popups. It has several special offers, and draws one of them for each visit.
class SpecialOfferPopupControllerUI : public Drav::UI::BasePopupPanel {
  CLASS(SpecialOfferPopupControllerUI, BasePopupPanel)
 public:
  struct Container {
    CLASS(Container, void)
   public:
    engine::Ref<engine::SceneObject> specialOffer;
    float weight = 1;
  };
  using BasePopupPanel::Open;
  BasePanel& Open() override { return *this; }
  void Close() override {}
  bool IsOpen() const override;
  void OpenAsPopup() override;
  bool CanShowPopup() const override;

 private:
  void Choose() const;
  std::vector<Container> _specialOffers;
  mutable engine::Ref<ISpecialOfferPopup> _currentSpecialOffer;
};

}  // namespace Kelto::ShopSystem
