/*
 * Chooses a special offer, shows it as a card in a popup, and takes the card away once the offer
 * is bought or over. The weighted draw asks an offer to preselect an item, keeps the first offer
 * that can show something, and later opens that one's panel. The garage button skips the draw and
 * displays its own item. Every way out of a shown card goes through Release, which drops its
 * connections and returns it to the pool.
 */
#include "economy/shop/special_offer_panels.h"

#include "economy/weights.h"

namespace Kelto::ShopSystem {

using Drav::GameData;

DESCRIBE(ShopPopupUIController) {
  FIELDS(_shopItemGroup, _parentShopItemUI, _defaultShopItemUIProtoform, _closeController);
  METHOD(Back);
}
DESCRIBE(ShopPopupItemUIButton) {
  FIELDS(_shopItem, _container, _blockTimer, _icon, _buttonOpenPopup, _textName, _textTimer);
}
DESCRIBE_AS(SpecialOfferPopupControllerUI::Container, "SpecialOfferContainer") { FIELDS(specialOffer, weight); }
DESCRIBE(SpecialOfferPopupControllerUI) { FIELDS(_specialOffers); }

// Picks an offer, and not the same one twice in a row unless it is the only one.
ShopItem* ShopPopupUIController::Pick() const {
  if (!Drav::IsReady<ShopManager>()) return nullptr;
  // Display writes this id to the save, so the rule also holds after a restart.
  std::string last = GameData::Current().GetString(SAVE_KEY_POPUP_LAST_SHOP_ITEM, "");
  std::vector<std::string> ignored;
  if (!last.empty()) ignored.push_back(last);
  return _shopItemGroup->GetRandomShopItemForPopup(ignored, true);
}
void ShopPopupUIController::TryActivate() { _preselectedPopupItem = Pick(); }
bool ShopPopupUIController::CanShowPopup() const {
  if (!Drav::IsReady<ShopManager>()) return false;
  // True even without a preselected item, because TryDisplay then picks one itself.
  return _preselectedPopupItem || !_shopItemGroup->GetAvailableShopItems().empty();
}
void ShopPopupUIController::TryDisplay() {
  if (!CanShowPopup()) return;
  ShopItem* item = std::exchange(_preselectedPopupItem, nullptr).get();
  if (!item) return Display(Pick(), true);
  // An offer started by hand can't be displayed until its time runs. If the start fails,
  // CanDisplay stays false and another item is picked below.
  if (item->Availability().StartManually()) {
    if (!item->CanDisplay()) item->Availability().TryStartManual();
    GameData::Current().ForceSave();  // saved at once, because the offer's time runs from now on
  }
  Display(item->CanDisplay() ? item : Pick(), true);
  // Comes after Display, which has just saved the shown id, so the next pick avoids that item.
  TryActivate();
}

void ShopPopupUIController::Display(ShopItem* shopItem, bool needUseTimerCanClose) {
  auto* shop = Drav::EntryPoint::Get<ShopManager>();
  // Checked before Release, so a request that can't be met leaves the card on the screen alone.
  if (!shopItem || !shop || !shopItem->CanDisplay()) return;
  Release();
  GameData::Current().SetString(SAVE_KEY_POPUP_LAST_SHOP_ITEM, shopItem->UniqueID());
  Open();
  const std::string& own = shopItem->ProtoformShopItemPopupUI();
  _displayedShopItemUI = TakeView<ShopItemUI>(own.empty() ? _defaultShopItemUIProtoform : own, _parentShopItemUI.get());
  // The panel is open by now, so Hide closes it and raises OnHide although OnDisplay never came.
  if (!_displayedShopItemUI) return Hide();
  ShowCloseUI(needUseTimerCanClose);
  _displayedShopItemUI->Display(*shop, *shopItem);
  _whileShown += shop->OnPurchaseSuccess.Add(this, [this](const std::string& id) {
    if (DisplayedShopItem() && DisplayedShopItem()->UniqueID() == id) Hide();
  });
  _whileShown += shop->OnAnyPurchase.Add(this, &ShopPopupUIController::HideIfOver);
  _whileShown += ShopManager::OnTimePassed.Add(this, &ShopPopupUIController::HideIfOver);
  OnDisplay();
}
void ShopPopupUIController::ShowCloseUI(bool needUseTimer) {
  auto* own = _displayedShopItemUI->Get<Utils::UICloseControllerMono>();
  // A card's own close control comes first. Its connection goes into _whileShown, so a pooled card
  // doesn't keep it for its next use.
  Utils::IUICloseController& controls = own ? static_cast<Utils::IUICloseController&>(*own) : _closeController;
  controls.TryInit({});
  _whileShown += controls.OnNeedClose().Add(this, &ShopPopupUIController::Hide);
  controls.ShowCloseUI(needUseTimer);
  if (own) _closeController.HideCloseUI();
}
void ShopPopupUIController::Back() {
  auto* own = _displayedShopItemUI ? _displayedShopItemUI->Get<Utils::UICloseControllerMono>() : nullptr;
  if (own)
    own->Press();
  else
    _closeController.Press();
}

void ShopPopupUIController::HideIfOver() {
  if (!DisplayedShopItem() || !DisplayedShopItem()->CanDisplay()) Hide();
}
void ShopPopupUIController::Hide() {
  if (!IsOpen()) return;
  // Named with its class because Close of this class calls Hide, and the two would call each other
  // without end.
  BasePopupPanel::Close();
  Release();
  OnHide();
}
void ShopPopupUIController::Release() {
  // Connections go first, so nothing can call Hide while the card is being put away. Its close
  // button is hidden before the card returns to the pool, or the next user would get it showing.
  _whileShown.Clear();
  _closeController.HideCloseUI();
  ShopItemUI* view = std::exchange(_displayedShopItemUI, nullptr).get();
  if (auto* own = view ? view->Get<Utils::UICloseControllerMono>() : nullptr) own->HideCloseUI();
  Utils::ObjectPoolManager::ReturnObject(view);
}

engine::Task<void> ShopPopupItemUIButton::Begin() {
  _container->SetActive(false);
  co_await Drav::Ready<ShopManager>();
  engine::Ref<ShopPopupUIController> popup = engine::world.FindFirst<ShopPopupUIController>();
  if (!popup) co_return;
  _buttonOpenPopup->OnClick.Add(this, [this, popup] {
    if (popup) popup->Display(_shopItem.get(), false);
  });
  popup->OnHide.Add(this, &ShopPopupItemUIButton::Draw);
  ShopManager::OnTimePassed.Add(this, &ShopPopupItemUIButton::Draw);
  Draw();
}
void ShopPopupItemUIButton::Draw() {
  bool runs = _shopItem && _shopItem->CanDisplay();
  _container->SetActive(runs);
  if (!runs) return;
  _icon->Show(_shopItem->IconButtonPopup());
  _textName->Show(_shopItem->NameButtonPopup());
  int64_t seconds = _shopItem->Availability().RemainedTime();
  // A negative time hides the timer but keeps the button; zero is still shown.
  _blockTimer->SetActive(seconds >= 0);
  if (seconds >= 0) _textTimer->Show(Utils::TimeFormatter::FormatTime(seconds));
}

bool SpecialOfferPopupControllerUI::IsOpen() const {
  return _currentSpecialOffer && _currentSpecialOffer->PopupPanel()->IsOpen();
}
void SpecialOfferPopupControllerUI::OpenAsPopup() {
  if (CanShowPopup()) _currentSpecialOffer->PopupPanel()->OpenAsPopup();
}
bool SpecialOfferPopupControllerUI::CanShowPopup() const {
  // The choice is kept once made, so this check and OpenAsPopup speak of the same offer. When
  // nothing could be shown, the next call draws again.
  if (!_currentSpecialOffer) Choose();
  return _currentSpecialOffer && _currentSpecialOffer->CanShowPopup();
}
void SpecialOfferPopupControllerUI::Choose() const {
  std::vector<const Container*> offers;
  std::vector<float> weights;
  for (const Container& offer : _specialOffers) offers.push_back(&offer), weights.push_back(offer.weight);
  // An offer that fails gets weight 0, also after continue, and the draw is repeated: weights 3
  // and 1 become 0 and 1, which leaves the second. This relies on PickWeighted passing over zeros
  // and returning a negative index when nothing is left.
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
