#pragma once
// The shop's page in the garage, the buttons that open it, and a message of thanks.
#include "economy/shop/no_money_panel.h"
#include "engine/ui/compound_widgets.h"

namespace Kelto::ShopSystem {

using Drav::UI::BasePanel;

class ShopMainUIGroupButton : public engine::Component {  // a tab
  CLASS(ShopMainUIGroupButton, engine::Component)
 public:
  void Display(ShopItemGroup& group);

 private:
  engine::Ref<engine::ui::Text> _iconGroup, _textName;
  engine::Ref<ShopNotificationCanPurchase> _notification;
  engine::Ref<engine::SceneObject> _scenodeAnimation;  // an animation that attracts attention
};

class ShopMainUIController : public BasePanel {  // one long page; the tabs beside it lead to its sections
  CLASS(ShopMainUIController, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void SelectShopItemGroup(const ShopItemGroup* group, bool smoothScroll);  // also while the shop is starting
  void SelectShopItemGroup(int index, bool smoothScroll);
  void UpdateSelectedIndex(int index);  // without scrolling; -1: none
  void ScrollToIndex(int index, bool smooth, float duration = -1);
  int SelectedIndex() const { return _containers.empty() ? -1 : _tabs->Selected(); }

 protected:
  void OnCreate() override;

 private:
  struct ContainerGroup {
    engine::Ref<ShopItemGroup> shopItemGroup;
    engine::Ref<ShopItemGroupUI> uiInstance;  // none for a group without a template
  };
  engine::Task<void> DisplayAsync(engine::CancelToken token);
  void DisplayGroups();
  void RemoveGroups();
  void SelectByScroll();

  engine::Ref<ListShopItemGroups> _shopItemGroups;
  engine::Ref<ShopItemGroup> _defaultSelectedGroup;
  engine::Ref<engine::ui::Rows> _parentGroupButtons;
  engine::Ref<engine::ui::Tabs> _tabs;
  engine::Ref<engine::ui::ScrollView> _scrollRect;
  float _scrollDuration = 0.25f, _minVisibleFractionToSelect = 0.01f;
  std::vector<ContainerGroup> _containers;
  engine::Ref<const ShopItemGroup> _firstGroup;  // the section to show first once the page is built
  double _followScrollFrom = 0;                  // until then the page is on its way to a chosen tab, and selects none
};

// Makes its button, or the first one inside, open a part of the shop.
class ShopMainUIOpenGroupButton : public engine::Component {
  CLASS(ShopMainUIOpenGroupButton, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<ShopItemGroup> _group;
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

}  // namespace Kelto::ShopSystem
