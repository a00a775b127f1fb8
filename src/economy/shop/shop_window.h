#pragma once
// The shop as the player meets it: its page in the garage, special offers that open by themselves, the short way to
// more money where it is missing, and a word of thanks.
#include "economy/shop/shop_views.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_close_controller.h"

namespace Kelto::ShopSystem {

using Drav::UI::BasePanel;

class ShopMainUIController : public BasePanel {  // one long page; the tabs beside it lead to its sections
  CLASS(ShopMainUIController, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void SelectShopItemGroup(const ShopItemGroup* group, bool smoothScroll);
  void SelectShopItemGroup(int index, bool smoothScroll);
  int SelectedIndex() const;

 protected:
  void OnCreate() override;

 private:
  engine::Task<void> DisplayAsync(engine::CancelToken token);
  void DisplayGroups();
  void RemoveGroups();
  void SelectByScroll();

  engine::Ref<engine::ui::Rows> _parentGroupButtons;
  engine::Ref<engine::ui::Tabs> m_Tabs;
  engine::Ref<engine::ui::ScrollView> _scrollRect;
  float _scrollDuration = 0.25f, _minVisibleFractionToSelect = 0.01f;
  std::vector<engine::Ref<ShopItemGroupUI>> _containers;
  double m_FollowScrollFrom = 0;  // a way that a tab began isn't disturbed
};

class ShopMainUIGroupButton : public engine::Component {
  CLASS(ShopMainUIGroupButton, engine::Component)
 public:
  void Display(ShopItemGroup& group);

 private:
  engine::Ref<engine::ui::Text> _iconGroup, _textName;
  engine::Ref<ShopNotificationCanPurchase> _notification;
};

// Leads from its button, or the first one inside, to a part of the shop.
class ShopMainUIOpenGroupButton : public engine::Component {
  CLASS(ShopMainUIOpenGroupButton, engine::Component)
 protected:
  void OnStart() override;

 private:
  std::string _group;  // its id
  bool _smoothScroll = false;
};

class ShopGratitudeUI : public BasePanel {
  CLASS(ShopGratitudeUI, BasePanel)
 public:
  void Show(std::function<void()> onClose = {});
  void Close() override;

 private:
  std::vector<std::function<void()>> _actionsOnClose;
};

// Where something is missing, the part of the shop that sells it.
class NoMoneyPanel : public BasePanel {
  CLASS(NoMoneyPanel, BasePanel)
 public:
  enum class TypePanel : int32_t { None, Soft, Hard, Cards };
  // With the amount that is missing, money can also be had for just enough crystals.
  static void Display(TypePanel type, int missing = 0);
  static void Display(const Drav::Data::PlayerCurrency& currency);
  static void Display(const Drav::VehicleManagment::VehicleCofiguraton& vehicle);
  static bool IsDisplayed();
  ShopItemGroup* GetGroup(TypePanel type) const;
  void SwapGemsToMoney();

 protected:
  void OnCreate() override;

 private:
  std::string _softGroup = "money", _hardGroup = "crystals", _cardsGroup = "cards";  // ids
  engine::Ref<ShopItemGroupUI> _groupUI;
  engine::Ref<engine::ui::Text> m_TextTitle;
  engine::Ref<engine::ui::Button> m_ButtonSwap;
  int m_Missing = 0;
};

// ---- Special offers ----

class ISpecialOfferPopup {
 public:
  virtual ~ISpecialOfferPopup() = default;
  virtual Drav::UI::BasePopupPanel* PopupPanel() = 0;
  virtual void TryActivate() = 0;  // chooses what it will offer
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
  void Close() override;
  void Back() { _closeController.Press(); }

 protected:
  void OnCreate() override;

 private:
  ShopItem* Pick() const;
  void HideIfOver();
  ShopItemGroupSpecialOffer* Group() const;
  std::string _shopItemGroup = "kits";  // its id
  engine::Ref<engine::SceneObject> _parentShopItemUI;
  std::string _defaultShopItemUIProtoform = "shop/offer card";
  Utils::UICloseController _closeController;
  engine::Ref<ShopItemUI> _displayedShopItemUI;
  engine::Ref<ShopItem> _preselectedPopupItem;
};

// In the garage: an offer that began when it was shown and still runs, and the way back to it.
class ShopPopupItemUIButton : public engine::Component {
  CLASS(ShopPopupItemUIButton, engine::Component)
 protected:
  void OnStart() override { Begin().Detach(); }

 private:
  engine::Task<void> Begin();
  void Show();
  std::string _shopItem = "starter_kit";  // its id
  engine::Ref<engine::SceneObject> _container;
  engine::Ref<engine::ui::Button> _buttonOpenPopup;
  engine::Ref<engine::ui::Text> _textTimer;
};

// Stands for several special offers among the garage's popups: one of them is drawn for each visit.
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
