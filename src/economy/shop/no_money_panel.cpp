/*
 * Opens a panel with the shop group for the currency that ran short, and closes it after a
 * purchase. The static Display calls turn a wallet or a car into a panel type and find the shop
 * and the panel; Show then picks the group, opens the panel and connects it to the shop. Close
 * undoes this, and its first step is to drop the connections that Show made.
 */
#include "economy/shop/no_money_panel.h"

#include "data/player_data.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::ShopSystem {

DESCRIBE(NoMoneyPanel) {
  FIELDS(_softGroup, _hardGroup, _cardsGroup, _groupUI, _closeController, _missing);
  METHOD(Back);
}

void NoMoneyPanel::Display(const Drav::Data::PlayerCurrency& currency) {
  using Drav::PlayerData;
  // Compares addresses, not balances. The caller must pass the very object that PlayerData
  // returns; a copy with the same amount isn't recognised.
  if (&currency == &PlayerData::Money()) return Display(TypePanel::Soft);
  if (&currency == &PlayerData::Crystals()) return Display(TypePanel::Hard);
  if (&currency == &PlayerData::Cards()) return Display(TypePanel::Cards);
  engine::LogError("Error Convert to No Money Type Panel!!! Unknown data!!! Data: a currency that isn't the player's");
  Display(TypePanel::None);
}
void NoMoneyPanel::Display(const Drav::VehicleManagment::VehicleCofiguraton& vehicle) {
  Display(vehicle.TypeCurrency == Drav::TypeCurrency::Soft ? TypePanel::Soft : TypePanel::Hard);
}
void NoMoneyPanel::Display(TypePanel type) {
  auto* shop = Drav::EntryPoint::Get<ShopManager>();
  // A second request is ignored while the panel is open, so Show doesn't connect to the shop
  // twice.
  if (shop && shop->IsInitialized() && !IsDisplayed()) Drav::UI::Panels::Get<NoMoneyPanel>().Show(*shop, type);
}
bool NoMoneyPanel::IsDisplayed() { return Displayed() != TypePanel::None; }
NoMoneyPanel::TypePanel NoMoneyPanel::Displayed() {
  auto* panel = engine::world.FindFirst<NoMoneyPanel>();
  // _type keeps its last value after closing, so IsOpen has to be asked as well.
  return panel && panel->IsOpen() ? panel->_type : TypePanel::None;
}
ShopItemGroup* NoMoneyPanel::GetGroup(TypePanel type) const {
  switch (type) {
    case TypePanel::Soft: return _softGroup.get();
    case TypePanel::Hard: return _hardGroup.get();
    case TypePanel::Cards: return _cardsGroup.get();
    case TypePanel::None: break;
  }
  return nullptr;
}

void NoMoneyPanel::Show(ShopManager& shop, TypePanel type) {
  ShopItemGroup* group = GetGroup(type);
  if (!group)
    return engine::LogError("Error Show No Money Panel!!! Target Group is Null!!! Type: {}", engine::EnumText(type));
  // A group that isn't on offer now leaves the panel closed without a message, since this can be a
  // normal state.
  if (!group->Availability().IsValid()) return;
  Drav::UI::Panels::BringToFront(*this);
  _type = type;
  Open();
  _missing = type;
  // Reacts to any successful purchase, whichever item it was. The connection lives in _whileOpen,
  // which Close clears.
  _whileOpen += shop.OnPurchaseSuccess.Add(this, [this](const std::string&) { Close(); });
  _closeController.TryInit([this] { Close(); });
  _closeController.ShowCloseUI(true);
  _groupUI->Display(shop, group);
}
void NoMoneyPanel::Close() {
  _whileOpen.Clear();
  BasePanel::Close();
  _closeController.HideCloseUI();
  _groupUI->HideAllShopItemsUI();
}

}  // namespace Kelto::ShopSystem
