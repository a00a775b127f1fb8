#pragma once
// Shows the part of the shop that sells the currency that the player lacks. Works in any scene with a shop.
//
//   if (!PlayerData::Crystals().TrySpend(10)) NoMoneyPanel::Display(PlayerData::Crystals());
#include "economy/shop/shop_item_group_ui.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_close_controller.h"

namespace Kelto::ShopSystem {

class NoMoneyPanel : public Drav::UI::BasePanel {
  CLASS(NoMoneyPanel, BasePanel)
 public:
  enum class TypePanel : int32_t { None, Soft, Hard, Cards };
  static void Display(TypePanel type);  // does nothing while the panel is open
  static void Display(const Drav::Data::PlayerCurrency& currency);
  static void Display(const Drav::VehicleManagment::VehicleCofiguraton& vehicle);
  static bool IsDisplayed();
  static TypePanel Displayed();  // None while it is closed
  ShopItemGroup* GetGroup(TypePanel type) const;
  void Close() override;
  void Back() { _closeController.Press(); }

 private:
  void Show(ShopManager& shop, TypePanel type);
  engine::Ref<ShopItemGroup> _softGroup, _hardGroup, _cardsGroup;
  engine::Ref<ShopItemGroupUI> _groupUI;
  Utils::UICloseController _closeController;
  TypePanel _type = TypePanel::None;
  engine::States<TypePanel> _missing;
  engine::Connections _whileOpen;
};
ENUM(NoMoneyPanel::TypePanel, None, Soft, Hard, Cards)

}  // namespace Kelto::ShopSystem
