/*
 * Declares the panel as a set of widgets with chainable setters. The manager hooks its handlers to
 * the public widgets, while the private ones are written only through the methods here.
 */
#pragma once
// The grid of cars. VehicleSelectionManager fills it.
#include <string>

#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "garage/choice_panels.h"

namespace Drav::Garage::UI {

class VehicleSelectionPanel : public NavigationPanel {
  CLASS(VehicleSelectionPanel, NavigationPanel)
 public:
  // ButtonUse changes its meaning with the selected car, so its listeners are replaced each time;
  // the manager hooks the collectible and category buttons just once.
  engine::Ref<engine::ui::Button> ButtonClose, ButtonUse, ButtonCollectible, ButtonNextCategory, ButtonPrevCategory;
  engine::Ref<engine::ui::Tabs> Categories;
  engine::Ref<engine::ui::List> Content;

  using BasePanel::Open;
  // The using line above keeps the base's other overloads of Open visible, which this override
  // would otherwise hide.
  BasePanel& Open() override;
  VehicleSelectionPanel& SetTextCategoryDesc(const std::string& text);
  VehicleSelectionPanel& SetTextAmountCar(const std::string& text);
  VehicleSelectionPanel& SetActiveButtonUse(bool active);
  VehicleSelectionPanel& SetTextButtonUse(const std::string& text, std::string_view face);
  VehicleSelectionPanel& SetActivePanelCollectible(bool active);
  VehicleSelectionPanel& SetTextPanelCollectibleDesc(const std::string& text);
  VehicleSelectionPanel& AddListenerButtonUse(std::function<void()> onClick);
  VehicleSelectionPanel& RemoveAllListenersButtonUse();
  void ShowVehicle(const std::string& name, const std::string& kind, const std::string& speed, float grip,
                   float strength);  // the last two as shares of the best
  // An empty text clears the line, as for cars that aren't for sale.
  void ShowRest(const std::string& text) { m_TextRest->Show(text); }

 private:
  engine::Task<void> WaitForCars();
  engine::Ref<engine::ui::Text> TextDescCategory, TextAmountCar, m_TextPanelCollectibleDesc, m_TextName, m_TextKind,
      m_TextRest, m_Speed;
  engine::Ref<engine::ui::Progress> m_Grip, m_Strength;
  // Switched on and off as a whole, in place of ButtonUse for a collectible that isn't owned.
  engine::Ref<engine::SceneObject> PanelCollectible;
};

}  // namespace Drav::Garage::UI
