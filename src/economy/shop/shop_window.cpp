#include "economy/shop/shop_window.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/weights.h"
#include "engine/text/localization.h"
#include "foundation/utility.h"
#include "platform/statwell.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::ShopSystem {

using Drav::EntryPoint;
using Drav::GameData;

DESCRIBE(ShopMainUIController) {
  FIELDS(_parentGroupButtons, m_Tabs, _scrollRect, _scrollDuration, _minVisibleFractionToSelect);
}
DESCRIBE(ShopMainUIGroupButton) { FIELDS(_iconGroup, _textName, _notification); }
DESCRIBE(ShopMainUIOpenGroupButton) { FIELDS(_group, _smoothScroll); }
DESCRIBE(ShopGratitudeUI) {}
DESCRIBE(NoMoneyPanel) {
  FIELDS(_softGroup, _hardGroup, _cardsGroup, _groupUI, m_TextTitle, m_ButtonSwap);
  METHOD(SwapGemsToMoney);
}
DESCRIBE(ShopPopupUIController) {
  FIELDS(_shopItemGroup, _parentShopItemUI, _defaultShopItemUIProtoform, _closeController);
  METHOD(Back);
}
DESCRIBE(ShopPopupItemUIButton) { FIELDS(_shopItem, _container, _buttonOpenPopup, _textTimer); }
DESCRIBE_AS(SpecialOfferPopupControllerUI::Container, "SpecialOfferContainer") { FIELDS(specialOffer, weight); }
DESCRIBE(SpecialOfferPopupControllerUI) { FIELDS(_specialOffers); }

// ---- The page ----

void ShopMainUIController::OnCreate() {
  m_Tabs->OnChanged.Add(this, [this](int index) { SelectShopItemGroup(index, true); });
  _scrollRect->OnScrolled.Add(this, [this](engine::Vec2) { SelectByScroll(); });
}
BasePanel& ShopMainUIController::Open() {
  if (IsOpen()) return *this;
  BasePanel::Open();
  DisplayAsync(closeCancellationToken()).Detach();
  Statwell::StatwellSender::SendEvent("shop_open");
  return *this;
}
void ShopMainUIController::Close() {
  RemoveGroups();
  BasePanel::Close();
}
engine::Task<void> ShopMainUIController::DisplayAsync(engine::CancelToken token) {
  co_await Drav::Ready<ShopManager>(token);
  DisplayGroups();
}

void ShopMainUIController::DisplayGroups() {
  RemoveGroups();
  auto* manager = engine::world.FindFirst<ShopManager>();
  std::vector<ShopItemGroup*> shown;
  for (auto& group : manager->Groups()) {
    if (!group || group->HasParameterUI("ONLY_POPUP") || !group->IsOnOffer()) continue;
    if (group->GetAvailableShopItems().empty()) continue;
    auto* view = engine::content.New<ShopItemGroupUI>(group->View(), &_scrollRect->Content()->Object());
    if (!view) {
      engine::LogError("Error Display Shop Item Group!!! Group ({}) Protoform UI is Null!!!", group->UniqueID());
      continue;
    }
    view->Display(*manager, *group);
    _containers.emplace_back(view);
    shown.push_back(group.get());
  }
  _parentGroupButtons->Fill<ShopMainUIGroupButton>(
      int(shown.size()), [&](ShopMainUIGroupButton& button, int i) { button.Display(*shown[size_t(i)]); });
  SelectShopItemGroup(0, false);
}
void ShopMainUIController::RemoveGroups() {
  for (auto& view : std::exchange(_containers, {}))
    if (view) engine::world.Destroy(&view->Object());
}

