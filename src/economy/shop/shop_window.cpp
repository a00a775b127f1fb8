/*
 * Builds the shop's page as one long scroll of sections with a tab for each, and keeps the two in
 * step. Opening starts a task that waits for the shop manager and then fills _containers, which
 * gives sections and tabs the same index. A chosen tab scrolls the page, while scrolling by the
 * player only selects a tab. A group asked for before the page is built waits in _firstGroup.
 */
#include "economy/shop/shop_window.h"

#include <algorithm>

#include "platform/statwell.h"

namespace Kelto::ShopSystem {

using engine::ui::RectTransform;

DESCRIBE(ShopMainUIGroupButton) {
  FIELD(_iconGroup).Optional();
  FIELD(_textName).Optional();
  FIELD(_notification).Optional();
  FIELD(_scenodeAnimation).Optional();
}
DESCRIBE(ShopMainUIController) {
  FIELDS(_shopItemGroups, _defaultSelectedGroup, _parentGroupButtons, _tabs, _scrollRect, _scrollDuration,
         _minVisibleFractionToSelect);
}
DESCRIBE(ShopMainUIOpenGroupButton) { FIELDS(_group, _smoothScroll); }
DESCRIBE(ShopGratitudeUI) {}

void ShopMainUIGroupButton::Display(ShopItemGroup& group) {
  if (_iconGroup) _iconGroup->Show(group.Icon());
  if (_textName) _textName->Show(group.Name());
  if (_notification) _notification->OverrideShopItems(&group);
  if (_scenodeAnimation) _scenodeAnimation->SetActive(group.HasParameterUI("ANIMATION_BUTTON_GROUP"));
}

void ShopMainUIController::OnCreate() {
  _tabs->OnChanged.Add(this, [this](int index) { SelectShopItemGroup(index, true); });
  _scrollRect->OnScrolled.Add(this, [this](engine::Vec2) { SelectByScroll(); });
}
BasePanel& ShopMainUIController::Open() {
  // An open page stays as it is. The default group is set before the task that reads it, so a
  // caller who wants another one has to select it after this call.
  if (IsOpen()) return *this;
  BasePanel::Open();
  _firstGroup = _defaultSelectedGroup.get();
  DisplayAsync(closeCancellationToken()).Detach();
  Statwell::StatwellSender::SendEvent("shop_open");
  return *this;
}
void ShopMainUIController::Close() {
  BasePanel::Close();
  RemoveGroups();
}
engine::Task<void> ShopMainUIController::DisplayAsync(engine::CancelToken token) {
  co_await Drav::Ready<ShopManager>(token);
  DisplayGroups();
}

void ShopMainUIController::DisplayGroups() {
  RemoveGroups();
  if (!_shopItemGroups) return engine::LogError("Error Display Shop Item Groups!!! List is Null!!!");
  _shopItemGroups->ForEach([this](ShopItemGroup& group) {
    if (!group.Availability().IsValid() || group.GetAvailableShopItems().empty()) return;
    auto* view = TakeView<ShopItemGroupUI>(group.ProtoformShopItemGroupUI(), &_scrollRect->Content()->Object());
    if (view)
      view->Display(*Drav::EntryPoint::Get<ShopManager>(), &group);
    else
      engine::LogError("Error Display Shop Item Group!!! Group ({}) Protoform UI is Null!!!", group.UniqueID());
    // A group whose view could not be made still gets an entry, so it has a tab and the indexes
    // stay equal, but nothing scrolls to it.
    _containers.push_back({&group, view});
  });
  _parentGroupButtons->Fill<ShopMainUIGroupButton>(
      int(_containers.size()),
      [this](ShopMainUIGroupButton& button, int i) { button.Display(*_containers[size_t(i)].shopItemGroup); });
  // A first group that is null or not on the page gives index -1, and the next line then falls
  // back to the first section.
  SelectShopItemGroup(_firstGroup.get(), false);
  if (SelectedIndex() < 0) SelectShopItemGroup(0, false);
}
void ShopMainUIController::RemoveGroups() {
  for (ContainerGroup& container : std::exchange(_containers, {})) {
    if (container.uiInstance) container.uiInstance->HideAllShopItemsUI();
    Utils::ObjectPoolManager::ReturnObject(container.uiInstance.get());
  }
}

void ShopMainUIController::SelectShopItemGroup(const ShopItemGroup* group, bool smoothScroll) {
  _firstGroup = group;
  if (_containers.empty()) return;
  auto found = std::ranges::find(_containers, group, [](auto& container) { return container.shopItemGroup.get(); });
  if (found == _containers.end()) return UpdateSelectedIndex(-1);
  SelectShopItemGroup(int(found - _containers.begin()), smoothScroll);
}
void ShopMainUIController::SelectShopItemGroup(int index, bool smoothScroll) {
  // An empty page must leave here, as clamp would get an upper bound of -1. With three sections, 7
  // becomes 2 and -4 becomes 0.
  if (_containers.empty()) return;
  index = std::clamp(index, 0, int(_containers.size()) - 1);
  UpdateSelectedIndex(index);
  ScrollToIndex(index, smoothScroll);
}
void ShopMainUIController::UpdateSelectedIndex(int index) {
  _tabs->Select(index, false);
  const auto buttons = _tabs->Buttons();
  for (size_t i = 0; i < buttons.size(); ++i) buttons[i]->SetInteractable(int(i) != index);
}

void ShopMainUIController::ScrollToIndex(int index, bool smooth, float duration) {
  if (index < 0 || index >= int(_containers.size()) || !_containers[size_t(index)].uiInstance) return;
  float seconds = !smooth ? 0 : duration > 0 ? duration : _scrollDuration;
  // A jump at time 10 holds SelectByScroll back until 10.05, a smooth scroll of 0.25 seconds until
  // 10.3. Otherwise sections passed on the way would take the tab.
  _followScrollFrom = engine::loop.Time.Unscaled + seconds + 0.05;
  auto* window = _scrollRect->Get<RectTransform>();
  // Sections just added may not have their final places yet, and the boxes below are read from the
  // layout.
  window->RebuildNow();
  engine::ui::Box view = _containers[size_t(index)].uiInstance->Get<RectTransform>()->OnCanvas();
  if (_scrollRect->Horizontal() && !_scrollRect->Vertical()) {
    // Distance between the two middles: a window from 0 to 400 and a section from 600 to 800 give
    // (1400 - 400) / 2 = 500.
    float beside = (view.Left + view.Right - window->OnCanvas().Left - window->OnCanvas().Right) / 2;
    return _scrollRect->ScrollTo({_scrollRect->Offset().x + beside, 0}, seconds);
  }
  // Scrolls the section to the place that the first one has while the page is at its top.
  _scrollRect->ScrollTo({0, view.Top - _scrollRect->Content()->Flow().front()->OnCanvas().Top}, seconds);
}
// Selects the tab of the section that is least cut off. If two are completely visible, the chosen one stays.
void ShopMainUIController::SelectByScroll() {
  if (engine::loop.Time.Unscaled < _followScrollFrom) return;
  auto* window = _scrollRect->Get<RectTransform>();
  auto area = [](const engine::ui::Box& box) { return box.Empty() ? 0 : box.Width() * box.Height(); };
  int best = -1;
  float most = 0;
  for (size_t i = 0; i < _containers.size(); ++i) {
    if (!_containers[i].uiInstance) continue;
    engine::ui::Box view = _containers[i].uiInstance->Get<RectTransform>()->OnCanvas();
    float part = view.Empty() ? 0 : area(Overlap(view, window->OnCanvas())) / area(view);
    // With sections 0 and 1 in full view, 2 at 0.4 and tab 1 selected, 0 leads at first, 1 equals
    // it and takes over as the selected one, and 2 falls short. With tab 2 selected, 0 would stay.
    if (part < most || (part == most && int(i) != SelectedIndex())) continue;
    most = part;
    best = int(i);
  }
  if (best >= 0 && most >= _minVisibleFractionToSelect) UpdateSelectedIndex(best);
}

void ShopMainUIOpenGroupButton::OnStart() {
  const engine::Ref button = Object().GetInChildren<engine::ui::Button>();
  button->OnClick.Add(this, [this] {
    auto* window = engine::world.FindFirst<ShopMainUIController>();
    if (!window) return;
    // Read before Open changes it: a page already open glides to the group, a new one jumps unless
    // _smoothScroll is set.
    bool wasOpen = window->IsOpen();
    window->Open();
    window->SelectShopItemGroup(_group.get(), _smoothScroll || wasOpen);
  });
}

void ShopGratitudeUI::Show(std::function<void()> onClose) {
  if (onClose) _actionsOnClose.push_back(std::move(onClose));
  Drav::UI::Panels::BringToFront(*this);
  Open();
}
void ShopGratitudeUI::Close() {
  BasePanel::Close();
  // The list is taken out first, so an action that calls Show again adds to a new list for the
  // next close and doesn't disturb this loop.
  for (auto& action : std::exchange(_actionsOnClose, {})) action();
}

}  // namespace Kelto::ShopSystem
