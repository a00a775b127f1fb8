#pragma once
// The player's choice of a car. A touched card shows its car on the stand; only "Choose" and buying make it the one
// that he drives.
#include <map>

#include "app/entry_point.h"
#include "engine/scene/states.h"
#include "engine/ui/widgets.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::Garage::UI {

class VehicleSelectionPanel;

enum class CategoryType : uint8_t { None, All, Car, SUV, Collectible };
ENUM(CategoryType, None, All, Car, SUV, Collectible)
struct CategoryTypeExtensions {
  static std::string ToLocalizeString(CategoryType categoryType);
};

std::string HowToGet(Drav::VehicleManagment::VehicleCofiguraton& config);  // of a car that has no price
void TellNotEnoughMoney(Drav::VehicleManagment::VehicleCofiguraton& config);

enum class CardLook : uint8_t { ForSale, Owned, Collectible };
ENUM(CardLook, ForSale, Owned, Collectible)

class VehicleSelectionButton : public engine::Component {
  CLASS(VehicleSelectionButton, engine::Component)
 public:
  using VehicleCofiguraton = Drav::VehicleManagment::VehicleCofiguraton;
  engine::Ref<VehicleCofiguraton> Config;
  bool IsSelected = false;
  void Show(VehicleCofiguraton& config, const std::string& icon, const std::string& caption);
  void Select(const engine::Color& frameColor);
  void Deselect();

 private:
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<engine::ui::Text> m_Text, m_Caption;
  engine::States<CardLook> m_Look;
};

class VehicleSelectionManager : public engine::Component, public IInitializable {
  CLASS(VehicleSelectionManager, engine::Component)
 public:
  using VehicleCofiguraton = Drav::VehicleManagment::VehicleCofiguraton;
  CategoryType CurrentCategory = CategoryType::None;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  static constexpr CategoryType m_CategoriesOrder[] = {CategoryType::All, CategoryType::Car, CategoryType::SUV,
                                                       CategoryType::Collectible};
  void SelectCategry(CategoryType category, VehicleCofiguraton* highlighted = nullptr);  // none: the first
  void ClickNextCategory() { StepCategory(1); }
  void ClickPrevCategory() { StepCategory(-1); }
  void ClickButton(int index);
  void ClickChangeVehicle();
  void ClickTryPurchaseVehicle(VehicleCofiguraton& config);
  void OnButtonCollectibleClick();

 private:
  void Build();
  engine::Task<void> BuildAsync(engine::CancelToken token);
  void Release();
  void Sort();
  void StepCategory(int step);
  void ShowAmount();  // how many of the shown ones are owned
  void Refresh();     // after something was bought, won or chosen
  void Rebuild();
  void SelectButton(VehicleCofiguraton& config);
  void ShowActions(VehicleCofiguraton& config);
  std::string Caption(const VehicleCofiguraton& config) const;

  engine::Ref<VehicleSelectionPanel> m_Panel;
  std::map<CategoryType, std::vector<engine::Ref<VehicleCofiguraton>>> m_Categories;
  std::vector<engine::Ref<VehicleCofiguraton>> m_Shown;  // the player's car first
  engine::Ref<VehicleCofiguraton> m_Selected, m_CurrentUserVehicle;
  engine::CancelSource m_BuildCts;
};

}  // namespace Drav::Garage::UI