int ShopMainUIController::SelectedIndex() const { return _containers.empty() ? -1 : m_Tabs->Selected(); }
void ShopMainUIController::SelectShopItemGroup(const ShopItemGroup* group, bool smoothScroll) {
  auto found =
      std::ranges::find_if(_containers, [group](auto& view) { return view && view->DisplayedGroup() == group; });
  if (found != _containers.end()) SelectShopItemGroup(int(found - _containers.begin()), smoothScroll);
}
void ShopMainUIController::SelectShopItemGroup(int index, bool smoothScroll) {
  if (_containers.empty()) return;
  index = std::clamp(index, 0, int(_containers.size()) - 1);
  m_Tabs->Select(index, false);
  if (!_containers[size_t(index)]) return;
  float duration = smoothScroll ? _scrollDuration : 0;
  m_FollowScrollFrom = engine::loop.Time.Unscaled + duration + 0.05;
  _scrollRect->Get<engine::ui::RectTransform>()->RebuildNow();
  if (index == 0)
    _scrollRect->ScrollTo({0, 0}, duration);
  else
    _scrollRect->ShowTop(_containers[size_t(index)]->Object(), duration);
}
// The tab of what fills most of the window.
void ShopMainUIController::SelectByScroll() {
  if (_containers.empty() || engine::loop.Time.Unscaled < m_FollowScrollFrom) return;
  engine::ui::Box window = _scrollRect->Get<engine::ui::RectTransform>()->OnCanvas();
  int best = -1;
  float most = _minVisibleFractionToSelect;
  for (size_t i = 0; i < _containers.size(); ++i) {
    if (!_containers[i]) continue;
    engine::ui::Box view = _containers[i]->Get<engine::ui::RectTransform>()->OnCanvas();
    float part = view.Height() > 0 ? std::max(0.f, Overlap(view, window).Height()) / view.Height() : 0;
    if (part > most) most = part, best = int(i);
  }
  if (best >= 0) m_Tabs->Select(best, false);
}

void ShopMainUIGroupButton::Display(ShopItemGroup& group) {
  _iconGroup->Show(group.Icon());
  _textName->Show(group.Name());
  _notification->OverrideShopItems(&group);
}

void ShopMainUIOpenGroupButton::OnStart() {
  auto* button = Object().GetInChildren<engine::ui::Button>();
  if (!button) return;
  button->OnClick.Add(this, [this] {
    auto* window = engine::world.FindFirst<ShopMainUIController>();
    auto* shop = engine::world.FindFirst<ShopManager>();
    if (!window || !shop) return;
    bool wasOpen = window->IsOpen();
    window->Open();
    window->SelectShopItemGroup(shop->FindShopItemGroupByID(_group), _smoothScroll || wasOpen);
  });
}

void ShopGratitudeUI::Show(std::function<void()> onClose) {
  if (onClose) _actionsOnClose.push_back(std::move(onClose));
  Open();
}
void ShopGratitudeUI::Close() {
  BasePanel::Close();
  for (auto& action : std::exchange(_actionsOnClose, {})) action();
}

// ---- Missing money ----

