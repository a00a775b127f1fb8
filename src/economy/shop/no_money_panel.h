#pragma once
// Where something is missing, the part of the shop that sells it. Any scene with a shop can show it.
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
  static void Display(TypePanel type);  // nothing while it is displayed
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