void NoMoneyPanel::OnCreate() {
  auto* shop = engine::world.FindFirst<ShopManager>();
  if (shop) shop->OnPurchaseSuccess.Add(this, [this](const std::string&) { Close(); });
}
ShopItemGroup* NoMoneyPanel::GetGroup(TypePanel type) const {
  const std::string* ids[] = {nullptr, &_softGroup, &_hardGroup, &_cardsGroup};
  auto* shop = engine::world.FindFirst<ShopManager>();
  return shop && type != TypePanel::None ? shop->FindShopItemGroupByID(*ids[int(type)]) : nullptr;
}
bool NoMoneyPanel::IsDisplayed() {
  auto* panel = engine::world.FindFirst<NoMoneyPanel>();
  return panel && panel->IsOpen();
}
void NoMoneyPanel::Display(TypePanel type, int missing) {
  auto* shop = engine::world.FindFirst<ShopManager>();
  if (IsDisplayed() || !shop || !shop->IsInitialized()) return;
  auto& panel = Drav::UI::Panels::Get<NoMoneyPanel>();
  ShopItemGroup* group = panel.GetGroup(type);
  if (!group) {
    engine::LogError("Error Show No Money Panel!!! Target Group is Null!!! Type: {}", int(type));
    return;
  }
  if (!group->IsOnOffer()) return;
  Drav::UI::Panels::Open<NoMoneyPanel>();
  panel.m_TextTitle->ShowTerm(type == TypePanel::Soft   ? "shop_no_money"
                              : type == TypePanel::Hard ? "shop_no_crystals"
                                                        : "shop_no_cards");
  panel._groupUI->Display(*shop, *group);
  panel.m_Missing = missing;
  int crystals = Drav::Utility::MoneyToCrystals(missing);
  bool canSwap = type == TypePanel::Soft && missing > 0 && Drav::PlayerData::Crystals().EnoughValue(crystals);
  panel.m_ButtonSwap->Object().SetActive(canSwap);
  if (canSwap) panel.m_ButtonSwap->SetTerm("key_buy_gems_{0}", engine::ui::Amount(crystals));
}
void NoMoneyPanel::SwapGemsToMoney() {
  if (Drav::PlayerData::Crystals().TrySpend(Drav::Utility::MoneyToCrystals(m_Missing)))
    Drav::PlayerData::Money().Add(m_Missing, true);
  Close();
}
void NoMoneyPanel::Display(const Drav::Data::PlayerCurrency& currency) {
  if (&currency == &Drav::PlayerData::Money()) return Display(TypePanel::Soft);
  Display(&currency == &Drav::PlayerData::Crystals() ? TypePanel::Hard : TypePanel::Cards);
}
void NoMoneyPanel::Display(const Drav::VehicleManagment::VehicleCofiguraton& vehicle) {
  if (vehicle.TypeCurrency != Drav::TypeCurrency::Soft) return Display(TypePanel::Hard);
  Display(TypePanel::Soft, vehicle.Price() - Drav::PlayerData::Money().Get());
}

// ---- Special offers ----

void ShopPopupUIController::OnCreate() {
  auto* shop = engine::world.FindFirst<ShopManager>();
  if (!shop) return;
  shop->OnPurchaseSuccess.Add(this, [this](const std::string& id) {
    if (_displayedShopItemUI && _displayedShopItemUI->DisplayedShopItem()->UniqueID() == id) Close();
  });
  shop->OnAnyPurchase.Add(this, &ShopPopupUIController::HideIfOver);
  shop->OnForceUpdateShopItemUI.Add(this, [this](ShopItem&) { HideIfOver(); });
}
void ShopPopupUIController::HideIfOver() {
  if (IsOpen() && (!_displayedShopItemUI || !_displayedShopItemUI->DisplayedShopItem()->CanDisplay())) Close();
}

ShopItemGroupSpecialOffer* ShopPopupUIController::Group() const {
  auto* shop = engine::world.FindFirst<ShopManager>();
  return shop ? dynamic_cast<ShopItemGroupSpecialOffer*>(shop->FindShopItemGroupByID(_shopItemGroup)) : nullptr;
}
ShopItem* ShopPopupUIController::Pick() const {
  std::string last = GameData::Current().GetString(SAVE_KEY_POPUP_LAST_SHOP_ITEM, "");
  std::vector<std::string> ignored;
  if (!last.empty()) ignored.push_back(last);
  auto* group = Group();
  return group ? group->GetRandomShopItemForPopup(ignored, true) : nullptr;
}
void ShopPopupUIController::TryActivate() { _preselectedPopupItem = Pick(); }
bool ShopPopupUIController::CanShowPopup() const {
  if (!Drav::IsReady<ShopManager>()) return false;
  auto* group = Group();
  return _preselectedPopupItem || (group && !group->GetAvailableShopItems().empty());
}
void ShopPopupUIController::TryDisplay() {
  if (!CanShowPopup()) return;
  ShopItem* item = _preselectedPopupItem.get();
  _preselectedPopupItem = nullptr;
  if (item && !item->CanDisplay() && item->Availability().StartManually()) {
    item->Availability().TryStartManual();
    GameData::Current().ForceSave();
  }
  if (!item || !item->CanDisplay()) item = Pick();
  Display(item, true);
}
void ShopPopupUIController::Display(ShopItem* shopItem, bool needUseTimerCanClose) {
  auto* shop = engine::world.FindFirst<ShopManager>();
  if (!shopItem || !shop || !shopItem->CanDisplay()) return;
  if (_displayedShopItemUI) engine::world.Destroy(&_displayedShopItemUI->Object());
  GameData::Current().SetString(SAVE_KEY_POPUP_LAST_SHOP_ITEM, shopItem->UniqueID());
  Open();
  const std::string& own = shopItem->PopupView();
  _displayedShopItemUI =
      engine::content.New<ShopItemUI>(own.empty() ? _defaultShopItemUIProtoform : own, _parentShopItemUI.get());
  if (!_displayedShopItemUI) return Close();
  _displayedShopItemUI->Display(*shop, *shopItem);
  _closeController.TryInit([this] { Close(); });
  _closeController.ShowCloseUI(needUseTimerCanClose);
  OnDisplay();
}
void ShopPopupUIController::Close() {
  if (!IsOpen()) return;
  _closeController.HideCloseUI();
  BasePopupPanel::Close();
  if (_displayedShopItemUI) engine::world.Destroy(&_displayedShopItemUI->Object());
  OnHide();
}

engine::Task<void> ShopPopupItemUIButton::Begin() {
  engine::CancelToken token = LifeToken();
  co_await Drav::Ready<ShopManager>(token);
  _buttonOpenPopup->OnClick.Add(this, [this] {
    auto* popup = engine::world.FindFirst<ShopPopupUIController>();
    if (popup) popup->Display(engine::world.FindFirst<ShopManager>()->FindShopItemByID(_shopItem), false);
  });
  ShopManager::OnTimePassed.Add(this, &ShopPopupItemUIButton::Show);
  Show();
}
void ShopPopupItemUIButton::Show() {
  auto* shop = engine::world.FindFirst<ShopManager>();
  ShopItem* item = shop ? shop->FindShopItemByID(_shopItem) : nullptr;
  bool runs = item && item->CanDisplay();
  _container->SetActive(runs);
  if (runs)
    _textTimer->Show("<icon=offer>  " + item->Name() + "  " +
                     Utils::TimeFormatter::FormatTime(item->Availability().RemainedTime()));
}

bool SpecialOfferPopupControllerUI::IsOpen() const {
  return _currentSpecialOffer && _currentSpecialOffer->PopupPanel()->IsOpen();
}
void SpecialOfferPopupControllerUI::OpenAsPopup() {
  if (CanShowPopup()) _currentSpecialOffer->PopupPanel()->OpenAsPopup();
}
bool SpecialOfferPopupControllerUI::CanShowPopup() const {
  if (!_currentSpecialOffer) Choose();
  return _currentSpecialOffer && _currentSpecialOffer->CanShowPopup();
}
void SpecialOfferPopupControllerUI::Choose() const {
  std::vector<const Container*> offers;
  std::vector<float> weights;
  for (const Container& offer : _specialOffers) offers.push_back(&offer), weights.push_back(offer.weight);
  for (int index; (index = PickWeighted(weights)) >= 0; weights[size_t(index)] = 0) {
    engine::SceneObject* object = offers[size_t(index)]->specialOffer.get();
    auto* offer = object ? object->Get<ISpecialOfferPopup>() : nullptr;
    if (!offer) {
      engine::LogError("Scenode {} not have ISpecialOfferPopup Component!!!", object ? object->Name : "");
      continue;
    }
    offer->TryActivate();
    if (!offer->CanShowPopup()) continue;
    _currentSpecialOffer = offer;
    return;
  }
}

}  // namespace Kelto::ShopSystem
